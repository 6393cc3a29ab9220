/**
 * NAME     changes: reads a change to a delivered edit, in words or by hand
 * NOTES    Knows a few requests in English. Any other is told as something that can't be done yet.
 */
import { clockText } from "#main/editing/cards/text.ts";
import { captionLookChange } from "#main/jobs/video-options/index.ts";
import { storyParamsFromWords } from "#main/jobs/video-options/story-params.ts";
import { isRecord } from "#main/shared/values.ts";
import type { Blocked, EditParams } from "#main/shared/video-wire.ts";
import {
  type Choices,
  type HandEdits,
  keptOf,
  lengthOf,
  type Recording,
  type Removal,
  removalsOf,
} from "./edit/cuts.ts";
import { MAX_SCALE, type PunchEdits, type PunchIn } from "./edit/punch-ins.ts";
import { plainWord, sentencesOf } from "./edit/words.ts";

/**
 * Has to stay plain data, because both ways of changing it begin with structuredClone.
 */
export interface EditState {
  choices: Choices;
  hand: HandEdits;
  /** Caption texts that the user corrected. */
  fixes: { from: string; to: string }[];
  captions: boolean;
  /** The look that the captions were changed to. */
  captionLook?: string;
  punches: PunchEdits;
}

/**
 * A change in words ends as an edit or as blocked, a change by hand as an edit or as invalid.
 * `stages` names the steps to run again, in order.
 */
export type Change =
  | { edit: EditState; stages: string[] }
  | { blocked: Blocked[] }
  /** A change by hand that doesn't fit the edit. */
  | { invalid: string };

/**
 * What the delivered edit was made of. Requests are checked against it, but it isn't changed here.
 * Without `params` the edit counts as having no music.
 */
interface Edited {
  recording: Recording;
  removals: readonly Removal[];
  punchIns: readonly PunchIn[];
  params?: Pick<EditParams, "music">;
}

/**
 * From loosest to tightest. Steps to a shorter or longer edit move along this order, so a new
 * level must go in at its place.
 */
const LEVELS = ["off", "light", "medium", "heavy"] as const;
const cant = (ask: string, why: string): Change => ({ blocked: [{ ask, why }] });

/** "Louder music", "turn the music down" */
const MUSIC_LEVEL_RE =
  /\b(?:louder|quieter|softer|lower|raise|turn (?:up|down))\b.*\bmusic\b|\bmusic\b.*\b(?:louder|quieter|softer|loud|quiet|up|down)\b/;

/**
 * Tries one kind of request after another, and most of them return at once. The order matters: a
 * caption look is tried first, and a sentence to cut is looked for before the general words about
 * captions, pauses and length.
 */
export function changeInWords(edit: EditState, words: string, edited: Edited): Change {
  const { recording } = edited;
  const text = words.toLowerCase();
  // A refusal further down may come after `next` was changed. The caller's edit stays as it was.
  const next = structuredClone(edit);
  const captionLook = captionLookChange(words);
  // Choosing a look also turns the captions on. The cuts stay the same, so the draft isn't made
  // again.
  if (captionLook) {
    return { edit: { ...next, captions: true, captionLook }, stages: ["captions", "export"] };
  }
  if (!edited.params?.music && MUSIC_LEVEL_RE.test(text))
    return cant(words, "there is no music in it");
  const { choices, hand } = next;
  // Takes what follows the first "about", "where", "with" or "mention" after a cutting verb: "cut
  // the part about boats" gives "boats". "Make it shorter, about a minute" has no such verb and
  // goes on to the length below.
  const about =
    /\b(?:cut|remove|drop|take out|leave out|lose)\b.*?\b(?:about|where|with|mention\w*)\b (.+)/.exec(
      text,
    );
  if (about?.[1]) {
    const sentence = sentenceAbout(recording, about[1]);
    if (!sentence) return cant(words, "I can't find that in the recording");
    hand.cut.push({ ...sentence, why: "as you asked" });
    return { edit: next, stages: ["draft", "captions", "export"] };
  }
  const end = /\b(?:cut|remove|drop|take|leave|lose|delete)\b.*\b(first|last) sentence\b/.exec(
    text,
  );
  if (end) {
    const sentences = sentencesLeft(edited);
    const sentence = sentences.at(end[1] === "first" ? 0 : -1);
    // Cutting the one sentence left would leave nothing said.
    if (!sentence || sentences.length === 1) return cant(words, "it is all that is said");
    hand.cut.push({ ...sentence, why: "as you asked" });
    return { edit: next, stages: ["draft", "captions", "export"] };
  }
  const losesCaptions =
    /\b(?:no|without|remove|delete|drop|lose|get rid of|take (?:off|out)|turn off)\b.*\bcaptions\b/.test(
      text,
    ) || /\b(?:take|turn)\b.*\bcaptions (?:off|out|away)\b/.test(text);
  // Doesn't return yet, so "no captions and make it shorter" does both. On its own it reaches the
  // branch near the end, which leaves out the draft.
  if (losesCaptions) next.captions = false;
  if (/\b(?:keep|put back|bring back|restore)\b.*\b(?:pauses|silences)\b/.test(text)) {
    choices.pauses = false;
  } else if (/\b(?:cut|remove|take out|lose)\b.*\b(?:pauses|silences)\b/.test(text)) {
    if (choices.pauses) return cant("cutting the pauses", "the pauses are out already");
    choices.pauses = true;
  } else if (/\b(?:shorter|tighter|faster|shorten|tighten)\b/.test(text)) {
    const at = LEVELS.findIndex((level) => level === choices.clarity);
    if (at === LEVELS.length - 1) return cant("a shorter edit", "it is as tight as it can be");
    const most = lengthNamed(text);
    const lengthAt = (clarity: string) => secondsOf(recording, { ...choices, clarity }, hand);
    // The loosest level beyond the present one that is short enough. Without a named length that
    // is simply the next level, so "light" becomes "medium".
    const fits = LEVELS.slice(at + 1).find((level) => most === null || lengthAt(level) <= most);
    if (!fits) {
      // The heaviest level is the last one tried, so its length is the shortest that pauses can
      // give.
      const left = clockText(lengthAt("heavy")) ?? "";
      return cant(
        "an edit that short",
        `it still lasts ${left} at its tightest; name a part to cut`,
      );
    }
    choices.clarity = fits;
  } else if (/\b(?:longer|looser|slower)\b/.test(text)) {
    const at = LEVELS.findIndex((level) => level === choices.clarity);
    // One level looser. At "off" the index is held at 0, so it stays "off".
    choices.clarity = LEVELS[Math.max(0, at - 1)] ?? "off";
  } else if (losesCaptions) {
    return { edit: next, stages: ["captions", "export"] };
  } else return cant(words, "try “make it shorter” or “no captions”");
  return { edit: next, stages: ["draft", "captions", "export"] };
}

/** "About a minute" may be a little longer. Null for "10 seconds shorter". */
function lengthNamed(text: string): number | null {
  // "By 20 seconds" and "20 seconds shorter" say how much to lose, not how long the edit should
  // last.
  const isDifference = /\bby\b|\b(?:second|sec|minute|min)s? (?:shorter|tighter|faster)\b/.test(
    text,
  );
  const { target_s } = storyParamsFromWords(text);
  return isDifference || !target_s ? null : target_s * 1.1;
}

/**
 * Measures choices without storing them. Lengths are in frames: 1,800 frames at 25/1 are 72
 * seconds.
 */
function secondsOf(recording: Recording, choices: Choices, hand: HandEdits): number {
  const kept = keptOf(recording, removalsOf(recording, choices, hand));
  return (lengthOf(kept) * recording.rate.den) / recording.rate.num;
}

/**
 * Words too common to tell one sentence from another. "The part about the red boat" is searched
 * for as "red" and "boat".
 */
const SMALL_WORDS = new Set(
  "the a an i we you it is was say said talk talks part bit that this".split(" "),
);

/** The sentences of which the edit still plays a word. */
function sentencesLeft({ recording: { words }, removals }: Edited) {
  // Both ends of a removal's word range are included. A removal without words can't cut a
  // sentence.
  const isCut = (at: number) =>
    removals.some(({ words: cut }) => cut && cut[0] <= at && at <= cut[1]);
  return sentencesOf(words).filter(({ first, last }) =>
    words.slice(first, last + 1).some((_, at) => !isCut(first + at)),
  );
}

/**
 * The first sentence that has all the wanted words, in whatever order. If nothing but small words
 * was named, it finds none; otherwise `every` on an empty list would match the first sentence.
 */
function sentenceAbout({ words }: Recording, subject: string) {
  const wanted = subject
    .split(/\s+/)
    .map(plainWord)
    .filter((word) => word && !SMALL_WORDS.has(word));
  return sentencesOf(words).find(({ first, last }) => {
    const said = words.slice(first, last + 1).map(({ w }) => plainWord(w));
    return wanted.length > 0 && wanted.every((word) => said.includes(word));
  });
}

/**
 * All or nothing: the first change that doesn't fit drops the copy, together with the changes
 * already made to it. Later changes build on earlier ones.
 */
export function changeByHand(edit: EditState, ops: readonly unknown[], edited: Edited): Change {
  const next = structuredClone(edit);
  for (const op of ops) {
    const problem = isRecord(op) ? applyOp(next, op, edited) : "not a change";
    if (problem) return { invalid: problem };
  }
  const movesPunchIns = ops.some((op) => isRecord(op) && String(op["op"]).startsWith("zoom_"));
  const zooms = movesPunchIns ? ["zooms"] : [];
  return { edit: next, stages: ["draft", ...zooms, "captions", "export"] };
}

/**
 * Writes into the edit it is given, so it must get the copy. Returns null when the change was
 * made, or else the reason why it doesn't fit.
 */
function applyOp(
  { hand, fixes, punches }: EditState,
  op: Record<string, unknown>,
  { recording, removals, punchIns }: Edited,
): string | null {
  const { words } = recording;
  const isWord = (at: unknown): at is number =>
    typeof at === "number" && Number.isInteger(at) && words[at] !== undefined;
  const { first, last, removal_id, keep_ms, range, edit, from, to, id, word, scale } = op;
  const why = typeof op["why"] === "string" ? op["why"] : "your change";
  const removal = removals.find(({ id }) => id === removal_id);
  switch (op["op"]) {
    case "cut_words":
      if (!isWord(first) || !isWord(last) || last < first) return "those words are not there";
      hand.cut.push({ first, last, why });
      return null;
    // Sentences are counted from 0 and stored as a range of words, the form that the other cuts
    // have. A number that isn't there finds no sentence and is refused.
    case "cut_sentences": {
      const sentences = sentencesOf(words);
      const [start, end] = [sentences[Number(first)], sentences[Number(last)]];
      if (!start || !end || end.last < start.first) return "those sentences are not there";
      hand.cut.push({ first: start.first, last: end.last, why });
      return null;
    }
    case "restore":
      if (!removal) return "that cut is not there";
      hand.restored.push(removal.id);
      return null;
    case "tighten_pause":
      if (removal?.kind !== "pause" || typeof keep_ms !== "number")
        return "that pause is not there";
      // Comes in milliseconds and is kept in seconds: 250 becomes 0.25. A later change to the same
      // pause replaces the earlier one.
      hand.tightened[removal.id] = keep_ms / 1000;
      return null;
    case "lock": {
      if (!isRecord(range)) return "that stretch is not there";
      if (edit === undefined) return null; // nothing here changes a locked stretch by itself
      const [at, end] = [Number(range["from"]), Number(range["to"])];
      // A word counts when it lies within the stretch, give or take 0.05 seconds. For 2 to 3, a
      // word from 1.96 to 3.04 is in, and one that starts at 1.9 is not.
      const inside = words.flatMap((word, index) =>
        word.start >= at - 0.05 && word.end <= end + 0.05 ? [index] : [],
      );
      if (edit === "keep") {
        // An overlap is enough to bring a cut back whole. One that merely touches the stretch
        // stays cut.
        const brought = removals.filter((cut) => cut.from < end && cut.to > at);
        hand.restored.push(...brought.map(({ id }) => id));
        return brought.length > 0 ? null : "nothing is cut there";
      }
      const [start, stop] = [inside[0], inside.at(-1)];
      // Compared with undefined because 0 is the index of the first word.
      if (start === undefined || stop === undefined) return "no words are said there";
      hand.cut.push({ first: start, last: stop, why });
      return null;
    }
    case "caption_fix":
      if (typeof from !== "string" || typeof to !== "string") return "that caption is not there";
      fixes.push({ from, to });
      return null;
    case "zoom_remove": {
      const punchIn = punchIns.find((one) => one.id === id);
      if (!punchIn) return "that punch-in is not there";
      // Punch-ins are matched by their word, since `added` holds no ids. The word is noted in
      // `removed` whether or not the user had added it.
      punches.added = punches.added.filter((one) => one.word !== punchIn.word);
      punches.removed.push(punchIn.word);
      return null;
    }
    case "zoom_add":
      // A scale of 1 would enlarge nothing, so it has to be above 1 and at most MAX_SCALE.
      if (!isWord(word) || typeof scale !== "number" || scale <= 1 || scale > MAX_SCALE)
        return "a punch-in can't go there";
      punches.added.push({ word, scale });
      return null;
    default:
      return "this edit has nothing of that kind";
  }
}
