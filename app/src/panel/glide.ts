/**
 * NAME     glide: animates a window's position
 * PURPOSE  With a system-drawn backdrop the panel can rise from behind the taskbar only by moving its window.
 * SCOPE    Exports createGlide, easeOut and easeIn.
 */
import type { Clock } from "#main/shared/clock.ts";
import type { Rect } from "#page/lib/common/geometry.ts";

const FRAME_MS = 16;

export interface Glide {
  run(way: {
    from: Pick<Rect, "x" | "y">;
    /** Called on each frame, since the target can move or grow. While it returns null the last target is used. */
    to: () => Rect | null;
    ms: number;
    ease: (progress: number) => number;
    done: () => void;
  }): void;
  stop(): void;
}

export function createGlide(deps: {
  clock: Pick<Clock, "every">;
  move: (to: Rect) => void;
}): Glide {
  let end = () => {};
  return {
    stop: () => end(),
    run({ from, to, ms, ease, done }) {
      end();
      const frames = Math.max(1, Math.round(ms / FRAME_MS));
      let frame = 0;
      let target = to();
      end = deps.clock.every(FRAME_MS, () => {
        target = to() ?? target;
        const by = ease(++frame / frames);
        const along = (a: number, b: number) => Math.round(a + (b - a) * by);
        if (frame < frames) {
          if (target)
            deps.move({ ...target, x: along(from.x, target.x), y: along(from.y, target.y) });
          return;
        }
        end();
        if (target) deps.move(target);
        done();
      });
    },
  };
}

/** The CSS `ease-out` and `ease-in` curves. */
export const easeOut = bezier(0, 0, 0.58, 1);
export const easeIn = bezier(0.42, 0, 1, 1);

function bezier(x1: number, y1: number, x2: number, y2: number): (progress: number) => number {
  const at = (u: number, a: number, b: number) =>
    3 * a * u * (1 - u) ** 2 + 3 * b * u ** 2 * (1 - u) + u ** 3;
  return (progress) => {
    if (progress <= 0) return 0;
    if (progress >= 1) return 1;
    let [low, high] = [0, 1];
    for (let round = 0; round < 30; round++) {
      const middle = (low + high) / 2;
      if (at(middle, x1, x2) < progress) low = middle;
      else high = middle;
    }
    return at((low + high) / 2, y1, y2);
  };
}
