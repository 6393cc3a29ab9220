/**
 * NAME     region-ask: a question about the area that the user marked
 * PURPOSE  what he marked goes with one typed turn, and no later question is answered from an old picture
 * SCOPE    createRegionAsk; `services.regionAsk` for both ways to mark, `takeMarkedArea` for the answer lane
 * NOTES    while an answer is being written the question waits, and keeps its picture from whoever is asked first
 */
import type { RegionBox } from "#main/moxel/grounding/region-select.ts";
import { computeTargetSize } from "#main/screen/capture/downscale.ts";
import type { Shell } from "#main/shell/contract.ts";
import type { MarkedArea } from "#main/answer/lane.ts";
import type { RegionAsk } from "#main/overlay/draw-mode.ts";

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
  /** For the turn that begins now. */
  take(): MarkedArea | null;
  /** The lane has ended an answer. */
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
    deps.answer(QUESTION)?.catch((error: unknown) => console.error("[mark] ask failed:", error));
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

/** Text stays sharp: what is small enough already is left as it is. */
export function shrinkPicture(images: Pick<Shell["nativeImage"], "createFromDataURL">) {
  return (picture: string): string => {
    const whole = images.createFromDataURL(picture);
    const { width, height } = whole.getSize();
    const { targetWidth, targetHeight, resizeScale } = computeTargetSize(width, height, MODEL_EDGE);
    if (resizeScale === 1) return picture;
    return whole.resize({ width: targetWidth, height: targetHeight, quality: "good" }).toDataURL();
  };
}
