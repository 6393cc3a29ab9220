/*
 * Drives a session through polls, plans, user commands and app changes without real time or a real
 * model. The helper sessionOn supplies the screen, the clock and the planner: a test sets what is
 * seen, advances the clock by one poll, then answers the waiting plan itself. That lets a test put
 * a pause, a command or a new screen between a plan's request and its answer. Painted titles and
 * events are collected in lists, so order and repeats can be checked as well as the final state.
 */
import { expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { deferred, type Deferred } from "#main/shared/async.ts";
import {
  type CompanionObservation,
  CompanionSession,
  createSessionRegistry,
  firstAppOnly,
  MAX_STEPS,
  type PlanAnswer,
  type PlanContext,
  POLL_INTERVAL_MS,
  type SessionOptions,
  type StepScene,
} from "./index.ts";

/**
 * The random token makes two steps with the same title and label differ, as they do when the
 * planner builds them, so tests compare titles.
 */
const step = (title: string, label = "Save"): StepScene => ({
  title,
  beats: [{ kind: "target", token: `_plan_${Math.random()}`, label }],
});
const advance = (title: string): PlanAnswer => ({ action: "advance", scene: step(title) });
/**
 * All controls get the same bounds, so two of these screens differ by their labels alone.
 */
const screen = (...labels: string[]): CompanionObservation => ({
  app: "com.example.draw",
  url: "",
  cursorPos: null,
  scale: 1,
  windowBounds: null,
  targets: labels.map((label) => ({ label, role: "AXButton", bounds: { x: 0, y: 0, w: 9, h: 9 } })),
});

/** The test resolves plans manually, in order. */
function sessionOn(first: CompanionObservation, more: Partial<SessionOptions> = {}) {
  const clock = createTestClock();
  // Keeps each request's context next to its unresolved answer, so a test can inspect what was
  // asked, or whether its signal was aborted, at any later time.
  const plans: (PlanContext & { answer: Deferred<PlanAnswer | null> })[] = [];
  // The session reads this object through closures, so assigning to seen changes what its next
  // observation returns.
  const it = {
    seen: first as CompanionObservation | null,
    clock,
    plans,
    painted: [] as string[],
    heard: [] as string[],
    look: () => clock.advance(POLL_INTERVAL_MS),
    /** Resolves the most recent plan request. */
    async answer(answer: PlanAnswer | null) {
      plans.at(-1)?.answer.resolve(answer);
      // Advancing by nothing gives the session a chance to process the answer before the test
      // continues, without reaching another poll.
      await clock.advance(0);
    },
  };
  // The overrides in more come last. A test that passes its own paintScene or clock therefore
  // leaves painted empty or the returned clock unused.
  const session = new CompanionSession({
    goal: " Save it ",
    observe: async () => it.seen,
    planNext(context) {
      const answer = deferred<PlanAnswer | null>();
      plans.push({ ...context, answer });
      return answer.promise;
    },
    paintScene: ({ title }) => it.painted.push(title),
    clock,
    ...more,
  });
  // The listeners are attached before start is called; otherwise "start" would be missed.
  for (const event of ["start", "pause", "resume", "end", "advance", "restate"] as const)
    session.on(event, () => it.heard.push(event));
  session.start();
  return Object.assign(it, { session });
}
const done = (session: CompanionSession) => session.stepsCompleted.map(({ title }) => title);

test("polls after a delay, plans once per screen change, and stays ended", async () => {
  const it = sessionOn(screen("Save"));
  // One millisecond short of the interval nothing has been planned, so starting doesn't look at
  // the screen at once.
  await it.clock.advance(POLL_INTERVAL_MS - 1);
  expect(it.plans).toHaveLength(0);
  await it.clock.advance(1);
  expect(it.plans[0]).toMatchObject({ goal: "Save it", currentStep: null, stepBudget: MAX_STEPS });
  await it.answer({ action: "hold" });
  // The screen is the same and the answer was a plain hold, so a second look asks for nothing.
  await it.look();
  expect(it.plans).toHaveLength(1);

  // Ending is final: a second end, a resume and a pause raise no further events. The open plan is
  // aborted and no timer is left on the clock.
  it.session.end("voice-stop");
  it.session.end("app-quit");
  it.session.resume();
  it.session.pause();
  expect(it.heard).toEqual(["start", "end"]);
  expect(it.plans[0]?.signal.aborted).toBe(true);
  expect(it.clock.waiting).toBe(0);
});

test("a plan that was dropped by a pause is asked for again on the same screen", async () => {
  const it = sessionOn(screen("Save"));
  await it.look();
  it.session.pause();
  // A pause doesn't abort the running request. Its answer does arrive, after the resume, and has
  // to be recognised as belonging to the time before the pause.
  expect(it.plans[0]?.signal.aborted).toBe(false);
  it.session.resume(); // before the old plan comes back
  await it.answer(advance("Old"));
  expect(it.session.currentStep).toBeNull();
  await it.look();
  // The dropped answer must not mark this screen as planned, or the session would wait for a
  // change that may not come.
  expect(it.plans).toHaveLength(2);
  await it.answer(advance("New"));
  expect(it.painted).toEqual(["New"]);
});

test("a user command overrides a pending plan, and no step is counted twice", async () => {
  const it = sessionOn(screen("Save"));
  await it.look();
  await it.answer(advance("One"));
  // A changed screen makes the poll ask for a plan, which is still open when the user's command
  // arrives.
  it.seen = screen("Save", "Close");
  await it.look();
  const polled = it.plans.at(-1);
  // Two commands in a row: the second is planned only after the first has been answered, as its
  // context further down shows, with "Two" as the current step.
  const next = it.session.forceAdvance();
  const again = it.session.forceAdvance();
  expect(it.plans.at(-1)).toMatchObject({ voiceHint: "advance", stepIndex: 1 });
  // The poll's plan answers late, after the command took over. Its title never appears in painted.
  polled?.answer.resolve(advance("Two, by the poll"));
  await it.look(); // plans nothing while the user's command is being handled
  await it.answer(advance("Two"));
  await next;
  expect(it.plans.at(-1)).toMatchObject({ currentStep: { title: "Two" }, stepIndex: 2 });
  await it.answer(advance("Three"));
  await again;
  expect(it.painted).toEqual(["One", "Two", "Three"]);
  // "Three" is on the screen but not finished, so it isn't among the completed steps.
  expect(done(it.session)).toEqual(["One", "Two"]);

  await it.look();
  expect(it.plans.at(-1)?.currentStep?.title).toBe("Three"); // the poll's screen, planned afresh
});

test("skip counts nothing as done, back returns to the last step, even when no plan comes", async () => {
  const it = sessionOn(screen("Save"));
  await it.look();
  await it.answer(advance("One"));
  // Skipping moves on to the next step without adding the current one to the completed list.
  const skipped = it.session.forceAdvance({ skipCurrent: true });
  await it.answer(advance("Two"));
  await skipped;
  expect(done(it.session)).toEqual([]);
  // Nothing has been completed, so there is no step to return to; the call settles without a plan
  // being answered, and "Two" stays.
  await it.session.goBack();
  expect(it.session.currentStep?.title).toBe("Two");

  const next = it.session.forceAdvance();
  await it.answer({ action: "hold", reason: "ask-failed" });
  await next;
  // The step counts as done as soon as the user says so, even though no next step could be
  // planned.
  expect(done(it.session)).toEqual(["Two"]);
  const back = it.session.goBack();
  // A completed step keeps its title but not its beats, so going back restores just the title
  // until a plan supplies the rest.
  expect(it.session.currentStep).toEqual({ title: "Two" });
  // A failing planner doesn't make goBack reject, and the restored step remains current.
  it.plans.at(-1)?.answer.reject(new Error("no network"));
  await back;
  expect(it.session.currentStep).toEqual({ title: "Two" });
  await it.look(); // an unchanged screen, planned again all the same
  // Going back took "Two" off the completed list and made it the current step again.
  expect(it.plans.at(-1)).toMatchObject({ currentStep: { title: "Two" }, completed: [] });
});

test("“next” said twice for one step counts it once; an answer that comes after a pause changes nothing", async () => {
  const it = sessionOn(screen("Save"));
  await it.look();
  await it.answer(advance("One"));
  // This command counts "One" but brings no new step, so "One" is still current when the user
  // repeats the command. It must not be counted a second time.
  const failed = it.session.forceAdvance();
  await it.answer({ action: "hold", reason: "ask-failed" });
  await failed;
  const next = it.session.forceAdvance();
  await it.answer(advance("Two"));
  await next;
  expect(done(it.session)).toEqual(["One"]);

  const late = it.session.forceAdvance();
  // The pause comes between the command and its answer, so "Three" is neither painted nor made
  // current.
  it.session.pause();
  await it.answer(advance("Three"));
  await late;
  expect(it.painted).toEqual(["One", "Two"]);
  expect(it.session.currentStep?.title).toBe("Two");
});

test("a step is painted again when its control moves, or when painting it failed", async () => {
  // Only the first painting fails. The next look has to try again, and the look after that must
  // leave the painted step alone.
  const paintScene = vi.fn().mockRejectedValueOnce(new Error("no overlay"));
  const it = sessionOn(screen("Save"), { paintScene });
  await it.look();
  await it.answer(advance("One"));
  expect(paintScene).toHaveBeenCalledTimes(1);
  await it.look();
  expect(paintScene).toHaveBeenCalledTimes(2);
  await it.look();
  expect(paintScene).toHaveBeenCalledTimes(2);
  const moved = screen("Save");
  // Same label, new position: the step is painted again at once, and no new plan is requested.
  it.seen = {
    ...moved,
    targets: moved.targets.map((one) => ({ ...one, bounds: { x: 50, y: 0, w: 9, h: 9 } })),
  };
  await it.look();
  expect(paintScene).toHaveBeenCalledTimes(3);
  expect(it.plans).toHaveLength(1);

  it.seen = screen("Save", "Close");
  await it.look();
  await it.answer({ action: "restate", scene: step("One") });
  // The control has returned to its first position and the step is restated in the same round, yet
  // that adds one painting and not two.
  expect(paintScene).toHaveBeenCalledTimes(4); // back where it was
  await it.session.repeatStep();
  expect(paintScene).toHaveBeenCalledTimes(5);

  // a scroll that also brings other controls into view
  it.seen = { ...moved, targets: [{ label: "Save", bounds: { x: 0, y: 70, w: 9, h: 9 } }] };
  await it.look();
  await it.answer({ action: "hold" });
  // The plan only holds, but the control has moved, so the current step is painted again all the
  // same.
  expect(paintScene).toHaveBeenCalledTimes(6);
});

test("hides a step whose control is gone while replanning, and shows it again if still current", async () => {
  const hideScene = vi.fn();
  const it = sessionOn(screen("Save"), { hideScene });
  await it.look();
  await it.answer(advance("One"));
  // Another control appears and "Save" is still there, so the session plans again but leaves the
  // step visible.
  it.seen = screen("Save", "Close");
  await it.look();
  await it.answer({ action: "hold" });
  expect(hideScene).not.toHaveBeenCalled();
  it.seen = screen("Delete");
  await it.look();
  // Hidden while the plan is still open, so the step doesn't point at a missing control in the
  // meantime. The hold that follows leaves the step current, and it is painted again.
  expect(hideScene).toHaveBeenCalledOnce();
  await it.answer({ action: "hold" });
  expect(it.painted).toEqual(["One", "One"]);
});

test.each([
  { hold: "unparseable", pauses: true },
  { hold: "empty-scene", pauses: true },
  { hold: "unknown-action", pauses: true },
  { hold: undefined, pauses: false },
] as const)("three answers in a row of $hold pause it: $pauses", async ({ hold, pauses }) => {
  const it = sessionOn(screen("Save"));
  for (let look = 0; look < 3; look += 1) {
    await it.look();
    // Leaves out the reason key when there is none, as in the planner's plain hold.
    await it.answer({ action: "hold", ...(hold && { reason: hold }) });
  }
  expect(it.session.toJSON().status).toBe(pauses ? "paused" : "active");
  // An unusable answer lets the same screen be planned again, and the third in a row pauses the
  // session. A plain hold settles the screen, so one plan is all that is asked for.
  expect(it.plans).toHaveLength(pauses ? 3 : 1);
});

test("ignores our own window in front, and ends after a while in another app", async () => {
  const own = { ...screen("Start"), app: "com.ottervale.app" };
  const other = { ...screen("Buy"), app: "com.example.shop" };
  // The first look sees our own window. It must not become the app that firstAppOnly holds on to,
  // or the drawing app would be out of scope afterwards.
  const it = sessionOn(own, { inScope: firstAppOnly(), isOwnApp: (app) => app === own.app });
  await it.look();
  expect(it.plans).toHaveLength(0);
  it.seen = screen("Save");
  await it.look();
  await it.answer(advance("One"));
  it.seen = other;
  await it.look();
  it.seen = own;
  await it.look();
  // Neither the other app nor our own window replaces the last observation or leads to a plan.
  expect(it.session.lastObservation?.app).toBe("com.example.draw");
  expect(it.plans).toHaveLength(1);
  const ended = vi.fn();
  it.session.on("end", ended);
  it.seen = other;
  // Five minutes in the other app are enough to end the session, with a reason of its own and a
  // single event.
  await it.clock.advance(5 * 60_000);
  expect(ended).toHaveBeenCalledExactlyOnceWith({ reason: "left-app" });
});

test("a step is hidden while our own window covers its app, and is painted again after that", async () => {
  const own = { ...screen("Start"), app: "com.ottervale.app" };
  const hideScene = vi.fn();
  let isCovered = false;
  const it = sessionOn(screen("Save"), {
    isOwnApp: (app) => app === own.app,
    isCovered: () => isCovered,
    hideScene,
  });
  await it.look();
  await it.answer(advance("One"));
  it.seen = own; // the user types a question
  await it.look();
  // Our window being in front isn't enough to hide the step; it must also cover the app.
  expect(hideScene).not.toHaveBeenCalled();
  isCovered = true;
  await it.look();
  await it.look();
  // Two looks while covered hide the step once. When the app is visible again it is painted
  // without a new answer.
  expect(hideScene).toHaveBeenCalledOnce();
  it.seen = screen("Save");
  await it.look();
  expect(it.painted).toEqual(["One", "One"]);
});

test("a step that an answer has replaced is painted again once the answer is gone", async () => {
  let isScreenFree = false;
  const it = sessionOn(screen("Save"), { isScreenFree: () => isScreenFree });
  await it.look();
  await it.answer(advance("One"));
  // While the screen isn't free, a look leaves the step unpainted. Once it is free, the next look
  // paints it without another plan.
  await it.look(); // the answer is up
  expect(it.painted).toEqual(["One"]);
  isScreenFree = true;
  await it.look();
  expect(it.painted).toEqual(["One", "One"]);
});

test("ends after a long idle period", async () => {
  const it = sessionOn(screen("Save"));
  await it.look();
  await it.answer({ action: "hold" });
  // Twenty minutes without a change on the screen end the session.
  await it.clock.advance(20 * 60_000);
  expect(it.session.status).toBe("done");
});

test("goes on after the screen was locked for hours, and after the computer slept", async () => {
  const clock = createTestClock();
  let isLocked = false;
  let sleptMs = 0;
  // Sleep is imitated by shifting now alone: the time of day jumps while the timers don't run.
  // This clock replaces the helper's, so the test advances it directly and resolves the plan
  // without it.answer.
  const it = sessionOn(screen("Save"), {
    isScreenLocked: () => isLocked,
    clock: { ...clock, now: () => clock.now() + sleptMs },
  });
  await clock.advance(POLL_INTERVAL_MS);
  it.plans[0]?.answer.resolve(advance("One"));
  isLocked = true;
  it.seen = null; // a locked screen can't be read
  // Three hours is far beyond the twenty minutes that end an idle session, so locked time must not
  // count as idle.
  await clock.advance(3 * 3_600_000);
  isLocked = false;
  it.seen = screen("Save");
  await clock.advance(POLL_INTERVAL_MS);
  // The clock jumps three hours between two polls, and the session must not take that gap for
  // idleness either.
  sleptMs = 3 * 3_600_000;
  await clock.advance(POLL_INTERVAL_MS);
  expect(it.session.status).toBe("active");
});

test("ends at the step limit without another plan", async () => {
  const it = sessionOn(screen("Save"));
  // Starts one short of the limit, so finishing the current step reaches it. The session then ends
  // before the planner is called.
  it.session.stepsCompleted = Array.from({ length: MAX_STEPS - 1 }, () => ({ title: "", at: 0 }));
  it.session.currentStep = step("Last");
  const ended = vi.fn();
  it.session.on("end", ended);
  await it.session.forceAdvance();
  expect(ended).toHaveBeenCalledWith({ reason: "step-budget-exhausted" });
  expect(it.plans).toHaveLength(0);
});

test("its snapshot includes document metadata, never the text", () => {
  // The text is 5000 ASCII characters, one byte each, which gives the 5000 in the snapshot.
  const ragDocs = { text: "x".repeat(5000), sources: [{ path: "a" }, { path: "b" }] };
  const session = new CompanionSession({ ragDocs, turnId: "" });
  expect(session.toJSON()).toMatchObject({
    ragDocsMeta: { bytes: 5000, sources: 2 },
    stepIndex: 0,
  });
  // An empty turn id counts as missing and is replaced by a generated one of 36 characters.
  expect(session.turnId).toMatch(/^[0-9a-f-]{36}$/);
});

test("the latest session is listed first, and one that ended can still be found", () => {
  const registry = createSessionRegistry();
  const [first, second] = [new CompanionSession(), new CompanionSession()];
  registry.add(first);
  // The first session is already over when the second is added. Ended sessions are dropped only
  // beyond the twenty latest, so it stays listed and can be looked up.
  first.end("idle");
  registry.add(second);
  expect(registry.listSessions()).toEqual([second, first]);
  expect(registry.getSession(first.id)).toBe(first);
  // Ends the session that is still running and empties the list, so a later lookup by id finds
  // nothing.
  registry.endAll("app-quit");
  expect([second.status, registry.listSessions()]).toEqual(["done", []]);
});
