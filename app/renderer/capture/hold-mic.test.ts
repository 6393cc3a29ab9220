/*
 * Runs `startHoldMic` against fake audio classes, which each test shapes to act like a browser in
 * one difficult situation. `start` installs the fakes as globals and returns a function that plays
 * the main process: it pushes a hold's start or end to the registered listener. Time is real here,
 * so tests poll for a state or wait longer than the 700 ms after which a still context is
 * replaced.
 */
import { expect, test, vi } from "vitest";
import { startHoldMic } from "./hold-mic.ts";

const OFTEN = { interval: 1 };

class FakeNode {
  /**
   * Returns its argument, as the real method does, because `connectFrames` chains the calls.
   */
  connect = (next: unknown) => next;
  disconnect(): void {}
}

class FakeProcessor extends FakeNode {
  port = {
    onmessage: (_answer: { data: null }) => {},
    // Answers "end" at once with null, which `connectFrames` takes as the audio thread letting go.
    // The listener is looked up at the call, so the one set just before gets the answer.
    postMessage: () => this.port.onmessage({ data: null }),
    close() {},
  };
}

/** Starts the page's side, and returns how the main process opens and closes the microphone. */
function start(AudioContext: unknown, AudioWorkletNode: unknown, tracks: object[] = []) {
  const getUserMedia = async () => ({ getTracks: () => tracks });
  const listeners = new Map<string, (push: { id: number; on: boolean }) => void>();
  const on = (channel: string, listener: never) => void listeners.set(channel, listener);
  const page = {
    AudioContext,
    AudioWorkletNode,
    MediaStreamAudioSourceNode: FakeNode,
    GainNode: FakeNode,
    navigator: { mediaDevices: { getUserMedia } },
    ov: { on, holdFrame() {}, holdFailed() {} },
  };
  // Must come before `startHoldMic`, which takes `ov` from `window` and creates its first context
  // right away.
  for (const [name, value] of Object.entries(page)) vi.stubGlobal(name, value);
  startHoldMic();
  return (id: number, isOn: boolean) => listeners.get("audio:hold-mic")?.({ id, on: isOn });
}

test("no audio context hears streams without end, and none is closed before its processors have ended", async () => {
  const contexts: FakeContext[] = [];
  class FakeContext {
    audioWorklet = { addModule: async () => {} };
    streams = 0;
    running = 0;
    runningAtClose: number | null = null;
    constructor() {
      contexts.push(this);
    }
    addEventListener(): void {}
    resume = async () => {};
    suspend = async () => {};
    close = async () => void (this.runningAtClose = this.running);
  }
  class FakeWorkletNode extends FakeNode {
    port: { onmessage?: (answer: { data: null }) => void; postMessage(): void; close(): void };
    constructor(context: FakeContext) {
      super();
      context.streams++;
      context.running++;
      const end = () => {
        context.running--;
        this.port.onmessage?.({ data: null });
      };
      // Answers in a later task, so a context that is closed without waiting would record a
      // processor still running.
      this.port = { postMessage: () => setTimeout(end), close() {} };
    }
  }
  const hold = start(FakeContext, FakeWorkletNode);

  const heard = () => contexts.reduce((sum, { streams }) => sum + streams, 0);
  const running = () => contexts.reduce((sum, context) => sum + context.running, 0);
  for (let id = 1; id <= 50; id++) {
    hold(id, true);
    // Waits until the stream is connected. Otherwise the hold would end while its microphone is
    // still opening, which is another case.
    await expect.poll(heard, OFTEN).toBe(id);
    hold(id, false);
    await expect.poll(running, OFTEN).toBe(0);
  }
  // A context is replaced after 20 streams, so 50 holds are spread as 20, 20 and 10.
  expect(Math.max(...contexts.map(({ streams }) => streams))).toBeLessThan(30);
  // The last context is still in use and was never closed.
  const closed = contexts.slice(0, -1);
  expect(closed.map(({ runningAtClose }) => runningAtClose)).toEqual(closed.map(() => 0));
});

test("a microphone that opens after its hold has ended is closed, however slowly the audio output starts", async () => {
  const resuming = new Set<() => void>();
  let isSuspended = false;
  class SlowContext {
    audioWorklet = { addModule: async () => {} };
    addEventListener(): void {}
    resume = () => new Promise<void>((resolve) => void resuming.add(resolve));
    /** As in the browser, a resume that has not finished then never does. */
    async suspend(): Promise<void> {
      resuming.clear();
      isSuspended = true;
    }
  }
  const stop = vi.fn<() => void>();
  const hold = start(SlowContext, FakeProcessor, [{ stop, addEventListener() {} }]);
  // The context created at startup is suspended once it is ready. The flag is reset after that, so
  // that it can show the next suspension.
  await expect.poll(() => isSuspended, OFTEN).toBe(true);
  isSuspended = false;

  hold(1, true);
  await expect.poll(() => resuming.size, OFTEN).toBe(1);
  hold(1, false);
  // Gives a wrong suspension time to happen. It would empty `resuming`, and the loop below would
  // have nothing to resolve.
  await new Promise((resolve) => setTimeout(resolve));
  for (const resolve of resuming) resolve();
  await expect.poll(() => isSuspended, OFTEN).toBe(true);
  expect(stop).toHaveBeenCalledOnce();
});

test("a hold that is sent twice while the page loads opens one microphone, and closes it", async () => {
  class FakeContext {
    audioWorklet = { addModule: async () => {} };
    addEventListener(): void {}
    resume = async () => {};
    suspend = async () => {};
  }
  // Each opened microphone adds one "ended" listener to its single track, so these calls count the
  // openings.
  const [opened, stop] = [vi.fn<() => void>(), vi.fn<() => void>()];
  const hold = start(FakeContext, FakeProcessor, [{ stop, addEventListener: opened }]);
  hold(1, true);
  hold(1, true);
  await new Promise((resolve) => setTimeout(resolve));
  hold(1, false);
  expect([opened.mock.calls.length, stop.mock.calls.length]).toEqual([1, 1]);
});

test.each([
  { when: "in the same hold", firstMs: 0 },
  { when: "in the next hold, after one that was too short", firstMs: 300 },
])(
  "an audio context that stands still is replaced $when, and its microphone is closed",
  async ({ firstMs }) => {
    const heardBy: FakeContext[] = [];
    let made = 0;
    class FakeContext {
      audioWorklet = { addModule: async () => {} };
      /**
       * Claims to run even while its clock stands still, so only `currentTime` can give it away.
       */
      state = "running";
      #isStill = made++ === 0;
      #resumed = 0;
      get currentTime() {
        return this.#isStill ? 3 : performance.now();
      }
      addEventListener(): void {}
      resume = () =>
        this.#isStill && this.#resumed++ > 0 ? new Promise<void>(() => {}) : Promise.resolve();
      suspend = async () => {};
      close = vi.fn<() => Promise<void>>(async () => {});
    }
    class Processor extends FakeProcessor {
      constructor(context: FakeContext) {
        super();
        heardBy.push(context);
      }
    }
    const [opened, stop] = [vi.fn<() => void>(), vi.fn<() => void>()];
    const hold = start(FakeContext, Processor, [{ stop, addEventListener: opened }]);
    if (firstMs > 0) {
      hold(1, true);
      await new Promise((resolve) => setTimeout(resolve, firstMs));
      hold(1, false);
    }
    hold(2, true);
    await expect.poll(() => made, OFTEN).toBe(2);
    await expect.poll(() => heardBy.at(-1), OFTEN).not.toBe(heardBy[0]);
    expect(heardBy[0]?.close).toHaveBeenCalledOnce();
    // Long enough for another check, which must leave the moving context in place.
    await new Promise((resolve) => setTimeout(resolve, 1000));
    expect(made).toBe(2);
    hold(2, false);
    // Both counts come from the same track object: two microphones when the first hold is skipped,
    // three otherwise.
    expect(stop).toHaveBeenCalledTimes(opened.mock.calls.length);
  },
);

test("a context is replaced once in a hold, even if the new one stands still too", async () => {
  let made = 0;
  class StillContext {
    audioWorklet = { addModule: async () => {} };
    state = "running";
    currentTime = 3;
    constructor() {
      made += 1;
    }
    addEventListener(): void {}
    suspend = async () => {};
    close = async () => {};
  }
  const hold = start(StillContext, FakeProcessor, [{ stop() {}, addEventListener() {} }]);
  hold(1, true);
  // Time for three checks of 700 ms. The first replaces the context, and a replacement for each
  // check would bring `made` above 2.
  await new Promise((resolve) => setTimeout(resolve, 2500));
  expect(made).toBe(2);
  hold(1, false);
});
