/**
 * NAME     control-shape: a turn that only halts, begins or carries on something it leaves unnamed
 * PURPOSE  While the lane holds an edit, such a turn is about that edit.
 */
import {
  clausesOf,
  isNoCommand,
  isOpeningClause,
  LEAD,
  NEGATED_RE,
  norm,
  restOf,
  stopWith,
  wordsIn,
} from "./clauses.ts";

/** "hold": a soft "hang on", or a word taken back. */
export type ControlShape = "stop" | "hold" | "start" | "resume";

/**
 * Clause marks don't count as words. A turn of 22 words is still read, one of 23 gives null.
 */
const MAX_WORDS = 22;
const WORK = "job|work|task|process|run|whole thing";
const MOVIE = "video|clip|footage|recording|film|movie|vlog|cut";

/**
 * Tried from the top. A pair whose words match can still be passed over for what follows them, and
 * the next is then tried.
 */
type Shapes = readonly (readonly [shape: ControlShape, said: RegExp])[];

/**
 * Builds the patterns for one set of nouns. The object is optional, so with the work nouns alone
 * "stop the video" matches just "stop" and leaves "the video" over, which readPlace then turns
 * down.
 */
function shapesFor(nouns: string): Shapes {
  const thing = `(?:it|this|that|everything|(?:the|this|that|my) (?:${nouns}))`;
  const said = (words: string) => new RegExp(`^(?:${words})(?= |$)`);
  return [
    [
      "hold",
      said(
        "(?:hang|hold) on(?: a (?:sec|second|minute|moment))?|wait(?: a (?:sec|second|minute|moment))?|one (?:sec|second|moment)|not yet",
      ),
    ],
    [
      "resume",
      said(`(?:carry on|keep going|continue|resume|go on|unpause|restart)(?: (?:with )?${thing})?`),
    ],
    [
      "stop",
      said(
        `(?:stop|cancel|abort|halt|quit|pause|kill)(?: ${thing})?|call ${thing} off|never mind|forget it`,
      ),
    ],
    [
      "start",
      said(
        `(?:start|begin|go ahead|proceed|kick off|get started|do it|go for it)(?: (?:with )?${thing})?`,
      ),
    ],
  ];
}

const SHAPES = shapesFor(WORK);
/** Here "the video" is the edit's own name. */
const VIDEO_SHAPES = shapesFor(`${WORK}|${MOVIE}`);
/**
 * Tests the matched words, not the turn, to tell "stop the job" from a bare "stop". Only the first
 * may have more words straight after it.
 */
const WORK_END_RE = new RegExp(`(?:^| )(?:${WORK})$`);
const VIDEO_WORK_END_RE = new RegExp(`(?:^| )(?:${WORK}|${MOVIE})$`);
const MOVIE_END_RE = new RegExp(`(?:^| )(?:${MOVIE})$`);
const PLACE_RE = /^ (?:right )?(?:here|there)(?= |$)/;

/**
 * The first group keeps the clause mark, so "hang on | don't stop" becomes "hang on | stop" and
 * still splits in two.
 */
const TAKE_BACK_RE =
  /(^|\| )(?:(?:please|no|actually|and|but|so|just) )*(?:don't|do not|dont|(?:there's )?no need to|you needn't|you (?:don't|do not) need to|let's not|lets not) (?:you )?/;

export function controlShape(
  text: unknown,
  { video = false }: { video?: boolean } = {},
): ControlShape | null {
  let turn = norm(text);
  if (!turn || wordsIn(turn) > MAX_WORDS || isNoCommand(turn)) return null;
  const isTakenBack = NEGATED_RE.test(turn);
  if (isTakenBack) {
    const rest = turn.replace(TAKE_BACK_RE, "$1");
    // Gives up where the negation can't be lifted out whole. "never stop dreaming" comes back
    // unchanged, and "don't stop, don't pause" still holds a second negation after the first is
    // removed.
    if (rest === turn || NEGATED_RE.test(rest)) return null;
    turn = rest;
  }

  const clauses = clausesOf(turn);
  let found: ControlShape | null = null;
  let mayRead = true;
  for (let at = 0; at < clauses.length && mayRead; at += 1) {
    // Joins this clause to all later ones, since a stop is judged by what comes after it as well.
    const read = readPlace(clauses.slice(at).join(" | ").replace(LEAD, ""), video);
    if (read === "place") return null;
    // Must come before the stop case, or "don't stop" would return "stop" once its negation is
    // gone.
    if (isTakenBack && read) found ??= "hold";
    else if (read === "stop") return "stop";
    else if (read) found ??= read === "later" ? "hold" : read;
    // Reads on only past a remark or a soft hold. "hang on, stop" therefore ends as "stop", while
    // "go ahead, stop" stays "start".
    mayRead = isOpeningClause(clauses[at] ?? "") || (read === "hold" && !isTakenBack);
  }
  return found;
}

/** "place": the words say where the movie ends. "later": a stop that is put off. */
function readPlace(words: string, video: boolean): ControlShape | "place" | "later" | null {
  const workEnd = video ? VIDEO_WORK_END_RE : WORK_END_RE;
  for (const [shape, said] of video ? VIDEO_SHAPES : SHAPES) {
    const match = said.exec(words);
    if (!match) continue;
    const after = words.slice(match[0].length);
    if (MOVIE_END_RE.test(match[0]) && PLACE_RE.test(after)) return "place";
    const rest = restOf(after);
    // "carry on with the music louder" leaves words over and is dropped here. "stop the job when
    // it's done" goes on to stopWith, which answers "later".
    if (rest.is === "more" && !(shape === "stop" && workEnd.test(match[0]))) continue;
    const stops = shape === "stop" ? stopWith(rest) : null;
    if (stops === "later") return "later";
    if (shape === "stop" && !stops) continue;
    return shape;
  }
  return null;
}
