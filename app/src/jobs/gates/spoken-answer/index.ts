/**
 * NAME     spoken-answer: reads a whole spoken turn as yes or no to a question about a video edit
 * PURPOSE  An answer can start an edit that costs. Words that could mean something else answer nothing.
 * NOTES    Keeps no state and never acts. `said-words` knows the answers to all questions.
 */
import { whole } from "#main/shared/patterns.ts";
import { normalize } from "#main/shared/said-words/plain-turn.ts";
import { answerTo, says } from "#main/shared/said-words/small-words.ts";

export type Answer = "yes" | "no" | null;

/** A yes to each kind of question, between bars, that names the edit. Spoken lines tell the user to say the first. */
export const NAMED_YES = {
  start: "start the edit|start my edit|start the video edit|start editing the video",
  budget: "go on with the edit|go on with my edit|continue the edit|carry on with the edit",
  open: "open the edit|open my edit|open the finished edit|open the video",
  "by-hand": "show me the edit by hand",
  add: "add the edit",
  import: "import the edit",
  export: "export the edit",
  "carry-on": "carry on with the edit|go on with the edit|continue the edit|resume the edit",
  price: "start the film",
  storyboard: "make the film",
  broll: "use the b roll",
};
type QuestionKind = keyof typeof NAMED_YES;

/** More phrases, each a yes to this kind of question alone. */
const OWN_YES: Readonly<Record<QuestionKind, string>> = {
  start: "start|start it|begin|edit it|start editing|do the edit|edit my video|edit the video",
  budget: "spend more|spend a bit more",
  open: "open it|show me|show it to me|show it|let me see|let me see it|i want to see it|let's see it|let's see",
  "by-hand": "show me|show me how|walk me through it|teach me|teach me how",
  add: "add|add it|add them|add those",
  import: "import it|bring it in|add it",
  export: "export|export it|save it",
  "carry-on": "carry on editing|keep editing|finish it|finish the edit",
  price: "start|start it|make it|start making it|make the film",
  storyboard: "make it|looks good|make the film|i love it|love it",
  broll: "use these|use them|use it|add them|use those|add those|add these|i like them|i love them",
};

/** "Okay" alone starts nothing that costs. To what Moxel asks unexpectedly, it may be said by chance. */
const NO_FILLER = new Set(["start", "budget", "carry-on", "price", "storyboard", "broll"]);

const NO_BROLL_RE = /^no (?:b ?roll|cutaways)$/;
/** "That's way too expensive", "I'm not paying for that" */
const TOO_DEAR_RE =
  /^(?:(?:no|nope|nah|ok|okay|yeah|oh|um+|well|sorry|thanks|that's|it's|it costs|way|far|much|a bit|what) )*(?:too (?:expensive|dear|pricey|much(?: money)?)|a rip-? ?off|(?:i|we) (?:can't|cannot) afford (?:it|that|this)|i'm not paying (?:for )?(?:that|it|this)|(?:i|we) don't want to (?:pay|spend)(?: \w+){0,3}|not for (?:that|this) (?:price|money))(?: for me)?$/;

const isKind = (kind = ""): kind is QuestionKind => Object.hasOwn(NAMED_YES, kind);

/** `named`: only words that name the edit count, since another question may be meant. */
export function spokenAnswer(
  transcript: string,
  kind?: string,
  { named = false }: { named?: boolean } = {},
): Answer {
  if (!isKind(kind)) return null;
  const turn = normalize(transcript);
  const names = NAMED_YES[kind];
  if (kind === "broll" && NO_BROLL_RE.test(turn)) return "no";
  if (named && !names.split("|").some((phrase) => turn.includes(phrase))) return null;
  if (TOO_DEAR_RE.test(turn)) return "no";
  if (NO_FILLER.has(kind) && says(transcript, "ok")) return null;
  const own = `${names}|${OWN_YES[kind]}`;
  const said = answerTo(transcript, { verb: names, own, isWhole: true });
  return said === "later" ? "no" : said === "change" ? null : said;
}

// ---- Commands

export type EditCommand = "stop" | "status" | "go-on" | "open" | "start";

const EDIT = "(?:the|my|this|that) (?:video )?(?:edit|editing)";
const COMMANDS: readonly (readonly [command: EditCommand, said: RegExp])[] = [
  ["stop", whole`(?:stop|cancel|end|abort) (?:${EDIT}|editing(?: (?:the|my) video)?)`],
  [
    "status",
    whole`how(?:'s| is) ${EDIT} (?:going|doing|coming along|getting on)|is ${EDIT} (?:done|ready|finished)(?: yet)?
      |how (?:far|long) (?:is|until|does|will) ${EDIT}(?: (?:take|is done|be))?|what(?:'s| is) happening with ${EDIT}`,
  ],
  ["go-on", whole`(?:(?:go|carry) on with|continue|resume|keep going with) ${EDIT}`],
  ["open", whole`(?:open|show me) (?:the|my|this|that) (?:video )?(?:finished )?edit`],
  ["start", whole`(?:start|begin) ${EDIT}`],
];

/** Only whole turns are commands. */
export function spokenCommand(transcript: string): EditCommand | null {
  const turn = normalize(transcript);
  return COMMANDS.find(([, said]) => said.test(turn))?.[0] ?? null;
}
