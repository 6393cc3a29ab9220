/**
 * NAME     driver: one frame loop for all the lives of a page
 * PURPOSE  A still figure or a hidden page costs no frames, and a fast display no extra ticks.
 * SCOPE    Exports createDriver.
 */
import { attempt } from "#page/lib/common/attempt.ts";

export interface DrivenLife {
  wants(): boolean;
  hz(): number;
  tick(t: number): void;
}

export interface DriverEnv {
  /** Requests the next display frame. A timer stands in without it. */
  raf?: (run: (t?: number) => void) => number;
  caf?: (id: number) => void;
  now?: () => number;
  doc?: Pick<Document, "hidden"> & EventTarget;
}

export interface Driver {
  /** Adds a life, and requests a frame. */
  wake(life: DrivenLife): void;
  drop(life: DrivenLife): void;
  pending(): boolean;
  size(): number;
  /** How many frames have run. */
  frames(): number;
}

const TIMER_FRAME_MS = 16;
/** Display frames come a little unevenly, and one that is slightly early still counts. */
const EARLY_MS = 2;

export function createDriver({ raf, caf, now = Date.now, doc }: DriverEnv = {}): Driver {
  /** The time of each life's last tick. */
  const lives = new Map<DrivenLife, number>();
  let cancelPending: (() => void) | null = null;
  let frames = 0;
  let isListening = false;

  function request(): void {
    if (cancelPending || lives.size === 0 || doc?.hidden) return;
    if (raf) {
      let isCancelled = false;
      const id = raf((t) => isCancelled || runFrame(t));
      cancelPending = () => ((isCancelled = true), caf?.(id));
    } else {
      const timer = setTimeout(() => runFrame(), TIMER_FRAME_MS);
      cancelPending = () => clearTimeout(timer);
    }
  }

  function cancel(): void {
    cancelPending?.();
    cancelPending = null;
  }

  function runFrame(t = now()): void {
    cancelPending = null;
    frames++;
    for (const [life, lastT] of Array.from(lives))
      if (lives.has(life) && !attempt(() => tickIfDue(life, t, lastT))) lives.delete(life);
    request();
  }

  /** Returns whether the life wants more frames. */
  function tickIfDue(life: DrivenLife, t: number, lastT: number): boolean {
    if (!life.wants()) return false;
    if (t - lastT < 1000 / life.hz() - EARLY_MS) return true;
    lives.set(life, t);
    life.tick(t);
    return life.wants();
  }

  function onVisibilityChange(): void {
    if (doc?.hidden) return cancel();
    for (const life of lives.keys()) lives.set(life, -Infinity);
    request();
  }

  return {
    wake(life) {
      if (!isListening) doc?.addEventListener("visibilitychange", onVisibilityChange);
      isListening = true;
      if (!lives.has(life)) lives.set(life, -Infinity);
      request();
    },
    drop(life) {
      lives.delete(life);
      if (lives.size === 0) cancel();
    },
    pending: () => cancelPending !== null,
    size: () => lives.size,
    frames: () => frames,
  };
}
