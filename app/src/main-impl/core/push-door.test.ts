import { expect, test, vi } from "vitest";
import { createTestSecrets } from "#dev/test-kit/secrets.ts";
import { createTestClock } from "#dev/test-kit/clock.ts";
import type { ShellWindow } from "#main/shell/contract.ts";
import { createVoiceNotices } from "#main/tts/playback/voice-notices.ts";
import { createPushDoor } from "./push-door.ts";

function setUp({
  notchMode = false,
  destroyed = false,
  settled = true,
  settingsOnly = false,
  focused = true,
} = {}) {
  const heard: [channel: string, payload: unknown][] = [];
  const win = {
    isDestroyed: () => destroyed,
    isFocused: () => focused,
    webContents: {
      isDestroyed: () => false,
      isCrashed: () => false,
      send: (channel: string, payload: unknown) => heard.push([channel, payload]),
    },
  } as unknown as ShellWindow;
  const deps = {
    state: { win, notchMode, settled, settingsOnly },
    secrets: createTestSecrets(),
    onSettled: vi.fn(),
    mirrorNotice: vi.fn(),
    noteUpdateRequired: vi.fn(),
    dropped: vi.fn(() => false),
  };
  return { heard, deps, send: createPushDoor(deps) };
}

test("a notice becomes a card while the main window is hidden or gone, and a refusal reaches the updater", () => {
  const { heard, deps, send } = setUp({ notchMode: true, destroyed: true });
  deps.mirrorNotice.mockImplementation(() => {
    throw new Error("no card surface");
  });
  send("notice", { message: "Saved." });
  send("notice", { message: "" });
  send("answer:error", { message: "Too old.", action: "update", minClient: "2.0.0" });
  expect(deps.mirrorNotice.mock.calls).toEqual([[{ message: "Saved." }]]);
  expect(deps.noteUpdateRequired).toHaveBeenCalledWith(
    expect.objectContaining({ minClient: "2.0.0" }),
  );
  expect(heard).toEqual([]);
});

test.each([
  { name: "behind another window", settingsOnly: true, focused: false, mirrored: 1 },
  { name: "in use", settingsOnly: true, focused: true, mirrored: 0 },
  { name: "closed during setup", settingsOnly: false, focused: false, mirrored: 0 },
])("a notice also appears on the overlay if Settings is $name: $mirrored", (at) => {
  const { heard, deps, send } = setUp(at);
  send("notice", { message: "Saved." });
  expect([heard.length, deps.mirrorNotice.mock.calls.length]).toEqual([1, at.mirrored]);
});

test.each([
  { what: "a line", copied: false, mirrored: 1 },
  { what: "an answer, whose subtitle must stay", copied: true, mirrored: 0 },
])("muted speakers behind Settings are reported on the overlay for $what: $mirrored", (at) => {
  const { heard, deps, send } = setUp({ settingsOnly: true, focused: false });
  const clock = createTestClock();
  createVoiceNotices({ clock, send, notchMode: () => false, card: () => true }).noticeMuted(
    at.copied,
  );
  expect([heard.length, deps.mirrorNotice.mock.calls.length]).toEqual([1, at.mirrored]);
});

test("a notice from start-up waits until the user can see it", () => {
  const { heard, deps, send } = setUp({ settled: false });
  send("notice", { message: "Saved." });
  expect([heard, deps.mirrorNotice.mock.calls]).toEqual([[], []]);
  Object.assign(deps.state, { settled: true, notchMode: true });
  deps.onSettled.mock.calls[0]?.[0]();
  expect(deps.mirrorNotice).toHaveBeenCalledWith({ message: "Saved." });
});

test("drops a push that native-only mode filters out, and delivers it if the filter throws", () => {
  const { heard, deps, send } = setUp();
  deps.dropped.mockReturnValueOnce(true).mockImplementationOnce(() => {
    throw new Error("not mounted");
  });
  send("settings:close");
  send("notice", { message: "Here." });
  expect(heard).toEqual([["notice", { message: "Here." }]]);
});

const SECRET = "Your sign-in code is 481516.";

test.each([
  {
    name: "the end of a typed answer flushes the held sentence, redacted",
    pushes: (send: ReturnType<typeof setUp>["send"]) => {
      send("answer:start", { feature: "ask", userMoxel: null, turnId: "1" });
      send("answer:token", { text: "It was sent. " });
      send("answer:token", { text: SECRET });
      send("answer:done", { lane: "typed" });
    },
    channels: ["answer:start", "answer:token", "answer:token", "answer:done"],
  },
  {
    name: "an end that carries the whole text is redacted, and nothing is flushed",
    pushes: (send: ReturnType<typeof setUp>["send"]) => {
      send("answer:token", { text: SECRET });
      send("answer:done", { text: SECRET });
    },
    channels: ["answer:done"],
  },
  {
    name: "a pointing answer flushes its last sentence before the point",
    pushes: (send: ReturnType<typeof setUp>["send"]) => {
      send("moxel:talk:answer:token", { text: SECRET });
      send("moxel:talk:answer:point", { beats: [], text: "not the reply" });
      send("moxel:talk:answer:done", {});
    },
    channels: ["moxel:talk:answer:token", "moxel:talk:answer:point", "moxel:talk:answer:done"],
  },
  {
    name: "a stopped turn flushes its held text before the next one starts",
    pushes: (send: ReturnType<typeof setUp>["send"]) => {
      send("moxel:talk:answer:token", { text: SECRET });
      send("moxel:talk:transcript", { transcript: "and now?", text: "and now?" });
    },
    channels: ["moxel:talk:answer:token", "moxel:talk:transcript"],
  },
])("$name", ({ pushes, channels }) => {
  const { heard, send } = setUp();
  pushes(send);
  expect(heard.map(([channel]) => channel)).toEqual(channels);
  const words = JSON.stringify(heard);
  expect(words).toContain("sign-in code");
  expect(words).not.toContain("481516");
});
