/**
 * NAME     spoken-answer: reads a whole spoken turn as yes or no to a question about a video edit
 * PURPOSE  An answer can start an edit that costs. Words that could mean something else answer nothing.
 * NOTES    Keeps no state and never acts.
 */
import {
  answerInParts,
  answersGreeting,
  isDoubtful,
  WHOLE_YES,
} from "#main/shared/said-words/answer-parts.ts";
import { isLaughter } from "#main/shared/said-words/index.ts";
import {
  FILLER,
  isKind,
  NAMED_NO,
  NAMED_PHRASE,
  NAMED_YES,
  NO,
  NO_FILLER,
  NO_OPENERS,
  OPENERS,
  OWN_YES,
  type QuestionKind,
  YES,
} from "./answer-words.ts";
import { actOf, answerTo, says, smallWord } from "#main/shared/said-words/small-words.ts";
import { normalize, withoutWakeWord } from "./plain-turn.ts";

export { KINDS, LATER_KINDS, NAMED_PHRASE, type QuestionKind } from "./answer-words.ts";
export { normalize } from "./plain-turn.ts";

export type Answer = "yes" | "no" | null;

/** No answer is longer, and every way to split a long turn would be tried. */
const MAX_WORDS = 40;

/** "Um, yes" */
const HESITATION_RE =
  /^(?!uh uh )(?:(?:um+|uh+|hm+|oh|well) )+(?=(?:yes|yeah|yep|sure|no|nope|nah)\b)/;
/** "That's way too expensive", "I'm not paying for that" */
const TOO_DEAR_RE =
  /^(?:(?:no|oh|um+|well|sorry|thanks|that's|it's|it costs|way|far|much|a bit|what) )*(?:too (?:expensive|dear|pricey|much(?: money)?)|a rip-? ?off|(?:i|we) (?:can't|cannot) afford (?:it|that|this)|i'm not paying (?:for )?(?:that|it|this)|(?:i|we) don't want to (?:pay|spend)(?: \w+){0,3}|not for (?:that|this) (?:price|money))(?: for me)?$/;
/** "Come on, start" is said to a car. */
const ONE_WORD_RE = /^\w+(?: now)?$/;
/** "Please start it now". "Please start" may be said to a speaker, and "you can make it" to a tired child. */
const AROUND_ORDER_RE =
  /^(?:please|just|go ahead and|you can) (?=\w+ (?!now$)\w)(?!make it)| now$/g;

/** `named`: only words that name the edit count, since another question may be meant. */
export function spokenAnswer(
  transcript: string,
  kind?: string,
  options: { named?: boolean } = {},
): Answer {
  const isWholeYes = !options.named && WHOLE_YES.has(withoutWakeWord(transcript));
  if (isWholeYes && !isDoubtful(transcript)) return "yes";
  const answer =
    readAnswer(transcript, kind, options) ??
    (isKind(kind) && !options.named ? inAnyLanguage(transcript, kind) : null);
  const isOther =
    isDoubtful(transcript) || isLaughter(transcript) || answersGreeting(normalize(transcript));
  return isOther && answer === "yes" ? null : answer;
}

function inAnyLanguage(transcript: string, kind: QuestionKind): Answer {
  const [verb = ""] = NAMED_PHRASE[kind].split(" ");
  const act = actOf(verb);
  const said = answerTo(transcript, { act });
  const isFiller = !normalize(transcript) && says(transcript, "ok"); // "ठीक है"
  if (isFiller && !NO_FILLER.has(kind)) return "yes";
  // "No, make it vertical" asks for another plan, and refuses none.
  const saysMore = transcript
    .split(/[,.;:!]/)
    .some((part) => /\p{L}/u.test(part) && !answerTo(part, { act }) && !smallWord(part));
  if (said === "no" && saysMore) return null;
  return said === "later" ? "no" : said === "change" ? null : said;
}

function readAnswer(
  transcript: string,
  kind: string | undefined,
  { named = false }: { named?: boolean },
): Answer {
  const turn = normalize(transcript).replace(HESITATION_RE, "");
  const known = isKind(kind) ? kind : null;
  if (!turn) return null;

  const namesYes = (words: string) => known !== null && NAMED_YES[known].has(words);
  const namesNo = (words: string) => known !== null && NAMED_NO[known].has(words);
  if (namesYes(turn) || opens(OPENERS, turn, namesYes)) return "yes";
  if (namesNo(turn) || opens(NO_OPENERS, turn, namesNo)) return "no";
  if (named) return null;

  const isOwnYes = (words: string) =>
    known !== null && OWN_YES[known]?.has(words.replace(AROUND_ORDER_RE, "")) === true;
  const isYes = (words: string) =>
    isOwnYes(words) || (YES.has(words) && !(NO_FILLER.has(kind) && FILLER.has(words)));
  const isNo = (words: string) => {
    const [, forbidden = ""] = /^(?:don't|do not) (.+)$/.exec(words) ?? [];
    return NO.has(words) || (forbidden !== "" && isYes(forbidden));
  };
  if (isYes(turn)) return "yes";
  if (isNo(turn)) return "no";
  if (opens(OPENERS, turn, isYes)) return "yes";
  if (opens(NO_OPENERS, turn, isNo)) return "no";
  const inParts = known && answerInParts(turn, (part) => !ONE_WORD_RE.test(part) && isOwnYes(part));
  if (inParts === "yes" || inParts === "no") return inParts;
  return TOO_DEAR_RE.test(turn) && (kind === "price" || kind === "start") ? "no" : null;
}

/** True if the turn is an opener, then words that `accepts` takes. */
function opens(
  openers: ReadonlySet<string>,
  turn: string,
  accepts: (words: string) => boolean,
): boolean {
  const words = turn.split(" ");
  if (words.length > MAX_WORDS) return false;
  return words.some(
    (_, at) =>
      at > 0 && openers.has(words.slice(0, at).join(" ")) && accepts(words.slice(at).join(" ")),
  );
}

// ---- Commands

export type EditCommand = "stop" | "status" | "go-on" | "open" | "start";

const EDIT = "(?:the|my|this|that) (?:video )?(?:edit|editing)";
const COMMANDS: readonly (readonly [command: EditCommand, said: RegExp])[] = [
  ["stop", new RegExp(`^(?:stop|cancel|end|abort) (?:${EDIT}|editing(?: (?:the|my) video)?)$`)],
  [
    "status",
    new RegExp(
      `^(?:how(?:'s| is) ${EDIT} (?:going|doing|coming along|getting on)|is ${EDIT} (?:done|ready|finished)(?: yet)?` +
        `|how (?:far|long) (?:is|until|does|will) ${EDIT}(?: (?:take|is done|be))?|what(?:'s| is) happening with ${EDIT})$`,
    ),
  ],
  ["go-on", new RegExp(`^(?:(?:go|carry) on with|continue|resume|keep going with) ${EDIT}$`)],
  [
    "open",
    new RegExp(`^(?:open|show me) ${EDIT.replace("(?:edit|editing)", "(?:finished )?edit")}$`),
  ],
  ["start", new RegExp(`^(?:start|begin) ${EDIT}$`)],
];

/** Only whole turns are commands. */
export function spokenCommand(transcript: string): EditCommand | null {
  const turn = normalize(transcript);
  return COMMANDS.find(([, said]) => said.test(turn))?.[0] ?? null;
}
