/**
 * NAME     region-ask: asks a question about a marked area
 * PURPOSE  The area goes with exactly one typed turn, so no later question is answered from an old picture.
 * SCOPE    createRegionAsk, for both ways of marking; the answer lane calls `take`.
 * NOTES    While an answer is being written the question waits, and turns that go first do not get its picture.
 */
import type { RegionBox } from "#main/moxel/grounding/region-select.ts";
import { computeTargetSize } from "#main/screen/capture/downscale.ts";
import { createLog } from "#main/shared/log.ts";
import type { Shell } from "#main/shell/contract.ts";
import type { MarkedArea } from "#main/answer/lane.ts";
import type { RegionAsk } from "#main/overlay/draw-mode.ts";

const log = createLog("mark");

const QUESTION = "What is this?";
/** The longest edge that models read without shrinking the picture again. */
export const MODEL_EDGE = 1568;

export function createRegionAsk(deps: {
  isBusy: () => boolean;
  answer: (question: string) => Promise<void> | undefined;
  /** The display that areas are marked on. */
  displayId: () => number;
  /** Makes a picture small enough to send. */
  shrink: (picture: string) => string;
}): RegionAsk & {
  /** Returns the area for the turn that is starting, and unpins it. */
  take(): MarkedArea | null;
  /** Call when an answer has ended. */
  next(): void;
} {
  let pinned: MarkedArea | null = null;
  let isWaiting = false;

  function unpin(): void {
    pinned = null;
    isWaiting = false;
  }

  async function ask(): Promise<void> {
    isWaiting = pinned !== null && deps.isBusy();
    if (!pinned || isWaiting) return;
    deps.answer(QUESTION)?.catch((error: unknown) => log.error("ask failed:", error));
  }

  return {
    pin(picture: string, box: RegionBox) {
      pinned = { picture: deps.shrink(picture), box, displayId: deps.displayId() };
    },
    unpin,
    ask,
    take() {
      if (isWaiting) return null;
      const area = pinned;
      pinned = null;
      return area;
    },
    next() {
      if (isWaiting) void ask();
    },
  };
}

/** A picture that is small enough is not resampled, so its text stays sharp. */
export function shrinkPicture(images: Pick<Shell["nativeImage"], "createFromDataURL">) {
  return (picture: string): string => {
    const whole = images.createFromDataURL(picture);
    const { width, height } = whole.getSize();
    const { targetWidth, targetHeight, resizeScale } = computeTargetSize(width, height, MODEL_EDGE);
    if (resizeScale === 1) return picture;
    return whole.resize({ width: targetWidth, height: targetHeight, quality: "good" }).toDataURL();
  };
}
