/**
 * NAME     far-side-answer: decides who may capture the system's sound
 * PURPOSE  Only the main window gets it, once, and only right after announcing the request.
 * SCOPE    createFarSidePermit and loopbackAnswer, for the display-capture handler.
 * NOTES    The asking frame is named as the video, so no screen is captured.
 */
import { attempt } from "#main/shared/errors.ts";

export const PERMIT_MS = 5000;

export interface LoopbackAnswer<Frame> {
  video: Frame;
  audio: "loopback";
}

export interface FarSidePermit {
  arm(): void;
  /** A request from another frame is refused and leaves the permit standing. */
  answer<Frame>(
    request: { frame: Frame | null },
    isOwnFrame: (frame: Frame) => boolean,
  ): LoopbackAnswer<Frame> | null;
}

export function loopbackAnswer<Frame>({
  frame,
}: {
  frame: Frame | null;
}): LoopbackAnswer<Frame> | null {
  return frame ? { video: frame, audio: "loopback" } : null;
}

export function createFarSidePermit({
  now,
  ttlMs = PERMIT_MS,
}: {
  now: () => number;
  ttlMs?: number;
}): FarSidePermit {
  let armedAt: number | null = null;
  return {
    arm() {
      armedAt = now();
    },
    answer(request, isOwnFrame) {
      const { frame } = request;
      if (armedAt === null || now() - armedAt > ttlMs) return null;
      if (!frame || attempt(() => isOwnFrame(frame)) !== true) return null;
      armedAt = null;
      return loopbackAnswer(request);
    },
  };
}
