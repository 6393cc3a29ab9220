/*
 * Sends payloads through a real push door to a window that is a plain object, so that a test can
 * compare the exact list of what reached the page. `setUp` builds the window, the mocks and the
 * door; a test then reads `heard` for the page, and the mocks for the card desk and the updater.
 * The tables near the end follow replies through redaction, where held text goes out as an
 * additional token event, so they check the order of channels as well as the words.
 */
import { expect, test, vi } from "vitest";
import { createTestSecrets } from "#dev/test-kit/secrets.ts";
import type { ShellWindow } from "#main/shell/contract.ts";
import { extractBeats } from "#page/lib/moxel/script/beats/index.ts";
import { createPushDoor } from "./push-door.ts";

function setUp({ notchMode = false, destroyed = false, settled = true, focused = true } = {}) {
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
  // The door keeps a reference to this same `state` object and reads it at each push, so a test
  // can change it later.
  const deps = {
    state: { win, notchMode, settled, firstRunPending: false },
    secrets: createTestSecrets(),
    onSettled: vi.fn(),
    showNotice: vi.fn(),
    noteUpdateRequired: vi.fn(),
    dropped: vi.fn(() => false),
  };
  return { heard, deps, ...createPushDoor(deps) };
}

test("a notice goes to the card desk, and a refusal to the updater", () => {
  const { heard, deps, send } = setUp({ notchMode: true, destroyed: true });
  deps.showNotice.mockImplementation(() => {
    throw new Error("no card surface");
  });
  send("notice", { message: "Saved." });
  send("notice", { message: "" });
  send("answer:error", { message: "Too old.", action: "update", minClient: "2.0.0" });
  expect(deps.showNotice.mock.calls).toEqual([[{ message: "Saved." }]]);
  expect(deps.noteUpdateRequired).toHaveBeenCalledWith(
    expect.objectContaining({ minClient: "2.0.0" }),
  );
  expect(heard).toEqual([]);
});

test("a notice has its turn in the row of a window that is in use, and another window's row repeats it", () => {
  for (const focused of [true, false]) {
    const { heard, deps, send, showInRow } = setUp({ focused });
    const notice = { message: "Saved." };
    send("notice", notice);
    // With focus, `send` stops after the card desk and the page gets nothing. Without focus both
    // get the notice: one page event and one card.
    expect([heard.length, deps.showNotice.mock.calls.length]).toEqual([focused ? 0 : 1, 1]);
    showInRow(notice);
    expect(heard.at(-1)).toEqual(["notice", notice]);
  }
});

test("a notice from start-up waits until the user can see it", () => {
  const { heard, deps, send } = setUp({ settled: false });
  send("notice", { message: "Saved." });
  expect([heard, deps.showNotice.mock.calls]).toEqual([[], []]);
  Object.assign(deps.state, { settled: true, notchMode: true });
  // `onSettled` is a mock, so the door's start-up task runs only when it is called here. `settled`
  // must be true by then: the task goes through `push` again, which would otherwise put the notice
  // back among the early ones.
  deps.onSettled.mock.calls[0]?.[0]();
  expect(deps.showNotice).toHaveBeenCalledWith({ message: "Saved." });
});

test("drops a push that native-only mode filters out, and delivers it if the filter throws", () => {
  const { heard, deps, send } = setUp();
  // The first push meets true and is dropped. The second meets a filter that throws, which counts
  // as not dropped.
  deps.dropped.mockReturnValueOnce(true).mockImplementationOnce(() => {
    throw new Error("not mounted");
  });
  send("settings:close");
  send("answer:start", { feature: "ask", userMoxel: null });
  expect(heard.map(([channel]) => channel)).toEqual(["answer:start"]);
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
    // The token is held and gives no event. The end carries the whole reply, so sending the held
    // part as well would deliver it twice.
    pushes: (send: ReturnType<typeof setUp>["send"]) => {
      send("answer:token", { text: SECRET });
      send("answer:done", { text: SECRET });
    },
    channels: ["answer:done"],
  },
  {
    name: "a pointing answer flushes its last sentence before the point",
    // The point has a `text`, but its role is closing, so that text does not replace the reply and
    // the held sentence is flushed first. The later end finds nothing held.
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
  {
    name: "a notice that holds an answer is redacted",
    pushes: (send: ReturnType<typeof setUp>["send"]) => send("notice", { message: SECRET }),
    channels: ["notice"],
  },
])("$name", ({ pushes, channels }) => {
  // Without focus, because a notice to a focused window stops at the card desk and the page would
  // hear nothing to check.
  const { heard, send } = setUp({ focused: false });
  pushes(send);
  expect(heard.map(([channel]) => channel)).toEqual(channels);
  const words = JSON.stringify(heard);
  expect(words).toContain("sign-in code");
  expect(words).not.toContain("481516");
});

test.each([
  { question: "where do I change my password", mark: "[TARGET:n12:Password:mark=ring]" },
  { question: "wo ändere ich mein Passwort", mark: "[TARGET:n12:Passwort:step=1]" },
  { question: "show me where the API key goes", mark: "[SHAPE:rect:40,60;240,90:API key:orange]" },
  { question: "what do I fill in here", mark: "[TEXT:40,60:your password:blue]" },
])("a typed question's drawing arrives as it was written: $question", ({ question, mark }) => {
  const { heard, send } = setUp();
  // The marks stand beside words such as "password" and "API key". The end carries the whole text,
  // so redaction runs over the drawing too and must leave its beats unchanged.
  const text = `[LANG:en]Look here.\n\n\`\`\`moxel\n${mark}\n\`\`\`\n\nClick it. [POINT:none]`;
  send("answer:start", { feature: "ask", userMoxel: question, turnId: "1" });
  send("answer:done", { text });
  const shown = heard.at(-1)?.[1] as { text: string };
  expect(extractBeats(shown.text).beats).toEqual(extractBeats(text).beats);
});
