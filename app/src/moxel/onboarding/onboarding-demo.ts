/**
 * NAME     onboarding-demo: the mark that Moxel draws around setup's Finish button
 * PURPOSE  A new user watches Moxel draw on the real screen.
 * SCOPE    demoTarget and buildOnboardingDemoBeats. Pure.
 */
import type { MoxelSkin } from "#bridge/types/settings.ts";
import { dipBoundsToSceneLocal } from "#main/moxel/grounding/action-scene.ts";
import { isNumber, isRecord } from "#main/shared/values.ts";
import type { Display } from "#main/shell/contract.ts";
import {
  type Box,
  growBox,
  intersectBoxes,
  okBox,
  type Rect,
  rectToBox,
  scaleOf,
  type Size,
} from "#page/lib/common/geometry.ts";
import type { Beat } from "#page/lib/moxel/script/beats/index.ts";

const DEMO_LINE = "Press this when you’re ready.";
/** The space between the button and its mark. */
const MARK_GAP_PT = 8;

export interface DemoTarget {
  /** In the display's native pixels. */
  box: Box;
  viewBox: Size;
  /** Native pixels per point. */
  k: number;
  display: Display;
}

/** `rect` comes from the page, in its own pixels. Returns null unless part of it is visible. */
export function demoTarget(page: {
  rect: unknown;
  contentBounds: Rect;
  zoom: number;
  displayFor: (rect: Rect) => Display;
}): DemoTarget | null {
  const { x, y, w, h } = isRecord(page.rect) ? page.rect : {};
  if (!isNumber(x) || !isNumber(y) || !isNumber(w) || !isNumber(h)) return null;
  const content = rectToBox(page.contentBounds);
  const zoom = scaleOf(page.zoom);
  const onDesktop = { x: content.x + x * zoom, y: content.y + y * zoom, w: w * zoom, h: h * zoom };
  const inWindow = intersectBoxes(onDesktop, content);
  if (!okBox(inWindow)) return null;
  const display = page.displayFor({
    x: Math.round(inWindow.x),
    y: Math.round(inWindow.y),
    width: Math.ceil(inWindow.w),
    height: Math.ceil(inWindow.h),
  });
  const visible = intersectBoxes(inWindow, rectToBox(display.bounds));
  if (!okBox(visible)) return null;
  const k = scaleOf(display.scaleFactor);
  const { width, height } = display.bounds;
  const viewBox = { w: Math.round(width * k), h: Math.round(height * k) };
  return { box: dipBoundsToSceneLocal(visible, display), viewBox, k, display };
}

export function buildOnboardingDemoBeats(
  demo: Omit<DemoTarget, "display"> & { skin: MoxelSkin },
): Beat[] {
  const { box, viewBox, k, skin } = demo;
  const mark = intersectBoxes(growBox(box, MARK_GAP_PT * k), { x: 0, y: 0, ...viewBox });
  if (!mark) return [];
  const [left, top] = [Math.round(mark.x), Math.round(mark.y)];
  const [right, bottom] = [Math.round(mark.x + mark.w), Math.round(mark.y + mark.h)];
  const coords = [[left, top] as const, [right, bottom] as const];
  const color = skin === "white" ? "coral" : skin; // a white line can't be seen on setup's light page
  return [
    { kind: "narrate", text: DEMO_LINE, lang: "en" },
    { kind: "shape", shape: "rect", coords, label: "", color },
    {
      kind: "point",
      x: Math.round(box.x + box.w),
      y: Math.round((top + bottom) / 2),
      label: DEMO_LINE,
    },
  ];
}
