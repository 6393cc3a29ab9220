/*
 * Exercises the guide on a test clock, first alone and then behind the session channels. The first
 * test holds back the opening step until the screen measurement settles or times out. The second
 * shares one registry between the guide and the channels: arm adds new sessions to it, and the
 * guide finds the current one in its list. The order of the requests matters there, since later
 * ones act on the session or workflow that earlier ones left behind.
 */
import { expect, test, vi } from "vitest";
import { createTestChannels } from "#dev/test-kit/channels.ts";
import { createTestClock } from "#dev/test-kit/clock.ts";
import {
  createWorkflows,
  type WorkflowObservation,
} from "#main/moxel/walkthrough/cross-app-workflow.ts";
import { createSessionRegistry, POLL_INTERVAL_MS } from "#main/moxel/walkthrough/index.ts";
import { registerCompanionSessionIpc } from "#main/moxel/ipc/companion-session.ts";
import { noFrontmost } from "#main/screen/ax/reader/index.ts";
import { armErrorPause } from "./error-pause.ts";
import { createGuide } from "./start-session.ts";

type Deps = Parameters<typeof createGuide>[0];

/** Nothing can be read, unless the test says otherwise. */
const guideWith = (deps: Partial<Deps> & Pick<Deps, "clock">) =>
  createGuide({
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
    listSessions: () => [],
    documentsFor: () => null,
    arm: () => {},
    ...deps,
  });

// In the second row the glance would take 600,000 ms, so the 10,000 ms limit ends the wait
// instead.
test.each([
  { said: "until it is known how light the screen is", takesMs: 6_000, waitsMs: 6_000 },
  { said: "at most 10 s for a screenshot", takesMs: 600_000, waitsMs: 10_000 },
])("the first step waits $said", async ({ takesMs, waitsMs }) => {
  const clock = createTestClock();
  const paintScene = vi.fn();
  const guide = guideWith({
    clock,
    observe: async () => ({ ...noFrontmost({ reason: "" }), cursorPos: null }),
    planNext: async () => ({ action: "advance", scene: { title: "Press Share" } }),
    paintScene,
    glance: () => new Promise((seen) => clock.after(takesMs, seen)),
  });
  await guide.start("Share this");
  // One millisecond before the wait ends, the plan is ready but its step is still held, because
  // the session's planNext resolves only together with the glance.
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
  const guide = guideWith({
    clock,
    listSessions: () => registry.listSessions(),
    documentsFor: () => ({ text: "Share sends it.", sources: [{ path: "/help.md" }] }),
    // Without registry.add, the guide's live() would find no session to replace or steer.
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
  // The workflow channels read through this mock, while the sessions use the null read from
  // guideWith.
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
  // Starting the second goal ended the first, which stays listed as done; live() skips it by its
  // status.
  expect(statuses()).toEqual(["Print it: active", "Share the chart: done"]);

  // The session's reads all give null here, and three polls of that lead to a single notice and a
  // pause.
  for (let look = 0; look < 3; look += 1) await clock.advance(POLL_INTERVAL_MS);
  expect(notices).toHaveBeenCalledExactlyOnceWith("notice", {
    message: expect.stringContaining("couldn’t read your screen"),
    kind: "warning",
  });
  // hears checks offAppSince only for an active session; for a paused one it accepts "stop" and
  // nothing else.
  expect([guide.hears("next"), guide.hears("stop")]).toEqual([false, true]);
  expect(await ask("moxel:session:resume")).toMatchObject({ session: { status: "active" } });
  // The array is evaluated in order: "stop" ends the session, so "next" finds none and returns
  // false.
  expect([guide.steer("stop"), guide.steer("next")]).toEqual([true, false]);

  // An unreadable screen must not complete a phase that waits for something to disappear.
  await ask("moxel:workflow-start", { phases: [{ doneWhen: { disappears: "Loading" } }] });
  expect(await ask("moxel:workflow-observe")).toEqual({ ok: false, reason: "unreadable" });
  expect(await ask("moxel:workflow-state")).toMatchObject({ workflow: { status: "active" } });

  // A workflow that is ended during the read is not completed.
  observe.mockImplementation(async () => (await ask("moxel:workflow-end"), { targets: [] }));
  // The mocked read ends the workflow before it returns. Its empty target list shows no "Loading",
  // yet the phase is not completed, because the workflow was gone by the time the read came back.
  expect(await ask("moxel:workflow-observe")).toEqual({ ok: false, reason: "no-workflow" });
  expect(paint).not.toHaveBeenCalled();
});
