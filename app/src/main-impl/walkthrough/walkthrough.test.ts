import { existsSync, readFileSync } from "node:fs";
import { expect, onTestFinished, test, vi } from "vitest";
import { createDesktop } from "#dev/desktop/desktop.ts";
import { clickOn } from "#dev/test-kit/at-desktop.ts";
import { readApp } from "#dev/desktop/accessibility.ts";
import { button, column, type Effect, type Scene } from "#dev/desktop/scene.ts";
import { startGateway } from "#dev/gateway/server.ts";
import { signedIn } from "#dev/gateway/signed-in.ts";
import { frontmostDocument } from "#dev/stand-ins/native-helpers/ax-tree.ts";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { testModelSettings } from "#dev/fixtures/model-settings.ts";
import {
  type CompanionObservation,
  CompanionSession,
  firstAppOnly,
  POLL_INTERVAL_MS,
  type StepScene,
} from "#main/moxel/walkthrough/index.ts";
import { PacingProfile } from "#main/moxel/walkthrough/pacing.ts";
import { recordingFromSession } from "#main/moxel/walkthrough/recording.ts";
import { createProviders } from "#main/providers/index.ts";
import { createRouterModel } from "#main/providers/ixo/index.ts";
import { CHAT_ROUTE } from "#main/services/gateway/wire.ts";
import { frontTargets } from "#main/screen/ax/reader/normalize.ts";
import { systemClock } from "#main/shared/clock.ts";
import { armRecords } from "./arm-records.ts";
import { createMoxelAsk, noteRefusals } from "./ask.ts";
import { armErrorPause } from "./error-pause.ts";
import { createHealingPlanner } from "./healing-planner.ts";

const folder = testFolder();

/** An app that shows one button after another, and a second app beside it. */
function posterScene(): Scene {
  const screen = (id: string, next: string, ...names: string[]) => {
    const does: Effect[] = [{ hide: id }, { show: next }];
    return column({ id, hidden: id !== "s1" }, ...names.map((name) => button(name, { does })));
  };
  const app = (name: string, pid: number, ...content: ReturnType<typeof column>[]) => ({
    name,
    ids: { mac: `com.example.${name.toLowerCase()}`, windows: `${name}.exe` },
    pid,
    menus: [],
    windows: [
      {
        id: name,
        title: name,
        at: { x: 100, y: 80, width: 400, height: 300 },
        content: column({}, ...content),
      },
    ],
  });
  return {
    name: "posters",
    clock: "Tue 09:41",
    displays: [{ id: 1, label: "", at: { x: 0, y: 0, width: 1280, height: 800 }, scale: 1 }],
    apps: [
      app(
        "Posters",
        7,
        screen("s1", "s2", "Export"),
        screen("s2", "s3", "Picture", "Table"),
        screen("s3", "s4", "Large"),
        screen("s4", "s5", "Save as file"),
        column({ id: "s5", hidden: true }, button("New poster")),
      ),
      app("Other", 8, column({}, button("Buy"))),
    ],
  };
}

async function walk(goal: string) {
  const gateway = await startGateway({ paceMs: 0 });
  onTestFinished(() => gateway.close());
  const { client } = await signedIn(gateway);
  const account = { status: () => ({ signedIn: true }), gateway: () => client };
  const ask = createMoxelAsk({
    settings: () => testModelSettings(),
    createProvider: createProviders({ account, fetch, env: {} }),
    talkTurnId: () => null,
    clock: systemClock,
  });
  const router = createRouterModel({ account, clock: systemClock });
  const told = vi.fn();
  const steps = noteRefusals(ask, {
    send: told,
    state: { notchMode: false, firstRunPending: false, win: { isFocused: () => true } },
    cards: { ask: () => expect.fail("The user works in the window."), parts: {} },
  });
  const lines: string[] = [];
  const log = (line: string): void => void lines.push(line);

  const desktop = createDesktop(posterScene());
  const observe = async (): Promise<CompanionObservation | null> => {
    const app = readApp(desktop);
    if (!app || !desktop.facts.granted) return null;
    const { targets, windowBounds, scale } = frontmostDocument(app, false);
    const seen = frontTargets(targets);
    return { app: app.id, url: "", targets: seen, cursorPos: null, scale, windowBounds };
  };
  const clock = createTestClock();
  const painted: StepScene[] = [];
  const session = new CompanionSession({
    goal,
    observe,
    planNext: createHealingPlanner({ ask: steps.ask, routerModel: () => router, log }),
    paintScene: (scene) => painted.push(scene),
    inScope: firstAppOnly(),
    log,
    clock,
  });
  const pacing = new PacingProfile({ userDataPath: folder(), clock });
  const saveLearnedSkill = vi.fn(() => "/skills/poster/SKILL.md");
  armRecords(session, {
    clock,
    userDataPath: folder(),
    getPacingProfile: () => pacing,
    learnedSkills: () => ({ saveLearnedSkill, listLearnedSkills: () => [] }),
    log,
  });
  armErrorPause(session, { send: told, log, accessibilityOff: () => null, ...steps });
  session.start();

  return {
    told,
    gateway,
    desktop,
    session,
    painted,
    lines,
    pacing,
    saveLearnedSkill,
    press: (name: string) => clickOn(desktop, name),
    /** Runs one poll of the session, including its planning. */
    async look(): Promise<void> {
      await clock.advance(POLL_INTERVAL_MS);
      await vi.waitFor(() => expect(clock.waiting + Number(session.status !== "active")).toBe(1));
    },
  };
}

const titles = (scenes: readonly StepScene[]): string[] => scenes.map(({ title }) => title);

test("guides a task while the window moves, a button is renamed, and the user runs ahead, goes back and switches apps", async () => {
  const it = await walk("Press Export, then Picture, then Large, then Save file");
  const { desktop, session, painted } = it;
  await it.look();
  expect(titles(painted)).toEqual(["Press Export"]);
  await it.look();
  expect(painted).toHaveLength(1); // the same screen costs nothing and draws nothing

  const window = desktop.state.scene.apps[0]?.windows[0];
  if (window) window.at.x += 300;
  desktop.bringToFront(7);
  await it.look();
  expect(titles(painted)).toEqual(["Press Export", "Press Export"]);

  desktop.bringToFront(8);
  await it.look();
  desktop.bringToFront(7);
  it.press("Export");
  it.press("Picture");
  await it.look();
  expect(titles(painted.slice(2))).toEqual(["Press Large"]); // the user is two steps ahead

  it.press("Large");
  await it.look();
  expect(painted.at(-1)).toMatchObject({
    title: "Press Save file",
    targetLabel: "Save as file",
    beats: [
      { kind: "target", label: "Save as file" },
      { kind: "narrate", text: "Press Save file." },
      { kind: "point", anchor: "target", label: "Save as file" },
      { kind: "msg", text: "Press Save file." },
    ],
  });
  expect(it.lines).toContain("[self-heal] healed via fuzzy");

  await session.goBack();
  expect(painted.at(-1)?.title).toBe("Press Large");
  await session.forceAdvance();
  expect(painted.at(-1)?.title).toBe("Press Save file");
  await session.repeatStep();
  expect(titles(painted.slice(-2))).toEqual(["Press Save file", "Press Save file"]);

  it.press("Save as file");
  await it.look();
  expect(session.status).toBe("done");
  expect(titles(session.stepsCompleted)).toEqual(["Press Export", "Press Large"]);

  expect(session.replayLog?.entries.map(({ action, scene }) => [action, scene?.title])).toEqual([
    ["advance", "Press Export"],
    ["advance", "Press Large"],
    ["advance", "Press Save file"],
    ["restate", "Press Large"],
    ["advance", "Press Save file"],
    ["restate", "Press Save file"],
  ]);
  expect(it.saveLearnedSkill).toHaveBeenCalledOnce();
  const saved = JSON.parse(readFileSync(folder("pacing-profile.json"), "utf8"));
  expect(saved).toMatchObject({
    stepCount: 4,
    sessionHistory: [{ app: "com.example.posters", stepCount: 2 }],
  });
  const path = recordingFromSession(session)?.save(folder("recordings")) ?? "";
  expect(existsSync(path)).toBe(true);
});

test.each([
  { refuse: "credits_exhausted", told: /^You’ve used this month’s credits/ },
  { refuse: "upstream_busy", told: /^I stopped because I couldn’t work out the next step/ },
])("a walkthrough that ends on $refuse says so once", async ({ refuse, told }) => {
  const it = await walk("Press Export, then Picture");
  await it.look();
  it.gateway.faults.arrange({ route: CHAT_ROUTE, refuse, times: 20 });
  it.press("Export");
  for (let look = 0; look < 3; look += 1) await it.look();
  expect(it.session.status).toBe("paused");
  const message: unknown = expect.stringMatching(told);
  expect(it.told).toHaveBeenCalledExactlyOnceWith("notice", { message, kind: "warning" });
  it.session.end("app-quit");
});

test("pauses after three unreadable screens or gateway failures, and resumes from there", async () => {
  const it = await walk("Press Export, then Picture");
  const paused = vi.fn();
  it.session.on("error-paused", paused);

  it.desktop.setFacts({ granted: false });
  for (let look = 0; look < 3; look += 1) await it.look();
  expect(it.session.status).toBe("paused");
  expect(paused).toHaveBeenCalledExactlyOnceWith({ lane: "observe", cause: "unreadable" });

  it.desktop.setFacts({ granted: true });
  it.gateway.faults.arrange({ route: CHAT_ROUTE, refuse: "upstream_busy", times: 20 });
  it.session.resume();
  for (let look = 0; look < 3; look += 1) await it.look();
  expect(paused).toHaveBeenCalledTimes(2);
  expect(paused).toHaveBeenLastCalledWith(expect.objectContaining({ lane: "plan" }));

  it.gateway.faults.clear();
  it.session.resume();
  await it.look();
  expect(titles(it.painted)).toEqual(["Press Export"]);
  it.session.end("app-quit");
  expect(it.saveLearnedSkill).not.toHaveBeenCalled();
});
