/**
 * NAME     page-fit: turns a scene's shapes into the beats to paint
 * PURPOSE  A ring hugs the words that it means, whether they are the page's or the scene's own.
 * SCOPE    planSceneInk makes a scene's ink known before it is drawn; fitOwnInkMark returns a shape as it is
 *          to be painted.
 */
import { attempt } from "#page/lib/common/attempt.ts";
import { type Box, boxesIntersect } from "#page/lib/common/geometry.ts";
import { fitMark } from "#page/lib/moxel/ink/ink-fit/index.ts";
import { isFieldRole, type MarkBeat } from "#page/lib/moxel/ink/mark-kit/index.ts";
import { asMark, type ShownBeat } from "#page/lib/moxel/ink/teach-style.ts";
import { markAreasOf } from "../geometry/chip-spots.ts";
import { clearOfNeighbours } from "../geometry/neighbours.ts";
import { stampOccupancyBox } from "../geometry/occupancy.ts";
import { fitMarkToInk, NOTE_FONT_PT, ownInkMarks, ownInkMarkTargets } from "../geometry/own-ink.ts";
import { areaRegionsOf } from "../geometry/regions.ts";
import { beatBox, strokeBoxesForShape, strokeBoxesFromBeats } from "../geometry/shape-boxes.ts";
import { pieces } from "../registry.ts";
import { page } from "../page-state.ts";
import type { InkBeat, SceneLayer } from "../scene/layer.ts";
import { decideInkClean, isFreeShape } from "./clean-ink.ts";
import { skinOfColor } from "./ink-palette.ts";
import { measuredWords } from "./page-words.ts";

/** A fit, with everything that it depends on. */
interface Fit {
  words: readonly Box[];
  edges: readonly Box[] | null | undefined;
  asked: string;
  clean: boolean;
  out: InkBeat;
}
const fits = new WeakMap<InkBeat, Fit>();

interface Plan {
  beats: readonly ShownBeat[];
  /** The shapes that were handed out for painting, with their fitted forms. They are never fitted again. */
  readonly begun: Map<InkBeat, InkBeat>;
}
const plans = new WeakMap<SceneLayer, Plan>();

function planOf(layer: SceneLayer): Plan {
  const plan = plans.get(layer) ?? { beats: [], begun: new Map() };
  plans.set(layer, plan);
  return plan;
}

/**
 * Decides the scene's look and records where its shapes will land. Call it with all of the scene's
 * beats whenever they grow, and without any when the page's words or edges arrive.
 */
export function planSceneInk(layer: SceneLayer, beats = planOf(layer).beats): void {
  const { k, strokeBoxes, marks, markAreas, regions } = layer;
  const plan = planOf(layer);
  plan.beats = beats;
  decideInkClean(layer, beats);

  const begun = new Set<InkBeat | undefined>(plan.begun.values());
  keepOnly(marks, (mark) => begun.has(mark));
  keepOnly(strokeBoxes, (box) => !box.ownMark && (!box.planned || begun.has(box.planned)));
  strokeBoxes.push(
    ...strokeBoxesFromBeats(beats, {
      k,
      lane: page.showLane,
      lifeTeaching: attempt(() => pieces.lifeTeachOn?.()) === true,
      skip: new Set(plan.begun.keys()),
      ownMarks: ownInkMarks(beats, NOTE_FONT_PT * k),
      fitOf: (beat) => pageFitted(layer, beat),
    }),
  );
  markAreas.splice(0, Infinity, ...markAreasOf([...beats, ...marks]));
  const shapes = beats.flatMap((beat) =>
    beat.kind === "shape" ? (plan.begun.get(beat) ?? pageFitted(layer, beat)) : [],
  );
  regions.splice(0, Infinity, ...areaRegionsOf(shapes));
}

/** Returns the beat to paint for a shape of the scene. */
export function fitOwnInkMark(layer: SceneLayer, raw: InkBeat): InkBeat {
  const { k, strokeBoxes, look } = layer;
  const isOnOwnInk = strokeBoxes.some(({ ownMark }) => ownMark === raw);
  const fitted = isOnOwnInk
    ? (attempt(() => aroundNotes(layer, raw)) ?? raw)
    : pageFitted(layer, raw);
  planOf(layer).begun.set(raw, fitted);
  if (!isOnOwnInk) return fitted;

  keepOnly(strokeBoxes, ({ ownMark }) => ownMark !== raw);
  for (const box of strokeBoxesForShape(fitted, undefined, { k, ownRadius: look.ownRadius })) {
    strokeBoxes.push({ ...box, planned: fitted });
    stampOccupancyBox(page.occupancy, box);
  }
  return fitted;
}

/** Returns the fitted shape that the script draws directly before a note, if there is one. */
export function shapeBefore(layer: SceneLayer, note: ShownBeat): InkBeat | null {
  const { beats, begun } = planOf(layer);
  const inks = beats.filter(({ kind }) => kind === "shape" || kind === "text");
  const before = inks[inks.indexOf(note) - 1];
  return (before?.kind === "shape" && begun.get(before)) || null;
}

function aroundNotes({ k, inkTexts }: SceneLayer, raw: InkBeat): InkBeat {
  const fontPx = NOTE_FONT_PT * k;
  const notes = inkTexts.map(({ beat }) => beat);
  const boxes = ownInkMarkTargets(raw, notes, fontPx).flatMap((i) => inkTexts[i]?.box ?? []);
  const fitted = fitMarkToInk(raw, boxes, fontPx);
  const box = fitted.shape === "rect" && !fitted.rx ? beatBox(fitted) : null;
  return box ? { ...fitted, rx: Math.min(box.w, box.h) / 2 } : fitted;
}

/** Returns a shape fitted to the page's words, its exact form on a clean page, or the shape itself. */
export function pageFitted(layer: SceneLayer, beat: InkBeat): InkBeat {
  const { look, marks } = layer;
  if (look.lesson || beat.__unresolvedPlaceholder) return beat;
  const inputs = {
    words: measuredWords() ?? NO_WORDS,
    edges: page.occupancy?.edges,
    asked: page.showAsked,
    clean: look.cleanInk,
  };
  const known = fits.get(beat);
  const isCurrent =
    known?.words === inputs.words &&
    known.edges === inputs.edges &&
    known.asked === inputs.asked &&
    known.clean === inputs.clean;
  if (known && !isCurrent) keepOnly(marks, (mark) => mark !== known.out);
  const out = isCurrent ? known.out : (attempt(() => fitToPage(layer, beat, inputs)) ?? beat);
  fits.set(beat, { ...inputs, out });
  if (out.mark && !marks.includes(out)) marks.push(out);
  return out;
}

const NO_WORDS: readonly Box[] = [];

function fitToPage(
  { k, viewBox, marks }: SceneLayer,
  beat: InkBeat,
  { words, asked, clean }: Omit<Fit, "out">,
): InkBeat {
  const skin = skinOfColor(beat.color);
  const meant = words.filter((word) => !isTypedInto(beat, word));
  const fitted = fitMark(beat, meant, { k, viewBox, asked, skin, clean, placed: marks });
  if (isFreeShape(fitted)) return (clean && asMark({ ...fitted, color: skin })) || fitted;
  const edges = [...(page.occupancy?.edges ?? []), ...(page.occupancy?.vedges ?? [])];
  return clearOfNeighbours(fitted, { k, viewBox, words, edges, controls: page.controls });
}

/** True for the text of a marked field. The outline goes around the field, not around its placeholder. */
function isTypedInto({ __role, mark, box }: MarkBeat, word: Box): boolean {
  const isAboutText = mark === "underline" || mark === "highlight";
  return !!box && !isAboutText && isFieldRole(__role) && boxesIntersect(word, box);
}

function keepOnly<Item>(list: Item[], isKept: (item: Item) => boolean): void {
  list.splice(0, Infinity, ...list.filter(isKept));
}
