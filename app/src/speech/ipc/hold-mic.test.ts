import { expect, test, vi } from "vitest";
import { createTestChannels } from "#dev/test-kit/channels.ts";
import { FRAME_BYTES, registerHoldMicIpc } from "./hold-mic.ts";

test("a failed capture ends its own hold once, and no later hold", () => {
  const channels = createTestChannels();
  const mic = registerHoldMicIpc({ ...channels, channels: channels.registry, send() {} });
  const [talk, dictation] = [vi.fn(), vi.fn()];
  const old = mic.open("talk", { sink() {}, onFailed: talk });
  const id = mic.open("dictation", { sink() {}, onFailed: dictation });

  channels.tell("audio:hold-failed", old);
  channels.as("overlay").tell("audio:hold-failed", id);
  expect(mic.owner()).toBe("dictation");
  channels.tell("audio:hold-failed", id);
  channels.tell("audio:hold-failed", id);
  expect([mic.owner(), talk.mock.calls.length, dictation.mock.calls.length]).toEqual([null, 0, 1]);
});

test("delivers each hold's frames to its own sink, from the main window only", () => {
  const channels = createTestChannels();
  const told: unknown[] = [];
  const mic = registerHoldMicIpc({
    channels: channels.registry,
    fromTrustedFrame: channels.fromTrustedFrame,
    send: (channel, ...[payload]) => void told.push([channel, payload]),
    now: () => 5,
  });
  const frame = new ArrayBuffer(FRAME_BYTES);
  const [talk, dictation] = [vi.fn(), vi.fn()];

  channels.tell("audio:hold", 1, frame);
  expect(mic.open("talk", { sink: talk })).toBe(1);
  channels.tell("audio:hold", 1, frame);
  const onTaken = vi.fn();
  mic.watch(onTaken);
  expect(mic.open("dictation", { sink: dictation })).toBe(2);
  expect(onTaken).toHaveBeenCalledOnce();
  channels.tell("audio:hold", 1, frame);
  channels.as("overlay").tell("audio:hold", 2, frame);
  for (const odd of [FRAME_BYTES - 1, FRAME_BYTES + 1])
    channels.tell("audio:hold", 2, new Uint8Array(odd));
  channels.tell("audio:hold", 2, "x".repeat(FRAME_BYTES));
  expect([talk, dictation].map((it) => it.mock.calls.length)).toEqual([1, 0]);
  expect([mic.firstAt(1), mic.firstAt(2)]).toEqual([5, null]);
  channels.tell("audio:hold", 2, new Int16Array(FRAME_BYTES / 2));
  expect(dictation).toHaveBeenCalledOnce();
  expect([mic.firstAt(1), mic.firstAt(2)]).toEqual([null, 5]);

  expect([mic.close("talk"), mic.owner()]).toEqual([false, "dictation"]);
  mic.reopen();
  expect([mic.close("dictation"), mic.owner()]).toEqual([true, null]);
  mic.reopen();
  mic.cool();
  mic.warm();
  mic.cool();
  expect(told).toEqual([
    ["audio:hold-mic", { id: 1, on: true }],
    ["audio:hold-mic", { id: 1, on: false }],
    ["audio:hold-mic", { id: 2, on: true }],
    ["audio:hold-mic", { id: 2, on: true }],
    ["audio:hold-mic", { id: 2, on: false }],
    ["audio:hold-warm", { on: true }],
    ["audio:hold-warm", { on: false }],
  ]);
});
