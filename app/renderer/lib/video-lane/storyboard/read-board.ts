/**
 * NAME     read-board: rebuilds a film's storyboard and its pictures field by field
 * PURPOSE  A bad part is left out. Without its hash, a storyboard could not be approved, and is refused.
 */
import { isRecord, type UnknownRecord } from "../../common/records.ts";
import { RUN_ID, SET_HASH } from "../edit-rules.ts";
import { isLocalPicture, listOf, numberIn, oneLine } from "../text.ts";

/** The names of shots, clips, chapters, storylines and sheets. */
export const ID = /^[A-Za-z0-9.-]{1,32}$/;
/**
 * Allows the underscore, which ID does not. opFor tests a swap with the same pattern, so a slot
 * that was read here can be sent back.
 */
export const SLOT = /^[A-Za-z0-9_.-]{1,32}$/;
export const SONG = /^song-[0-9a-f]{12}$/;
/**
 * The keys are the values that readSettings and opFor accept, and the words are what the menu
 * shows. The order here is the order of the options.
 */
export const ASPECTS = new Map([
  ["16:9", "Widescreen"],
  ["9:16", "Vertical"],
  ["both", "Both"],
]);
export const LOOKS = new Map([
  ["none", "As shot"],
  ["film", "Film look"],
]);
const MAX_ROWS = 24;
/**
 * Rows past MAX_ROWS are dropped, but tiles past this number make readRows refuse the storyboard.
 */
const MAX_TILES = 120;
/** What is wrong with a clip that was left out. */
const SKIP_WORDS: ReadonlyMap<unknown, string> = new Map([
  ["shaky", "shaky"],
  ["blurry", "blurry"],
  ["dark", "too dark"],
  ["clipped", "blown out"],
  ["handling", "handling"],
  ["duplicate", "copies"],
  ["obstruction", "covered"],
  ["too-short", "too short"],
  ["protected", "protected"],
  ["unreadable", "unreadable"],
]);

export interface Tile {
  slot: string;
  shot: string;
  /**
   * Null when no usable length was given. The tile then shows no time.
   */
  secs: number | null;
  reason: string;
  must_have: boolean;
  /** Other shots that fit here. */
  alternates: string[];
}
export interface Chapter {
  title: string | null;
  tiles: Tile[];
}
export interface Board {
  runId: string;
  state: string | null;
  hash: string;
  /** The storyline shown. */
  plan: string | null;
  label: string | null;
  logline: string | null;
  /** How each event feels, from -5 to 5. */
  curve: number[];
  clock: {
    kind: "song" | "loops" | "phrase";
    length_s: number;
    bpm: number | null;
    bars: number;
    sections: { label: string; s: number; e: number }[];
  };
  rows: Chapter[];
  quotes: string[];
  footage: { used_s: number; raw_s: number; ratio: number | null } | null;
  cameras: { id: string; model: string | null; encoding: string }[];
  blocked: { ask: string; why: string }[];
  /**
   * Either one named shot, which can be added back, or a number of clips that share a reason. The
   * presence of count tells the two apart.
   */
  skipped: ({ shot: string; why: string } | { why: string; count: number })[];
  candidates: string[];
  songs: string[];
  music: string;
  settings: { target_s: number | null; aspect: string; look: string };
  /** The price of the change that the board holds, in agent messages. */
  change: number | null;
}

/**
 * Gives null for a bad id, which callers turn into an empty list inside flatMap so that the entry
 * disappears.
 */
const idOf = (value: unknown): string | null =>
  typeof value === "string" && ID.test(value) ? value : null;
/**
 * Cuts before it filters, so a bad entry still uses up a place: with a max of 3 and one bad entry
 * among the first three, two come back and the fourth is not looked at.
 */
const recordsIn = (value: unknown, max: number): UnknownRecord[] =>
  listOf(value).slice(0, max).filter(isRecord);
const lineOr = (value: unknown, max: number): string | null => oneLine(value, max) || null;

/**
 * Returns null when the reply is not ok, when the run id, the board or its hash is unusable, or
 * when there are too many tiles. Any other bad field falls back to null, an empty list or a
 * default, so the rest can still be drawn.
 */
export function readBoard(given: unknown): Board | null {
  // A reply that is not a record leaves these four undefined, and the test below then refuses it.
  const { ok, runId, state, board } = isRecord(given) ? given : {};
  if (ok !== true || typeof runId !== "string" || !RUN_ID.test(runId) || !isRecord(board))
    return null;
  const { hash, plan, label, logline, curve, candidates, songs, change } = board;
  const rows = readRows(board["rows"]);
  // An empty list of rows is truthy and passes. Just the null from readRows is refused here.
  if (typeof hash !== "string" || !SET_HASH.test(hash) || !rows) return null;
  return {
    runId,
    state: typeof state === "string" ? state : null,
    hash,
    plan: idOf(plan),
    label: lineOr(label, 80),
    logline: lineOr(logline, 160),
    curve: recordsIn(curve, 200)
      .filter(({ event }) => idOf(event))
      .map(({ valence }) => numberIn(valence, -5, 5))
      .filter((valence) => valence !== null),
    clock: readClock(board["clock"]),
    rows,
    quotes: readQuotes(board["quotes"]),
    footage: readFootage(board["footage"]),
    cameras: recordsIn(board["cameras"], 16).flatMap(({ id, model, encoding }) => {
      const camera = idOf(id);
      if (!camera) return [];
      return [
        { id: camera, model: lineOr(model, 30), encoding: oneLine(encoding, 20) || "unknown" },
      ];
    }),
    blocked: recordsIn(board["blocked"], 8)
      .map(({ ask, why }) => ({ ask: oneLine(ask, 60), why: oneLine(why, 120) }))
      .filter(({ why }) => why),
    skipped: recordsIn(board["skipped"], 40).flatMap(readSkipped),
    candidates: recordsIn(candidates, 3).flatMap(({ id }) => idOf(id) ?? []),
    songs: listOf(songs).filter(isSong).slice(0, 3),
    music: musicOf(board["music"]),
    settings: readSettings(board["settings"]),
    change: isRecord(change) ? numberIn(change["credits"], 0, 100_000) : null,
  };
}

const isSong = (value: unknown): value is string => typeof value === "string" && SONG.test(value);

function readRows(given: unknown): Chapter[] | null {
  const rows = recordsIn(given, MAX_ROWS)
    .map(({ title, tiles }) => ({
      title: lineOr(title, 40),
      tiles: listOf(tiles).filter(isRecord).flatMap(readTile),
    }))
    .filter(({ tiles }) => tiles.length > 0);
  // Counted after bad tiles and empty chapters are gone: 120 tiles pass and 121 refuse the
  // storyboard.
  return rows.flatMap(({ tiles }) => tiles).length <= MAX_TILES ? rows : null;
}

function readTile({ slot, shot, secs, reason, must_have, alternates }: UnknownRecord): Tile[] {
  const id = idOf(shot);
  // A tile needs both names, because its controls send them back: the slot for a swap, the shot
  // for keeping or leaving out.
  if (!id || typeof slot !== "string" || !SLOT.test(slot)) return [];
  // Nothing but a literal true marks a tile as kept. Bad alternates are removed before the cut to
  // two, so they take no place.
  return [
    {
      slot,
      shot: id,
      secs: numberIn(secs, 0, 600),
      reason: oneLine(reason, 100),
      must_have: must_have === true,
      alternates: listOf(alternates)
        .flatMap((other) => idOf(other) ?? [])
        .slice(0, 2),
    },
  ];
}

function readClock(given: unknown): Board["clock"] {
  const { kind, length_s, bpm, bars, sections } = isRecord(given) ? given : {};
  // An unknown kind becomes phrase, and a length or number of bars that cannot be read becomes 0.
  // The page treats those values as having no music strip or no bar marks, so the clock itself is
  // never null.
  return {
    kind: kind === "song" || kind === "loops" ? kind : "phrase",
    length_s: numberIn(length_s, 0, 7200) ?? 0,
    bpm: numberIn(bpm, 20, 400),
    bars: Number.isInteger(bars) ? (numberIn(bars, 0, 5000) ?? 0) : 0,
    sections: recordsIn(sections, 40).flatMap(({ label, s, e }) => {
      const [from, to] = [numberIn(s, 0, 7200), numberIn(e, 0, 7200)];
      // A section from 10 to 10, or one that runs backwards, would have no width on the strip and
      // is left out.
      const isSpan = from !== null && to !== null && to > from;
      return isSpan ? [{ label: oneLine(label, 16), s: from, e: to }] : [];
    }),
  };
}

function readQuotes(given: unknown): string[] {
  // The ids decide which quotes are read, but are not returned. The limit of eight applies before
  // empty quotes are removed, so fewer may remain.
  return Object.entries(isRecord(given) ? given : {})
    .filter(([id]) => ID.test(id))
    .slice(0, 8)
    .map(([, quote]) => oneLine(isRecord(quote) ? quote["text"] : "", 160))
    .filter(Boolean);
}

function readFootage(given: unknown): Board["footage"] {
  if (!isRecord(given)) return null;
  return {
    used_s: numberIn(given["used_s"], 0, 1e6) ?? 0,
    raw_s: numberIn(given["raw_s"], 0, 1e7) ?? 0,
    ratio: numberIn(given["ratio"], 0, 1e6),
  };
}

function readSkipped({ shot, why, reason, count }: UnknownRecord): Board["skipped"] {
  const id = idOf(shot);
  // A usable shot id comes first, and any count beside it is ignored. Its reason is free text,
  // while a group needs a reason listed in SKIP_WORDS.
  if (id) return [{ shot: id, why: oneLine(why, 60) }];
  const word = SKIP_WORDS.get(reason);
  // isInteger does not narrow the type of count, hence the calls of Number. They change no value
  // here.
  return word && Number.isInteger(count) && Number(count) > 0
    ? [{ why: word, count: Number(count) }]
    : [];
}

function musicOf(given: unknown): string {
  const ref = isRecord(given) ? given["ref"] : null;
  return isSong(ref) || ref === "loops" ? ref : "none";
}

function readSettings(given: unknown): Board["settings"] {
  const { target_s, aspect, look } = isRecord(given) ? given : {};
  // The range is wider than the lengths on offer, so a film of 45 seconds keeps its length and the
  // menu adds an option for it.
  return {
    target_s: numberIn(target_s, 15, 1200),
    aspect: typeof aspect === "string" && ASPECTS.has(aspect) ? aspect : "both",
    look: typeof look === "string" && LOOKS.has(look) ? look : "none",
  };
}

// ---- Pictures

export interface Thumbs {
  sheets: ReadonlyMap<string, { src: string; width: number | null; height: number | null }>;
  /**
   * The sheet named by a tile is a key of sheets, and box holds left, top, width and height in the
   * order that cropOf unpacks.
   */
  tiles: ReadonlyMap<string, { sheet: string; box: number[] }>;
}

/**
 * Without ok both maps are empty, and cropOf then returns null for each shot. The storyboard can
 * be drawn without its pictures.
 */
export function readThumbs(given: unknown): Thumbs {
  const { ok, sheets, tiles } = isRecord(given) ? given : {};
  const entries = (value: unknown) =>
    Object.entries(ok === true && isRecord(value) ? value : {}).flatMap(([id, it]) =>
      ID.test(id) && isRecord(it) ? [[id, it] as const] : [],
    );
  // Sheets are read before tiles, because a tile counts only if its sheet was accepted. Leaving
  // out a sheet leaves out its tiles too.
  const pictures = new Map(
    entries(sheets).flatMap(([id, { src, width, height }]) => {
      if (!isLocalPicture(src)) return [];
      // A size that is null here makes cropOf use the width or height of the tile's own box
      // instead.
      const size = { width: numberIn(width, 1, 10_000), height: numberIn(height, 1, 10_000) };
      return [[id, { src, ...size }] as const];
    }),
  );
  return {
    sheets: pictures,
    tiles: new Map(
      entries(tiles).flatMap(([shot, { sheet, box }]) => {
        const sides = listOf(box)
          .map((side) => numberIn(side, 0, 10_000))
          .filter((side) => side !== null);
        const isWhole = typeof sheet === "string" && pictures.has(sheet) && sides.length === 4;
        // Both lengths must be 4. Otherwise a box of five with one bad entry would shrink to four
        // numbers and pass with its sides shifted.
        return isWhole && listOf(box).length === 4 ? [[shot, { sheet, box: sides }] as const] : [];
      }),
    ),
  };
}
