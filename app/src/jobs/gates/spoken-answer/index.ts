/**
 * NAME     spoken-answer: reads a whole spoken turn as yes or no to a question about a video edit
 * PURPOSE  An answer can start an edit that costs. Words that could mean something else answer nothing.
 * NOTES    Keeps no state and never acts.
 */
import { answerTo, says } from "#main/shared/said-words/small-words.ts";
import { whole } from "#main/shared/patterns.ts";
import { isKind, NAMED_PHRASES, NO_FILLER, OWN_YES } from "./answer-words.ts";
import { normalize } from "#main/shared/said-words/plain-turn.ts";

export type Answer = "yes" | "no" | null;

const NO_BROLL_RE = /^no (?:b ?roll|cutaways)$/;
/** "That's way too expensive", "I'm not paying for that" */
const TOO_DEAR_RE =
  /^(?:(?:no|nope|nah|ok|okay|yeah|oh|um+|well|sorry|thanks|that's|it's|it costs|way|far|much|a bit|what) )*(?:too (?:expensive|dear|pricey|much(?: money)?)|a rip-? ?off|(?:i|we) (?:can't|cannot) afford (?:it|that|this)|i'm not paying (?:for )?(?:that|it|this)|(?:i|we) don't want to (?:pay|spend)(?: \w+){0,3}|not for (?:that|this) (?:price|money))(?: for me)?$/;

/** `named`: only words that name the edit count, since another question may be meant. */
export function spokenAnswer(
  transcript: string,
  kind?: string,
  { named = false }: { named?: boolean } = {},
): Answer {
  if (!isKind(kind)) return null;
  const turn = normalize(transcript);
  const names = NAMED_PHRASES[kind];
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
