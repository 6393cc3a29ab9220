import { EventEmitter } from "node:events";
import { expect, test, vi } from "vitest";
import type { OverlayShow } from "#bridge/types/overlay.ts";
import { createTestChannels } from "#dev/test-kit/channels.ts";
import { createTestClock } from "#dev/test-kit/clock.ts";
import {
  type CompanionSession,
  createSessionRegistry,
  POLL_INTERVAL_MS,
  type StepScene,
} from "#main/moxel/walkthrough/index.ts";
import {
  createWorkflows,
  type WorkflowObservation,
} from "#main/moxel/walkthrough/cross-app-workflow.ts";
import { registerCompanionSessionIpc } from "#main/moxel/ipc/companion-session.ts";
import type { AxFrontmostRead } from "#main/screen/ax/reader/index.ts";
import { noFrontmost } from "#main/screen/ax/reader/index.ts";
import type { SceneToShow } from "#main/overlay/scene-delivery/index.ts";
import type { Display, ShellWindow } from "#main/shell/contract.ts";
import { createEvent } from "../core/events.ts";
import { armErrorPause } from "./error-pause.ts";
import { createObserve } from "./observe.ts";
import { createStepPainter } from "./paint-step.ts";
import { coveringWindow, questionOnScreen } from "./on-screen.ts";
import { createSpokenWalk } from "./spoken-walk.ts";
import { createGuide } from "./start-session.ts";

const displayAt = (id: number, x: number, scaleFactor: number): Display => {
  const bounds = { x, y: 0, width: 1000, height: 800 };
  return {
    id,
    label: "",
    bounds,
    workArea: bounds,
    size: { width: 1000, height: 800 },
    scaleFactor,
  };
};
const [LAPTOP, DESK] = [displayAt(1, 0, 2), displayAt(2, 1000, 1.5)];

const share = {
  token: "n1",
  role: "AXButton",
  label: "Share",
  help: "",
  subrole: "",
  focused: false,
  enabled: true,
};
const front = (more: Partial<AxFrontmostRead> = {}): AxFrontmostRead => ({
  ...noFrontmost({ reason: "" }),
  available: true,
  granted: true,
  app: "com.inkwell.charts",
  pid: 512,
  targets: [{ ...share, bounds: { x: 1100, y: 100, w: 80, h: 30 } }],
  ...more,
});

test("returns null for an unreadable app, and measures the pointer from the main display", async () => {
  const readFrontmost = vi.fn(async () => front());
  const shell = {
    screen: { getCursorScreenPoint: () => ({ x: 1400, y: 50 }), getPrimaryDisplay: () => LAPTOP },
    BrowserWindow: { getFocusedWindow: () => expect.fail("no browser is in front") },
  };
  // only the parts of the shell that it uses
  const deps = { shell, readFrontmost, clock: createTestClock() } as unknown as Parameters<
    typeof createObserve
  >[0];
  const { moxelObserve, workflowObs, isOwnApp } = createObserve(deps);
  expect(await moxelObserve()).toMatchObject({
    app: "com.inkwell.charts",
    cursorPos: { x: 2800, y: 100 },
  });

  for (const read of [front({ granted: false }), noFrontmost({ reason: "no-output" })]) {
    readFrontmost.mockResolvedValue(read);
    expect([await moxelObserve(), await workflowObs()]).toEqual([null, null]);
  }
  readFrontmost.mockRejectedValue(new Error("hangs"));
  expect([await moxelObserve(), await workflowObs()]).toEqual([null, null]);

  readFrontmost.mockResolvedValue(front({ app: "com.ottervale.app", pid: process.pid }));
  await moxelObserve();
  expect(["com.ottervale.app", "com.inkwell.charts"].map(isOwnApp)).toEqual([true, false]);
});

const STEP: StepScene = {
  title: "Press Share",
  beats: [{ kind: "target", token: "_plan_1", label: "Share" }],
};

function painting(cursor = { x: 1200, y: 100 }) {
  const wins = [LAPTOP, DESK].map((display) => ({
    display,
    win: { isDestroyed: () => false, id: display.id } as unknown as ShellWindow,
  }));
  const shown: { on: number; show: OverlayShow }[] = [];
  const cleared: number[] = [];
  const pinned = vi.fn();
  const overlays = {
    overlayForPoint: (x: number) =>
      wins.find(({ display: { bounds } }) => x >= bounds.x && x < bounds.x + 1000) ?? null,
    ensureMoxelOverlay: () => wins[0]?.win ?? null,
    forEachMoxelOverlay: (visit: (win: ShellWindow, display: Display) => void) =>
      wins.forEach(({ win, display }) => visit(win, display)),
    sendOverlayEvent: (win: ShellWindow, _channel: string, show: unknown) => {
      shown.push({ on: win.id, show: show as OverlayShow });
      return "presented" as const;
    },
    tellOverlay: (win: ShellWindow) => cleared.push(win.id) > 0,
    startMoxelCursorTicker: () => {},
  } as unknown as Parameters<typeof createStepPainter>[0]["overlays"];
  const paint = createStepPainter({
    screen: { getCursorScreenPoint: () => cursor, getPrimaryDisplay: () => LAPTOP },
    overlays,
    setSceneDisplay: pinned,
    lastRead: () => ({ targets: front().targets }),
    lightBg: () => null,
    ttsWillSpeak: () => true,
    hush: () => {},
  });
  return { paint, shown, cleared, pinned };
}

test("paints a step only on the display under the pointer, in that display’s pixels", () => {
  const it = painting();
  it.paint(STEP, null);
  expect(it.shown).toEqual([
    {
      on: 2,
      show: expect.objectContaining({
        viewBox: { w: 1500, h: 1200 },
        cursorPos: { x: 300, y: 150 },
        axTargets: {
          n1: expect.objectContaining({
            label: "Share",
            bounds: { x: 150, y: 150, w: 120, h: 45 },
          }),
        },
      }),
    },
  ]);
  expect(it.cleared).toEqual([1]);
  expect(it.pinned).toHaveBeenCalledWith(DESK);
  it.paint({ title: "Press Share" }, null);
  expect(it.shown).toHaveLength(1);
});

test.each([
  { said: "until it is known how light the screen is", takesMs: 6_000, waitsMs: 6_000 },
  { said: "at most 10 s for a screenshot", takesMs: 600_000, waitsMs: 10_000 },
])("the first step waits $said", async ({ takesMs, waitsMs }) => {
  const clock = createTestClock();
  const paintScene = vi.fn();
  const guide = createGuide({
    clock,
    observe: async () => ({ ...front(), cursorPos: null }),
    planNext: async () => ({ action: "advance", scene: STEP }),
    paintScene,
    hideScene: () => {},
    isOwnApp: () => false,
    isCovered: () => false,
    isScreenFree: () => false,
    isScreenLocked: () => false,
    log: () => {},
    glance: () => new Promise((seen) => clock.after(takesMs, seen)),
    listSessions: () => [],
    documentsFor: () => null,
    arm: () => {},
  });
  await guide.start("Share this");
  await clock.advance(waitsMs - 1);
  expect(paintScene).not.toHaveBeenCalled();
  await clock.advance(1);
  expect(paintScene).toHaveBeenCalledOnce();
});

test("the main window starts one walkthrough at a time, steers it and is told why it paused", async () => {
  const clock = createTestClock();
  const registry = createSessionRegistry();
  const notices = vi.fn();
  const workflows = createWorkflows(clock);
  const guide = createGuide({
    clock,
    observe: async () => null,
    planNext: async () => null,
    paintScene: () => {},
    hideScene: () => {},
    isOwnApp: () => false,
    isCovered: () => false,
    isScreenFree: () => false,
    isScreenLocked: () => false,
    log: () => {},
    glance: async () => {},
    listSessions: () => registry.listSessions(),
    documentsFor: () => ({ text: "Share sends it.", sources: [{ path: "/help.md" }] }),
    arm(session) {
      registry.add(session);
      armErrorPause(session, {
        send: notices,
        log: () => {},
        accessibilityOff: () => null,
        tellRefusal: () => false,
      });
    },
  });
  const pages = createTestChannels();
  const { registry: channels, fromTrustedFrame } = pages;
  const ask: typeof pages.ask = (channel, ...args) => pages.ask(channel, ...args);
  const observe = vi.fn(async (): Promise<WorkflowObservation | null> => null);
  const paint = vi.fn();
  registerCompanionSessionIpc({
    ...registry,
    ...guide,
    channels,
    fromTrustedFrame,
    workflows,
    observe,
    paint,
    hide: () => {},
  });

  expect(await pages.as("overlay").ask("moxel:session:start", { goal: "x" })).toEqual({
    ok: false,
    reason: "untrusted-frame",
  });
  expect(await ask("moxel:session:start", { goal: "  " })).toEqual({
    ok: false,
    reason: "no-goal",
  });
  expect(await ask("moxel:session:pause")).toEqual({ ok: false, reason: "no-session" });
  const first = await ask("moxel:session:start", { goal: "Share the chart" });
  expect(first).toMatchObject({
    ok: true,
    session: { goal: "Share the chart", ragDocsMeta: { sources: 1 } },
  });
  await ask("moxel:session:start", { goal: "Print it" });
  const statuses = () => registry.listSessions().map(({ goal, status }) => `${goal}: ${status}`);
  expect(statuses()).toEqual(["Print it: active", "Share the chart: done"]);

  for (let look = 0; look < 3; look += 1) await clock.advance(POLL_INTERVAL_MS);
  expect(notices).toHaveBeenCalledExactlyOnceWith("notice", {
    message: expect.stringContaining("couldn’t read your screen"),
    kind: "warning",
  });
  expect([guide.hears("next"), guide.hears("stop")]).toEqual([false, true]);
  expect(await ask("moxel:session:resume")).toMatchObject({ session: { status: "active" } });
  expect([guide.steer("stop"), guide.steer("next")]).toEqual([true, false]);

  // An unreadable screen must not complete a phase that waits for something to disappear.
  await ask("moxel:workflow-start", { phases: [{ doneWhen: { disappears: "Loading" } }] });
  expect(await ask("moxel:workflow-observe")).toEqual({ ok: false, reason: "unreadable" });
  expect(await ask("moxel:workflow-state")).toMatchObject({ workflow: { status: "active" } });

  // A workflow that is ended during the read is not completed.
  observe.mockImplementation(async () => (await ask("moxel:workflow-end"), { targets: [] }));
  expect(await ask("moxel:workflow-observe")).toEqual({ ok: false, reason: "no-workflow" });
  expect(paint).not.toHaveBeenCalled();
});

test("a walkthrough that may not read other apps names the permission", () => {
  const session = new EventEmitter();
  const send = vi.fn();
  const accessibilityOff = () => "Turn it on.";
  const tellRefusal = () => true;
  armErrorPause(session as CompanionSession, {
    send,
    log: () => {},
    accessibilityOff,
    tellRefusal,
  });
  session.emit("error-paused", { lane: "observe", cause: "unreadable" });
  const message = "Turn it on.";
  expect(send).toHaveBeenCalledExactlyOnceWith("notice", { message, kind: "warning" });
});

test("a stop request ends the walkthrough on screen and is acknowledged once", () => {
  const clock = createTestClock();
  const say = vi.fn();
  let isShown = true;
  const walk = createSpokenWalk({
    clock,
    isShown: () => isShown,
    clear: () => {},
    say,
  });
  expect(walk.walkStopTurn("Stop.")).toBe(false);

  walk.begin("How do I share this?", ["Share", "Send"]);
  walk.reached(1, clock.now());
  const others = ["stop the music in my film", "don’t stop", "what is this?", "band mat karo"];
  expect(others.map((words) => walk.walkStopTurn(words))).toEqual(others.map(() => false));
  isShown = false; // pressing the talk chord has cleared the ink
  expect(walk.walkSession()).toMatchObject({ reached: 1 });
  expect([walk.walkStopTurn("Okay, stop now."), walk.walkStopTurn("stop")]).toEqual([true, false]);
  expect(say).toHaveBeenCalledExactlyOnceWith("I stopped. Want me to change anything?");

  for (const words of ["रुको", "ruk jao", "that’s enough"]) {
    walk.begin("again", []);
    expect([words, walk.walkStopTurn(words)]).toEqual([words, true]);
  }
  walk.begin("again", []);
  walk.over();
  expect(walk.walkStopTurn("stop")).toBe(false);
});

test.each([
  { what: "open", settingsOnly: true, covers: { x: 10, y: 20, w: 900, h: 600 } },
  { what: "closing to show an answer's drawing", settingsOnly: false, covers: null },
])("Settings that is $what covers the app beneath: $covers", ({ settingsOnly, covers }) => {
  const getBounds = () => ({ x: 10, y: 20, width: 900, height: 600 });
  const win = { isAlwaysOnTop: () => false, getBounds };
  const core = {
    shell: { BrowserWindow: { getFocusedWindow: () => win } },
    screen: { appInUse: () => 512 },
    state: { win, settingsOnly, firstRunPending: false },
  } as unknown as Parameters<typeof coveringWindow>[0]; // only the parts that it uses
  expect(coveringWindow(core)).toEqual(covers);
});

test("keeps a spoken question while the steps of its answer are shown", () => {
  const scene = createEvent<[SceneToShow]>("sceneShown");
  let answering: string | null = null;
  let typed = "How do I print?";
  const question = questionOnScreen(
    { onSceneShown: scene.on },
    { talk: { answeringWords: () => answering }, answer: { askedWords: () => typed } },
  );
  answering = "How do I copy Budget.xlsx?";
  scene.emit({ beats: [] });
  answering = null; // its steps are shown after the answer has ended
  scene.emit({ beats: [], append: true });
  expect(question()).toBe("How do I copy Budget.xlsx?");
  typed = "Where is Letter.txt?";
  scene.emit({ beats: [] });
  expect(question()).toBe("Where is Letter.txt?");
});
