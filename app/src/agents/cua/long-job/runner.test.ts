/*
 * Drives whole jobs through the runner with scripted segment results, and checks where each job
 * worked, what it asked and how it ended. A helper builds the job, hands out the segments in order
 * and lets its fake callbacks fill shared arrays, while it moves a test clock forward until the
 * job settles. The table compares the events, in order, with the returned and the last saved
 * ending. The separate tests look at details beyond that: the refusal, the ids that are activated
 * and the text of a question.
 */
import { setImmediate as nextTurn } from "node:timers/promises";
import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { OPEN_NOT_INSTALLED } from "#main/platform/contract.ts";
import type { ComputerRunResult, RunTarget } from "../computer-loop/types.ts";
import { createJob } from "./record.ts";
import { runJob } from "./runner.ts";

const NOTES: RunTarget = { pid: 1, app: "Notes", bundle: "com.apple.notes", displayId: 1 };
const MAIL: RunTarget = { pid: 2, app: "Mail", bundle: "com.apple.mail", displayId: 1 };
/**
 * The bundle id does not contain the app's name, so a switch to "Quill" finds it only through the
 * job's list of apps.
 */
const QUILL: RunTarget = { pid: 4, app: "Quill", bundle: "org.studio.writer", displayId: 1 };
const SLACK: RunTarget = {
  pid: 3,
  app: "Slack",
  bundle: "com.tinyspeck.slackmacgap",
  displayId: 1,
};

type Segment = Partial<ComputerRunResult>;
const DONE: Segment = { ok: true, outcome: "succeeded", actions: 2 };
/**
 * Without an outcome in `more`, the fake segment's default "failed" stays, and the verdict then
 * rests on the reason.
 */
const ended = (reason: string, more: Segment = {}): Segment => ({ reason, ...more });

interface Setup {
  segments: (Segment | "stop")[];
  yes?: boolean;
  /** The apps that come to the front, one for each look. */
  front?: readonly (RunTarget | { error: string })[];
  task?: string;
  installed?: boolean;
}

/** Runs a job whose segments end as given. Time passes by itself. */
async function run({ segments, yes = true, front = [], task = "tidy my notes", installed }: Setup) {
  const clock = createTestClock();
  const stop = new AbortController();
  // Mail and Slack are not among them, so a switch to either needs the task's words or a yes.
  const apps = [NOTES, QUILL].map(({ bundle, app }) => ({ bundle, name: app }));
  const job = createJob({ task, apps, boxMs: 3_600_000, now: clock.now(), permits: [] });
  const events: string[] = [];
  const texts: unknown[] = [];
  const saved: (string | null)[] = [];
  const activated: string[] = [];
  // Copied, because `shift` would otherwise empty the arrays that the caller passed in.
  const looks = [...front];
  const left = [...segments];
  const work = runJob({
    job,
    target: NOTES,
    signal: stop.signal,
    clock,
    async runSegment({ target }) {
      events.push(target.app);
      // The throw rejects the job, so a runner that begins one segment too many fails the test.
      const next = left.shift() ?? expect.fail("The job should have ended.");
      // The runner checks the signal before it judges the result, so the job ends as "stopped"
      // although this segment returns "failed".
      if (next === "stop") stop.abort();
      const counts = { actions: 1, images: 1, turns: 1, modelCalls: 1 };
      // The script overrides the defaults. One action per segment counts as movement, so the
      // runner's idle count stays at 0 and a "stuck" ending comes from the scripted reason.
      return { ok: false, outcome: "failed", ...counts, ...(next === "stop" ? {} : next) };
    },
    async ask(kind, text) {
      events.push(`asks ${kind}`);
      texts.push(text);
      return yes;
    },
    readTarget: async () => looks.shift() ?? NOTES,
    async activate(id) {
      activated.push(id);
      return installed !== false;
    },
    resolveApp: async (name) => ({ name, bundle: installed === false ? null : "found" }),
    // The runner saves once more after it has ended the job, so the last entry holds the final
    // ending.
    onSave: ({ ended: end }) => void saved.push(end),
    onProgress() {},
    dismiss() {},
    isQuitting: () => false,
  });
  let isOver = false;
  void work.finally(() => (isOver = true));
  // Each round lets pending promises settle, then moves the clock. The back-off of 30,000 ms after
  // a failed segment passes in about 60 rounds of 500 ms; with a clock that stood still, the job
  // would never settle.
  while (!isOver) {
    await nextTurn();
    await clock.advance(500);
  }
  const { outcome, reason, refusal } = await work;
  return { events, texts, saved, activated, end: reason ?? outcome, refusal };
}

// Two rows rest on counters. A first "model-failed" sets the failures to 1 and waits; the second
// makes 2, the limit, and ends the job. With "items-open", the first look notes how many items are
// done, and the second finds the same number and ends.
test.each<Setup & { name: string; events: string[]; end: string }>([
  {
    name: "goes on after a segment's own limit",
    segments: [ended("turn-limit"), ended("items-open", { outcome: "succeeded" }), DONE],
    events: ["Notes", "Notes", "Notes"],
    end: "succeeded",
  },
  {
    name: "waits for the user's hand",
    segments: [ended("user-input", { outcome: "aborted" }), DONE],
    events: ["Notes", "asks pause", "Notes"],
    end: "succeeded",
  },
  {
    name: "ends on a no",
    segments: [ended("needs-you", { outcome: "aborted" })],
    yes: false,
    events: ["Notes", "asks needs-you"],
    end: "needs-you",
  },
  {
    name: "tries a failed segment once more",
    segments: [ended("model-failed"), ended("model-failed")],
    events: ["Notes", "Notes"],
    end: "model-failed",
  },
  {
    name: "ends on a refusal that no retry can mend",
    segments: [ended("credits-exhausted")],
    events: ["Notes"],
    end: "credits-exhausted",
  },
  {
    name: "ends when the task cannot be done",
    segments: [ended("cannot")],
    events: ["Notes"],
    end: "cannot",
  },
  {
    name: "looks twice for the items that are left",
    segments: Array.from({ length: 2 }, () => ended("items-open", { outcome: "succeeded" })),
    events: ["Notes", "Notes"],
    end: "items-open",
  },
  {
    name: "asks once when it gets nowhere",
    segments: [ended("stuck"), ended("stuck")],
    events: ["Notes", "asks stuck", "Notes"],
    end: "stuck",
  },
  {
    name: "works in an app that the task names",
    task: "copy my notes into Mail",
    segments: [ended("app-switch", { switchTo: MAIL.bundle }), DONE],
    front: [NOTES, MAIL],
    events: ["Notes", "Mail"],
    end: "succeeded",
  },
  {
    name: "asks before it works in any other app",
    segments: [ended("app-switch", { switchTo: SLACK.bundle })],
    front: [SLACK],
    yes: false,
    events: ["Notes", "asks app"],
    end: "app-declined",
  },
  {
    name: "gives up on an app that does not come back",
    segments: [ended("target-not-frontmost")],
    front: [{ error: "no-target" }, { error: "no-target" }, { error: "no-target" }],
    events: ["Notes"],
    end: "target-lost",
  },
  { name: "obeys a Stop", segments: ["stop"], events: ["Notes"], end: "stopped" },
])("a job $name", async ({ events, end, ...setup }) => {
  const job = await run(setup);
  expect([job.events, job.end, job.saved.at(-1)]).toEqual([events, end, end]);
});

test("an app that is missing on this computer is named at the job's end", async () => {
  // The segment gives only Mail's bundle id, yet the refusal has to carry the app's name for the
  // user.
  const { refusal } = await run({
    task: "copy my notes into Mail",
    segments: [ended("app-switch", { switchTo: MAIL.bundle })],
    front: [{ error: "no-target" }],
    installed: false,
  });
  expect(refusal).toEqual({ told: OPEN_NOT_INSTALLED, app: "Mail" });
});

test("an app of the job is brought forward by its id, which the model does not know", async () => {
  const { events, activated } = await run({
    segments: [ended("app-switch", { switchTo: "Quill" }), DONE],
    front: [NOTES, QUILL],
  });
  expect([events, activated]).toEqual([["Notes", "Quill"], [QUILL.bundle]]);
});

test("a job that the user interrupted brings its app back after a yes, and says why it asks", async () => {
  const { texts, activated } = await run({
    segments: [ended("user-input", { outcome: "aborted" }), DONE],
  });
  // Only the starting app's id is expected, once: a yes to a pause activates the current target
  // before the next segment.
  expect(activated).toEqual([NOTES.bundle]);
  expect(texts).toEqual([expect.stringMatching(/^Paused\. Shall I carry on in Notes\?/)]);
});
