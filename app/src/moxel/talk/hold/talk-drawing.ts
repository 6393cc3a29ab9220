/**
 * NAME     talk-drawing: the area that the user drags over while holding the talk chord
 * PURPOSE  "What is this?" is answered about that area.
 * SCOPE    createHoldDrawing. The overlay page runs the drag and reports its rectangles at the release.
 */
import {
  isUsableRegion,
  type RegionBox,
  strokesBounds,
} from "#main/moxel/grounding/region-select.ts";
import type { TalkDrawing } from "#main/overlay/ipc/draw.ts";
import { type Deferred, deferred, withTimeout } from "#main/shared/async.ts";
import type { Clock } from "#main/shared/clock.ts";
import { attempt } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";

const log = createLog("talk");

/** A page whose session has been cancelled never reports. The wait runs beside the transcription. */
const REPORT_WAIT_MS = 400;

export interface HoldDrawing extends TalkDrawing {
  start(): void;
  /** Ends the drag. Returns a function that pins what was drawn, if anything, and never rejects. */
  end(): (isStale: () => boolean) => Promise<void>;
}

interface Deps {
  clock: Pick<Clock, "after">;
  /** Returns false if the overlay cannot take a drag now. */
  startSession: () => boolean;
  endSession: () => void;
  /** The primary display, in native pixels. */
  limits: () => { maxW: number; maxH: number };
  crop: (box: RegionBox) => Promise<string | null>;
  pin: (picture: string, box: RegionBox) => void;
}

export function createHoldDrawing(deps: Deps): HoldDrawing {
  let isDrawing = false;
  let report: Deferred<readonly unknown[]> | null = null;

  async function drawnArea(): Promise<{ picture: string; box: RegionBox } | null> {
    const own = deferred<readonly unknown[]>();
    report = own;
    attempt(deps.endSession);
    const areas = await withTimeout(deps.clock, REPORT_WAIT_MS, own.promise);
    if (report === own) report = null;
    const box = strokesBounds(areas, deps.limits());
    if (!isUsableRegion(box)) return null;
    const picture = await deps.crop(box);
    return picture ? { picture, box } : null;
  }

  return {
    active: () => isDrawing || report !== null,
    take: (areas) => report?.resolve(areas),
    start() {
      isDrawing = deps.startSession();
    },
    end() {
      if (!isDrawing) return () => Promise.resolve();
      isDrawing = false;
      const drawn = drawnArea().catch((error: unknown) => {
        log.error("the drawn area could not be captured:", error);
        return null;
      });
      return async (isStale) => {
        const area = await drawn;
        if (area && !isStale()) attempt(() => deps.pin(area.picture, area.box));
      };
    },
  };
}
