/*
 * Two edits of one recording are planned, approved and delivered in turn, then the first is
 * revised, and a spoken change has to reach the job whose project is in front. The scripted lane
 * stands in for the engine, so the job ids and project names are fixed here and the calls can be
 * read back.
 */
import { expect, test, vi } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { plannedJob, scriptLane } from "#dev/test-kit/video/editing-lane.ts";

const folder = testFolder();

test("a change goes to the edit that is in front, also if the recording has another one", async () => {
  const { lane, deps, answers, asked, stateOf, clock, namesOf } = scriptLane(folder);
  answers["status"] = { ok: true, job: { files: [] } };
  const jobs = ["wide", "vertical"];
  const runs: string[] = [];
  deps.jobs.planVideo = async (given) => {
    const { name, revision } = given as { name: string; revision: number };
    const project = `${name} (Ottervale r${revision})`; // as the engine names it
    // A run id is pushed only after its delivery, so the first plan gets "wide" and the second
    // "vertical".
    return plannedJob(jobs[runs.length] ?? "", 5, { project });
  };
  const delivered = async (jobId: string, runId: string) => {
    lane.onJobEvent({ type: "job-done", jobId });
    await vi.waitFor(() => expect(stateOf(runId)).toMatch(/^delivered/));
    await clock.advance(1000);
  };
  for (const jobId of jobs) {
    const runId = await asked();
    await lane.cardAction("video-start");
    await delivered(jobId, runId);
    runs.push(runId);
  }

  answers["revise"] = { ok: true, plan: { jobId: "wide", changes: ["draft"], budget: 4 } };
  const revised = await lane.revise(runs[0] ?? "", "make it shorter", { via: "voice" });
  if (!revised.ok) throw new Error(revised.why);
  await lane.cardAction("video-revise-yes");
  await delivered("wide", revised.runId);

  // Read from the revised run, since its project name can differ from that of the first version.
  const front = String(lane.status(revised.runId)?.["project"]);
  const turn = { heldSince: clock.now(), finalCutFront: true, front };
  await lane.turn("make the captions bigger", turn);
  expect(namesOf("revise").at(-1)).toMatchObject({ jobId: "wide" });
});
