/**
 * NAME     editor-ops: checks the hand edits that the Edit Studio's window sends
 * PURPOSE  A page's request is rebuilt from what the edit offers, gesture by gesture, before it is priced.
 * SCOPE    readEditorOps, and gesturesOf for the words of the revision card
 */
import { MAX_OPS, type EditOp } from "#main/shared/video-wire.ts";
import { isNumber, isRecord, recordsIn, type UnknownRecord } from "#main/shared/values.ts";

/** The video engine's own words for a hand edit. */
export const LOCK_WHY = "your change";
/**
 * Takes the place of whatever reason the page sent with its trim.
 */
export const TRIM_WHY = "trimmed by hand";
export const UNSHOWN_LINE = "Captions can’t show one of those characters";
export const GESTURES = ["trim", "restore", "caption", "punch"] as const;
export type Gesture = (typeof GESTURES)[number];

const HANDLES_VERSION = 1;
/**
 * Counted in code points, so an emoji joined from two others counts as 3.
 */
const MAX_WORD = 40;
/**
 * Counted in UTF-16 units over the whole text, before it is split into words.
 */
const MAX_TEXT = 1000;
/** Seconds within which two times are equal. */
const EPS = 1e-6;
/** Control and format characters, but for the joiners that some scripts and emoji need. */
const UNSHOWN = /[\p{Cc}\p{Cf}]/gu;
/**
 * The zero-width non-joiner and joiner. Both match UNSHOWN, so holdsUnshown has to let them
 * through by name.
 */
const JOINERS = "\u200C\u200D";

export type OpsRefusal =
  | "bad-request"
  | "bad-base"
  | "no-handles"
  | "bad-ops"
  | "bad-op"
  | "not-offered"
  | "out-of-range"
  | "bad-text";

export type EditorOps =
  | { ok: true; ops: EditOp[]; gestures: Gesture[] }
  | { ok: false; why: OpsRefusal; line?: string };

interface Range {
  from: number;
  to: number;
}

/**
 * The part of the given handles that readHandles could confirm. Words are addressed by index; the
 * indexes in a caption are not checked here, so says tests each one.
 */
interface Handles {
  words: { start: number; end: number; w: string; trim: boolean; punch: boolean }[];
  cuts: (Range & { keep: boolean })[];
  captions: { n: unknown; words: unknown[] }[];
  movableZooms: ReadonlySet<unknown>;
  punchCap: number;
  /** Null when every op is offered. */
  ops: ReadonlySet<unknown> | null;
  /** The last moment of the recording that the handles show. */
  end: number;
}

/**
 * A success has no why at its top level, only inside its ops, and readEditorOps tells the two
 * shapes apart by that key.
 */
type Step = { ops: EditOp[]; gesture: Gesture } | { why: OpsRefusal; line?: string };

const refuse = (why: OpsRefusal, line?: string): Step => (line ? { why, line } : { why });

/**
 * Takes gestures off the front of the list until it is used up, and stops at the first refusal, so
 * a request is accepted whole or not at all. The returned ops are new objects built by the
 * readers.
 */
export function readEditorOps(request: unknown, given: unknown): EditorOps {
  if (!has(request, ["ops", "base"])) return { ok: false, why: "bad-request" };
  const { ops, base } = request;
  // Number.isInteger is false for strings, so "1" is refused as well as 1.5 and 0.
  if (!Number.isInteger(base) || Number(base) < 1) return { ok: false, why: "bad-base" };
  const handles = readHandles(given);
  if (!handles) return { ok: false, why: "no-handles" };
  if (!Array.isArray(ops) || ops.length === 0 || ops.length > MAX_OPS) {
    return { ok: false, why: "bad-ops" };
  }

  const rebuilt: EditOp[] = [];
  const gestures: Gesture[] = [];
  // The length of rebuilt doubles as the read position. A reader must therefore return exactly as
  // many ops as it took: two for a trim, one for a lock or a caption fix, three for a punch-in.
  // Returning fewer would read an op twice, and returning none would loop forever.
  while (rebuilt.length < ops.length) {
    const step = readGesture(ops.slice(rebuilt.length), handles);
    if ("why" in step) return { ok: false, ...step };
    rebuilt.push(...step.ops);
    gestures.push(step.gesture);
  }
  // readGesture looks up only the first op of a gesture. This covers the ops that follow it, such
  // as the lock after a trim.
  const isOffered = rebuilt.every(({ op }) => handles.ops?.has(op) ?? true);
  return isOffered ? { ok: true, ops: rebuilt, gestures } : { ok: false, why: "not-offered" };
}

/** Reads a list that was not checked. Only the handles tell a longer clip from a cut brought back. */
export function gesturesOf(given: unknown): Gesture[] {
  // Entries that are not records go first, so the look ahead by index below sees the next real op.
  const ops = (Array.isArray(given) ? given : []).filter(isRecord);
  // An edit key makes a lock a gesture of its own; without one it belongs to the op before it.
  const isPlainLock = (op: UnknownRecord | undefined) => op?.["op"] === "lock" && !("edit" in op);
  const gestures: Gesture[] = [];
  for (let at = 0; at < ops.length; at++) {
    const { op, edit } = ops[at] ?? {};
    if (op === "cut_words") {
      gestures.push("trim");
      // Skips the lock that closes the trim.
      if (isPlainLock(ops[at + 1])) at++;
    } else if (op === "lock") {
      if (edit === "cut") gestures.push("trim");
      // A kept part of a cut counts as restore here, though readEditorOps calls it trim: 5 to 6
      // out of a cut from 5 to 8 is such a case. A lock with no edit adds no gesture.
      if (edit === "keep") gestures.push("restore");
    } else if (op === "caption_fix") gestures.push("caption");
    else if (op === "zoom_remove" || op === "zoom_add") {
      gestures.push("punch");
      // Up to two skips turn zoom_remove, zoom_add and lock into one punch. A zoom_add on its own
      // still counts as one.
      if (op === "zoom_remove" && ops[at + 1]?.["op"] === "zoom_add") at++;
      if (isPlainLock(ops[at + 1])) at++;
    }
  }
  return gestures;
}

/**
 * Strict about the version and the words, lenient about the rest: a malformed cut is dropped, and
 * a missing list counts as empty.
 */
function readHandles(given: unknown): Handles | null {
  if (!isRecord(given) || given["v"] !== HANDLES_VERSION || !Array.isArray(given["words"]))
    return null;
  const words = given["words"].map((word: unknown) => {
    if (!isRecord(word)) return null;
    const { start, end, w, trim, punch } = word;
    // A word may have no length, but it can't end before it starts.
    if (!isNumber(start) || !isNumber(end) || end < start) return null;
    return {
      start,
      end,
      w: typeof w === "string" ? w : "",
      trim: trim === true,
      punch: punch === true,
    };
  });
  // One bad word voids the handles. Dropping it instead would shift the indexes by which ops and
  // captions point at words. At least one word also keeps the end below a finite number.
  if (words.length === 0 || !words.every((word) => word !== null)) return null;

  const cuts = recordsIn(given["cuts"]).flatMap(({ from, to, keep }) =>
    isNumber(from) && isNumber(to) && to > from ? [{ from, to, keep: keep === true }] : [],
  );
  const zooms = recordsIn(given["zooms"]).filter(({ move }) => move === true);
  // Without a numeric punch_cap the cap is 1, and readPunchMove wants more than 1, so a scale such
  // as 1.2 is refused.
  return {
    words,
    cuts,
    captions: recordsIn(given["captions"]).map(({ n, words: shown }) => ({
      n,
      words: Array.isArray(shown) ? shown : [],
    })),
    movableZooms: new Set(zooms.map(({ id }) => id)),
    punchCap: isNumber(given["punch_cap"]) ? given["punch_cap"] : 1,
    ops: Array.isArray(given["ops"]) ? new Set(given["ops"]) : null,
    end: Math.max(...words.map(({ end }) => end), ...cuts.map(({ to }) => to)),
  };
}

/** True when the record has every needed field, and no other but the allowed ones. */
function has(
  value: unknown,
  needed: readonly string[],
  allowed: readonly string[] = [],
): value is UnknownRecord {
  if (!isRecord(value)) return false;
  // A field set to undefined counts as absent, both for the needed fields and for the extra ones.
  const carried = Object.keys(value).filter((key) => value[key] !== undefined);
  return (
    needed.every((key) => carried.includes(key)) &&
    carried.every((key) => needed.includes(key) || allowed.includes(key))
  );
}

function readGesture(ops: readonly unknown[], handles: Handles): Step {
  const [first] = ops;
  // The wider key type lets an unchecked op name be looked up without a cast.
  const readers: ReadonlyMap<unknown, (ops: readonly unknown[], handles: Handles) => Step> =
    READERS;
  // A Map lookup finds nothing for names such as "constructor", which a plain object would
  // inherit.
  const read = isRecord(first) ? readers.get(first["op"]) : undefined;
  if (!read || !isRecord(first)) return refuse("bad-op");
  if (handles.ops && !handles.ops.has(first["op"])) return refuse("not-offered");
  return read(ops, handles);
}

/**
 * zoom_add has no entry because it is read as the second op of a punch-in; at the start of a
 * gesture it is a bad op.
 */
const READERS = new Map([
  ["cut_words", readTrim],
  ["lock", readLock],
  ["caption_fix", readCaptionFix],
  ["zoom_remove", readPunchMove],
]);

function isWordAt(at: unknown, { words }: Handles): at is number {
  return Number.isInteger(at) && Number(at) >= 0 && Number(at) < words.length;
}

/**
 * Needs the plain lock straight after the trim. The word indexes are checked before the lock,
 * since plainLock looks up its times by them.
 */
function readTrim([op, next]: readonly unknown[], handles: Handles): Step {
  if (!has(op, ["op", "first", "last"], ["why"])) return refuse("bad-op");
  const { first, last } = op;
  if (!isWordAt(first, handles) || !isWordAt(last, handles) || last < first)
    return refuse("out-of-range");
  // Both ends are included, so first 1 and last 2 check words 1 and 2. One word that can't be
  // trimmed refuses the whole span.
  if (!handles.words.slice(first, last + 1).every(({ trim }) => trim)) return refuse("not-offered");
  const lock = plainLock(next, first, last, handles);
  if (!lock) return refuse("bad-op");
  return { ops: [{ op: "cut_words", first, last, why: TRIM_WHY }, lock], gesture: "trim" };
}

/** Returns the lock over exactly these words, or null when the op is no such lock. */
function plainLock(op: unknown, first: number, last: number, handles: Handles): EditOp | null {
  const range =
    has(op, ["op", "range"], ["why"]) && op["op"] === "lock" ? rangeOf(op["range"], handles) : null;
  // The callers have checked both indexes with isWordAt, so the fallback to 0 only satisfies the
  // types.
  const from = handles.words[first]?.start ?? 0;
  const to = handles.words[last]?.end ?? 0;
  if (!range || !isSame(range.from, from) || !isSame(range.to, to)) return null;
  // Sends on the times from the handles rather than those of the page, which may differ by up to
  // EPS.
  return { op: "lock", range: { from, to }, why: LOCK_WHY };
}

const isSame = (a: number, b: number): boolean => Math.abs(a - b) <= EPS;

/**
 * Refuses rather than clamps. The range must have a length, start at 0 or later and end no later
 * than the end of the handles, give or take EPS.
 */
function rangeOf(value: unknown, { end }: Handles): Range | null {
  if (!has(value, ["from", "to"])) return null;
  const { from, to } = value;
  if (!isNumber(from) || !isNumber(to) || from < 0 || to <= from || to > end + EPS) return null;
  return { from, to };
}

function readLock([op]: readonly unknown[], handles: Handles): Step {
  // The edit field is required, so a plain lock that follows no trim or punch-in ends here as a
  // bad op.
  if (!has(op, ["op", "range", "edit"], ["why"])) return refuse("bad-op");
  const { edit } = op;
  if (edit !== "cut" && edit !== "keep") return refuse("bad-op");
  const range = rangeOf(op["range"], handles);
  if (!range) return refuse("out-of-range");
  // A cut needs no match in the handles beyond lying within the recording.
  if (edit === "cut") return { ops: [{ op: "lock", range, why: LOCK_WHY, edit }], gesture: "trim" };

  // The range has to lie inside a single cut marked keep; one that reaches across two cuts is not
  // offered.
  const cut = handles.cuts.find(
    ({ keep, from, to }) => keep && range.from >= from - EPS && range.to <= to + EPS,
  );
  if (!cut) return refuse("not-offered");
  const isWhole = isSame(range.from, cut.from) && isSame(range.to, cut.to);
  // A whole cut takes the exact times of the handles, while a part keeps the times that the page
  // sent.
  const kept = isWhole ? { from: cut.from, to: cut.to } : range;
  return {
    ops: [{ op: "lock", range: kept, why: LOCK_WHY, edit }],
    gesture: isWhole ? "restore" : "trim",
  };
}

function readCaptionFix([op]: readonly unknown[], handles: Handles): Step {
  if (!has(op, ["op", "caption", "from", "to"])) return refuse("bad-op");
  const caption = handles.captions.find(({ n }) => Number.isInteger(n) && n === op["caption"]);
  if (!caption) return refuse("out-of-range");
  // Runs before the split into words, so that this refusal can carry its line; the other text
  // refusals have none.
  if ([op["from"], op["to"]].some(holdsUnshown)) return refuse("bad-text", UNSHOWN_LINE);
  const [from, to] = [plainWords(op["from"]), plainWords(op["to"])];
  // Word counts must match, so a fix replaces words one for one: "two" can become "too" but not
  // "one two".
  if (!from || !to || from.length !== to.length) return refuse("bad-text");
  if (!says(caption, from, handles)) return refuse("not-offered");
  // Joining with single spaces turns "hello  two" into "hello two".
  const fix = { caption: Number(caption.n), from: from.join(" "), to: to.join(" ") };
  return { ops: [{ op: "caption_fix", ...fix }], gesture: "caption" };
}

function holdsUnshown(text: unknown): boolean {
  // Other types pass here and are refused by plainWords as bad text.
  if (typeof text !== "string") return false;
  return (text.match(UNSHOWN) ?? []).some((character) => !JOINERS.includes(character));
}

function plainWords(text: unknown): string[] | null {
  if (typeof text !== "string" || text.length > MAX_TEXT) return null;
  const words = text.split(/\s+/u).filter(Boolean);
  return words.length > 0 && words.every((word) => Array.from(word).length <= MAX_WORD)
    ? words
    : null;
}

/**
 * Both sides of the comparison go through this, so "hello" matches the spoken "Hello,".
 */
const folded = (word: string): string => word.toLowerCase().replace(/[^\p{L}\p{N}']+/gu, "");

function says(
  { words }: Handles["captions"][number],
  wanted: readonly string[],
  handles: Handles,
): boolean {
  const said = words.flatMap((at) =>
    isWordAt(at, handles) ? [folded(handles.words[at]?.w ?? "")] : [],
  );
  // Looks for the wanted words as an unbroken run. In hello, two, boats the words "hello two"
  // match at 0, while "hello boats" fails because two stands between them. Past the end said gives
  // undefined, which equals no word.
  return said.some((_, start) => wanted.every((word, at) => said[start + at] === folded(word)));
}

/**
 * Reads the three ops of a moved punch-in: remove the old zoom, add the new one, lock its word.
 * With one of them missing or out of order the gesture is refused.
 */
function readPunchMove([remove, add, lock]: readonly unknown[], handles: Handles): Step {
  if (!has(remove, ["op", "id"]) || typeof remove["id"] !== "string") return refuse("bad-op");
  const { id } = remove;
  if (!handles.movableZooms.has(id)) return refuse("not-offered");
  if (!has(add, ["op", "word", "scale"]) || add["op"] !== "zoom_add") return refuse("bad-op");
  const { word, scale } = add;
  if (!isWordAt(word, handles)) return refuse("out-of-range");
  if (!handles.words[word]?.punch) return refuse("not-offered");
  // The small margin absorbs rounding at the cap: with a cap of 1.3, 1.3 passes and 1.4 does not.
  // A scale of exactly 1 is refused.
  if (!isNumber(scale) || scale <= 1 || scale > handles.punchCap + 1e-9)
    return refuse("out-of-range");
  // The word is both first and last, so the lock must cover just that word.
  const held = plainLock(lock, word, word, handles);
  if (!held) return refuse("bad-op");
  return {
    ops: [{ op: "zoom_remove", id }, { op: "zoom_add", word, scale }, held],
    gesture: "punch",
  };
}
