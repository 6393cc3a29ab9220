/**
 * NAME     keep-clear: a mark of the kit drawn another way where its ink would touch a word it is not about
 * PURPOSE  An arrow comes from where there is room, a tick stands on the free side, a loop draws
 *          closer in.
 * SCOPE    keepClear, for the marks that are not refitted to words
 */
import type { Point } from "../../script/beats/beat.ts";
import { boxCenter, okBox, unionOf, type Box } from "#page/lib/common/geometry.ts";
import {
  arrowInk,
  build,
  type BuildOptions,
  type MarkBeat,
  type MarkKind,
} from "../mark-kit/index.ts";
import { carried, type FitOptions, pageOf } from "./page.ts";
import { LOOP_DRIFT, STROKE_HALF_PT, underOrTick } from "./loops.ts";
import { centreOf, markLinePoints, wordHits } from "./regions.ts";
import { wordsIn } from "./words.ts";

interface Way extends BuildOptions {
  /** Drawn as another kind: a soft box hugs where a round loop would reach too far. */
  as?: MarkKind;
}

const CLOSER: Way[] = [{}, { room: 0.75 }, { room: 0.5 }, { room: 0.25 }, { room: 0 }];
const AS_BOX = CLOSER.map((way): Way => ({ ...way, as: "box" }));
const OR_BOX: Way[] = [...CLOSER, ...AS_BOX];
const BESIDE: Way[] = [{ side: "left" }, { side: "right" }];
const FROM: Way[] = [1, 0.7, 0.45].flatMap((room) =>
  (["below", "right", "left", "above"] as const).map((from) => ({ from, room })),
);

/** The ways each kind may be drawn, the best first; a snip and a strike lie where they are meant. */
const WAYS: Readonly<Partial<Record<MarkKind, readonly Way[]>>> = {
  ring: OR_BOX,
  oval: OR_BOX,
  box: CLOSER,
  // drawn closer in, its round ends would cut the corners off the thing
  pill: [{}, ...AS_BOX],
  strip: OR_BOX,
  corners: CLOSER,
  bracket: BESIDE,
  tick: BESIDE,
  cross: BESIDE,
  arrow: FROM,
};

/** Null when the mark is clear as it is, or no other way is better. */
export function keepClear(
  beat: MarkBeat,
  words: readonly Box[],
  options: FitOptions = {},
): MarkBeat | null {
  const { mark: kind, box, __pageFit, __menu } = beat;
  if (!kind || !okBox(box) || __pageFit || __menu) return null;
  const page = pageOf(words, options);
  const { k, words: usable } = page;
  const own = wordsIn(usable, box, 2 * k);
  const others = usable.filter((word) => !own.has(word));
  const touches = (mark: MarkBeat) => touchedBy(mark, others, k);

  const parts = beat.shape === "group" ? (beat.parts ?? []) : [beat];
  const badge = parts.find((part) => part.mark === "badge");
  const drawn = parts.filter((part) => part !== badge);
  const before = drawn.reduce((sum, part) => sum + touches(part), 0);
  let best: { parts: readonly MarkBeat[]; count: number } = { parts: drawn, count: before };
  for (const way of before > 0 ? (WAYS[kind] ?? []) : []) {
    const { viewBox } = options;
    const { color, __edge: edge } = beat;
    const built = build(way.as ?? kind, box, {
      k,
      ...(viewBox ? { viewBox } : {}),
      ...(color ? { color } : {}),
      ...(edge ? { edge } : {}),
      ...way,
    });
    const count = built.reduce((sum, part) => sum + touches(part), 0);
    if (built.length > 0 && count < best.count) best = { parts: built, count };
    if (best.count === 0) break;
  }
  const text = best.count > 0 ? unionOf([...own]) : null;
  const under = text && underOrTick(text, page);
  if (under) best = { parts: [under], count: 0 };
  const moved = badge && touches(badge) > 0 ? movedBadge(badge, box, usable, k) : badge;
  if (best.parts === drawn && moved === badge) return null;

  const all = moved ? [...best.parts, moved] : best.parts;
  const [only] = all;
  if (!only || all.length > 1 || beat.shape === "group") return { ...beat, parts: all };
  return { ...only, ...carried(beat), box, center: boxCenter(box) };
}

function touchedBy(mark: MarkBeat, words: readonly Box[], k: number): number {
  if (mark.shape === "group") {
    return (mark.parts ?? []).reduce((sum, part) => sum + touchedBy(part, words, k), 0);
  }
  if (mark.style === "marker") return 0; // a marker is translucent and hides nothing
  const drift = { centre: centreOf(mark), drift: LOOP_DRIFT };
  return wordHits(inkPoints(mark, k), words, reachOf(mark, k), mark.shape === "rect" ? {} : drift)
    .length;
}

/** How far from its points a mark's ink may lie: a drawn box strays a little off its outline. */
function reachOf({ shape, r = 0 }: MarkBeat, k: number): number {
  if (shape === "dot") return r + 3 * k;
  return (shape === "rect" ? STROKE_HALF_PT + 0.8 : STROKE_HALF_PT) * k;
}

function inkPoints(mark: MarkBeat, k: number): Point[] {
  return mark.shape === "arrow" ? arrowInk(mark.coords, k).flat() : markLinePoints(mark);
}

/** A badge goes to whichever corner or side of the thing is free of words. */
function movedBadge(badge: MarkBeat, { x, y, w, h }: Box, words: readonly Box[], k: number) {
  const away = (badge.r ?? 0) + 9 * k;
  const places: Point[] = [
    [x - away, y + h / 2],
    [x + w + away, y + h / 2],
    [x + w + 4 * k, y - 4 * k],
    [x - 4 * k, y + h + 4 * k],
    [x + w + 4 * k, y + h + 4 * k],
  ];
  const free = places
    .map((at): MarkBeat => ({ ...badge, coords: [at] }))
    .find((moved) => touchedBy(moved, words, k) === 0);
  return free ?? badge;
}
