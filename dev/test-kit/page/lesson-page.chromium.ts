/**
 * NAME     lesson-page: an overlay page on which Moxel draws by hand
 * PURPOSE  Tests of lessons, of the teaching board and of pointing watch the pencil frame by frame.
 * SCOPE    Call useLessonPage at the top of a Chromium test file. The other functions read the page.
 */
import { afterEach } from "vitest";
import type { OverlayShow, SceneBeat } from "#bridge/types/overlay.ts";
import { type Box, rectToBox } from "#page/lib/common/geometry.ts";
import { startScenes } from "#page/overlay/intake/index.ts";
import { page } from "#page/overlay/page-state.ts";
import { startPen } from "#page/overlay/pen/index.ts";
import { startLifeTeaching } from "#page/overlay/teach/index.ts";
import { useOverlayPage } from "./overlay-page.chromium.ts";
import { elapse, setReducedMotion } from "./page-time.ts";

/** The page is 1200 by 800 points, on a display with two pixels to a point. */
export const VIEW = { w: 2400, h: 1600 };

export function useLessonPage(...more: (() => void)[]) {
  const starts = [startScenes, startLifeTeaching, startPen, ...more];
  const main = useOverlayPage(starts, { width: 1200 });
  afterEach(() => setReducedMotion(false));
  return {
    main,
    /** Shows a spoken lesson, unless told otherwise, with Moxel Life on or off. */
    show: (isLifeOn: boolean, beats: SceneBeat[], of: Partial<OverlayShow> = {}) => {
      main.push("overlay:resident-life", { on: isLifeOn });
      main.push("overlay:show", { beats, viewBox: VIEW, lane: "teach", spoken: true, ...of });
    },
  };
}

export const all = (selector: string) => [
  ...document.querySelectorAll<SVGGraphicsElement>(selector),
];
export const boxOf = (element: Element): Box => rectToBox(element.getBoundingClientRect());

/** Calls `look` at every third frame until all queued drawing is over. */
export async function watch(look: () => void = () => {}): Promise<void> {
  for (let tail; tail !== page.teachQueue;) {
    tail = page.teachQueue;
    const job = { isOver: false };
    void tail.then(() => (job.isOver = true));
    do {
      await elapse(48);
      look();
    } while (!job.isOver);
  }
}
