import { expect, test, vi } from "vitest";
import type { PanelModel, PanelView } from "#bridge/types/panel.ts";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createTestSecrets } from "#dev/test-kit/secrets.ts";
import { createNotchHelper } from "#main/notch/notch-helper/index.ts";
import type { NotchEvent } from "#main/notch/notch-helper/protocol.ts";
import type { MicUser } from "#main/platform/types.ts";
import { openPanel, type PanelHostEvents } from "./transport.ts";

/** Drives the panel through the notch client, as the app does. */
function panel({ isLoaded = true } = {}) {
  const clock = createTestClock();
  const heard: NotchEvent[] = [];
  const shown: { view: PanelView; front: boolean; model: PanelModel }[] = [];
  const sizes: unknown[] = [];
  const mic = { tell: (_users: MicUser[]) => {}, stop: vi.fn() };
  let page: PanelHostEvents | null = null;
  const notch = createNotchHelper({
    clock,
    secrets: createTestSecrets(),
    start: () =>
      openPanel({
        clock,
        onBoxClosed: () => {},
        onMicUsers(tell) {
          mic.tell = tell;
          return mic.stop;
        },
        createHost(events) {
          page = events;
          return {
            apply: ({ view, model, front = false }) => void shown.push({ view, front, model }),
            resize: (size) => void sizes.push(size),
            close() {},
          };
        },
      }),
  });
  vi.spyOn(console, "log").mockImplementation(() => {});
  vi.spyOn(process.stderr, "write").mockReturnValue(true);
  notch.ensureHelper((event) => heard.push(event));
  const say = (event: string, more: object = {}) => page?.onPage({ event, ...more });
  if (isLoaded) say("loaded");
  notch.show();
  /** Collects the events that the app receives from now on. */
  const events = async () => {
    await new Promise(setImmediate);
    await new Promise(setImmediate);
    return heard.splice(0);
  };
  return {
    notch,
    clock,
    mic,
    sizes,
    say,
    events,
    goneWindow: (why: string) => page?.onGone(why),
    view: () => shown.at(-1)?.view,
    last: () => shown.at(-1),
  };
}

test("reports ready once, when it may show and its page has loaded", async () => {
  const { notch, say, events } = panel({ isLoaded: false });
  expect(await events()).toEqual([]);
  say("loaded");
  say("loaded");
  notch.show();
  expect(await events()).toEqual([{ event: "ready" }]);
});

test("each phase shows its view, and a closed box stays closed until the next phase", () => {
  const { notch, say, view } = panel();
  const views = (
    ["idle", "listening", "thinking", "speaking", "hovering", "expanded"] as const
  ).map((phase) => (notch.setActivity(phase), view()));
  expect(views).toEqual(["closed", "status", "status", "status", "closed", "compose"]);
  say("dismiss");
  notch.draft("a late draft");
  expect(view()).toBe("closed");
  notch.setActivity("expanded");
  expect(view()).toBe("compose");
  notch.hide();
  expect(view()).toBe("closed");
});

test("closing a box that opened over a recording shows the recording again", () => {
  const { notch, say, view, last } = panel();
  notch.setActivity("listening");
  notch.setActivity("expanded");
  say("dismiss");
  expect([view(), last()?.model.phase]).toEqual(["status", "listening"]);
  notch.setActivity("thinking");
  notch.setActivity("expanded");
  say("dismiss");
  expect(view()).toBe("closed");
});

test("dictating into the open box shows that the microphone is live, and still does once the box is closed", () => {
  const { notch, say, view, last } = panel();
  const seen = () => [view(), last()?.model.phase];
  notch.setActivity("expanded");
  notch.dictating(true);
  expect(seen()).toEqual(["compose", "listening"]);
  say("dismiss");
  expect(seen()).toEqual(["status", "listening"]);
  notch.setActivity("idle");
  expect(seen()).toEqual(["status", "listening"]);
  notch.dictating(false);
  expect(seen()).toEqual(["closed", "idle"]);
});

test("a tray click opens the panel, unless the same click has just closed it", async () => {
  const { notch, say, clock, events } = panel();
  await events();
  notch.trayTap();
  expect(await events()).toEqual([{ event: "hoverEnter" }, { event: "click" }]);
  notch.setActivity("expanded");
  say("statusClick"); // no band is showing
  say("dismiss"); // by the second press of a double-click
  notch.trayTap();
  expect(await events()).toEqual([{ event: "hoverEnter" }, { event: "click" }]);
  notch.setActivity("expanded");
  await clock.advance(1_000);
  say("dismiss");
  await clock.advance(300);
  notch.trayTap();
  expect(await events()).toEqual([]);
  notch.trayTap("settings");
  await clock.advance(200);
  notch.trayTap();
  expect(await events()).toEqual([
    { event: "quickAction", id: "settings" },
    { event: "hoverEnter" },
    { event: "click" },
  ]);
});

test("a chord requests the foreground only for the view that it opens", () => {
  const { notch, last } = panel();
  notch.chordTap();
  notch.setActivity("expanded");
  expect(last()?.front).toBe(true);
  notch.draft("x");
  expect(last()?.front).toBe(false);
});

test("shows a notice over any view until its time is up, and never a question", async () => {
  const { notch, view, clock, events } = panel();
  const gone = vi.fn();
  notch.onNoticeGone(gone);
  notch.setActivity("listening");
  await events();
  const saved = { icon: "", text: "Saved.", actions: [] };
  notch.notice(saved);
  await clock.advance(11_999);
  expect(view()).toBe("card");
  await clock.advance(1);
  expect(view()).toBe("status");
  notch.notice({ ...saved, timeoutMs: 0 });
  await clock.advance(60_000);
  expect(view()).toBe("card");

  notch.notice({ ...saved, actions: [{ id: "yes", label: "Yes" }] });
  expect(view()).toBe("status");
  await events();
  expect(gone.mock.calls).toEqual([["closed"]]);
});

const long = (length: number) => "x".repeat(length);
test.each([
  {
    said: { event: "composeSubmit", text: " Why? " },
    heard: { event: "composeSubmit", text: "Why?" },
  },
  { said: { event: "composeSubmit", text: "  " } },
  { said: { event: "composeSubmit", text: long(10_001) } },
  {
    said: { event: "draftChanged", text: long(10_000) },
    heard: { event: "draftChanged", text: long(10_000) },
  },
  { said: { event: "draftChanged", text: long(10_001) } },
  { said: { event: "quickAction", id: "attach" }, heard: { event: "quickAction", id: "attach" } },
  { said: { event: "quickAction", id: "Attach" } },
  {
    said: { event: "quickAction", id: "ctx-tidy" },
    heard: { event: "quickAction", id: "ctx-tidy" },
  },
  { said: { event: "quickAction", id: "ctx-reply" } },
  { said: { event: "cardDismiss" } },
  {
    said: { event: "fileDrop", text: "C:\\a.pdf" },
    heard: { event: "fileDrop", text: "C:\\a.pdf" },
  },
  { said: { event: "fileDrop", text: "\\\\host\\a.pdf" } },
  { said: { event: "fileDrop", text: "C:\\\\host\\a.pdf" } },
  { said: { event: "fileDrop", text: "/etc/passwd" } },
  { said: { event: "fileDrop", text: "C:\\a\nb.pdf" } },
])("forwards $said.event $said.text$said.id as $heard", async ({ said, heard }) => {
  const { notch, say, events } = panel();
  notch.contextPills([
    { id: "Not an id", label: "a", symbol: "" },
    { id: "ctx-tidy", label: "Tidy this up", symbol: "" },
  ]);
  await events();
  say(said.event, said);
  expect(await events()).toEqual(heard ? [heard] : []);
});

test("rounds and limits the size that the page reports", () => {
  const { say, sizes } = panel();
  for (const height of [0, 2001, "40", 10.2]) say("size", { height, width: 90.5 });
  expect(sizes).toEqual([{ height: 11, width: 91 }]);
});

test("reports other microphone users while watching is on", async () => {
  const { notch, mic, events } = panel();
  await events();
  notch.micWatch();
  mic.tell([{ pid: 7, app: "call.exe", name: "Call", since: 0 }]);
  const text = JSON.stringify([{ bundle: "call.exe", name: "Call", pid: 7, legacy: false }]);
  expect(await events()).toEqual([{ event: "micUse", text }]);
  notch.micWatch(false);
  expect(mic.stop).toHaveBeenCalledOnce();
});

test("exits like a process: silently when asked, with a report when its window is lost", async () => {
  const asked = panel();
  asked.notch.stop();
  expect(await asked.events()).toEqual([]);
  expect(asked.notch.show()).toBe(false);

  const lost = panel();
  lost.say("caret");
  lost.goneWindow("crashed");
  expect(await lost.events()).toEqual([
    { event: "ready" },
    { event: "caret" },
    { event: "error", message: "helper-exited signal=null code=1" },
  ]);
});

test("ignores lines that are too long or malformed", async () => {
  const clock = createTestClock();
  const views: string[] = [];
  const { child } = openPanel({
    clock,
    onBoxClosed: () => {},
    onMicUsers: () => null,
    createHost: () => ({
      apply: ({ view }) => void views.push(view),
      resize() {},
      close() {},
    }),
  });
  const endless = "x".repeat(256 * 1024 + 1);
  child?.stdin?.write(`{"cmd":"draft","text":"${endless}"}\n[1]\nnull\n{"cmd":"show"}\n`);
  child?.stdin?.write(endless);
  child?.stdin?.write('\n{"cmd":"setActivity","phase":"thinking"}\n');
  expect(views).toEqual(["closed", "closed", "status"]);
});
