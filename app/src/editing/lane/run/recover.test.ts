/*
 * Plays quits and restarts against a scripted lane, and checks which edits are offered again,
 * which are carried on and which versions are removed. A restart builds a new lane over the same
 * store and engine answers, so what the old lane saved is what the new one finds, and the calls
 * counted through the first rig cover the lanes after it. Most tests bring a run to some state,
 * restart, and then look at the front card, the spoken lines and the resume calls. The offer
 * itself must never start a job.
 */
import { rmSync, writeFileSync } from "node:fs";
import { describe, expect, test, vi } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { type ScriptedLane, scriptLane } from "#dev/test-kit/video/editing-lane.ts";
import type { JobEnd } from "#main/jobs/runner/types.ts";
import { VT_TOLD } from "#page/app/team-moxel/video-edits/errors.ts";
import { createEditingLane } from "../index.ts";

const folder = testFolder();

describe("after a restart", () => {
  test("a running edit is offered, and carried on only by a yes", async () => {
    const first = scriptLane(folder);
    const runId = await first.started();
    const { lane, interrupted } = await first.restart();
    expect(interrupted).toEqual([runId]);
    expect(first.said.at(-1)).toBe("Talk stopped part-way. Shall I carry on with it?");
    // Being offered is not a yes: no resume call has gone out yet.
    expect(first.namesOf("resume")).toEqual([]);
    // The sweep removes versions whose job belongs to no run that was read. The started run's own
    // job stays.
    expect(first.removed).toEqual(["job-gone"]);
    await lane.disable(); // switched off in Settings
    expect([lane.frontCard(), lane.questions()]).toEqual([null, []]);
    // disable takes the offer away but leaves the run interrupted, so it can still be resumed
    // while the flag in deps is on.
    expect(await lane.resume(runId, { via: "voice" })).toEqual({ ok: true, state: "running" });
  });

  test("an edit waits until its recording is back", async () => {
    const first = scriptLane(folder);
    const runId = await first.started();
    const { lane } = await first.restart();
    const file = folder("Talk.mov");
    // With the file gone startAgain returns null before the engine is called, which is why no
    // resume call is expected below.
    rmSync(file);
    const answer = await lane.resume(runId, { via: "click" });
    expect(!answer.ok && VT_TOLD.has(answer.error)).toBe(true); // the page doesn't say it again
    expect(first.said.at(-1)).toMatch(/^I can't find Talk where it was/);
    expect(first.shown.at(-1)?.text).toContain("\nI can't find Talk where it was"); // for a user who can't hear it
    expect(first.namesOf("resume")).toEqual([]);
    // resume drops the card before it tries, so it has to be shown again after the refusal.
    expect(lane.frontCard()).toEqual({ kind: "carry-on", runId });
    writeFileSync(file, "x");
    expect(await lane.resume(runId, { via: "click" })).toMatchObject({ ok: true });
  });

  test.each<{ name: string; arrange: (rig: ScriptedLane) => void }>([
    {
      name: "an edit can't be opened",
      // A run that can't be read might own any of the stored versions, so a single one is enough
      // to call off the sweep.
      arrange: ({ deps }) => (deps.store.here().load = async () => null),
    },
    {
      name: "an edit didn't open at an earlier start",
      arrange: ({ deps }) => (deps.store.hasSetAside = () => true),
    },
    {
      name: "another account signs in meanwhile",
      arrange({ deps }) {
        const home = deps.store.here();
        // The swap happens inside list, after recovery has taken its home. From then on here()
        // returns a new object at each call, so the comparison with that home fails and the sweep
        // is left out, though the empty list was read without error.
        home.list = async () => {
          deps.store.here = () => ({ ...home });
          return [];
        };
      },
    },
  ])("no version goes while $name", async ({ arrange }) => {
    const first = scriptLane(folder);
    await first.asked();
    // Lets work that is already queued finish before the store is changed under it.
    await new Promise(setImmediate);
    arrange(first);
    await first.restart();
    expect(first.removed).toEqual([]);
  });

  test("an edit whose job had ended is delivered, and not run again", async () => {
    const first = scriptLane(folder);
    const runId = await first.started();
    // Recovery asks for the status of a run saved as running. "done" sets jobDone, and the yes
    // then leads to the delivery.
    first.answers["status"] = { ok: true, job: { status: "done", files: [] } };
    // Makes a wrong turn visible: if the finished job were resumed after all, the engine would
    // refuse and the run would not get delivered.
    first.answers["resume"] = { ok: false, error: "that job is finished" };
    const { lane } = await first.restart();
    await lane.cardAction("video-carry-on");
    await vi.waitFor(() => expect(lane.status(runId)?.["state"]).toBe("delivered-with-gaps"));
  });

  test("an edit that is put off is still there to be carried on", async () => {
    const first = scriptLane(folder);
    const runId = await first.started();
    const { lane } = await first.restart();
    // Putting it off ends the question, not the run, so the resume below still goes through.
    expect(await lane.turn("Not now.", {})).toMatchObject({ handled: true });
    expect(first.said.at(-1)).toContain("Say “carry on with the edit”");
    expect(await lane.resume(runId, { via: "voice" })).toEqual({ ok: true, state: "running" });
  });

  test.each<Omit<JobEnd, "jobId">>([
    { type: "job-failed", code: "network_error" },
    { type: "job-stopped", reason: "credits_exhausted" },
  ])("an edit that ended with %j is offered until the user answers", async (event) => {
    const first = scriptLane(folder);
    const runId = await first.started();
    first.lane.onJobEvent({ jobId: "job-1", ...event });
    // Drops what the failure itself said, so that only the questions of the two restarts are
    // counted.
    first.said.length = 0;
    await first.restart();
    const second = await first.restart(); // the app quit before the answer
    const question = "Talk stopped part-way. Shall I carry on with it?";
    expect(first.said).toEqual([question, question]);
    expect(second.lane.frontCard()).toEqual({ kind: "carry-on", runId });
    expect(first.namesOf("resume")).toEqual([]);

    await second.lane.cardAction("video-carry-on");
    // One call after two offers: only the click resumed the job.
    expect(first.namesOf("resume")).toEqual([{ jobId: "job-1", via: "click" }]);
    const third = await first.restart(); // this time in the middle of the job
    // This time the run was interrupted while running. Such a run counts as unfinished even when
    // it is quiet, so a quiet mark alone would not keep the next restart from offering it.
    await third.lane.cardAction("video-carry-stop");
    expect((await first.restart()).lane.frontCard()).toBeNull();
    // Carrying on takes up the same job, so nothing is planned or started a second time.
    expect([first.namesOf("plan").length, first.namesOf("start").length]).toEqual([1, 1]);
  });

  test("a failed edit that was turned down is not offered, and can still be carried on", async () => {
    const first = scriptLane(folder);
    const runId = await first.started();
    first.lane.onJobEvent({ type: "job-failed", jobId: "job-1", code: "network_error" });
    await first.lane.cardAction("video-carry-stop");
    const { lane } = await first.restart();
    // Switching off and on again goes through the unfinished runs once more, and must respect the
    // earlier no as the restart did.
    await lane.disable();
    lane.enable();
    expect([lane.frontCard(), lane.questions()]).toEqual([null, []]);
    expect(await lane.resume(runId, { via: "click" })).toEqual({ ok: true, state: "running" });
    // The resume cleared the earlier no, so a new failure is offered again.
    lane.onJobEvent({ type: "job-failed", jobId: "job-1", code: "network_error" });
    expect((await first.restart()).lane.frontCard()).toEqual({ kind: "carry-on", runId });
  });

  test.each<{ name: string; end: (rig: ScriptedLane, runId: string) => unknown }>([
    {
      name: "was finished",
      async end({ finishJob, until }, runId) {
        finishJob();
        await until(runId, "delivered-with-gaps");
      },
    },
    {
      name: "the user stopped",
      async end({ lane }, runId) {
        await lane.stop(runId, { via: "click" });
        // The job's own end comes after the user's stop and must not turn it into an offer.
        lane.onJobEvent({ type: "job-stopped", jobId: "job-1", reason: "stopped" });
      },
    },
    {
      name: "was to cost more than the user wanted",
      async end({ lane }) {
        // With 10 spent and 5 needed, the card asks for 5 more, 15 in all.
        lane.onJobEvent({ type: "budget-question", jobId: "job-1", spent: 10, needed: 5 });
        await lane.cardAction("video-budget-no");
        // The no has already made the run quiet, so this event adds neither words nor a card.
        lane.onJobEvent({ type: "job-stopped", jobId: "job-1", reason: "budget" });
      },
    },
  ])("an edit that $name is not offered", async ({ end }) => {
    const first = scriptLane(folder);
    const runId = await first.started();
    await end(first, runId);
    expect((await first.restart()).lane.frontCard()).toBeNull();
  });

  test("an edit that two reads find is the same one", async () => {
    const first = scriptLane(folder);
    await first.started();
    await new Promise(setImmediate);
    const lane = createEditingLane(first.deps);
    first.sent.length = 0;
    // Both reads can load the run before either has stored it. The second look at lane.runs after
    // the waits makes the slower one pass over it, so one state message goes out and not two.
    await Promise.all([lane.recoverOnLaunch(), lane.recoverOnLaunch()]);
    expect(first.sent).toMatchObject([{ type: "state", state: "interrupted" }]);
  });

  test("an edit without its yes has ended", async () => {
    const first = scriptLane(folder);
    // Only asked, not started: the interrupt step ends such a run as stopped, so it is missing
    // from the interrupted list and its reason is "quit".
    const runId = await first.asked();
    const { lane, interrupted } = await first.restart();
    expect(interrupted).toEqual([]);
    expect(lane.status(runId)).toMatchObject({ state: "stopped", reason: "quit" });
  });
});
