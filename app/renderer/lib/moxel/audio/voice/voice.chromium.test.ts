import { afterEach, expect, test, vi } from "vitest";
import type { VoiceStarted } from "#bridge/types/speech.ts";
import { createFramer } from "./capture.ts";
import { createMoxelVoice } from "./index.ts";
import { TRANSCRIPT_MAX, type VoiceBridge } from "./session.ts";

afterEach(() => vi.restoreAllMocks());

function setUp(started: VoiceStarted = { ok: true, sessionId: "conv-1" }) {
  const { stream } = new MediaStreamAudioDestinationNode(new AudioContext());
  const microphone = vi.spyOn(navigator.mediaDevices, "getUserMedia").mockResolvedValue(stream);
  const listeners = new Map<string, (payload: never) => void>();
  const listen = (name: string) => (listener: (payload: never) => void) =>
    void listeners.set(name, listener);
  const ok = async () => ({ ok: true });
  const bridge = {
    start: async () => started,
    sendText: ok,
    sendAudio: ok,
    cancel: ok,
    end: vi.fn(ok),
    chordResult: vi.fn(ok),
    onTextDelta: listen("text"),
    onEnded: listen("ended"),
    onChordStart: listen("chord"),
  } satisfies VoiceBridge;
  const voice = createMoxelVoice({
    voice: bridge,
    ov: { on: (_channel, listener) => listen("done")(listener) },
  });
  const row = document.createElement("div");
  row.innerHTML = `<button data-role="voice-session"></button><p data-role="voice-session-status"></p>`;
  voice.wireRow(row);
  return {
    voice,
    bridge,
    microphone,
    stream,
    row,
    push: (name: string, payload?: object) => listeners.get(name)?.(payload as never),
    shown: () => [...row.children].map((it) => it.textContent).join(" | "),
  };
}

test("the button starts and stops one conversation, and the row follows each reply", async () => {
  const { voice, row, shown, push, stream, bridge } = setUp();
  row.querySelector("button")?.click();
  expect(await voice.toggle()).toEqual({ ok: false, reason: "busy" });
  await expect
    .poll(shown)
    .toBe(
      "Stop conversation | Live. Just talk. To interrupt a reply, press Stop or hold fn+Control.",
    );
  push("text", { text: "x".repeat(TRANSCRIPT_MAX) });
  push("text", { text: "y" });
  push("done");
  expect(shown()).toContain(`“…${"x".repeat(TRANSCRIPT_MAX - 2)}y”`);
  push("text", { text: "Next" });
  expect(shown()).toBe("Stop conversation | Live. “Next”");
  await voice.toggle();
  expect([shown(), stream.active, bridge.end.mock.calls.length]).toEqual([
    "Start conversation | Stopped.",
    false,
    1,
  ]);
});

test("a double-click on the button counts once", async () => {
  const { row, shown } = setUp();
  const click = (detail: number) =>
    row.querySelector("button")?.dispatchEvent(new MouseEvent("click", { detail }));
  click(1);
  await expect.poll(shown).toContain("Stop conversation");
  click(2);
  click(1);
  await expect.poll(shown).toBe("Start conversation | Stopped.");
  click(2);
  expect(shown()).toBe("Start conversation | Stopped.");
});

test("an end that arrives while the microphone is opening closes it", async () => {
  const { voice, microphone, stream, push, shown } = setUp();
  microphone.mockImplementation(async () => (push("ended", { reason: "closed" }), stream));
  expect(await voice.toggle()).toEqual({ ok: false, reason: "ended" });
  expect([shown(), stream.active]).toEqual(["Start conversation | Not connected.", false]);
});

test("a permission question that outlasts the silence limit doesn't cost the conversation", async () => {
  const { voice, microphone, stream, push, shown } = setUp();
  const next = new MediaStreamAudioDestinationNode(new AudioContext()).stream;
  microphone.mockImplementationOnce(async () => (push("ended", { reason: "silence" }), stream));
  microphone.mockResolvedValueOnce(next);
  expect(await voice.toggle()).toEqual({ ok: true, captureOk: true, reason: null });
  expect([shown(), stream.active, next.active]).toEqual([
    expect.stringContaining("Stop conversation | Live."),
    false,
    true,
  ]);
});

test("a conversation goes on with the next microphone when a headset is pulled", async () => {
  const { voice, microphone, stream } = setUp();
  await voice.toggle();
  const next = new MediaStreamAudioDestinationNode(new AudioContext()).stream;
  microphone.mockResolvedValue(next);
  stream.getTracks()[0]?.dispatchEvent(new Event("ended"));
  await expect.poll(() => microphone.mock.calls.length).toBe(2);
  expect([stream.active, next.active]).toEqual([false, true]);
  await voice.toggle();
  expect(next.active).toBe(false);
});

test("a conversation whose only microphone is pulled says so", async () => {
  const { voice, microphone, stream, bridge, shown } = setUp();
  await voice.toggle();
  microphone.mockRejectedValue(new DOMException("Requested device not found", "NotFoundError"));
  stream.getTracks()[0]?.dispatchEvent(new Event("ended"));
  await expect
    .poll(() => bridge.chordResult.mock.calls)
    .toEqual([[{ ok: true, captureOk: false, reason: "no-microphone" }]]);
  expect(shown()).toContain("Stop conversation | Connected, but I can’t find a microphone.");
});

test("on a computer without a microphone, the row doesn't call it blocked", async () => {
  const { voice, microphone, shown } = setUp();
  microphone.mockRejectedValue(new DOMException("Requested device not found", "NotFoundError"));
  await voice.toggle();
  expect(shown()).toContain("Connected, but I can’t find a microphone.");
});

test("a blocked microphone is reported to the chord, and an end to the row", async () => {
  const { microphone, bridge, push, shown } = setUp();
  microphone.mockRejectedValue(new DOMException("no", "NotAllowedError"));
  push("chord");
  await expect
    .poll(() => bridge.chordResult.mock.calls)
    .toEqual([[{ ok: true, captureOk: false, reason: "permission-denied" }]]);
  expect(shown()).toContain("Stop conversation | Connected, but your microphone is blocked.");
  push("ended", { reason: "account-changed" });
  expect(shown()).toBe("Start conversation | Stopped.");
});

test("a refused start opens no microphone", async () => {
  const { voice, microphone, shown } = setUp({ ok: false, reason: "no-credential" });
  await voice.toggle();
  expect([shown(), microphone.mock.calls]).toEqual([
    "Start conversation | Sign in to use voice.",
    [],
  ]);
});

test.each([
  { rate: 48_000, frames: 16 },
  { rate: 44_100, frames: 17 },
  { rate: 16_000, frames: 32 },
])(
  "fifteen blocks at $rate Hz make $frames frames of clamped little-endian samples",
  ({ rate, frames }) => {
    const toFrames = createFramer(rate);
    const made = Array.from({ length: 15 }, () => toFrames(new Float32Array(2048).fill(-2))).flat();
    expect(made).toEqual(Array(frames).fill(btoa("\u0000\u0080".repeat(960))));
  },
);
