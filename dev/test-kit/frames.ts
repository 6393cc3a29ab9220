/**
 * NAME     frames: display frames and a clock for what moves by them
 * PURPOSE  seconds of motion pass at once in a test, frame by frame
 * SCOPE    createFrames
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
