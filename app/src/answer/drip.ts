/**
 * NAME     drip: paces the display of a streamed answer
 * PURPOSE  Keeps an answer readable as it appears, and pauses it while someone else is talking.
 * SCOPE    createDrip, one for each answer
 * NOTES    Typed answers disable pacing, so chunks pass straight through. To stop an answer, force
 *          a flush or call destroy.
 */
import { type Clock, systemClock } from "#main/shared/clock.ts";

export interface Drip {
  push: (text: string) => void;
  /**
   * Marks the end of the stream. `force` emits everything now; otherwise pauses and pacing still
   * apply.
   */
  flush(options?: { force?: boolean }): void;
  /** Emits the remaining text and ignores further input. */
  destroy(): void;
}

export interface DripOptions {
  /** When false, chunks pass through without pacing. */
  enabled?: boolean;
  /** Before a new section. */
  minPauseMs?: number;
  maxPauseMs?: number;
  /** After a character. */
  minCharMs?: number;
  maxCharMs?: number;
  firstTokenDelayMs?: number;
  /** True while output must be paused. */
  isPaused?: () => boolean;
  pauseCheckMs?: number;
  clock?: Pick<Clock, "after">;
  /** Returns a number in [0, 1). */
  random?: () => number;
}

type Emit = (text: string) => void;

/** A blank line, a heading or a code fence. */
const SECTION = /\n\n|^#{1,4} |^```/m;
const LINE_PAUSE_MS = [200, 400] as const;

export function createDrip(emit: Emit, options: DripOptions = {}): Drip {
  const { enabled = true, isPaused, pauseCheckMs = 100, clock = systemClock } = options;
  if (enabled) return paced(emit, options);
  if (isPaused) return holding(emit, { isPaused, pauseCheckMs, clock });
  return { push: emit, flush() {}, destroy() {} };
}

function holding(
  emit: Emit,
  {
    isPaused,
    pauseCheckMs,
    clock,
  }: Required<Pick<DripOptions, "isPaused" | "pauseCheckMs" | "clock">>,
): Drip {
  let held = "";
  let destroyed = false;
  const poll = createTimer(clock);

  function release(): void {
    poll.stop();
    const text = held;
    held = "";
    if (text) emit(text);
  }
  const look = (): void => (isPaused() ? poll.start(pauseCheckMs, look) : release());

  return {
    push(text) {
      if (destroyed) return;
      if (isPaused()) {
        held += text;
        if (!poll.running()) poll.start(pauseCheckMs, look);
        return;
      }
      release();
      emit(text);
    },
    flush: release,
    destroy() {
      destroyed = true;
      release();
    },
  };
}

function paced(emit: Emit, options: DripOptions): Drip {
  const { minPauseMs = 3000, maxPauseMs = 5000, minCharMs = 50, maxCharMs = 150 } = options;
  const { firstTokenDelayMs = 0, isPaused, pauseCheckMs = 100 } = options;
  const { clock = systemClock, random = Math.random } = options;
  const between = (min: number, max: number): number => min + random() * (max - min);

  const nextChar = createTimer(clock);
  const nextSection = createTimer(clock);
  const firstPiece = createTimer(clock);
  let started = false;
  let destroyed = false;
  /** Received but not yet queued. */
  let section = "";
  /** Being emitted one character at a time. */
  let queue = "";
  let at = 0;
  /** `section` begins a line. */
  let isLineStart = true;

  function enqueue(text: string): void {
    if (!text) return;
    queue += text;
    isLineStart = text.endsWith("\n");
    if (!nextChar.running()) pump();
  }

  function pump(): void {
    if (isPaused?.()) return nextChar.start(pauseCheckMs, pump);
    const character = String.fromCodePoint(queue.codePointAt(at) ?? 0);
    at += character.length;
    const isLast = at >= queue.length;
    if (isLast) takeQueue();
    const wait = character === "\n" ? between(...LINE_PAUSE_MS) : between(minCharMs, maxCharMs);
    if (!isLast) nextChar.start(wait, pump);
    emit(character);
  }

  /** Empties the queue and returns the text not yet emitted. */
  function takeQueue(): string {
    const left = queue.slice(at);
    queue = "";
    at = 0;
    return left;
  }

  function takeSection(): string {
    const text = section;
    section = "";
    return text;
  }

  const showSection = (): void => enqueue(takeSection());

  function flush({ force = false } = {}): void {
    nextSection.stop();
    firstPiece.stop();
    if (!force && isPaused?.()) return showSection();
    nextChar.stop();
    for (const text of [takeQueue(), takeSection()]) if (text) emit(text);
  }

  return {
    push(text) {
      if (destroyed) return;
      section += text;
      if (!started) {
        started = true;
        if (firstTokenDelayMs > 0) firstPiece.start(firstTokenDelayMs, showSection);
        else showSection();
        return;
      }
      const found = SECTION.exec((isLineStart ? "\n" : ".") + section);
      if (!found) return;
      const boundary = Math.max(0, found.index - 1);
      const rest = section.slice(boundary);
      enqueue(section.slice(0, boundary));
      section = rest;
      if (!nextSection.running()) nextSection.start(between(minPauseMs, maxPauseMs), showSection);
    },
    flush,
    destroy() {
      destroyed = true;
      flush({ force: true });
    },
  };
}

/** A timer with at most one pending timeout. */
function createTimer(clock: Pick<Clock, "after">) {
  let cancel: (() => void) | null = null;
  return {
    running: () => cancel !== null,
    start(ms: number, task: () => void): void {
      cancel?.();
      cancel = clock.after(ms, () => {
        cancel = null;
        task();
      });
    },
    stop(): void {
      cancel?.();
      cancel = null;
    },
  };
}
