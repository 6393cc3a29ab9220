/**
 * NAME     answer-words: the whole phrases that answer a question about a video edit
 * NOTES    Written as `normalize` leaves them. `said-words` knows the answers in other languages.
 */
import { phrases } from "#main/shared/patterns.ts";
import { FILLERS } from "#main/shared/said-words/answer-parts.ts";
import { AFTER_YES, CLEAR_YES } from "#main/shared/said-words/answer-parts.ts";

export const KINDS = [
  "start",
  "budget",
  "open",
  "by-hand",
  "add",
  "import",
  "export",
  "carry-on",
  "price",
  "storyboard",
  "broll",
] as const;
export type QuestionKind = (typeof KINDS)[number];

export function isKind(kind: unknown): kind is QuestionKind {
  return KINDS.some((known) => known === kind);
}

/** Asked by Moxel. The user may be saying "okay" to something else. */
export const LATER_KINDS: readonly QuestionKind[] = [
  "budget",
  "carry-on",
  "price",
  "storyboard",
  "broll",
];
/** "okay" alone starts nothing that costs. */
export const NO_FILLER: ReadonlySet<string | undefined> = new Set(["start", ...LATER_KINDS]);

type Phrases = ReadonlySet<string>;
type ByKind = Partial<Record<QuestionKind, Phrases>>;

const FIRM_YES = ["yes", "yeah", "yep", "yup", "sure"];
const HINDI_FILLERS = phrases("theek hai|thik hai|theek he");
export const YES: Phrases = new Set([
  ...CLEAR_YES,
  ...HINDI_FILLERS,
  ...FIRM_YES.flatMap((yes) => [...AFTER_YES].map((words) => `${yes} ${words}`)),
]);
export const NO = phrases(
  "no|nope|nah|not now|not yet|don't|do not|no thanks|no thank you|never mind|nevermind|leave it" +
    "|forget it|maybe later|later|cancel|cancel it|cancel that|stop|stop here|let's not|not today|i don't think so" +
    "|i changed my mind|i've changed my mind|please don't|absolutely not|definitely not|certainly not|of course not|no way" +
    "|not really|i don't want to|i'd rather not|rather not|better not" +
    "|no wait|too expensive|that's too expensive|too much|that's too much",
);
export const FILLER: Phrases = new Set([...FILLERS, ...HINDI_FILLERS]);
export const OPENERS = phrases(
  "haan|haa|haan ji|ji haan|ji|yes|yes please|yeah|yep|yup|sure|ok|okay|alright|all right|great|perfect|good",
);
export const NO_OPENERS = phrases("nahi|nahin|no|nope|nah|ok|okay|actually|please|well|oh");

export const OWN_YES: ByKind = {
  start: phrases(
    "start|start it|begin|edit it|start editing|do the edit|edit my video|edit the video",
  ),
  budget: phrases("go on|carry on|continue|keep going|spend more|spend a bit more"),
  open: phrases(
    "open it|show me|show it to me|show it|let me see|let me see it|i want to see it|let's see it|let's see",
  ),
  "by-hand": phrases("show me|show me how|walk me through it|teach me|teach me how"),
  add: phrases("add|add it|add them|add those"),
  import: phrases("import it|bring it in|add it"),
  export: phrases("export|export it|save it"),
  "carry-on": phrases(
    "carry on|go on|continue|resume|keep going|carry on editing|keep editing|finish it|finish the edit",
  ),
  price: phrases("start|start it|make it|start making it|make the film"),
  storyboard: phrases("make it|looks good|make the film|i love it|love it"),
  broll: phrases(
    "use these|use them|use it|add them|use those|add those|add these|i like them|i love them",
  ),
};

/** What a spoken line tells the user to say. */
export const NAMED_PHRASE: Readonly<Record<QuestionKind, string>> = {
  start: "start the edit",
  budget: "go on with the edit",
  open: "open the edit",
  "by-hand": "show me the edit by hand",
  add: "add the edit",
  import: "import the edit",
  export: "export the edit",
  "carry-on": "carry on with the edit",
  price: "start the film",
  storyboard: "make the film",
  broll: "use the b roll",
};

const NAMED_ALSO: Partial<Record<QuestionKind, string>> = {
  start: "start my edit|start the video edit|start editing the video",
  budget: "go on with my edit|continue the edit|carry on with the edit",
  open: "open my edit|open the finished edit|open the video",
  "carry-on": "go on with the edit|continue the edit|resume the edit",
};
export const NAMED_YES: Readonly<Record<QuestionKind, Phrases>> = eachKind((kind) =>
  phrases([NAMED_PHRASE[kind], NAMED_ALSO[kind]].filter(Boolean).join("|")),
);
const NAMED_NO_ALSO: Partial<Record<QuestionKind, string>> = {
  broll: "no b roll|no broll|no cutaways",
};
/** "don't start the edit" */
export const NAMED_NO: Readonly<Record<QuestionKind, Phrases>> = eachKind(
  (kind) =>
    new Set([
      ...[...NAMED_YES[kind]].flatMap((yes) => [`don't ${yes}`, `do not ${yes}`, `never ${yes}`]),
      ...(NAMED_NO_ALSO[kind]?.split("|") ?? []),
    ]),
);

function eachKind<Value>(make: (kind: QuestionKind) => Value): Record<QuestionKind, Value> {
  // Every kind gets its entry.
  return Object.fromEntries(KINDS.map((kind) => [kind, make(kind)])) as Record<QuestionKind, Value>;
}
