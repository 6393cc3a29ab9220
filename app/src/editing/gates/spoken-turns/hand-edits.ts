/**
 * NAME     hand-edits: whether a change speaks of what the user changed in the editor themselves
 * PURPOSE  Only then is the timeline read back, which asks the user for an export.
 */
const OWN = String.raw`(?:edits?|changes|trims?|cuts|tweaks|corrections|fixes)`;
const DID = String.raw`(?:edited|changed|trimmed|cut|moved|fixed|tweaked|adjusted|added|deleted|removed|did|made)`;
const NAMED = [
  new RegExp(String.raw`\bmy (?:own |latest |new |manual )?${OWN}\b`),
  new RegExp(String.raw`\b${OWN} (?:that )?i(?:'ve| have)? (?:just |already )?${DID}\b`),
  new RegExp(
    String.raw`\b(?:what|which|where|after|since) i(?:'ve| have)? (?:just |already )?${DID}\b`,
  ),
  /\bi(?:'ve| have)? (?:just |already )?(?:edited|changed|trimmed|moved|adjusted) (?:it|this|that|some|a few|the)\b/,
  /\b(?:by hand|manually|hand edits?)\b/,
  /\b(?:mere|apne|maine|mainne)\b.*\b(?:badlav|badla|badle|changes?|edits?|kaat[ae]|kat[ae]|hataya)\b/,
  /(?:मेरे|अपने|मैंने|मैने).*(?:बदलाव|बदला|बदले|काटा|काटे|हटाया|एडिट|चेंज)/u,
];

export function namesHandEdits(words: string): boolean {
  const said = words.normalize("NFKC").replace(/’/g, "'").toLowerCase();
  return NAMED.some((form) => form.test(said));
}
