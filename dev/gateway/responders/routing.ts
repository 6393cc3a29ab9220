/**
 * NAME     routing: judges the lane of a turn, and whether it asks for an action, without a model
 * PURPOSE  The app's model checks can be seen to correct a turn, and to leave one alone.
 * SCOPE    talkLane, for the decision route; doOrAsk, the response to `talk.do-or-ask`.
 * NOTES    Independent of the app's word rules on purpose: it knows indirect phrasings that they do not.
 */

const LANE_CUES: ReadonlyMap<string, RegExp> = new Map([
  ["guide", /\b(how (do|can) i|no (idea|clue) how|(figure|work) out how|stuck (on|with|trying))\b/],
  ["point", /\b((can't|cannot|can not) (find|see|spot)|(don't|do not) see|where is|is hiding)\b/],
  ["teach", /\b(teach me|never (understood|got)|makes no sense|confuses me|over my head)\b/],
  [
    "video",
    /\b(recording|footage|video|clip)\b.{1,40}\b(drags|too long|needs (cutting|captions))\b/,
  ],
  ["chat", /^(hello|hi|thanks|thank you|good (morning|night))\W*$/],
]);

/** Confident only when the words hold the cue of exactly one offered lane. */
export function talkLane(
  utterance: string,
  offered: readonly string[],
): { choice: string; confidence: number } {
  const said = fold(utterance);
  const [first, second] = offered.filter((lane) => LANE_CUES.get(lane)?.test(said));
  if (first) return { choice: first, confidence: second ? 0.5 : 0.9 };
  return {
    choice: offered.find((lane) => lane === "general") ?? offered[0] ?? "",
    confidence: 0.4,
  };
}

const ASKS =
  /^(what|why|how|who|where|when|which|is|are|does|did)\b|\b(kaise|kyun|kahan)\b|कैसे|क्यों|कहाँ/;
const ORDERS = [
  /^((please|just|now|can you|could you) )*(open|close|send|play|mute|save|print|delete|pull|bring|fire|get rid|bin|chuck|stick|pop|shoot|ping|crank|tidy|reply|run)\b/,
  /\b(needs to (go|be)|i (want|need) (this|that|it|the \w+) (gone|\w+ed|sent))\b/,
  /\b(kholo|khol do|bhejo|bhej do|chalao|karo|kar do|hatao)\W*$|(खोलो|भेजो|चलाओ|करो|कर दो|हटाओ)[\s।.!]*$/,
];

export function doOrAsk(words: string): "DO" | "ASK" {
  const said = fold(words);
  return !ASKS.test(said) && ORDERS.some((order) => order.test(said)) ? "DO" : "ASK";
}

const fold = (words: string): string => words.trim().toLowerCase().replaceAll("’", "'");
