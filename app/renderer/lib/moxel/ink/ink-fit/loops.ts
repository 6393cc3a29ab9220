/**
 * NAME     loops: a loop around words, or whatever marks them where no loop has room
 * PURPOSE  A mark says which words it means, and its ink lies on no other word and on no earlier
 *          mark.
 * SCOPE    loopAround, underOrTick and nestedAs, from which the fits are made
 * NOTES    pure: the same words always get the same loop, so a page can be painted again.
 */
import type { Point } from "../../script/beats/beat.ts";
import {
  boxCenter,
  boxesIntersect,
  containsBox,
  growBox,
  roundToTenth,
  unionOf,
  type Box,
} from "#page/lib/common/geometry.ts";
import { build, type BuildOptions, type MarkBeat, type MarkKind } from "../mark-kit/index.ts";
import { carried, type Page } from "./page.ts";
import { centreOf, IFnear, lineBox, markLinePoints, wordHits } from "./regions.ts";
import { isOneLine, linesRound, wordsIn } from "./words.ts";

/** Half the kit's widest line; the faint edge that it has on a light page may brush the air about a word. */
export const STROKE_HALF_PT = 1.4;
/** The painter's loops drift by 1.75 percent of their radius either way, and wobble a little. */
export const LOOP_DRIFT = 0.026;
/** Room that a loose loop starts with, and the least it can do with. */
const LOOP_START_PT = 6;
const LOOP_ROOM_PT = 3.5;
/** A loop that a scene drew is a loop to whatever comes later; any other mark is a line. */
const LOOPS: readonly (MarkKind | undefined)[] = ["ring", "oval", "box"];

function isLoop({ mark }: MarkBeat): boolean {
  return LOOPS.includes(mark);
}

/** The kit's own mark around a box. */
export function kitMark(
  kind: MarkKind,
  box: Box,
  { k, skin, viewBox }: Page,
  more: BuildOptions = {},
): MarkBeat | null {
  const options = { k, ...(skin ? { color: skin } : {}), ...(viewBox ? { viewBox } : {}), ...more };
  const [mark] = build(kind, box, options);
  return mark ? { ...mark, mark: kind } : null;
}

// ---- the loose loop -------------------------------------------------------------------------------------------------

export interface LooseLoop {
  points: Point[];
  centre: { x: number; y: number };
}

/**
 * A soft loop with round ends, as a hand draws it around a line or a paragraph. `room` is left above and below, and the
 * box's corners stay `clear` inside the round ends.
 */
function looseLoopPoints({ x, y, w, h }: Box, room: number, clear: number): LooseLoop {
  const cy = y + h / 2;
  const R = h / 2 + room;
  const reach = Math.max(room, R - Math.sqrt(Math.max(0, (R - clear) ** 2 - (h / 2) ** 2)));
  const [left, right] = [x - reach + R, x + w + reach - R];
  const bow = Math.min(0.12 * R, 0.02 * (right - left));
  const sides = Math.max(2, Math.round((right - left) / 6));
  const arcs = Math.max(8, Math.round((Math.PI * R) / 6));

  const run: Point[] = [];
  for (let i = 0; i <= sides; i++) {
    const t = i / sides;
    run.push([left + (right - left) * t, cy - R - bow * Math.sin(Math.PI * t)]);
  }
  for (let i = 1; i <= arcs; i++) {
    const angle = -Math.PI / 2 + (Math.PI * i) / arcs;
    run.push([right + R * Math.cos(angle), cy + R * Math.sin(angle)]);
  }
  for (let i = 1; i <= sides; i++) {
    const t = i / sides;
    run.push([right - (right - left) * t, cy + R + bow * Math.sin(Math.PI * t)]);
  }
  for (let i = 1; i < arcs; i++) {
    const angle = Math.PI / 2 + (Math.PI * i) / arcs;
    run.push([left + R * Math.cos(angle), cy + R * Math.sin(angle)]);
  }

  // it begins a little way along the top, runs on past its start and never quite closes
  const n = run.length;
  const from = Math.floor(n * (0.02 + 0.06 * chance({ x, y, w, h })));
  const over = Math.round(0.06 * n);
  const points = Array.from({ length: n + over + 1 }, (_, i): Point => {
    const [px, py] = run[(from + i) % n] ?? [x, y];
    const drift = 0.015 * (i / (n + over) - 0.5) * (py < cy ? 1 : -1);
    return [roundToTenth(px), roundToTenth(cy + (py - cy) * (1 + drift))];
  });
  return { points, centre: { x: (left + right) / 2, y: cy } };
}

/** One number in [0, 1) from the words' own place. */
function chance({ x, y, w }: Box): number {
  const seed =
    Math.imul(Math.round(x), 73856093) ^
    Math.imul(Math.round(y), 19349663) ^
    Math.imul(Math.round(w), 83492791);
  return ((Math.imul(seed, 1664525) + 1013904223) >>> 0) / 4294967296;
}

function loopMark(box: Box, page: Page, room: number, oneLine: boolean): MarkBeat | null {
  const look = kitMark("box", box, page);
  if (!look) return null;
  const { rx: _, ...soft } = look;
  const { points, centre } = looseLoopPoints(box, room, (STROKE_HALF_PT + 1.5) * page.k);
  return {
    ...soft,
    shape: "path",
    coords: points,
    __loop: centre,
    mark: oneLine ? "oval" : "box",
  };
}

// ---- around, under or beside ----------------------------------------------------------------------------------------

/** A ring that was asked for stays one around a thing of at most this size whose sides are nearly equal. */
const RING_MAX_PT = 64;
const RING_ASPECT = 1.25;
const TRIES = 12;

export interface Around {
  members: readonly Box[];
  /** Words that the drawn outline held: one that the line would cut comes into the loop. */
  held: ReadonlySet<Box>;
  isRing: boolean;
  /** The line height of the words that the loop is about, which may be a heading. */
  lineH: number;
}

/** A loop that crosses no other word; where none has room, the words are marked in another way. */
export function loopAround({ members, held, isRing, lineH }: Around, page: Page): MarkBeat | null {
  const { k, words } = page;
  const inside = new Set(members);
  const lines = page.placed.flatMap((mark) => {
    const box = isLoop(mark) ? null : lineBox(mark);
    return box ? [box] : [];
  });
  const taken: Box[] = [];
  const first = unionOf(members);
  if (!first) return null;
  let target = first;
  let room = LOOP_START_PT * k;
  let mayRing = isRing;
  let mark: MarkBeat | null = null;
  let isClear = false;

  for (let i = 0; i < TRIES && !isClear; i++) {
    const drawsRing: boolean = mayRing && isCompact(target, k);
    mark = drawsRing
      ? kitMark("ring", target, page)
      : loopMark(target, page, room, isOneLine(target, lineH));
    if (!mark) return null;
    const points = markLinePoints(mark);
    const drift = { centre: centreOf(mark), drift: LOOP_DRIFT };

    // lines and ticks that stand on these words already go inside the loop, never under it
    const near = growBox(target, lineH);
    const others = lines.filter((line) => !taken.includes(line));
    const crossed = wordHits(points, others, (STROKE_HALF_PT + 1.5) * k, drift)
      .flatMap((at) => others[at] ?? [])
      .filter((line) => boxesIntersect(line, near));
    if (crossed.length > 0) {
      taken.push(...crossed);
      target = unionOf([target, ...crossed]) ?? target;
      continue;
    }

    const outside = words.filter((word) => !inside.has(word));
    const touched = wordHits(points, outside, STROKE_HALF_PT * k, drift).flatMap(
      (at) => outside[at] ?? [],
    );
    const cut = touched.filter((word) => held.has(word));
    if (touched.length === 0) isClear = true;
    else if (cut.length > 0) {
      for (const word of cut) inside.add(word);
      target = unionOf([...inside, ...taken]) ?? target;
    } else if (drawsRing) mayRing = false;
    // squeezed between tight lines a loop would read as a box: the mark changes, never the loop
    else if (room <= LOOP_ROOM_PT * k) break;
    else room = Math.max(LOOP_ROOM_PT * k, 0.7 * room);
  }
  const fitted = isClear ? mark : (underOrTick(target, page) ?? mark);
  return fitted && { ...fitted, box: target, center: boxCenter(target) };
}

function isCompact({ w, h }: Box, k: number): boolean {
  const [short, long] = [Math.min(w, h), Math.max(w, h)];
  return long <= RING_MAX_PT * k && long <= RING_ASPECT * short;
}

/** A line beneath, a bracket beside or a marker across: the first whose ink touches no other word and no earlier loop. */
export function underOrTick(target: Box, page: Page): MarkBeat | null {
  const { k, words, placed } = page;
  const [half, bottom] = [STROKE_HALF_PT * k, target.y + target.h];
  const own = wordsIn(words, target, k);
  // several words may have been read as one: what of it lies beside the target is not meant either
  const others = [
    ...words.filter((word) => !own.has(word)),
    ...[...own].flatMap((word) => besides(word, target, 2 * k)),
  ];
  const loops = placed.filter(isLoop).map((mark) => markLinePoints(mark));
  const isClear = (mark: MarkBeat | null): mark is MarkBeat => {
    const points = markLinePoints(mark);
    return (
      points.length > 0 &&
      wordHits(points, others, half).length === 0 &&
      !loops.some((loop) => IFnear(points, loop, (STROKE_HALF_PT + 1.5) * k))
    );
  };
  const gap = linesRound(target, others).bot - bottom;
  const isLine = isOneLine(target, page.lineH);
  const underline = (y: number): MarkBeat | null => {
    const mark = kitMark("underline", target, page);
    return mark && { ...mark, coords: mark.coords.map(([x]): Point => [x, y]) };
  };

  // a line under a block's last line would mean that line alone
  if (isLine && gap >= 2 * (half + 2 * k)) {
    const mark = underline(Math.min(bottom + 4 * k, bottom + gap / 2));
    if (isClear(mark)) return mark;
  }
  const sides = ["left", "right"] as const;
  for (const side of target.x < 16 * k ? sides.toReversed() : sides) {
    const mark = kitMark("bracket", target, page, { side });
    if (isClear(mark)) return mark;
  }
  if (isLine && gap > 0 && Number.isFinite(gap)) {
    const mark = underline(bottom + gap / 2);
    if (isClear(mark)) return mark;
  }
  const marker = kitMark("highlight", target, page);
  return marker && { ...marker, width: Math.max(2 * k, target.h) };
}

/** What of a box lies left and right of another, when that is more than a little. */
function besides(box: Box, target: Box, little: number): Box[] {
  const left = target.x - box.x;
  const right = box.x + box.w - (target.x + target.w);
  return [
    ...(left > little ? [{ ...box, w: left }] : []),
    ...(right > little ? [{ ...box, x: target.x + target.w, w: right }] : []),
  ];
}

/** No loop in, around or across another: nested boxes read as clutter. */
export function nestedAs(mark: MarkBeat, page: Page): MarkBeat {
  const { box } = mark;
  if (!isLoop(mark) || !box) return mark;
  const { k } = page;
  const slack = 2 * k;
  const points = markLinePoints(mark);
  const apart = Math.max((STROKE_HALF_PT + 2) * k, 0.5 * page.lineH);
  const changed = (other: MarkBeat | null): MarkBeat => {
    const { center, __pageFit } = mark;
    return {
      ...(other ?? mark),
      ...carried(mark),
      box,
      ...(center ? { center } : {}),
      ...(__pageFit ? { __pageFit } : {}),
      __nested: true,
    };
  };
  for (const earlier of page.placed) {
    if (!isLoop(earlier) || !earlier.box) continue;
    if (containsBox(earlier.box, box, slack)) return changed(underOrTick(box, page));
    if (containsBox(box, earlier.box, slack)) {
      return changed(bracketOff(box, earlier, page) ?? underOrTick(box, page));
    }
    if (IFnear(points, markLinePoints(earlier), apart)) return changed(underOrTick(box, page));
  }
  return mark;
}

function bracketOff(box: Box, loop: MarkBeat, page: Page): MarkBeat | null {
  const half = STROKE_HALF_PT * page.k;
  const earlier = lineBox(loop);
  for (const side of ["left", "right"] as const) {
    const mark = kitMark("bracket", box, page, { side });
    const own = lineBox(mark);
    if (own && !(earlier && boxesIntersect(growBox(own, half), growBox(earlier, half))))
      return mark;
  }
  return null;
}
