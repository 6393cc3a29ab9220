import { expect, test, vi } from "vitest";
import { startHoldMic } from "./hold-mic.ts";

const OFTEN = { interval: 1 };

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
    resume = async () => {};
    suspend = async () => {};
    close = async () => void (this.runningAtClose = this.running);
  }
  class FakeNode {
    connect = (next: unknown) => next;
    disconnect(): void {}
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
      this.port = { postMessage: () => setTimeout(end), close() {} };
    }
  }
  vi.stubGlobal("AudioContext", FakeContext);
  vi.stubGlobal("AudioWorkletNode", FakeWorkletNode);
  vi.stubGlobal("MediaStreamAudioSourceNode", FakeNode);
  vi.stubGlobal("GainNode", FakeNode);
  const getUserMedia = async () => ({ getTracks: () => [] });
  vi.stubGlobal("navigator", { mediaDevices: { getUserMedia } });
  const listeners = new Map<string, (push: { id: number; on: boolean }) => void>();
  const on = (channel: string, listener: never) => void listeners.set(channel, listener);
  vi.stubGlobal("ov", { on, holdFrame() {}, holdFailed() {} });
  startHoldMic();

  const heard = () => contexts.reduce((sum, { streams }) => sum + streams, 0);
  const running = () => contexts.reduce((sum, context) => sum + context.running, 0);
  for (let id = 1; id <= 50; id++) {
    listeners.get("audio:hold-mic")?.({ id, on: true });
    await expect.poll(heard, OFTEN).toBe(id);
    listeners.get("audio:hold-mic")?.({ id, on: false });
    await expect.poll(running, OFTEN).toBe(0);
  }
  expect(Math.max(...contexts.map(({ streams }) => streams))).toBeLessThan(30);
  const closed = contexts.slice(0, -1);
  expect(closed.map(({ runningAtClose }) => runningAtClose)).toEqual(closed.map(() => 0));
});
