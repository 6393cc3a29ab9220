/**
 * NAME     editing-lane: an editing lane over a scripted job runner, for tests
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { expect, vi } from "vitest";
import { createBrollNeeds } from "#main/editing/broll/index.ts";
import { createLaneOptions } from "#main/editing/intake/options.ts";
import type { LaneDeps } from "#main/editing/lane/deps.ts";
import { createEditingLane } from "#main/editing/lane/index.ts";
import type { JobView } from "#main/jobs/runner/job-view.ts";
import type { PlannedJob } from "#main/jobs/runner/planning/plan.ts";
import type { FileStore } from "#main/jobs/store/file-store.ts";
import { storyAsk } from "#main/moxel/routing/talk-intent/index.ts";
import type { UnknownRecord } from "#main/shared/values.ts";
import type { Stage } from "#main/shared/video-wire.ts";
import { createTestClock } from "../clock.ts";
import { mediaFramework } from "./media-framework.ts";

/** A job as the runner shows it. */
export const jobView = (more: Partial<JobView> = {}): JobView => ({
  jobId: "job-1",
  kind: "video-edit",
  title: "Edit Talk.mov",
  status: "running",
  stages: [],
  files: [],
  spent: 0,
  budget: 0,
  eta: null,
  open: null,
  ...more,
});

/**
 * A stage that has not begun: no attempts and no cost yet.
 */
export const stageNow = (id: string): Stage => ({ id, status: "pending", attempts: 0, cost: 0 });

/** The runner's answer to a request for a plan. */
export const plannedJob = (jobId: string, budget = 5, more: Partial<JobView> = {}): PlannedJob => ({
  ok: true,
  plan: jobView({ jobId, status: "planned", ...more }),
  estimate: { budget, p50_s: 60 },
});

/** An answer that holds only what a test needs of it. */
export const partOf = <Whole>(answer: object): Whole => answer as Whole;

/** The project of the first version that an edit of Talk.mov makes. */
export const PROJECT = "Talk (Ottervale r1)";

/** A project of nine seconds for Premiere Pro. */
export const premiereProject = (name = PROJECT) =>
  `<xmeml version="4"><sequence><name>${name}</name><duration>225</duration>
  <rate><timebase>25</timebase><ntsc>FALSE</ntsc></rate><media/></sequence></xmeml>`;

/** Fills in what the tests left out of an answer. */
function wholeAnswer(name: string, answer: UnknownRecord): UnknownRecord {
  // A refusal is passed on as the test wrote it.
  if (answer["ok"] !== true) return answer;
  // `Object` turns a missing job into an empty one, so a status without a job still gives the
  // whole default job.
  if (name === "status") return { ...answer, job: jobView(Object(answer["job"])) };
  if (name === "revise") {
    const plan = { jobId: "job-1", changes: [], blocked: [], budget: 0 };
    // The test's plan lies over the defaults: with only `budget: 5` given, the lists of changes
    // and blocked wishes stay empty.
    return { ...answer, plan: { ...plan, ...Object(answer["plan"]) } };
  }
  // A timeline or transcript needs a snapshot. Without one the default yes becomes a failure, so a
  // test that scripts neither gets a lane that cannot read them.
  const isUnread = ["timeline", "transcript"].includes(name) && !answer["snapshot"];
  return isUnread ? { ok: false, error: "it could not be read" } : answer;
}

/** A lane over a scripted job runner, with what was said, shown and saved. */
export function scriptLane(
  folder: (...names: string[]) => string,
  { spoken = true, story = null }: { spoken?: boolean; story?: LaneDeps["story"] } = {},
) {
  // The lane's requests to the runner go through `call`, which notes them and answers from
  // `answers`; what the lane says, shows, saves or opens lands in the lists below. A test scripts
  // the answers, acts on the lane and then reads the lists.
  const clock = createTestClock();
  const saved = new Map<string, UnknownRecord>();
  const said: string[] = [];
  const calls: [name: string, given: unknown][] = [];
  const shown: { text: string; ids: string[]; detail: string | undefined }[] = [];
  // Keyed by the name given to `call`, which can differ from the method: `budgetAnswer` is
  // "budget" and `planVideo` is "plan".
  const answers: Record<string, UnknownRecord> = {};
  let heard: Promise<boolean> | null = null;
  // The answer is looked up when the call is made, so a test can change it between two calls.
  // Without an entry the answer is a plain yes; an entry with `ok: false` turns it into a refusal.
  const call = <Given, Answer>(name: string) =>
    (async (given: Given) => {
      calls.push([name, given]);
      return wholeAnswer(name, { ok: true, ...answers[name] });
    }) as (given: Given) => Answer;
  // Records are cloned on the way in and out, as a file would do. Without this, a lane that went
  // on changing its record would change the saved one too, and a forgotten save would go
  // unnoticed.
  const home: FileStore = {
    load: async (id) => structuredClone(saved.get(id) ?? null),
    save: async (id, record) => void saved.set(id, structuredClone({ ...record })),
    list: async () => [...saved.keys()],
    remove: async (id) => void saved.delete(id),
    prune: () => 0,
  };
  const removed: string[] = [];
  // Timelines by job and version, such as job-1-2.
  const kept = new Map<string, unknown>();
  const opened: string[] = [];
  const sent: UnknownRecord[] = [];
  const deps = {
    clock,
    jobs: {
      planVideo: call("plan"),
      start: call("start"),
      stop: call("stop"),
      resume: call("resume"),
      revise: call("revise"),
      transcript: call("transcript"),
      timeline: call("timeline"),
      budgetAnswer: call("budget"),
      confirmAnswer: call("confirm"),
      storyOps: call("storyOps"),
      brollAnswer: call("brollAnswer"),
      status: call("status"),
      active: () => ["job-1"],
    },
    audit: { write: () => true },
    store: { ...home, here: () => home, legacyPending: () => false, hasSetAside: () => false },
    versions: {
      // The second job has stored versions but is not among the active jobs.
      jobs: async () => ["job-1", "job-gone"],
      remove: async (jobId) => removed.push(jobId),
      save: async (jobId, version, timeline) => void kept.set(`${jobId}-${version}`, timeline),
      load: async (jobId, version) => kept.get(`${jobId}-${version}`) as UnknownRecord,
      // Job ids contain hyphens themselves, so the version is the last part: job-1-2 gives 2.
      list: async () => [...kept.keys()].map((key) => Number(key.split("-").at(-1))),
    },
    send: (message) => void sent.push(message),
    say(line, { noticeOnly = false }) {
      // Lines meant as a notice, and all lines when `spoken` is false, count as not heard and are
      // not added to `said`.
      if (noticeOnly || !spoken) return { heard: false };
      said.push(line);
      // `done` is null until a test sets a promise with `hearLines`.
      return { heard: true, done: heard };
    },
    paintCard(card) {
      // Of the actions only the ids are kept, which are what `cardAction` takes.
      shown.push({ text: card.text, ids: card.actions.map(({ id }) => id), detail: card.detail });
    },
    clearCard: () => {},
    showWork: () => {},
    flags: () => ({
      parked: false,
      enabled: true,
      studio: false,
      importWithoutAsking: false,
      patchMode: false,
      pc: false,
      engine: "gateway",
      outRoot: folder("Edits"),
      agentMode: true,
      ownStepsOff: true,
    }),
    // The facts about the recording are given here and not read from the file, which holds a
    // single letter.
    intake: async () => ({
      ok: true,
      file: folder("Talk.mov"),
      source: {
        duration_s: 300,
        width: 1920,
        height: 1080,
        audio_rate: 48_000,
        audio_channels: 2,
        fps: "25/1",
        assumed: [],
      },
      companion: null,
      clip: "Talk",
      library: null,
      into: null,
      how: "picked",
    }),
    pickRecordings: async () => null,
    options: createLaneOptions({ clock }),
    storyAsk,
    story,
    storiesFolder: () => folder("Edits", "Stories"),
    choose: async () => null,
    broll: createBrollNeeds({ platform: mediaFramework }),
    fonts: null,
    inventory: async () => null,
    finalCut: null,
    operator: null,
    readSequence: null,
    editorInstalled: async () => true,
    readTimeline: null,
    resolveCatalog: null,
    finalCutProof: null,
    premiereProof: null,
    openEditor: null,
    usual: null,
    openFile: async (file) => opened.push(file) > 0,
    // Adds two entries, the file and then the editor, where `openFile` adds one.
    openProject: async (file, editor) => opened.push(file, editor) > 0,
    // `satisfies` checks the members written here against their types; the cast then passes the
    // partial object off as a whole one.
    revealFile: async () => true,
  } satisfies Partial<LaneDeps> as unknown as LaneDeps;
  const stages = ["draft", "export"].map(stageNow);
  // The usual plan, with two pending stages and a budget of 56. A test that wants another replaces
  // this entry before it enters a request.
  answers["plan"] = {
    ok: true,
    plan: jobView({ status: "planned", stages, project: "Talk" }),
    estimate: { budget: 56, messages: 24, p50_s: 180 },
  };
  // The output folder and the recording really exist on disk before the lane is made.
  mkdirSync(folder("Edits"), { recursive: true });
  writeFileSync(folder("Talk.mov"), "x");
  const lane = createEditingLane(deps);
  const asked = async (
    text = "edit this with bold captions",
    entry: "voice" | "typed" = "voice",
  ) => {
    // Entering a request makes a run but says no yes to its price; `started` does both.
    const entered = await lane.enter({ entry, text });
    // A refusal is thrown with its reason, so the test fails here and not later at a missing run.
    if (!entered.ok) throw new Error(entered.why);
    return entered.runId;
  };
  /** Has an edit made, after a yes to its price. */
  const started = async (text?: string, entry?: "voice" | "typed") => {
    const runId = await asked(text, entry);
    // The card belongs to the request just entered, so the yes has to come after `asked` has
    // finished.
    await lane.cardAction("video-start");
    return runId;
  };
  /** Has the next version of a delivered edit made, after a yes to its price. */
  const changed = async (edit: string, words: string, via: "voice" | "typed" = "voice") => {
    // `edit` is the delivered edit; the id returned is that of the new run.
    const revised = await lane.revise(edit, words, { via });
    if (!revised.ok) throw new Error(revised.why);
    await lane.cardAction("video-revise-yes");
    return revised.runId;
  };
  const stateOf = (runId: string) => lane.status(runId)?.["state"];
  // Tries again until the state fits, and fails with the last mismatch if it never does. A string
  // must match exactly, a pattern may match a part. The result must be awaited.
  const until = (runId: string, state: string | RegExp) =>
    vi.waitFor(() =>
      expect(stateOf(runId)).toEqual(
        typeof state === "string" ? state : expect.stringMatching(state),
      ),
    );
  /** Writes a version of the edit as the engine does, and returns its file. */
  const writeProject = (project = PROJECT, event = "Ottervale") => {
    // The folder of the edit must exist by now, as only its parent is made above; otherwise the
    // write throws.
    const file = folder("Edits", "Talk", `${project}.fcpxml`);
    // Nine seconds in frames of 1/25 s are 225 frames, the same length as in `premiereProject`.
    writeFileSync(
      file,
      `<fcpxml version="1.11"><resources><format id="r1" frameDuration="1/25s"/></resources><library>
      <event name="${event}"><project name="${project}"><sequence format="r1" duration="9s"><spine/></sequence>
      </project></event></library></fcpxml>`,
    );
    return file;
  };
  const finishJob = (...files: string[]) => {
    // The status is set before the event is sent, so a lane that asks for it on hearing "job-done"
    // already finds the files. The event is for job-1, the default id of `jobView`.
    answers["status"] = { ok: true, job: { files } };
    lane.onJobEvent({ type: "job-done", jobId: "job-1", spent: 20 });
  };
  return {
    lane,
    deps,
    clock,
    said,
    shown,
    saved,
    answers,
    removed,
    opened,
    sent,
    asked,
    started,
    changed,
    stateOf,
    until,
    writeProject,
    finishJob,
    /** The user picks several recordings. */
    picks: (...names: string[]) => {
      const files = names.map((name) => folder(`${name}.mov`));
      for (const file of files) writeFileSync(file, "x");
      // The earlier intake is taken out before it is replaced; read from `deps` inside the new
      // function, it would call itself without end.
      const { intake } = deps;
      deps.pickRecordings = async () => files;
      // The answer names the file that was asked for. A request without a file keeps the one from
      // the earlier intake.
      deps.intake = async (request) => ({
        ...(await intake(request)),
        ...(request.file && { file: request.file }),
      });
      return files;
    },
    /** Starts the app again, over what was saved. */
    restart: async () => {
      // `setImmediate` comes after the promise callbacks that are already waiting, so a save under
      // way reaches `saved` before the new lane reads it.
      await new Promise(setImmediate); // the last save
      // The new lane gets the same `deps` and so the same saved records, versions and scripted
      // answers. Tests go on with the lane returned here; the helpers of the script, such as
      // `asked`, still use the first one.
      const next = createEditingLane(deps);
      return { lane: next, ...(await next.recoverOnLaunch()) };
    },
    // Gives what was passed in each call of that name, oldest first; an empty list means that it
    // was not called.
    namesOf: (name: string) =>
      calls.filter(([called]) => called === name).map(([, given]) => given),
    hearLines: (until: Promise<boolean>) => {
      // Holds for lines said from now on; those said before keep the `done` they got.
      heard = until;
    },
  };
}
/**
 * Derived from the function, so a new helper in its result is in the type as well.
 */
export type ScriptedLane = ReturnType<typeof scriptLane>;
