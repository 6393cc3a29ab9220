/**
 * NAME     model: the timeline's items, and what the video engine lets the user change by hand
 * NOTES    An edit without usable handles still has items. They can be chosen, but not changed.
 */
import { isRecord, recordsIn, type UnknownRecord } from "#page/lib/common/records.ts";
import type { CaptionItem, EditLayout, VideoItem } from "../edited/index.ts";
import { percentAt } from "../edited/ruler.ts";

/** A word of the recording, named by its place in the list. Times are seconds of the recording. */
export interface HandWord {
  w: string;
  start: number;
  end: number;
  /** The frame of the movie where it is said. Null when the edit leaves it out. */
  frame: number | null;
  /** It may be cut out by itself. */
  trim: boolean;
  /** A punch-in may sit on it. */
  punch: boolean;
}

interface Span {
  id: string;
  frame: number;
  start: number;
  end: number;
  /** In per cent of the movie. */
  from: number;
  to: number;
}

export interface ClipItem extends Span {
  kind: "clip";
  n: number;
  /** "0:04 to 0:09" */
  at: string;
  /** The words said in it. */
  words: readonly number[];
}

export interface CutItem {
  kind: "cut";
  id: string;
  frame: number;
  /** In per cent of the movie. */
  at: number;
  /** What was cut out of the recording. Null when the engine doesn't say. */
  from_s: number | null;
  to_s: number | null;
  kinds: readonly string[];
  /** The first and last word that was cut out. */
  words: readonly [number, number] | null;
  /** It can be brought back. */
  keep: boolean;
}

export interface PunchItem {
  kind: "punch";
  id: string;
  frame: number;
  /** In per cent of the movie. */
  at: number;
  word: number | null;
  scale: number | null;
  move: boolean;
}

export interface CaptionBlock extends Span {
  kind: "caption";
  text: string;
  label: string;
  /** The engine's number. Null when the words can't be changed. */
  n: number | null;
  words: readonly number[];
}

export type HandItem = ClipItem | CutItem | PunchItem | CaptionBlock;

export interface HandEditModel {
  editable: boolean;
  frames: number;
  /** Frames a second. */
  fps: number;
  /** The strongest punch-in. */
  cap: number;
  /** The recording's words. Empty when nothing can be changed. */
  words: readonly HandWord[];
  items: {
    /** Clips, cuts and punch-ins in the timeline's order. */
    video: readonly (ClipItem | CutItem | PunchItem)[];
    captions: readonly CaptionBlock[];
  };
  byId: ReadonlyMap<string, HandItem>;
}

interface Handles {
  words: HandWord[];
  cuts: UnknownRecord[];
  zooms: UnknownRecord[];
  captions: UnknownRecord[];
  cap: number;
}

const VERSION = 1;
/** The order of items that begin at one frame. */
const RANK = { clip: 0, cut: 1, punch: 2 } as const;
/** How far a caption may start from the engine's own time for it. */
const CAPTION_SLIP_FRAMES = 1.5;
/** A smaller zoom is no punch-in. */
const PUNCH_SCALE = 1.0001;

export function model(layout: EditLayout | null, given: unknown): HandEditModel | null {
  if (!layout?.ok || layout.frames <= 0) return null;
  const handles = readHandles(given);
  const words = handles?.words ?? [];
  const video = [
    ...clipsOf(layout, words),
    ...(handles ? cutsFrom(handles, layout) : joinsOf(layout)),
    ...(handles ? punchesFrom(handles, layout) : punchesOf(layout)),
  ].toSorted((a, b) => a.frame - b.frame || RANK[a.kind] - RANK[b.kind]);
  const captions = captionsOf(layout, handles);
  return {
    editable: handles !== null,
    frames: layout.frames,
    fps: layout.fps.exact || 25,
    cap: handles?.cap ?? 1,
    words,
    items: { video, captions },
    byId: new Map([...video, ...captions].map((item) => [item.id, item])),
  };
}

/** The main process checks a change against the same handles, and by the same rules. */
function readHandles(given: unknown): Handles | null {
  if (!isRecord(given) || given["v"] !== VERSION) return null;
  const listed = Array.isArray(given["words"]) ? given["words"] : [];
  const words = listed.flatMap(readWord);
  if (words.length === 0 || words.length < listed.length) return null;
  const cap = given["punch_cap"];
  return {
    words,
    cuts: recordsIn(given["cuts"]),
    zooms: recordsIn(given["zooms"]),
    captions: recordsIn(given["captions"]),
    cap: isFinite(cap) ? cap : 1,
  };
}

function readWord(word: unknown): HandWord[] {
  const { w, start, end, seq, trim, punch } = isRecord(word) ? word : {};
  if (!isFinite(start) || !isFinite(end) || end < start) return [];
  const frame = isRecord(seq) ? seq["start"] : null;
  return [
    {
      w: typeof w === "string" ? w : "",
      start,
      end,
      frame: isFinite(frame) ? frame : null,
      trim: trim === true,
      punch: punch === true,
    },
  ];
}

const isFinite = (value: unknown): value is number => Number.isFinite(value);
const held = (frame: number, last: number) => Math.min(Math.max(0, Math.round(frame)), last);

function clipsOf({ tracks }: EditLayout, words: readonly HandWord[]): ClipItem[] {
  const saidIn = wordFinder(words);
  return tracks.video.map(({ start, end, from, to, at }, index) => ({
    kind: "clip",
    id: `clip-${index}`,
    n: index + 1,
    frame: start,
    start,
    end,
    from,
    to,
    at,
    words: saidIn(start, end),
  }));
}

/** Finds the words between two frames. A long edit has too many to go through them all for each clip. */
function wordFinder(words: readonly HandWord[]): (start: number, end: number) => number[] {
  const said = words
    .flatMap(({ frame }, word) => (frame === null ? [] : [{ frame, word }]))
    .toSorted((a, b) => a.frame - b.frame);
  const firstAt = (frame: number) => {
    let [from, to] = [0, said.length];
    while (from < to) {
      const middle = (from + to) >> 1;
      if ((said[middle]?.frame ?? Infinity) < frame) from = middle + 1;
      else to = middle;
    }
    return from;
  };
  return (start, end) =>
    said
      .slice(firstAt(start), firstAt(end))
      .map(({ word }) => word)
      .toSorted((a, b) => a - b);
}

function cutsFrom({ cuts }: Handles, layout: EditLayout): CutItem[] {
  return cuts.flatMap(({ id, from, to, at, kinds, words, keep }): CutItem[] => {
    if (typeof id !== "string" || !isFinite(at) || !isFinite(from) || !isFinite(to)) return [];
    if (to <= from) return [];
    const frame = held(at, layout.frames);
    const [first, last, ...more]: unknown[] = Array.isArray(words) ? words : [];
    const hasWords = Number.isInteger(first) && Number.isInteger(last) && more.length === 0;
    return [
      {
        kind: "cut",
        id,
        frame,
        at: percentAt(frame, layout.frames),
        from_s: from,
        to_s: to,
        kinds: Array.isArray(kinds) ? kinds.filter((kind) => typeof kind === "string") : [],
        words: hasWords ? [Number(first), Number(last)] : null,
        keep: keep === true,
      },
    ];
  });
}

/** Without handles, a cut is where one clip meets the next. */
function joinsOf(layout: EditLayout): CutItem[] {
  return layout.tracks.video.slice(1).map(({ start }) => ({
    kind: "cut",
    id: `cut-at-${start}`,
    frame: start,
    at: percentAt(start, layout.frames),
    from_s: null,
    to_s: null,
    kinds: [],
    words: null,
    keep: false,
  }));
}

function punchesFrom({ zooms, words }: Handles, layout: EditLayout): PunchItem[] {
  return zooms.flatMap(({ id, seq, word, scale, move }): PunchItem[] => {
    if (typeof id !== "string" || !isFinite(seq)) return [];
    const frame = held(seq, layout.frames - 1);
    return [
      {
        kind: "punch",
        id,
        frame,
        at: percentAt(frame, layout.frames),
        word: isFinite(word) && words[word] ? word : null,
        scale: isFinite(scale) ? scale : null,
        move: move === true,
      },
    ];
  });
}

function punchesOf(layout: EditLayout): PunchItem[] {
  return layout.tracks.video.flatMap((clip, index): PunchItem[] => {
    if (!clip.punch) return [];
    const frame = punchFrame(clip);
    const at = percentAt(frame, layout.frames);
    return [
      { kind: "punch", id: `punch-${index}`, frame, at, word: null, scale: null, move: false },
    ];
  });
}

/** The layout counts a clip's zoom keys from its first frame. */
function punchFrame({ start, end, zoom }: VideoItem): number {
  const key = zoom?.keys.find(({ scale }) => scale > PUNCH_SCALE);
  return Math.min(Math.max(start, start + Math.round(key?.frame ?? 0)), end - 1);
}

function captionsOf(layout: EditLayout, handles: Handles | null): CaptionBlock[] {
  const taken = new Set<string>();
  return layout.tracks.captions.map((caption, index) => {
    const { start, end, from, to, label, text } = caption;
    const found = handles && handleOf(caption, layout, handles);
    let id = found ? `caption-${found.n}` : `caption-at-${start}`;
    const isTaken = taken.has(id);
    if (isTaken) id = `caption-at-${start}-${index}`;
    taken.add(id);
    const words = found && !isTaken ? found.words : [];
    return {
      kind: "caption",
      id,
      frame: start,
      start,
      end,
      from,
      to,
      text: text.replaceAll(/\s+/g, " ").trim(),
      label,
      n: found && words.length > 0 ? found.n : null,
      words,
    };
  });
}

function handleOf(
  { start }: CaptionItem,
  { fps }: EditLayout,
  { captions, words }: Handles,
): { n: number; words: number[] } | null {
  for (const { n, start: seconds, words: said } of captions) {
    if (!Number.isInteger(n) || !isFinite(seconds)) continue;
    if (Math.abs(seconds * fps.exact - start) > CAPTION_SLIP_FRAMES) continue;
    const known = (Array.isArray(said) ? said : []).filter(
      (word: unknown): word is number =>
        Number.isInteger(word) && words[Number(word)] !== undefined,
    );
    return { n: Number(n), words: known };
  }
  return null;
}
