/**
 * NAME     msg-balloon: one brief written line beside what it is about
 * PURPOSE  A few words lead the eye to the mark; they are read, never spoken.
 * SCOPE    paintMsgBalloon, findMsgReferent
 */
import { type Box, boxCenter, growBox, type Point } from "#page/lib/common/geometry.ts";
import { make } from "#page/lib/dom/make.ts";
import { toPoints } from "../coordinates.ts";
import { lastCursorTick } from "../cursor/live-pointer.ts";
import { clearSpot } from "../geometry/clear-spot.ts";
import { shapeAnchorPoint } from "../geometry/shape-boxes.ts";
import type { ScriptBeat } from "../intake/map-beats.ts";
import { page, sceneRoot } from "../page-state.ts";
import { placedBoxes } from "../paint/placed-boxes.ts";
import type { SceneLayer } from "../scene/layer.ts";

const STOP_WORDS = new Set(
  (
    "the a an is are of to in on it this that and or for with at its your always never here there " +
    "side when then"
  ).split(" "),
);

/** A letter keeps its case, so that side A is not the article. */
function tokens(text: string): Set<string> {
  const words = text.replaceAll(/[²³]/g, "").split(/[^\p{L}\p{M}\p{N}]+/u);
  const read = words.map((word) => (word.length === 1 ? word : word.toLowerCase()));
  return new Set(
    read.filter((word) =>
      word.length === 1 ? /[\p{Lu}\p{N}]/u.test(word) : word && !STOP_WORDS.has(word),
    ),
  );
}

/** Returns the mark or note that shares the line's most distinctive word. */
export function findMsgReferent(text: string, beats: readonly ScriptBeat[]): Point | null {
  const wanted = tokens(text);
  let best: Point | null = null;
  let longest = 0;
  for (const beat of beats) {
    const named = beat.kind === "text" ? beat.text : beat.kind === "shape" ? beat.label : "";
    for (const token of tokens(named)) {
      if (!wanted.has(token) || token.length <= longest) continue;
      const at = placeOf(beat);
      if (at) [best, longest] = [at, token.length];
    }
  }
  return best;
}

function placeOf(beat: ScriptBeat): Point | null {
  if (beat.kind === "shape") return beat.__unresolvedPlaceholder ? null : shapeAnchorPoint(beat);
  return "x" in beat ? { x: beat.x, y: beat.y } : null;
}

/** A line that names no mark is placed beside the latest one. */
export function paintMsgBalloon(
  scene: SceneLayer,
  text: string,
  drawn: readonly ScriptBeat[],
  coming: readonly ScriptBeat[],
): void {
  const { k, viewBox } = scene;
  const words = text.trim();
  if (!words) return;
  sceneRoot().querySelector(".moxel-overlay-msg")?.remove();
  const balloon = make(document, "div", { class: "moxel-overlay-msg moxel-point-msg" }, words);
  balloon.dataset["skin"] = page.residentSkin === "yellow" ? "coral" : "yellow";
  sceneRoot().append(balloon);
  shrinkToLines(balloon);

  const mark = drawn.findLast(({ kind }) => kind === "shape" || kind === "point");
  const about = findMsgReferent(words, [...drawn, ...coming]) ?? (mark ? placeOf(mark) : null);
  const pointer = lastCursorTick();
  const at = about ?? (pointer ? { x: pointer.x * k, y: pointer.y * k } : null);
  const tail = 12 * k;
  const want: Box = {
    x: (at?.x ?? viewBox.w / 2) + tail,
    y: (at?.y ?? viewBox.h / 3) + tail,
    w: balloon.offsetWidth * k,
    h: balloon.offsetHeight * k,
  };
  const blocks = placedBoxes(scene, ["drawings"]).map((it) => growBox(it, 6 * k));
  const edges = [...(page.occupancy?.edges ?? []), ...(page.occupancy?.vedges ?? [])];
  const search = { bounds: growBox({ x: 0, y: 0, ...viewBox }, -16 * k), step: 6 * k };
  // A place inside one surface is better, but not at any distance.
  const onSurface = clearSpot(want, {
    ...search,
    blocks: [...blocks, ...edges.map((edge) => growBox(edge, 4 * k))],
    reach: 150 * k,
  });
  const { dx, dy } = onSurface.clear
    ? onSurface
    : clearSpot(want, { ...search, blocks, reach: 320 * k });
  const box = { ...want, x: want.x + dx, y: want.y + dy };
  scene.chipBoxes.push(box);
  // The tail sits at the corner nearest to what the line is about.
  const centre = boxCenter(box);
  balloon.classList.toggle("is-left", at !== null && at.x > centre.x);
  balloon.classList.toggle("is-above", at !== null && at.y > box.y + box.h);
  const { x, y } = toPoints(box, k);
  balloon.style.left = `${Math.round(x)}px`;
  balloon.style.top = `${Math.round(y)}px`;
}

/** A box whose text wraps keeps its full width, however short its balanced lines are. */
function shrinkToLines(balloon: HTMLElement): void {
  const range = document.createRange();
  range.selectNodeContents(balloon);
  balloon.style.width = `${Math.ceil(range.getBoundingClientRect().width)}px`;
}
