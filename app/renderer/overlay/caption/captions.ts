/**
 * NAME     captions: shows the line that Moxel is saying
 * PURPOSE  A line that will not be heard still reaches the user.
 * SCOPE    setCaption, applyCaption, removeCaption, seedCaptionContext, shownCaption
 * NOTES    A lesson's line is a subtitle along the bottom. Any other hangs above the thing it is about.
 */
import { CAPTIONS_ON_SCREEN } from "#page/lib/common/captions.ts";
import { boxesIntersect, growBox, type Point } from "#page/lib/common/geometry.ts";
import { make } from "#page/lib/dom/make.ts";
import { placeSurfaceBox, toNativeBox } from "../coordinates.ts";
import { isLiveScene, sceneRoot } from "../page-state.ts";
import { type Placed, placedBoxes } from "../paint/placed-boxes.ts";
import { mountedScene } from "../scene/layer.ts";
import { CAP_GAP, placeBottomStack } from "./bottom-stack.ts";

const BELOW_ANCHOR = 24;
/** Strokes are known with a margin, in native pixels. */
const STROKE_MARGIN_PX = 10;
/** Moxel makes way, and a window's lines say nothing. */
const MAY_COVER: readonly Placed[] = ["moxel", "drawings", "caption"];

/** The anchor is in window points; without one the caption is a subtitle. */
let context: { sceneId: number; anchor: Point | null } | null = null;

export function seedCaptionContext(sceneId: number, anchor: Point | null): void {
  context = { sceneId, anchor };
}

export function shownCaption(): HTMLElement | null {
  return sceneRoot().querySelector(".moxel-overlay-narrate");
}

/** Without `force` the line is heard, and removes the caption so that it never trails the voice. */
export function setCaption(text: string, sceneId: number, force: boolean): void {
  const line = text.trim();
  if (!line || !isLiveScene(sceneId) || context?.sceneId !== sceneId) return;
  const shown = shownCaption();
  if (!force && !CAPTIONS_ON_SCREEN) return shown?.remove();
  const caption = shown ?? make(document, "div", { class: "moxel-overlay-narrate" });
  caption.textContent = line;
  caption.classList.toggle("is-subtitle", context.anchor === null);
  caption.removeAttribute("style");
  if (!shown) sceneRoot().append(caption);
  if (context.anchor && hangAt(caption, context.anchor)) return;
  caption.classList.add("is-subtitle");
  placeBottomStack();
}

/** Shows a line that is not part of the scene's script, always as a subtitle. */
export function applyCaption(text: string, sceneId: number, force: boolean): void {
  if (!text.trim() || !isLiveScene(sceneId)) return;
  // The main process repeats a script's line when it cannot voice it. That one stays where it is.
  if (force && shownCaption()?.textContent === text.trim()) return;
  seedCaptionContext(sceneId, null);
  setCaption(text, sceneId, force);
}

/** Leaves any other line. */
export function removeCaption(text: string): void {
  const shown = shownCaption();
  if (shown?.textContent === text.trim()) shown.remove();
}

/** Hangs above the anchor, or below it where the screen ends. Returns false if both places are taken. */
function hangAt(caption: HTMLElement, anchor: Point): boolean {
  const { offsetWidth: w, offsetHeight: h } = caption;
  const scene = mountedScene();
  const taken = scene ? placedBoxes(scene, MAY_COVER) : [];
  const at = [anchor.y - CAP_GAP - h, anchor.y + BELOW_ANCHOR]
    .map((y) => placeSurfaceBox({ x: anchor.x - w / 2, y, w, h }))
    .find((place) => {
      const box = growBox(toNativeBox({ ...place, w, h }, scene?.k ?? 1), -STROKE_MARGIN_PX);
      return !taken.some((other) => boxesIntersect(other, box));
    });
  if (!at) return false;
  caption.style.left = `${at.x + w / 2}px`;
  caption.style.top = `${at.y}px`;
  return true;
}
