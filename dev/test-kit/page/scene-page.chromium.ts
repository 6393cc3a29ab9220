/**
 * NAME     scene-page: an overlay page that plays answers
 * PURPOSE  Tests of scenes, captions, marks and pointing show the same beats, and read the same things from the page.
 * SCOPE    Call useScenePage at the top of a Chromium test file. The other functions read the page.
 */
import { afterEach, beforeAll, vi } from "vitest";
import type { OverlayShow, SceneBeat } from "#bridge/types/overlay.ts";
import type { Point } from "#page/lib/common/geometry.ts";
import { startNarration } from "#page/overlay/caption/narration.ts";
import { startInsets } from "#page/overlay/coordinates.ts";
import { startCursor } from "#page/overlay/cursor/index.ts";
import { cursorPivot } from "#page/overlay/cursor/node.ts";
import { startScenes } from "#page/overlay/intake/index.ts";
import { sceneRoot } from "#page/overlay/page-state.ts";
import { startResident } from "#page/overlay/resident/index.ts";
import { useOverlayPage } from "./overlay-page.chromium.ts";
import { setReducedMotion } from "./page-time.ts";

/** Long enough to fly to a small shape, trace it and step aside. */
export const DRAW_MS = 3500;

interface Line {
  id?: number;
  text: string;
  prefetch?: true;
}

export function useScenePage() {
  const main = useOverlayPage([
    startInsets,
    startNarration,
    startScenes,
    startCursor,
    startResident,
  ]);
  const sentLines = () => main.sent("overlayNarrate") as Line[];
  beforeAll(() => {
    main.push("overlay:resident", { here: true });
    main.push("overlay:rest", { asleep: true }); // the idle day has timers of its own
  });
  afterEach(async () => {
    main.push("overlay:speech-end", { gen: 0 });
    main.push("overlay:clear", undefined);
    sentLines();
    Reflect.deleteProperty(window.ov, "moxelRefreshTarget");
    vi.restoreAllMocks();
    await setReducedMotion(false);
  });
  return {
    main,
    /** Shows a spoken lesson, unless told otherwise. */
    show: (beats: SceneBeat[], more: Partial<OverlayShow> = {}) => {
      const viewBox = { w: 2560, h: 1600 };
      main.push("overlay:show", { beats, viewBox, spoken: true, lane: "teach", ...more });
    },
    /** The lines sent since the last call, also those to be rendered ahead. */
    sentLines,
    said: () => sentLines().filter(({ prefetch }) => !prefetch),
    /** Sets the main process's answer to where an element is now, which may take a while. */
    answerWhere: (reply: object, ms = 0) => {
      const later = () => new Promise((done) => setTimeout(done, ms, reply));
      Object.assign(window.ov, { moxelRefreshTarget: ms > 0 ? later : async () => reply });
    },
  };
}

export const texts = (lines: readonly Line[]) => lines.map(({ text }) => text);
export const line = (text: string): SceneBeat => ({ kind: "narrate", text });
export const ring = (x: number, label = ""): SceneBeat => ({
  kind: "shape",
  shape: "circle",
  coords: [
    [x, 600],
    [x + 80, 600],
  ],
  label,
});
export const pointAt = (x: number, y: number, label: string): SceneBeat => ({
  kind: "point",
  x,
  y,
  label,
});

export const find = (selector: string) => sceneRoot().querySelector<HTMLElement>(selector);
export const strokes = () => [...sceneRoot().querySelectorAll<SVGGeometryElement>("[data-armed]")];
/** The centres of the rings painted so far, to the nearest 100 pixels. */
export function rings(): number[] {
  const centres = strokes()
    .map((stroke) => stroke.getBBox())
    .map(({ x, width }) => x + width / 2);
  return [...new Set(centres.map((x) => Math.round(x / 100) * 100))];
}
/** Where the pointing Moxel's pencil is, or null while Moxel is at home. */
export function nib(): Point | null {
  const node = sceneRoot().querySelector<SVGGElement>(".moxel-point-cursor");
  return node && cursorPivot(node);
}
export const isAway = () => document.querySelector(".moxel-resident-away") !== null;
