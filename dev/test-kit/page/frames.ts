/**
 * NAME     frames: fake animation frames and their clock
 * PURPOSE  A test plays seconds of motion frame by frame, without waiting.
 * SCOPE    Exports createFrames.
 */
export interface Frames {
  now: () => number;
  frame: (next: () => void) => void;
}

export function createFrames(ms = 1000 / 60): Frames {
  let clock = 0;
  return {
    now: () => clock,
    frame(next) {
      clock += ms;
      queueMicrotask(next);
    },
  };
}
