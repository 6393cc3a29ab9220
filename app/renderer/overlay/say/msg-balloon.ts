/**
 * NAME     msg-balloon: one brief written line beside what it is about
 * PURPOSE  A few words lead the eye to the mark; they are read, never spoken.
 * SCOPE    paintMsgBalloon, findMsgReferent
 */
import { boxOf, growBox, type Box } from "#page/lib/common/geometry.ts";
import { make } from "#page/lib/dom/make.ts";
import { skinFor } from "#page/lib/moxel/say-card/index.ts";
import { toPoints } from "../coordinates.ts";
import { clearSpot } from "../geometry/clear-spot.ts";
import type { ScriptBeat } from "../intake/map-beats.ts";
import { page, sceneRoot } from "../page-state.ts";
import { pageWords } from "../paint/page-words.ts";
import { characterBoundsPx } from "../resident/state.ts";
import { inkOf, type SceneLayer } from "../scene/layer.ts";

const STOP_WORDS = new Set(
  (
    "the a an is are of to in on it this that and or for with at its your always never here there " +
    "side when then"
  ).split(" "),
);

/** A letter keeps its case, so that side A is not the article. */
function tokens(text: string): Set<string> {
  const words = text.replaceAll(/[²³]/g, "").split(/[^A-Za-z0-9]+/);
  const read = words.map((word) => (word.length === 1 ? word : word.toLowerCase()));
  return new Set(
    read.filter((word) =>
      word.length === 1 ? /[A-Z0-9]/.test(word) : word && !STOP_WORDS.has(word),
    ),
  );
}

/** Returns the mark or note that shares the line's most distinctive word. */
export function findMsgReferent(
  text: string,
  beats: readonly ScriptBeat[],
): { x: number; y: number } | null {
  const wanted = tokens(text);
  let best: { x: number; y: number } | null = null;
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

function placeOf(beat: ScriptBeat): { x: number; y: number } | null {
  if (beat.kind === "text") return { x: beat.x, y: beat.y };
  if (beat.kind !== "shape" || beat.__unresolvedPlaceholder) return null;
  if (beat.center) return beat.center;
  const first = beat.coords[0];
  if (first && (beat.shape === "circle" || beat.shape === "ellipse"))
    return { x: first[0], y: first[1] };
  const box = boxOf(beat.coords);
  return box && { x: box.x + box.w / 2, y: box.y + box.h / 2 };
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
  balloon.dataset["skin"] = skinFor("info", page.residentSkin);
  sceneRoot().append(balloon);

  const mark = drawn.findLast(({ kind }) => kind === "shape");
  const about = findMsgReferent(words, [...drawn, ...coming]) ?? (mark ? placeOf(mark) : null);
  const { pointer } = page;
  const at = about ?? (pointer ? { x: pointer.x * k, y: pointer.y * k } : null);
  const tail = 12 * k;
  const want: Box = {
    x: (at?.x ?? viewBox.w / 2) + tail,
    y: (at?.y ?? viewBox.h / 3) + tail,
    w: balloon.offsetWidth * k,
    h: balloon.offsetHeight * k,
  };
  const character = characterBoundsPx(k);
  const { dx, dy } = clearSpot(want, {
    bounds: growBox({ x: 0, y: 0, ...viewBox }, -16 * k),
    blocks: [
      ...inkOf(scene).map((ink) => growBox(ink, 4 * k)),
      ...[...pageWords(), ...page.controls].map((word) => growBox(word, 4 * k)),
      ...(character ? [character] : []),
    ],
    step: 6 * k,
    reach: 320 * k,
  });
  const box = { ...want, x: want.x + dx, y: want.y + dy };
  scene.chipBoxes.push(box);
  const { x, y } = toPoints(box, k);
  balloon.style.left = `${Math.round(x)}px`;
  balloon.style.top = `${Math.round(y)}px`;
}
