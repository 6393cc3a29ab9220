/**
 * NAME     captions: shows the line that Moxel is saying
 * PURPOSE  A line that will not be heard still reaches the user.
 * SCOPE    setCaption, applyCaption, removeCaption, seedCaptionContext, shownCaption
 * NOTES    A lesson's line is a subtitle along the bottom. Any other hangs above the thing it is about.
 */
import { CAPTIONS_ON_SCREEN } from "#page/lib/common/captions.ts";
import { type Box, boxesIntersect, growBox, type Point } from "#page/lib/common/geometry.ts";
import { make } from "#page/lib/dom/make.ts";
import { placeSurfaceBox, toNativeBox } from "../coordinates.ts";
import { isLiveScene, page, sceneRoot } from "../page-state.ts";
import { measuredWords } from "../paint/page-words.ts";
import { mountedScene } from "../scene/layer.ts";
import { CAP_GAP, placeBottomStack } from "./bottom-stack.ts";

const TOP_ROOM = 8;
const BELOW_ANCHOR = 24;
const BELOW_MSG = 8;

/** The anchor is in window points; without one the caption is a subtitle. */
let context: { sceneId: number; anchor: Point | null } | null = null;
/** The area that the shown caption takes from the scene's labels and notes. */
let taken: { from: Box[]; area: Box } | null = null;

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
  giveAreaBack();
  if (!force && !CAPTIONS_ON_SCREEN) return shown?.remove();
  const caption = shown ?? make(document, "div", { class: "moxel-overlay-narrate" });
  caption.textContent = line;
  caption.classList.toggle("is-subtitle", context.anchor === null);
  caption.removeAttribute("style");
  if (!shown) sceneRoot().append(caption);
  if (context.anchor && hangAbove(caption, context.anchor)) return;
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
  if (shown?.textContent !== text.trim()) return;
  giveAreaBack();
  shown.remove();
}

/**
 * Hangs by its bottom edge, so that a longer line grows away from the mark. Returns false if it
 * would cover the page's words there.
 */
function hangAbove(caption: HTMLElement, anchor: Point): boolean {
  const { offsetWidth: w, offsetHeight: h } = caption;
  const box = { x: anchor.x - w / 2, y: anchor.y - CAP_GAP - h, w, h };
  if (box.y < TOP_ROOM) {
    box.y = anchor.y + BELOW_ANCHOR;
    const { msgBox } = page;
    if (msgBox && boxesIntersect(growBox(box, 4), msgBox)) box.y = msgBox.y + msgBox.h + BELOW_MSG;
  }
  const at = placeSurfaceBox(box);
  const scene = mountedScene();
  const covered = toNativeBox({ ...at, w, h }, scene?.k ?? 1);
  if (measuredWords()?.some((word) => boxesIntersect(word, covered))) return false;
  caption.style.left = `${at.x + w / 2}px`;
  caption.style.top = `${at.y}px`;
  if (scene) {
    scene.chipBoxes.push(covered);
    taken = { from: scene.chipBoxes, area: covered };
  }
  return true;
}

function giveAreaBack(): void {
  const at = taken?.from.indexOf(taken.area) ?? -1;
  if (at >= 0) taken?.from.splice(at, 1);
  taken = null;
}
