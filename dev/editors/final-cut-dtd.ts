/**
 * NAME     final-cut-dtd: the elements and attributes of the projects that our engines write
 * NOTES    Written for the stand-in. The DTD that Final Cut ships knows far more.
 */
export const dtdOf = (version: string): string => `
<!ENTITY % span "start CDATA #IMPLIED duration CDATA #IMPLIED">
<!ELEMENT fcpxml (import-options?, resources?, library?)>
<!ATTLIST fcpxml version CDATA #FIXED "${version}">
<!ELEMENT import-options (option*)>
<!ELEMENT option EMPTY>
<!ATTLIST option key CDATA #REQUIRED value CDATA #REQUIRED>
<!ELEMENT resources (asset | effect | format)*>
<!ELEMENT format EMPTY>
<!ATTLIST format id ID #REQUIRED name CDATA #IMPLIED frameDuration CDATA #IMPLIED
  width CDATA #IMPLIED height CDATA #IMPLIED>
<!ELEMENT asset (media-rep+)>
<!ATTLIST asset id ID #REQUIRED name CDATA #IMPLIED %span;
  hasVideo CDATA #IMPLIED hasAudio CDATA #IMPLIED format IDREF #IMPLIED
  videoSources CDATA #IMPLIED audioSources CDATA #IMPLIED audioChannels CDATA #IMPLIED audioRate CDATA #IMPLIED>
<!ELEMENT media-rep EMPTY>
<!ATTLIST media-rep kind CDATA #IMPLIED src CDATA #REQUIRED>
<!ELEMENT effect EMPTY>
<!ATTLIST effect id ID #REQUIRED name CDATA #IMPLIED uid CDATA #REQUIRED>
<!ELEMENT library (event*)>
<!ATTLIST library location CDATA #IMPLIED>
<!ELEMENT event (project | asset-clip | keyword-collection)*>
<!ATTLIST event name CDATA #IMPLIED>
<!ELEMENT keyword-collection EMPTY>
<!ATTLIST keyword-collection name CDATA #REQUIRED>
<!ELEMENT project (sequence)>
<!ATTLIST project name CDATA #IMPLIED>
<!ELEMENT sequence (spine)>
<!ATTLIST sequence format IDREF #REQUIRED duration CDATA #IMPLIED tcStart CDATA #IMPLIED
  tcFormat (DF | NDF) #IMPLIED>
<!ELEMENT spine (asset-clip | gap)*>
<!ELEMENT asset-clip (adjust-conform?, adjust-transform?, adjust-volume?, (asset-clip | title)*, (marker | chapter-marker | keyword | rating)*, (filter-video | filter-video-mask)*)>
<!ATTLIST asset-clip ref IDREF #REQUIRED lane CDATA #IMPLIED srcEnable (all | audio | video) "all" offset CDATA #IMPLIED name CDATA #IMPLIED
  %span; format IDREF #IMPLIED
  tcFormat (DF | NDF) #IMPLIED>
<!ELEMENT adjust-conform EMPTY>
<!ATTLIST adjust-conform type (fit | fill | none) "fit">
<!ELEMENT adjust-transform EMPTY>
<!ATTLIST adjust-transform position CDATA #IMPLIED scale CDATA #IMPLIED rotation CDATA #IMPLIED anchor CDATA #IMPLIED>
<!ELEMENT adjust-volume EMPTY>
<!ATTLIST adjust-volume amount CDATA "0dB">
<!ELEMENT title (text*, text-style-def*, adjust-transform?)>
<!ATTLIST title ref IDREF #REQUIRED lane CDATA #IMPLIED offset CDATA #IMPLIED name CDATA #IMPLIED
  duration CDATA #REQUIRED>
<!ELEMENT text (#PCDATA | text-style)*>
<!ELEMENT text-style (#PCDATA)>
<!ATTLIST text-style ref IDREF #IMPLIED font CDATA #IMPLIED fontFace CDATA #IMPLIED fontSize CDATA #IMPLIED
  fontColor CDATA #IMPLIED alignment (left | center | right) #IMPLIED>
<!ELEMENT text-style-def (text-style)>
<!ATTLIST text-style-def id ID #REQUIRED>
<!ELEMENT marker EMPTY>
<!ATTLIST marker start CDATA #REQUIRED duration CDATA #IMPLIED value CDATA #REQUIRED>
<!ELEMENT chapter-marker EMPTY>
<!ATTLIST chapter-marker start CDATA #REQUIRED duration CDATA #IMPLIED value CDATA #REQUIRED posterOffset CDATA #IMPLIED>
<!ELEMENT keyword EMPTY>
<!ATTLIST keyword %span; value CDATA #REQUIRED note CDATA #IMPLIED>
<!ELEMENT rating EMPTY>
<!ATTLIST rating name CDATA #IMPLIED %span;
  value (favorite | reject) #REQUIRED note CDATA #IMPLIED>
<!ELEMENT filter-video-mask (filter-video, (mask-shape | mask-isolation)*)>
<!ELEMENT mask-shape (param*)>
<!ATTLIST mask-shape name CDATA #IMPLIED blendMode (add | subtract | multiply) "add">
<!ELEMENT mask-isolation (data?, param*)>
<!ATTLIST mask-isolation name CDATA #IMPLIED type (3D | HSL) "3D">
<!ELEMENT data (#PCDATA)>
<!ATTLIST data key CDATA #IMPLIED>
<!ELEMENT filter-video (param*)>
<!ATTLIST filter-video ref IDREF #REQUIRED name CDATA #IMPLIED>
<!ELEMENT param (param*)>
<!ATTLIST param name CDATA #REQUIRED key CDATA #IMPLIED value CDATA #IMPLIED>
<!ELEMENT gap EMPTY>
<!ATTLIST gap offset CDATA #IMPLIED duration CDATA #REQUIRED>
`;
/**
 * The version lands in a #FIXED attribute, so a file validated against this text must say 1.11 or
 * leave the attribute out; a file in another version needs its own call of dtdOf. The text has to
 * be used as an external DTD, because XML forbids a reference such as %span; inside a declaration
 * of the internal subset. Order counts too: in an asset-clip the adjustments come first, then hung
 * clips and titles, then markers, then filters, so a title after a marker is invalid. Times are
 * plain CDATA, so a malformed duration passes here.
 */
export const FCPXML_DTD = dtdOf("1.11");
