/**
 * NAME     lane-turn: what a spoken turn is to the editing lane
 * PURPOSE  It only routes. A yes that it finds still has to be taken by the lane's own answer path.
 */
import { opens, phrases } from "#main/shared/patterns.ts";
import { isRecord, toText } from "#main/shared/values.ts";
import { editAsked } from "#main/shared/video-request/edit-asked.ts";
import { startsEdit } from "#main/shared/video-request/new-edit.ts";
import { withoutOpeners } from "../run-words/openers.ts";
import { isShowEditorWords } from "./editor-words.ts";
import { spokenTarget } from "./spoken-target.ts";

/**
 * "none" covers more than words that mean nothing here: it is also the result when the waiting
 * consent prompt is the one being answered.
 */
export interface LaneTurn {
  kind:
    | "none"
    | "show"
    | "which"
    | "answer"
    | "stop"
    | "board"
    | "status"
    | "resume"
    | "open-movie"
    | "revise";
  /** Only for "answer". */
  answer?: "yes" | "no";
}

/**
 * The lookahead demands a space or the end after the name, so a longer word that begins with it
 * stays whole.
 */
const WAKE_RE = /^(?:(?:hey|hi|ok|okay) )?moxel(?= |$)/;
/**
 * It can match the whole turn, so a bare "thanks" becomes empty, which laneTurn and
 * isChangeRequest both turn away.
 */
const POLITE_TAIL_RE = /(?:^| )(?:please|thanks|thank you|moxel|for me)$/;

/** Hyphens stay: "60-second" is one word. */
export function normalizeTurn(transcript: unknown): string {
  // Curly apostrophes have to be straightened before other signs become spaces, or "how’s it
  // going" would turn into "how s it going" and miss the status phrases. Letters outside a-z
  // become spaces too, so a turn wholly in another script ends up empty.
  let turn = (typeof transcript === "string" ? transcript : "")
    .toLowerCase()
    .replace(/[‘’]/g, "'")
    .replace(/[^a-z\d'\s-]/g, " ")
    .replace(/\s+/g, " ")
    .trim()
    .replace(WAKE_RE, "")
    .trim();
  // Each pass takes one tail off the end: "stop it for me please thanks" needs all three to become
  // "stop it".
  for (let times = 0; times < 3; times += 1) turn = turn.replace(POLITE_TAIL_RE, "").trim();
  return turn;
}

/**
 * Phrases in these lists must be written as normalizeTurn leaves a turn: lower case, straight
 * apostrophes, no polite tail.
 */
const STOP_WORDS = phrases(
  "stop|stop it|stop that|stop editing|cancel|cancel it|cancel that|stop the edit|stop the video|call it off",
);
const STATUS_WORDS = phrases(
  "how's it going|how is it going|how far are you|how far is it|is it done|is it ready|are you done|how long left" +
    "|how much longer|what are you doing|where are we",
);
const RESUME_WORDS = phrases(
  "carry on|go on|keep going|continue|resume|carry on with it|go on with it|pick it back up|carry on editing|carry on with the edit|continue the edit|resume the edit",
);
const OPEN_MOVIE_WORDS = phrases(
  "open the movie|open my movie|show me the movie|play the movie|play it|watch it|open the video|show me the video|play the video",
);
/** What only a film is asked for. Its scenes can have any name: "leave out the beach". */
const FILM_ORDER_RE = opens`(?:(?:ok|okay|yes|but|and|well) )*(?:another story|change the order|swap|take out|leave out|put back
  |(?:open|start|end) with)`;
/** Also as the answer to "Is the storyboard right?" */
const FILM_ANSWER_RE = opens`(?:(?:ok|okay|yes|no|but|and|well) )*(?:drop|remove|use)`;

// ---- Changes to a delivered edit

const MAX_WORDS = 40;
/**
 * One free word may stand before "version", and "60-second" fits because its hyphen was kept. The
 * closing lookahead stops "another edit" from matching inside "another editor".
 */
const ANOTHER_VERSION_RE =
  /^(?:(?:(?:make|do|give me|create|i want|i'd like|i need) (?:me )?)?(?:an?|another) (?:new |different |(?:[\w-]+ )?(?:shorter|longer|vertical|square) |[\w-]+ )?(?:version|cut|edit)|start over|start again|redo it|do it again)(?= |$)/;

/** `remarks`: the edit is what the user speaks of, so that any remark on it counts. */
export function isChangeRequest(transcript: string, { remarks = false } = {}): boolean {
  const turn = normalizeTurn(transcript);
  if (!turn || turn.split(" ").length > MAX_WORDS) return false;
  if (ANOTHER_VERSION_RE.test(withoutOpeners(turn))) return true;
  // This reads the raw transcript, while the length limit and the version pattern above use the
  // normalised turn.
  const ask = editAsked(transcript, { isOverEditor: true });
  if (ask === null || ask === "order") return false;
  // With `remarks` set, whatever is left counts, even words that would start a new edit. Without
  // it, a mere remark or the start of a new edit is no change.
  return remarks || (ask !== "remark" && !startsEdit(transcript));
}

/**
 * The first check that matches wins, so the order is the rule: a pending question, then stop, the
 * board, status, resume, the movie, the editor, and last a change to the delivered edit.
 */
export function laneTurn(given: unknown): LaneTurn {
  const turn = isRecord(given) ? given : {};
  const is = (flag: string) => turn[flag] === true;
  const { live: count, pending, transcript, command } = turn;
  // A count given as text, a fraction or zero means that nothing is live.
  const live = Number.isSafeInteger(count) && Number(count) > 0;
  const shows = is("editor") && isShowEditorWords(transcript);
  const hasSomething =
    live || is("interrupted") || is("delivered") || is("board") || isRecord(pending);
  // With nothing running, waiting or delivered, the only thing that words can do is open the
  // editor.
  if (!hasSomething) return { kind: shows ? "show" : "none" };
  const words = normalizeTurn(transcript);
  if (!words) return { kind: "none" };

  if (isRecord(pending)) {
    const answer = yesOrNo(turn["answer"]);
    const promptWaiting = is("promptWaiting");
    const target = spokenTarget({
      lane: answer,
      laneNamed: yesOrNo(turn["answerNamed"]),
      prompt: promptWaiting ? turn["promptAnswer"] : null,
      promptWaiting,
      cardWords: is("cardWords"),
    });
    if (target === "which") return { kind: "which" };
    // spokenTarget can also say "lane" on the strength of `answerNamed` alone. With no yes or no
    // in `answer`, the turn then goes on to the checks below, as it does for "none"; that is how
    // "stop it please" still stops a live edit while a question waits.
    if (target === "lane" && answer) return { kind: "answer", answer };
    if (target === "prompt") return { kind: "none" };
  }
  if (live && (command === "stop" || STOP_WORDS.has(words))) return { kind: "stop" };
  const isAsked = isRecord(pending) && pending["kind"] === "storyboard";
  // "Remove the beach" is about the film only while the storyboard question is open; "leave out
  // the beach" needs no question.
  const isFilmOrder = FILM_ORDER_RE.test(words) || (isAsked && FILM_ANSWER_RE.test(words));
  // This stands before the delivered check, so while a board is up, "make it shorter" changes the
  // board and not an earlier delivered edit.
  if (is("board") && (isFilmOrder || isChangeRequest(toText(transcript)))) return { kind: "board" };
  if (is("started") && (command === "status" || STATUS_WORDS.has(words))) return { kind: "status" };
  if (is("interrupted") && RESUME_WORDS.has(words)) return { kind: "resume" };
  if (is("movie") && OPEN_MOVIE_WORDS.has(words)) return { kind: "open-movie" };
  if (shows) return { kind: "show" };
  const isChange = is("delivered") && isChangeRequest(toText(transcript));
  return { kind: isChange ? "revise" : "none" };
}

function yesOrNo(value: unknown): "yes" | "no" | null {
  return value === "yes" || value === "no" ? value : null;
}
