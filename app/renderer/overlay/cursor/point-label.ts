/**
 * NAME     point-label: the speech label that Moxel holds while pointing
 * PURPOSE  Names the target in a turn that is not spoken.
 * SCOPE    makePointBalloonNode, springBalloonIn, streamCharacters, placePointLabel, dismissPointLabel
 */
import type { Point } from "#page/lib/common/geometry.ts";
import { make } from "#page/lib/dom/make.ts";
import { run } from "#page/lib/moxel/ink/teach-play/index.ts";
import { placeSurfaceBox, toNativeBox } from "../coordinates.ts";
import { isLiveScene, page, reducedMotion } from "../page-state.ts";
import { sayRelayout } from "../say/index.ts";
import type { SceneLayer } from "../scene/layer.ts";
import { pause, sceneTiming } from "../scene/timing.ts";

/** From the nib to the label's corner, in points. */
export const LABEL_OFFSET = { x: 10, y: 18 };
const SPRING = { responseS: 0.4, damping: 0.6, totalMs: 700 };

/** Hidden until `springBalloonIn`. Never in Moxel's own colour. */
export function makePointBalloonNode(): HTMLElement {
  return make(document, "div", {
    class: "moxel-point-msg moxel-point-label",
    "data-skin": page.residentSkin === "yellow" ? "coral" : "yellow",
  });
}

/** An under-damped spring: it overshoots and then wobbles back, which no easing curve can do. */
export function springBalloonIn(label: HTMLElement, sceneId: number): void {
  const { responseS, damping, totalMs } = SPRING;
  const natural = (2 * Math.PI) / responseS;
  const [decay, damped] = [damping * natural, natural * Math.sqrt(1 - damping ** 2)];
  const setScale = (scale: number) => {
    label.style.transform = `scale(${scale})`;
  };
  const timing = sceneTiming(sceneId);
  label.style.visibility = "visible";
  void run({
    ...timing,
    total: timing.reduceMotion ? 0 : totalMs,
    step(ms) {
      const t = ms / 1000;
      const swing = Math.cos(damped * t) + (decay / damped) * Math.sin(damped * t);
      setScale(1 - 0.5 * Math.exp(-decay * t) * swing);
    },
    end: () => setScale(1),
  });
}

/** Types the phrase at 30 to 60 ms a character, and calls `grown` after each. */
export async function streamCharacters(
  label: HTMLElement,
  phrase: string,
  sceneId: number,
  grown?: () => void,
): Promise<void> {
  const isInstant = reducedMotion();
  for (const piece of isInstant ? [phrase] : phrase) {
    if (!isLiveScene(sceneId)) return;
    label.textContent += piece;
    grown?.();
    if (!isInstant) await pause(30 + 30 * Math.random(), sceneId);
  }
}

/** Puts the label below and right of the nib, on the screen, and keeps cards off it. */
export function placePointLabel(label: HTMLElement, nib: Point, layer: SceneLayer): void {
  const { k, chipBoxes } = layer;
  const size = { w: label.offsetWidth, h: label.offsetHeight };
  const at = placeSurfaceBox({
    x: nib.x / k + LABEL_OFFSET.x,
    y: nib.y / k + LABEL_OFFSET.y,
    ...size,
  });
  label.style.left = `${at.x}px`;
  label.style.top = `${at.y}px`;
  if (!label.textContent) return;
  chipBoxes.splice(0, chipBoxes.length, toNativeBox({ ...at, ...size }, k));
  sayRelayout();
}

export function dismissPointLabel(label: HTMLElement): void {
  label.style.opacity = "0";
}
