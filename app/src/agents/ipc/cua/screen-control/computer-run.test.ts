/*
 * Starts screen-control runs on a simulated desktop and checks what reached the app, the user, the
 * session list and the meter. `setUp` builds one set of dependencies around flags and lists that
 * the tests share with the run: a test flips a flag or swaps a function, and the run meets the
 * change at its next call. `ask` resolves as soon as the run has started or was refused, so the
 * lists are complete only after `finish`. Replacements on `target`, `options` or `runs` have to be
 * in place before the call that should meet them.
 */
import { setImmediate as nextTurn } from "node:timers/promises";
import { expect, test, vi } from "vitest";
import { does, says, scripted } from "#dev/test-kit/agent/model-replies.ts";
import { meteredRuns, runDeps, untilEnded } from "#dev/test-kit/agent/run-deps.ts";
import { prepareScreenRun } from "#dev/test-kit/agent/screen-run.ts";
import { createRunMeter } from "#main/agents/cua/run-meter.ts";
import { createRunTelling } from "#main/agents/cua/screen-control/run-telling.ts";
import type { TaskEnd } from "#main/moxel/routing/tasks/agent.ts";
import { GatewayError } from "#main/services/gateway/errors.ts";
import type { UnknownRecord } from "#main/shared/values.ts";
import { runsForAccount } from "../for-account.ts";
import { computerRun, type ComputerRunDeps } from "./computer-run.ts";

const NO_ACCESS = "Turn on Ottervale under Accessibility in System Settings.";
/**
 * Replying takes three steps on the meter, hence "succeeded 3" below. Tests that need a step with
 * consequences append a click on "Send".
 */
const REPLY = 'Click "Reply", type "See you on Friday" into "Message"';

/** Requests a run in an app of the simulated desktop. `approved`: the user's own words left a note for it. */
function setUp({
  task = REPLY,
  app = "Mail",
  approved = true,
  answer = (): boolean | null => true,
} = {}) {
  const run = prepareScreenRun({ task, app, answer });
  const { options, clock, desktop, events } = run;
  // A copy, so that a test can switch the agent off without touching the prepared settings.
  // `settings()` hands out this same object at every call, so a change made in mid-run is seen by
  // the next gate.
  const cua = { ...options.settings().cua };
  const settings = () => ({ cua });
  const told: string[] = [];
  const ended: TaskEnd[] = [];
  const { runs, settled } = meteredRuns();
  const saved = new Map<string, UnknownRecord>();
  const jobCards: string[] = [];
  let isQuitting = false;
  let hasMoved = false;
  let hasAccess = true;
  const { pid, displayId, bundle } = options.target;
  const rig = runDeps(run);
  const { sessions, target } = rig;
  // Taken before the replacement below, which would otherwise call itself.
  const { readFrontmostScene } = target.axReader;
  // With `granted` false, `computerTarget` answers "ax-ungranted". `accessibilityOff` reads the
  // same flag, so `computerRun` can turn that into "accessibility-off".
  target.axReader.readFrontmostScene = async (how) => ({
    ...(await readFrontmostScene(how)),
    granted: hasAccess,
  });
  const deps: ComputerRunDeps = {
    ...rig,
    settings,
    hands: {
      ...options,
      settings,
      accessibilityOff: () => !hasAccess,
      capture: {
        ...options.capture,
        frontmost: async () => (hasAccess ? options.capture.frontmost() : null),
      },
    },
    // The note counts only for the same words and the same process. Without it, `computerRun` goes
    // on to `askConsent`, which says no unless a test passes its own.
    takeRunItApproval: (asked) => approved && asked.task === task && asked.pid === pid,
    askConsent: async () => false,
    meter: () => createRunMeter(runs, { kind: "computer", clock }),
    notice: (line) => void told.push(line),
    telling: createRunTelling({
      speak() {},
      notice: (line) => void told.push(line),
      missingPermission: () => (hasAccess ? null : NO_ACCESS),
      tellRefusal: ({ message }) => void told.push(message),
      remember() {},
      quiet: { quietLine: (line) => line, quietNotice: (line) => line },
    }),
    ended: (end) => void ended.push(end),
    journal: {
      save(job) {
        // The deep copy freezes the job as it was at this save. Without it, later changes to the
        // running job would show up in what the tests read as saved.
        saved.set(job.id, structuredClone({ ...job }));
        return { ok: true };
      },
      // Null for an unknown id, which `jobSpec` answers with "job-not-found".
      load: (id) => saved.get(id) ?? null,
    },
    askJobCard: async (card) => {
      jobCards.push(card);
      // Only "send" is ticked, so a job may press Send without a further question.
      return { yes: approved, permits: ["send"] };
    },
    isQuitting: () => isQuitting,
  };
  // `more` overrides what the page says about its target, and `change` swaps dependencies for this
  // one request. Both requests of a test still share the same sessions, journal and lists.
  const ask = (more: object = {}, change: Partial<ComputerRunDeps> = {}) =>
    computerRun(
      task,
      true,
      { pid, displayId, app: bundle, ...more },
      runsForAccount({ ...deps, ...change }, () => !hasMoved),
    );
  /** Time passes until the run has ended and was told. */
  async function finish(): Promise<void> {
    await untilEnded(rig, run);
    await nextTurn();
  }
  return {
    ask,
    finish,
    desktop,
    events,
    told,
    ended,
    settled,
    sessions,
    runs,
    cua,
    app,
    bundle,
    target,
    options,
    computerStep: options.computerStep,
    saved,
    jobCards,
    takeAccessAway: () => (hasAccess = false),
    // The flag is set before the veto, so whatever reacts to the veto already finds the app
    // quitting. `changeAccount` keeps the same order.
    quit: () => {
      isQuitting = true;
      sessions.vetoAll();
    },
    changeAccount: () => {
      hasMoved = true;
      sessions.vetoAll();
    },
  };
}

test("an approved task is carried out, charged and told once", async () => {
  const { ask, finish, desktop, told, ended, settled, app, bundle } = setUp();
  expect(await ask()).toMatchObject({ ok: true, session: { status: "running", canVeto: true } });
  // The first run is still going, because `ask` doesn't wait for its end.
  expect(await ask()).toEqual({ ok: false, reason: "agent-busy" });
  await finish();
  expect(desktop.focusedField()?.text.value).toBe("See you on Friday");
  expect(told).toEqual([`Done in ${app}. Have a look.`]);
  expect(ended).toMatchObject([
    { task: REPLY, app: bundle, outcome: "succeeded", reason: undefined },
  ]);
  // One entry, although two runs were asked for: the second was turned away before a meter was
  // opened for it, or "rejected 0" would be here too.
  expect(settled).toEqual(["succeeded 3"]);
});

// The free corner is bottom left in both cases. A window 1600 wide covers the whole display, so
// the pill stays there. One 800 wide covers only the left half, so the pill moves to the bottom
// right, outside the app.
test.each([
  { app: "the whole display", width: 1600, corner: "bl" },
  { app: "the left half", width: 800, corner: "br" },
])("with an app on $app, the pill leaves room to type or to click", async ({ width, corner }) => {
  const { ask, finish, target } = setUp();
  const { readFrontmostScene } = target.axReader;
  // The negative origin is that of a display to the left of the main one, so the corner can't be
  // worked out as if displays began at zero.
  const windowBounds = { x: -1600, y: -120, w: width, h: 1000 };
  const corners: unknown[] = [];
  target.axReader.readFrontmostScene = async (how) => ({
    ...(await readFrontmostScene(how)),
    windowBounds,
  });
  const followSession: ComputerRunDeps["tape"]["followSession"] = (session, meta) => {
    corners.push(meta(session.toJSON()).corner);
    return () => {};
  };
  await ask({}, { freeCorner: () => "bl", tape: { followSession } });
  await finish();
  expect(corners).toEqual([corner]);
});

test("the pill says when a step waits for the user's answer", async () => {
  const notes: unknown[] = [];
  const { ask, finish } = setUp({ task: `${REPLY}, click "Send"` });
  const followSession: ComputerRunDeps["tape"]["followSession"] = (session, meta) => {
    const show = () => void notes.push(meta(session.toJSON()).note);
    // Records the note at each change of the session, so the order of the notes can be checked and
    // not just the last one.
    session.subscribe(show);
    return show;
  };
  await ask({}, { tape: { followSession } });
  await finish();
  const at = notes.indexOf("Waiting for you");
  // The note before the question, the question, and the note after it: once the user has answered,
  // the pill goes back to the step.
  expect(notes.slice(at - 1, at + 2)).toEqual(["Type", "Waiting for you", "Type"]);
});

test("a task that only the user may do does not start", async () => {
  const { ask, sessions } = setUp({ task: "pay the electricity bill" });
  // The words alone decide this. `askNeedsYou` refuses before the target is read or a card is
  // shown, so no session takes the input.
  expect(await ask()).toEqual({ ok: false, reason: "needs-you", why: "money" });
  expect(sessions.inputBusy()).toBe(false);
});

test("a task for another app starts with Chrome in front", async () => {
  const { ask, finish, desktop } = setUp({
    task: "write a letter to Priya in Pages",
    app: "Chrome",
  });
  // In a run without the pointer, Chrome as target gives "browser-unsupported". `startIn` accepts
  // it all the same if the task's permit leads out of the browser, and this step then opens Pages.
  const { model } = scripted(does(["open", { app: "Pages" }]));
  expect(await ask({}, { computerStep: () => model })).toMatchObject({ ok: true });
  await finish();
  expect(desktop.state.front?.name).toBe("Pages");
});

test("a run goes on typing while an app in the background holds secure keyboard entry", async () => {
  const { ask, finish, target, options, events } = setUp({
    task: "write a letter to Priya",
    app: "Pages",
  });
  // Two answers that seem to disagree: the helper reports secure entry as on, but the process that
  // holds it isn't the one in front. `computerTarget` asks only about the front process, so the
  // run may start and type.
  target.holdsSecureInput = async (pid) => pid === 4000;
  options.verbs.secureInput = async () => ({ ok: true, secure: true });
  const { model } = scripted(does(["type", { text: "Dear Priya" }]));
  await ask({}, { computerStep: () => model });
  await finish();
  expect(events).toEqual(["type Dear Priya"]);
});

test("a run leaves an app that takes a password to the user", async () => {
  const { ask, target, desktop } = setUp({ task: "write a letter to Priya", app: "Pages" });
  // The front process is looked up at each call, so this holds for whichever app is in front when
  // the target is checked.
  target.holdsSecureInput = async (pid) => pid === desktop.state.front?.pid;
  expect(await ask()).toEqual({ ok: false, reason: "needs-you" });
});

test.each([
  { answer: false, except: "the step you didn’t allow." },
  { answer: null, except: "the step I asked you about. I got no answer." },
])("a task is told as done except for $except", async ({ answer, except }) => {
  const task = `${REPLY}, click "Send"`;
  const { ask, finish, desktop, told, app } = setUp({ task, answer: () => answer });
  await ask();
  await finish();
  // The "Message" field is gone once the mail is sent. That it's still there shows that the step
  // without a yes was left out.
  expect(desktop.find("Message")).toBeDefined();
  expect(told).toEqual([expect.stringContaining(`Done in ${app}, except for ${except}`)]);
});

test("a Stop ends the run at once, and is told as one", async () => {
  const { ask, finish, sessions, events, told, ended, settled } = setUp();
  await ask();
  await vi.waitUntil(async () => {
    await nextTurn();
    return sessions.listSessions()[0]?.toJSON().canVeto;
  });
  // The veto comes before the first step has reached the desktop, hence no events and a charge for
  // 0 steps.
  sessions.vetoAll();
  await finish();
  expect(events).toEqual([]);
  expect(told).toEqual(["I stopped. Want me to change anything?"]);
  expect(ended).toMatchObject([{ outcome: "aborted", reason: "stopped" }]);
  expect(settled).toEqual(["aborted 0"]);
});

test("a run that is stopped after an allowed send says so, and carried on, it doesn’t send again", async () => {
  const task = `${REPLY}, click "Send"`;
  const { ask, finish, sessions, desktop, events, told, ended, options, app } = setUp({ task });
  const { runnerRun } = options;
  options.runnerRun = async (...step) => {
    const done = await runnerRun(...step);
    // "Message" is missing before the click on "Reply" as well as after the send. More than one
    // event rules out the first case, so the Stop comes right after the mail has gone.
    if (!desktop.find("Message") && events.length > 1) sessions.vetoAll();
    return done;
  };
  await ask();
  await finish();
  expect(told).toEqual([
    "I stopped, but a step you allowed is already done. Want me to change anything?",
  ]);
  const [end] = ended;
  expect(end).toMatchObject({ outcome: "aborted", reason: "stopped" });

  const sent = events.length;
  // Hands over the stopped run's progress, but only for the same words. From it the second run
  // knows that the mail has gone.
  await ask({}, { takeProgress: (words) => (words === task ? end?.progress : undefined) });
  await finish();
  // Another send would have added at least one event.
  expect(events).toHaveLength(sent);
  expect(told.at(-1)).toBe(`Done in ${app}. Have a look.`);
});

test("a run that loses the connection after an allowed send says that this is done", async () => {
  const task = `${REPLY}, click "Send"`;
  const { ask, finish, desktop, events, told, computerStep } = setUp({ task });
  const offline = new GatewayError(0, "network_error", "Check your connection, then try again.");
  await ask(
    {},
    {
      computerStep: () => async (call) => {
        const isSent = events.length > 1 && !desktop.find("Message");
        // Thrown from the model call that follows the send, so the step itself has succeeded and
        // only the run fails.
        if (isSent) throw offline;
        return computerStep(call);
      },
    },
  );
  await finish();
  expect(told).toEqual([`A step you allowed is already done. ${offline.message}`]);
});

// Three steps, two moments and two causes make twelve cases.
test.each(
  [0, 1, 2].flatMap((step) =>
    ["during", "after"].flatMap((when) =>
      ["a Stop", "a locked screen"].map((name) => ({ step, when, name })),
    ),
  ),
)("after $name $when step $step nothing is sent", async ({ step, when, name }) => {
  const { ask, finish, sessions, events, ended, settled, options } = setUp();
  // A Stop vetoes every session, a locked screen only those of the "computer" kind. The run has to
  // end the same way for both.
  const stop = () => (name === "a Stop" ? sessions.vetoAll() : sessions.vetoKind("computer"));
  let steps = 0;
  let sent = 0;
  const { runnerRun } = options;
  options.runnerRun = async (...plan) => {
    // Compares before counting up, so step 0 is the first call.
    const isLast = steps++ === step;
    if (isLast && when === "during") stop();
    const done = await runnerRun(...plan);
    if (isLast && when === "after") stop();
    // Taken once the step has returned. What that step itself did is allowed, and anything later
    // would make `events` longer than this.
    if (isLast) sent = events.length;
    return done;
  };
  await ask();
  await finish();
  expect(events).toHaveLength(sent);
  expect(ended).toMatchObject([{ outcome: "aborted" }]);
  // A step that was cut off isn't charged, a finished one is. For step 1, "during" gives "aborted
  // 1" and "after" gives "aborted 2".
  expect(settled).toEqual([`aborted ${when === "after" ? step + 1 : step}`]);
});

test.each([
  { name: "another process than the page was offered", ask: { pid: 4 }, reason: "target-changed" },
  { name: "another app", ask: { app: "com.apple.Notes" }, reason: "target-changed" },
  { name: "a declined card", approved: false, reason: "not-approved" },
  {
    name: "a switch that went off while the card was up",
    approved: false,
    switchedOff: true,
    reason: "cua-disabled",
  },
])("nothing runs for $name", async ({ ask: more, approved = true, switchedOff, reason }) => {
  const { ask, cua, events, settled } = setUp({ approved });
  // Says yes only in the case that also switches the agent off. The refusal then has to come from
  // the second `gate()` in `computerRun`, since the consent itself was given.
  const askConsent = async () => {
    if (switchedOff) cua.enabled = false;
    return switchedOff === true;
  };
  expect(await ask(more, { askConsent })).toEqual({ ok: false, reason });
  // `settled` stays empty because these refusals come before a meter is opened.
  expect([events, settled]).toEqual([[], []]);
});

// The first is a single run, and the added time makes the second a long job. Both have to tell the
// loss in the same way.
test.each([REPLY, `${REPLY} for the next 20 minutes`])(
  "“%s” ends once Accessibility is taken away, and names the permission",
  async (task) => {
    const { ask, finish, takeAccessAway, computerStep, events, told } = setUp({ task });
    const step: typeof computerStep = (call) => {
      // Access goes while the model is being asked, after the checks at the start have passed, so
      // the run itself has to notice.
      takeAccessAway();
      return computerStep(call);
    };
    await ask({}, { computerStep: () => step });
    await finish();
    expect(told).toEqual([NO_ACCESS]);
    expect(events.filter((event) => event.startsWith("asks"))).toEqual([]);
  },
);

test("a run without Accessibility names the permission", async () => {
  const { ask, takeAccessAway } = setUp();
  takeAccessAway();
  expect(await ask()).toEqual({ ok: false, reason: "accessibility-off" });
});

test("a task that is stopped while the gateway opens its run does not start", async () => {
  const { ask, runs, sessions, settled } = setUp();
  let isStopped = false;
  // `computerRun` asks for a withdrawal before and after it opens the run. The flag turns true in
  // between, so only the second check can catch it.
  runs.open = async () => {
    isStopped = true;
    return "run-7";
  };
  const answer = await ask({}, { takeWithdrawal: () => isStopped });
  expect(answer).toEqual({ ok: false, reason: "not-approved" });
  // The gateway had already opened the run, so it has to be settled, with no steps charged.
  expect([sessions.listSessions(), settled]).toEqual([[], ["rejected 0"]]);
});

test("a stop at the consent card doesn't refuse the task the next time", async () => {
  const { ask } = setUp({ approved: false });
  let withdrawn = false;
  // True once: reading a withdrawal also clears it. The inner assignment yields false, which the
  // `!` turns into true.
  const takeWithdrawal = () => withdrawn && !(withdrawn = false);
  // The card sets the withdrawal and answers no. `computerRun` then spends it. If it were left
  // over, the second request would be refused before its card.
  const stopped = { askConsent: async () => !(withdrawn = true), takeWithdrawal };
  expect(await ask({}, stopped)).toEqual({ ok: false, reason: "not-approved" });
  const again = { askConsent: async () => true, takeWithdrawal };
  expect(await ask({}, again)).toMatchObject({ ok: true });
});

test("a run that the gateway refuses does not start, and its sentence reaches the user", async () => {
  const { ask, runs, sessions } = setUp();
  const message = "You have used this month’s credits.";
  // Fails while the run is being opened, so no session exists yet. The gateway's own sentence is
  // passed on in `message`.
  runs.open = () => Promise.reject(new GatewayError(402, "credits_exhausted", message));
  expect(await ask()).toEqual({ ok: false, reason: "allowance", message });
  expect(sessions.inputBusy()).toBe(false);
});

/**
 * The stated time makes this a long job, so it's asked about on a job card and not through
 * `askConsent`.
 */
const JOB = `Look through my mail for the next 20 minutes. ${REPLY}, click "Send"`;

test("a long job asks with its time and its credits first, and uses the permits that were ticked", async () => {
  const { ask, finish, jobCards, events, saved, told } = setUp({ task: JOB });
  expect(await ask()).toMatchObject({ ok: true });
  await finish();
  expect(jobCards).toEqual([expect.stringMatching(/For up to 20 minutes\n• At most 300 credits/)]);
  // The card's "send" permit covers the click on "Send", so no step stops to ask.
  expect(events.filter((event) => event.startsWith("asks"))).toEqual([]);
  expect(events.filter((event) => event === "click")).toHaveLength(3);
  expect([...saved.values()]).toMatchObject([{ segments: 1, ended: "succeeded" }]);
  expect(told).toHaveLength(1);
});

test("a run works in one app, which a job leaves to the user while it waits for them", async () => {
  const { ask, finish, sessions, desktop } = setUp({ task: JOB });
  const pid = desktop.state.front?.pid ?? 0;
  const seen: boolean[][] = [];
  // Asks about the app in front, another process, and no process in particular.
  const look = () => void seen.push([pid, pid + 1, null].map(sessions.worksIn));
  // The first look is taken while the model is at work. Its reply then makes the job turn to the
  // user.
  const { model } = scripted(() => (look(), says("NEEDS YOU: Sign in.")));
  // The second look is taken while the job waits. The no ends it.
  await ask({}, { computerStep: () => model, askJob: async () => (look(), false) });
  await finish();
  look();
  // While working, the run claims its own app and counts as working somewhere, but not in the
  // other app. While it waits and after its end, it claims nothing.
  expect(seen).toEqual([
    [true, false, true],
    [false, false, false],
    [false, false, false],
  ]);
});

test("a job whose credits end between two segments ends with the gateway’s sentence", async () => {
  const { ask, finish, runs, told, ended } = setUp({ task: JOB });
  const message = "You have used this month’s credits.";
  const isUsedUp = async () => {
    // Swapped before the error is thrown: the error ends this segment, and opening the run for the
    // next one then fails.
    runs.open = () => Promise.reject(new GatewayError(402, "credits_exhausted", message));
    throw new GatewayError(402, "agent_run_budget_exhausted", "This task needs more credits.");
  };
  await ask({}, { computerStep: () => isUsedUp });
  await finish();
  // Only the refusal of the new run is told, not the sentence about the used-up budget, which a
  // job can normally go on from.
  expect(told).toEqual([message]);
  expect(ended).toMatchObject([{ outcome: "failed", reason: "run-not-started" }]);
});

test("a job that a quit cuts off is kept, and is picked up only for the same task", async () => {
  const { ask, finish, saved, quit, jobCards, computerStep } = setUp({ task: JOB });
  await ask();
  quit();
  await finish();
  const [id = ""] = saved.keys();
  // `ended` stays null, which marks the job as one that can be picked up.
  expect(saved.get(id)).toMatchObject({ ended: null });
  // The journal has no job under this id, so the request is refused and doesn't start the task
  // afresh.
  expect(await ask({ job: { resume: "0123456789abcdef" } })).toEqual({
    ok: false,
    reason: "job-not-found",
  });
  const heard: string[] = [];
  // Keeps what the model is sent, so the first call after the resume can be checked for the job's
  // notes.
  const listen: typeof computerStep = (call) => {
    heard.push(JSON.stringify(call?.messages));
    return computerStep(call);
  };
  const resumed = await ask({ job: { resume: id } }, { computerStep: () => listen });
  expect(resumed).toMatchObject({ ok: true });
  expect(jobCards.at(-1)).toMatch(/^Pick up where I left off\?/);
  await finish();
  // Without its notes, the job would send again what it has sent.
  expect(heard[0]).toContain("[JOB_PROGRESS");
});

test("after a change of account, a job is neither told nor saved there", async () => {
  const { ask, finish, saved, told, ended, settled, changeAccount } = setUp({ task: JOB });
  await ask();
  // Waits for the first save, so there is a record that a later save could wrongly change.
  await vi.waitUntil(async () => {
    await nextTurn();
    return saved.size > 0;
  });
  changeAccount();
  await finish();
  expect([...saved.values()]).toMatchObject([{ ended: null }]);
  // Nothing is told or reported after the change, but the opened run is still settled, with 0
  // steps.
  expect([told, ended, settled]).toEqual([[], [], ["aborted 0"]]);
});

test("a task that the user stopped on its way here asks nothing more", async () => {
  const { ask } = setUp({ approved: false });
  // Throws at once. A rejected promise would be caught in `computerRun` and taken for a no, which
  // gives the same "not-approved" and would hide the extra question.
  const askConsent = () => expect.fail("The user is asked again.");
  const answer = await ask({}, { takeWithdrawal: () => true, askConsent });
  expect(answer).toEqual({ ok: false, reason: "not-approved" });
});

test("a task that is approved as the account changes does not start", async () => {
  const { ask, changeAccount, sessions } = setUp({ approved: false });
  const askConsent = async () => {
    changeAccount();
    return true;
  };
  // The card was answered with yes, but that yes came after the account had changed, so it doesn't
  // count.
  expect(await ask({}, { askConsent })).toEqual({ ok: false, reason: "not-approved" });
  expect(sessions.listSessions()).toEqual([]);
});
