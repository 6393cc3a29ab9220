/*
 * Runs whole jobs against a scripted engine and checks the events, the files on disk and the
 * credits spent. A test usually plans a job, starts it with an approval and waits for its end. The
 * harder cases replace an engine method, the store or the runs to break the job at a chosen
 * moment, then resume it, some of them after a restart. What they hold the runner to is that a
 * break costs no second payment, no doubled file and no false ending.
 */
import { mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { gzipSync } from "node:zlib";
import { describe, expect, test, vi } from "vitest";
import { createHastyClock } from "#dev/test-kit/clock.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { createTestJobs, FILES } from "#dev/test-kit/video/scripted-jobs.ts";
import { deferred } from "#main/shared/async.ts";
import type { StepRequest } from "#main/shared/video-wire.ts";
import type { RunnerDeps } from "./types.ts";

const folder = testFolder();

test("is planned at a price, asks before it spends more, and leaves its files", async () => {
  const rig = createTestJobs(folder);
  const jobId = await rig.planned();
  // A job that is planned but not started can't be resumed, which would go round the approval.
  expect(await rig.runner.resume({ jobId, via: "click" })).toMatchObject({ ok: false });
  expect(await rig.runner.start({ jobId, approve: { via: "click", credits: 1 } })).toEqual({
    ok: false,
    error: "approve at least the credits shown",
  });
  // 2.9 is floored to 2. That covers the price shown but not the 3 that the engine needs later,
  // which brings up the question below.
  expect(await rig.runner.start({ jobId, approve: { via: "click", credits: 2.9 } })).toEqual({
    ok: true,
    jobId,
  });
  // The first start took the plan away, so a second yes can't start the job again.
  expect(await rig.runner.start({ jobId, approve: { via: "click", credits: 2 } })).toMatchObject({
    error: "no plan with that id",
  });

  await vi.waitFor(() =>
    expect(rig.events.at(-1)).toMatchObject({ type: "budget-question", spent: 0, needed: 3 }),
  );
  // An approval below the needed 3 is refused and leaves the question open, so the next answer can
  // still settle it.
  expect(
    rig.runner.budgetAnswer({ jobId, approved: true, via: "voice", credits: 2 }),
  ).toMatchObject({ ok: false });
  expect(rig.runner.budgetAnswer({ jobId, approved: true, via: "voice", credits: 3 })).toEqual({
    ok: true,
  });
  expect(await rig.ended()).toMatchObject({ type: "job-done", spent: 3 });
  expect(rig.results()).toEqual(["Edit.fcpxml", "Edit.srt"]);
  expect(readFileSync(folder("out", "Edit.fcpxml"), "utf8")).toBe(FILES[0]?.text);
  expect(await rig.runner.status(jobId)).toMatchObject({
    job: {
      status: "done",
      title: "Boats",
      files: [folder("out", "Edit.fcpxml"), folder("out", "Edit.srt")],
    },
  });
  // Fixes the whole order: the question comes between two stages, and neither the refused start
  // nor the refused answer leaves an event.
  expect(rig.events.map(({ type }) => type)).toEqual([
    "job-start",
    "stage-done",
    "budget-question",
    "stage-done",
    "job-done",
  ]);
  const features = rig.seen.find(({ facts }) => facts?.features)?.facts?.features;
  expect(features?.["main"]?.windows).toHaveLength(3);
});

test("a job killed at any step ends with the same files, paid for once", async () => {
  const whole = createTestJobs(folder, { price: 3 });
  await whole.started(3);
  await whole.ended();
  // The uninterrupted run tells how many steps there are to be killed at. The check after it keeps
  // the loop from passing with hardly any steps to try.
  const steps = whole.seen.length;
  expect(steps).toBeGreaterThan(6);

  for (let killedAt = 1; killedAt <= steps; killedAt++) {
    // Earlier results now stand for the user's own files. The job has to add two new names beside
    // them, and overwriting one would leave fewer than two added.
    for (const file of whole.results()) writeFileSync(folder("out", file), "the user's own");
    const before = whole.results();
    const first = createTestJobs(folder, { price: 3 });
    const { engine, seen } = first;
    // A copy of the methods as they were, so that the replacement below can call the real step
    // without calling itself.
    const answering = { ...engine };
    // From this step on, no answer arrives any more.
    let isKilled = false;
    engine.step = async (body) => {
      // `seen` holds the steps before this one, so the current step is one more: at the first call
      // it is 0 + 1. The `||=` keeps the job dead after that.
      isKilled ||= seen.length + 1 === killedAt;
      // A promise that doesn't settle gives neither an answer nor an error, just as when the
      // process is gone.
      return isKilled ? new Promise(() => {}) : answering.step(body);
    };
    const jobId = await first.started(3);
    await vi.waitFor(() => expect(isKilled).toBe(true));

    engine.step = (body) => answering.step(body);
    const second = await first.restart();
    expect(await second.runner.status(jobId)).toMatchObject({
      job: { status: "stopped", reason: "quit" },
    });
    expect(await second.runner.resume({ jobId, via: "click" })).toEqual({ ok: true, jobId });
    expect(await second.ended()).toMatchObject({ type: "job-done" });
    const added = second.results().filter((file) => !before.includes(file));
    expect(added, `killed at step ${killedAt}`).toHaveLength(2);
    // Counted over both lives of the job; a resume that paid again would show more than 3.
    expect(first.spent()).toBe(3);
  }
});

test("what was made before a quit reaches the engine, and is not made again", async () => {
  const main = { key: "main", file: folder("talk.mov") };
  const gz = gzipSync("early").toString("base64");
  // The size is that of the compressed bytes, not of the base64 text or of the unpacked word.
  const size = Buffer.from(gz, "base64").length;
  const piece = { i: 0, name: "Early.txt", role: null, at: 0, size, gz };
  const first = createTestJobs(folder, {
    price: 3,
    needs: [
      { kind: "transcript", ...main },
      { kind: "write", id: "early", of: 1, pieces: [piece] },
      { kind: "features", ...main },
    ],
  });
  const { engine, seen } = first;
  const answering = { ...engine };
  // Holds the job at its first audio call, which stands for quitting at that moment.
  const quit = vi.fn(() => new Promise<never>(() => {}));
  engine.audio = quit;
  const jobId = await first.started(3);
  await vi.waitFor(() => expect(quit).toHaveBeenCalled());

  // Gives the engine its working audio call back before the restart, or the resumed job would hang
  // at the same place.
  Object.assign(engine, answering);
  const second = await first.restart();
  await second.runner.resume({ jobId, via: "click" });
  expect(await second.ended()).toMatchObject({ type: "job-done" });
  expect(first.transcribe).toHaveBeenCalledOnce();
  // The second runner has its own mock, so no call here means that it used the transcript saved by
  // the first.
  expect(second.transcribe).not.toHaveBeenCalled();
  const told = seen.flatMap(({ facts }) => facts?.written?.files ?? []);
  expect(told[0]?.path).toBe(folder("out", "Early.txt"));
});

describe("when the disk is full", () => {
  // Rejects with the code that Node gives when a disk has no space left.
  const full = () => Promise.reject(Object.assign(new Error("no space"), { code: "ENOSPC" }));

  test("a job that can't be saved goes on where it ended, and writes nothing twice", async () => {
    const saved = new Map<string, string>();
    let isFull = false;
    const store: RunnerDeps["store"] = {
      // Saved as text, so later changes to the live record can't reach the saved copy.
      save: async (id, record) => (isFull ? full() : void saved.set(id, JSON.stringify(record))),
      load: async (id) => JSON.parse(saved.get(id) ?? "null"),
      list: async () => [],
    };
    const rig = createTestJobs(folder, { price: 3, deps: { store } });
    const { engine } = rig;
    const answering = { ...engine };
    engine.step = async (body) => {
      const answer = await answering.step(body);
      // The disk fills up once the engine has been told of written files. The results are then on
      // disk, but the record can no longer be saved.
      isFull ||= rig.seen.at(-1)?.facts?.written !== undefined;
      return answer;
    };
    const jobId = await rig.started(3);
    expect(await rig.ended()).toMatchObject({ type: "job-failed", reason: "no space" });
    // The resume itself fails while the disk is full, and the job must still read as failed, not
    // as running.
    await expect(rig.runner.resume({ jobId, via: "click" })).rejects.toThrow("no space");
    expect(await rig.runner.status(jobId)).toMatchObject({ job: { status: "failed" } });

    isFull = false;
    engine.step = (body) => answering.step(body);
    expect(await rig.runner.resume({ jobId, via: "click" })).toEqual({ ok: true, jobId });
    await vi.waitFor(() => expect(rig.events.at(-1)).toMatchObject({ type: "job-done" }));
    // Exactly two files and 3 credits: the resumed job neither wrote its results again nor paid
    // again.
    expect([rig.results(), rig.spent()]).toEqual([["Edit.fcpxml", "Edit.srt"], 3]);
  });

  test("an edit whose end can't be saved can be changed after a restart", async () => {
    let isDone = false;
    const store: RunnerDeps["store"] = {
      async save(id, record) {
        if (isDone) return full();
        rig.saved.set(id, JSON.stringify(record));
        // Set after the save, so this record is the last that gets stored: its state holds the
        // marker and nothing is pending. Each later save fails, the one for the job's end
        // included.
        isDone = record.state.includes('"file":{"i":2') && record.pending === null;
      },
      load: async (id) => JSON.parse(rig.saved.get(id) ?? "null"),
      list: async () => [],
    };
    const rig = createTestJobs(folder, { price: 3, deps: { store } });
    const jobId = await rig.started(3);
    expect(await rig.ended()).toMatchObject({ type: "job-done" });

    const afterQuit = await rig.restart();
    // The restarted runner has only the record from before the end to go by, and must still see
    // the job as done.
    expect(await afterQuit.runner.status(jobId)).toMatchObject({ job: { status: "done" } });
  });

  test("a job whose results can't be written says so, and writes them when it is carried on", async () => {
    const rig = createTestJobs(folder, { price: 3 });
    const jobId = await rig.planned();
    // Removed after planning, since a plan checks its folder first. The loss is therefore met only
    // when the results are written.
    rmSync(folder("out"), { recursive: true });
    await rig.runner.start({ jobId, approve: { via: "click", credits: 3 } });
    expect(await rig.ended()).toMatchObject({ type: "job-failed", code: "results_not_saved" });

    mkdirSync(folder("out"));
    await rig.runner.resume({ jobId, via: "click" });
    await vi.waitFor(() => expect(rig.events.at(-1)).toMatchObject({ type: "job-done" }));
    expect(rig.results()).toEqual(["Edit.fcpxml", "Edit.srt"]);
  });
});

test("a moment without a network ends no job, whichever call it meets", async () => {
  const offline = Object.assign(new Error("offline"), { status: 0 });
  // The first call to open, start and extend is rejected and later calls succeed, so the job meets
  // the failure at three different points.
  const runs = {
    open: vi.fn(async () => "run-1").mockRejectedValueOnce(offline),
    start: vi.fn(async () => {}).mockRejectedValueOnce(offline),
    extend: vi.fn(async () => {}).mockRejectedValueOnce(offline),
    settle: async () => {},
  };
  const rig = createTestJobs(folder, { price: 0, runs, deps: { clock: createHastyClock() } });
  const jobId = await rig.planned();
  let minutes = 0;
  rig.engine.step = async (body) => {
    // Until a request carries a run id, the engine asks for a run, which forces the job through
    // `open`.
    if (!(body as StepRequest).run_id)
      return { state: "s", status: "need", needs: [{ kind: "run" }] };
    const busy = { status: "working", reason: "busy", retry_after_s: 60 };
    // Eleven answers say busy for 60 seconds each, 11 minutes in all, and the twelfth says done.
    // That is long enough for the run to need extending.
    return { state: "s", ...(++minutes < 12 ? busy : { status: "done" }) };
  };
  await rig.runner.start({ jobId, approve: { via: "click", credits: 20 } });
  expect(await rig.ended()).toMatchObject({ type: "job-done" });
  // The single call is the one that was rejected, and the job still ended as done.
  expect(runs.extend).toHaveBeenCalledOnce();
});

test("a stopped job that was carried on while its run was settled isn't told as stopped", async () => {
  // Keeps the first settling open until the test lets it go, so that the resume falls in between.
  const isSettled = deferred<void>();
  const runs = {
    open: async () => "run-1",
    start: async () => {},
    extend: async () => {},
    settle: vi.fn(async () => {}).mockReturnValueOnce(isSettled.promise),
  };
  const rig = createTestJobs(folder, { price: 0, runs });
  const jobId = await rig.planned();
  rig.engine.step = async (body) => {
    if (!(body as StepRequest).run_id)
      return { state: "s", status: "need", needs: [{ kind: "run" }] };
    if (runs.settle.mock.calls.length > 0) return { state: "s", status: "done" };
    // Stops the job from inside a step, while its answer is still awaited. The job then settles
    // its run, and steps after that answer done.
    rig.runner.stop(jobId);
    return { state: "s", status: "working" };
  };
  await rig.runner.start({ jobId, approve: { via: "click", credits: 1 } });
  // The resume must not come before the settling has begun, or there would be no overlap to test.
  await vi.waitFor(() => expect(runs.settle).toHaveBeenCalledOnce());
  expect(await rig.runner.resume({ jobId, via: "click" })).toEqual({ ok: true, jobId });
  expect(await rig.ended()).toMatchObject({ type: "job-done" });
  isSettled.resolve();
  // Gives whatever waited on the settling a turn to run. A late "stopped" event would then be the
  // last one and fail the check below.
  await new Promise(setImmediate);
  expect(rig.events.at(-1)?.type).toBe("job-done");
});
