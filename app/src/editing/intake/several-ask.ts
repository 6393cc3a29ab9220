/**
 * NAME     several-ask: reads whether a request is about several recordings, to be edited the same way
 * NOTES    "Make three short videos from my talk" is about one.
 */
const MANY =
  "(?:all(?: of)?(?: (?:my|our|the|these|those))?|both(?: of)?(?: (?:my|our|the|these|those))?|these|those|several" +
  "|(?:my|our|the|these|those) (?:two|three|four|five|six|\\d{1,2}))";
const RECORDINGS = "(?:recordings|videos|interviews|episodes|lectures|podcasts|talks|takes)";
const SEVERAL_RE = new RegExp(
  `\\b(?:edit|caption|subtitle|tidy(?: up)?|clean up|trim|tighten|shorten|cut|out of|from|in|on|to|for) ${MANY} (?:[\\w-]+ ){0,2}${RECORDINGS}\\b` +
    `|\\bin (?:sab|sabhi|dono|teeno) (?:recordings?|videos?|interviews?)\\b`,
  "i",
);
const ONE_RE = /\b(?:film|movie|one video|single video|compilation|montage)\b/i;

export function asksForSeveral(words: string): boolean {
  return SEVERAL_RE.test(words) && !ONE_RE.test(words);
}
