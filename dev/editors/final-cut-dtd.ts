/**
 * NAME     final-cut-dtd: the elements and attributes of the projects that our engines write
 * NOTES    Written for the stand-in. The DTD that Final Cut ships knows far more.
 */
export const FCPXML_DTD = `
<!ELEMENT fcpxml (import-options?, resources?, library?)>
<!ATTLIST fcpxml version CDATA #FIXED "1.11">
<!ELEMENT import-options (option*)>
<!ELEMENT option EMPTY>
<!ATTLIST option key CDATA #REQUIRED value CDATA #REQUIRED>
<!ELEMENT resources (asset | format)*>
<!ELEMENT format EMPTY>
<!ATTLIST format id ID #REQUIRED name CDATA #IMPLIED frameDuration CDATA #IMPLIED
  width CDATA #IMPLIED height CDATA #IMPLIED>
<!ELEMENT asset (media-rep+)>
<!ATTLIST asset id ID #REQUIRED name CDATA #IMPLIED start CDATA #IMPLIED duration CDATA #IMPLIED
  hasVideo CDATA #IMPLIED hasAudio CDATA #IMPLIED format IDREF #IMPLIED
  videoSources CDATA #IMPLIED audioSources CDATA #IMPLIED audioChannels CDATA #IMPLIED audioRate CDATA #IMPLIED>
<!ELEMENT media-rep EMPTY>
<!ATTLIST media-rep kind CDATA #IMPLIED src CDATA #REQUIRED>
<!ELEMENT library (event*)>
<!ATTLIST library location CDATA #IMPLIED>
<!ELEMENT event (project | asset-clip)*>
<!ATTLIST event name CDATA #IMPLIED>
<!ELEMENT project (sequence)>
<!ATTLIST project name CDATA #IMPLIED>
<!ELEMENT sequence (spine)>
<!ATTLIST sequence format IDREF #REQUIRED duration CDATA #IMPLIED tcStart CDATA #IMPLIED
  tcFormat (DF | NDF) #IMPLIED>
<!ELEMENT spine (asset-clip | gap)*>
<!ELEMENT asset-clip EMPTY>
<!ATTLIST asset-clip ref IDREF #REQUIRED offset CDATA #IMPLIED name CDATA #IMPLIED
  start CDATA #IMPLIED duration CDATA #IMPLIED format IDREF #IMPLIED
  tcFormat (DF | NDF) #IMPLIED>
<!ELEMENT gap EMPTY>
<!ATTLIST gap offset CDATA #IMPLIED duration CDATA #REQUIRED>
`;
