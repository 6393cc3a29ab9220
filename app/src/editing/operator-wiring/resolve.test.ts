import { existsSync, mkdirSync, readFileSync, utimesSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { readApp } from "#dev/desktop/accessibility.ts";
import { RESOLVE_ID, resolvePath } from "#dev/editors/installs/resolve.ts";
import { readResolve, runResolve } from "#dev/editors/resolve-desk.ts";
import { sceneDocument } from "#dev/stand-ins/native-helpers/ax-tree.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { mediaFramework } from "#dev/test-kit/video/media-framework.ts";
import { preparePlanRun } from "#dev/test-kit/agent/plan-run.ts";
import { shortEdit } from "#dev/test-kit/video/short-edit.ts";
import type { PlanStep } from "#main/agents/cua/plans/plan-step.ts";
import { pickAdapter } from "#main/platform/index.ts";
import { systemIo } from "#main/platform/io.ts";
import type { Clock } from "#main/shared/clock.ts";
import { normalizeScene } from "#main/screen/ax/reader/index.ts";
import { createEditorApps } from "../editor-apps.ts";
import type { OperatorHooks } from "../lane/operator.ts";
import { FINISH_SCRIPT } from "../resolve/finish/index.ts";
import { createOperatorWiring, observedFrom } from "./index.ts";

const folder = testFolder();
/**
 * Names the edit file, the timeline and the movie alike, so one constant ties the offer to what is
 * later found on disk.
 */
const NAME = "Trip (Ottervale r1)";
const FILM = "Harbour film v3";

/** Every wait ends at once, while the time is the real one: files and processes are. */
const clock: Clock = {
  now: Date.now,
  // `performance.now` depends on its receiver, so it is wrapped, while `Date.now` can be handed
  // over bare.
  monotonic: () => performance.now(),
  // The delay is ignored, so a wait of any length lasts one turn of the event loop. `setImmediate`
  // rather than a microtask lets file and process callbacks run between two looks. The returned
  // function cancels a task that has not fired yet.
  after(_, task) {
    const timer = setImmediate(task);
    return () => clearImmediate(timer);
  },
  // Repeating tasks never fire here, so no test can rely on one.
  every: () => () => undefined,
};

/** The Operator over a simulated Resolve. Every card is tapped, unless `onCard` says otherwise. */
function setUp({
  onCard = () => "yes",
  onScript = () => {},
  state = {},
}: {
  /**
   * "no" reports the offer as declined, and "wait" sends no answer at all, which leaves the card
   * up until something withdraws it.
   */
  onCard?: (task: string) => "yes" | "no" | "wait";
  /** Called before the script that finishes the edit. */
  onScript?: () => void;
  /**
   * Laid over what `runResolve` first wrote, so `{ studio: false }` changes that one field and
   * keeps the rest, such as the timelines.
   */
  state?: object;
} = {}) {
  const editors = folder("editors");
  const session = preparePlanRun({ app: "DaVinci Resolve", scene: "grading", isCompiled: true });
  const { desktop } = session;
  runResolve(desktop, editors);
  if (Object.keys(state).length > 0) {
    writeFileSync(
      join(editors, "resolve.json"),
      JSON.stringify({ ...readResolve(editors), ...state }),
    );
    runResolve(desktop, editors);
  }
  const readScene = async () => {
    const app = readApp(desktop);
    return app && normalizeScene(sceneDocument(app, { menus: true, allRoles: false, woken: true }));
  };
  // Gives the same answer to every command the platform adapter runs, so Resolve is found inside
  // the test's own editors folder and not on the computer.
  const found = async () => ({ stdout: `${RESOLVE_ID}\n${resolvePath(editors)}\n`, stderr: "" });
  const apps = createEditorApps({
    tools: { apps: pickAdapter("darwin", { run: found }).apps },
    // `onScript` runs synchronously before the process is started, so a stop made in it comes
    // ahead of the script's first effect. All programs, the finish script included, then go
    // through the real io.
    run(program, args, options) {
      if (args.includes(FINISH_SCRIPT)) onScript();
      return systemIo().run(program, args, options);
    },
    readScene,
    now: Date.now,
    folders: { root: editors, home: null },
  });
  const cards: string[] = [];
  const sessions = new Map<string, string>();
  const wiring = createOperatorWiring({
    clock,
    media: { platform: mediaFramework },
    resolveFinish: (request) => apps.resolveFinish(request),
    agentMode: () => true,
    caps: () => ["key"],
    sessionStatus: (id) => sessions.get(id) ?? null,
    // The status is written before the abort, so by the time the plan breaks off, `tap` sees
    // "vetoed" and does not replace it with "failed".
    vetoSession(id) {
      sessions.set(id, "vetoed");
      session.stop.abort();
    },
    store: { get: () => null, set: () => {} },
    audit: () => {},
    // The tap is started but not awaited, because the sender needs its `true` back before any
    // answer to the card can arrive. Other channels are accepted without effect.
    sendToMain(channel, { offerId, task = "", plan = [] }) {
      if (channel === "editing:operator-offer") {
        cards.push(task);
        void tap(offerId, onCard(task), plan as PlanStep[]);
      }
      return true;
    },
    observe: async ({ project }) => {
      const scene = await readScene();
      const bundles = apps.bundlesOf("resolve", scene);
      return observedFrom(scene, { project, bundles, keepScene: true });
    },
    catalog: (editor) => apps.catalog(editor),
    finalCut: async () => null,
    editorApp: (editor) => apps.app(editor),
    openApp: async () => {},
    frontmost: async () => (await readScene())?.app ?? null,
  });
  async function tap(offerId: string, answer: string, plan: readonly PlanStep[]): Promise<void> {
    // Puts the answer off by a microtask, so that `sendToMain` has returned before `ended` or
    // `prepare` is called for the offer.
    await Promise.resolve();
    if (answer === "no") wiring.ended({ offerId, outcome: "declined" });
    // Only a yes whose `prepare` succeeds goes on. A refused preparation therefore starts no
    // session and presses nothing.
    if (answer !== "yes" || !(await wiring.prepare({ offerId })).ok) return;
    const sessionId = `session-${sessions.size + 1}`;
    // Recorded before `started` is reported, since a status lookup for an id that is not in the
    // map gives null.
    sessions.set(sessionId, "running");
    wiring.started({ offerId, sessionId, via: "card" });
    const { ok } = await session.run(plan);
    // A session vetoed during the run keeps that status. Only one that is still "running" takes
    // the plan's own result.
    if (sessions.get(sessionId) === "running") sessions.set(sessionId, ok ? "done" : "failed");
  }

  const dir = folder("Edits", "Trip");
  mkdirSync(dir, { recursive: true });
  const file = join(dir, `${NAME}.fcpxml`);
  writeFileSync(file, shortEdit(folder(), NAME));
  const rendersBy = vi.fn<NonNullable<OperatorHooks["onRender"]>>();
  const offer = () =>
    wiring.lane.offer(
      {
        runId: "r",
        jobId: "j",
        offerId: "r-i1",
        recipe: "resolve.import-timeline",
        bundleId: undefined,
        // eslint-disable-next-line unicorn/no-thenable -- a list, as the recipe names it
        args: { file, timeline: NAME, then: ["voice-isolation"], render: "auto" },
        post: "renderVerified",
        expect: { frameDuration: "1/25", duration: "2/1" },
      },
      { onRender: rendersBy },
    );
  // Reads the folder afresh at each call, so a test sees what the steps and the script have
  // changed since.
  const held = () => readResolve(editors);
  const timelines = () => held()?.timelines.map(({ name }) => name);
  return { ...session, wiring, cards, offer, dir, held, timelines, rendersBy };
}

test("one yes imports the edit, and its movie counts once it is whole", async () => {
  const { offer, cards, timelines, rendersBy, dir } = setUp();
  expect(await offer()).toMatchObject({
    status: "ok",
    consent: { via: "click" },
    evidence: {
      file_name: `${NAME}.mov`,
      finish: { ran: true, outcome: { "voice-isolation": { status: "done" } } },
    },
  });
  expect(cards).toEqual([
    `Bring "${NAME}" into DaVinci Resolve as a new timeline, then Resolve Studio does: voice isolation and the render`,
  ]);
  expect(rendersBy).toHaveBeenCalledExactlyOnceWith("resolve");
  expect(timelines()).toEqual([FILM, NAME]);
  expect(existsSync(join(dir, `${NAME}.mov`))).toBe(true);
});

test.each([
  ["a timeline of that name is there", { name: NAME }, "name-taken"],
  ["no project is open", { title: "Project Manager" }, "no-project-open"],
])(
  "nothing is offered when %s",
  async (_, { name, title }: { name?: string; title?: string }, why) => {
    const { offer, cards, desktop, timelines } = setUp();
    // The name and the title are changed on the desktop only. Resolve's stored timelines stay as
    // they were, which is why both rows still expect `[FILM]`.
    const [window] = desktop.state.scene.apps[0]?.windows.filter(({ id }) => id === "rs") ?? [];
    if (window && title) window.title = title;
    if (name) desktop.change("rs-timeline-name-1", name);
    expect(await offer()).toMatchObject({ status: "blocked", why });
    expect({ cards, timelines: timelines() }).toEqual({ cards: [], timelines: [FILM] });
  },
);

test("an editor that is closed between two steps keeps its project, and nothing counts as done", async () => {
  const { offer, desktop, timelines, rendersBy, events } = setUp();
  // Empties the desktop's order in place while the plan is under way, at the moment the g key goes
  // down.
  desktop.on((event) => {
    if (event.is === "key" && event.key === "g" && event.down) desktop.state.order.length = 0;
  });
  expect(await offer()).toMatchObject({ status: "unverified", why: "no-movie" });
  expect(events.length).toBeLessThan(7);
  expect(timelines()).toEqual([FILM]);
  expect(rendersBy).not.toHaveBeenCalled();
});

test("without Studio the import and the render have a card each, and a No leaves the render to the user", async () => {
  const { offer, wiring, cards, rendersBy, timelines, dir } = setUp({
    state: { studio: false },
    onCard: (task) => (task.startsWith("Render") ? "no" : "yes"),
  });
  const end = offer();
  // The offer does not settle after the No, as it still waits for the user's movie. Awaiting `end`
  // here would hang, so the test waits for the `onRender` call instead.
  await vi.waitUntil(() => rendersBy.mock.calls.length > 0);
  expect(rendersBy).toHaveBeenCalledExactlyOnceWith("user");
  expect(cards).toEqual([
    `Bring "${NAME}" into DaVinci Resolve as a new timeline`,
    `Render "${NAME}" by Quick Export into the edit's folder`,
  ]);
  expect(timelines()).toEqual([FILM, NAME]);
  wiring.lane.withdraw("r-i1");
  expect(await end).toMatchObject({ status: "stopped" });
  expect(existsSync(join(dir, `${NAME}.mov`))).toBe(false);
});

test("Quick Export is left to the user while it would upload the movie", async () => {
  const { offer, wiring, desktop, rendersBy, events, dir } = setUp({ state: { studio: false } });
  const { windows = [] } =
    desktop.state.scene.apps.find(({ name }) => name === "DaVinci Resolve") ?? {};
  const at = windows.findIndex(({ id }) => id === "rs-quick");
  const dialog = JSON.stringify(windows[at]).replace(
    "The timeline that is open, as one movie",
    "Upload directly to YouTube",
  );
  // Swaps the dialog inside the app's own array, so the desktop shows the changed copy when the
  // export opens it.
  windows.splice(at, 1, JSON.parse(dialog));
  const end = offer();
  await vi.waitUntil(() => rendersBy.mock.calls.length > 0);
  // The shortcut is the last press, so no later press confirms the dialog that offers the upload.
  expect(events.findLast((event) => event.startsWith("press"))).toBe("press cmd+alt+e");
  wiring.lane.withdraw("r-i1");
  await end;
  expect(existsSync(join(dir, `${NAME}.mov`))).toBe(false);
});

test("a movie of the edit's name is never exported over", async () => {
  const { offer, wiring, cards, rendersBy, dir } = setUp({ state: { studio: false } });
  const movie = join(dir, `${NAME}.mov`);
  writeFileSync(movie, "the user's own");
  // `utimesSync` takes seconds, so the file dates from 1000 s after the epoch, long before the
  // offer, and cannot pass for a movie this run has made.
  utimesSync(movie, 1000, 1000);
  const end = offer();
  await vi.waitUntil(() => rendersBy.mock.calls.length > 0);
  // There is no render card even to decline: the existing movie hands the render to the user
  // straight after the import.
  expect(cards).toEqual([`Bring "${NAME}" into DaVinci Resolve as a new timeline`]);
  wiring.lane.withdraw("r-i1");
  await end;
  expect(readFileSync(movie, "utf8")).toBe("the user's own");
});

test("a stop takes the card down before its tap, and nothing reaches Resolve", async () => {
  const { offer, wiring, timelines, cards, events } = setUp({ onCard: () => "wait" });
  const end = offer();
  await vi.waitUntil(() => cards.length > 0);
  wiring.lane.withdraw("r-i1");
  expect(await end).toMatchObject({ status: "stopped" });
  expect({ events, timelines: timelines() }).toEqual({ events: [], timelines: [FILM] });
});

test("a stop between two steps ends them", async () => {
  const { offer, wiring, desktop, timelines } = setUp();
  desktop.on((event) => {
    // Withdraws from inside the key event, so the stop lands while the session is running and
    // before the timeline exists.
    if (event.is === "key" && event.key === "g" && event.down) wiring.lane.withdraw("r-i1");
  });
  expect(await offer()).toMatchObject({ status: "stopped" });
  expect(timelines()).toEqual([FILM]);
});

test("a stop after the import ends Resolve's own steps before they begin", async () => {
  // The mock is made first because `setUp` needs the callback, and gets its body afterwards
  // because that body needs the `wiring` which `setUp` returns.
  const stop = vi.fn();
  const { offer, wiring, dir, timelines, held } = setUp({ onScript: stop });
  stop.mockImplementation(() => wiring.lane.withdraw("r-i1"));
  expect(await offer()).toMatchObject({ status: "stopped" });
  expect(stop).toHaveBeenCalledOnce();
  expect(timelines()).toEqual([FILM, NAME]);
  // The imported timeline is the last one. Its empty `tools` show that voice isolation was not
  // applied, although the run had got as far as calling the script.
  expect(held()?.timelines.at(-1)?.tools).toEqual([]);
  expect(existsSync(join(dir, `${NAME}.mov`))).toBe(false);
});
