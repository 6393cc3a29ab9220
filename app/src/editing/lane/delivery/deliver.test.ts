/*
 * Takes scripted runs from the end of their job to the end of their delivery. Each test starts a
 * run, sets what the job will report, ends the job and waits for the run's state or the front
 * card. The spoken lines, the cards shown and the files opened then tell how the delivery went.
 */
import { expect, test, vi } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { scriptLane } from "#dev/test-kit/video/editing-lane.ts";

const folder = testFolder();

test("a finished edit stays a file in its folder, which opens in its editor", async () => {
  const { lane, said, shown, opened, started, writeProject, finishJob, until } = scriptLane(folder);
  const runId = await started();
  const file = writeProject();
  // Two files are reported, with the run's own project second. The last check proves that this one
  // is opened, not simply the first.
  finishJob(folder("elsewhere.fcpxml"), file);
  await until(runId, "delivered");
  expect(said.at(-1)).toBe("Your edit is ready in the Talk folder.");
  expect(shown.at(-1)?.text).toContain("“Talk” in the Talk folder");
  await lane.cardAction("video-open-project");
  expect(opened).toEqual([file, "finalcut"]);
});

test("a finished edit says what of it failed", async () => {
  const { lane, said, answers, started, until } = scriptLane(folder);
  const runId = await started();
  // Two of the three stages fail, so the spoken line has to join two gaps with a semicolon and
  // leave out the draft.
  const stages = ["listen", "draft", "captions"].map((id) => ({
    id,
    status: id === "draft" ? "done" : "failed",
  }));
  const files = [folder("Edits", "Talk", "Talk.fcpxml")];
  // The event carries no files, so this answer must be in place before the event is sent.
  answers["status"] = { ok: true, job: { files, stages } };
  lane.onJobEvent({ type: "job-done", jobId: "job-1", spent: 20 });
  await until(runId, "delivered-with-gaps");
  expect(said.at(-1)).toContain(
    "I couldn’t hear the recording, so its words weren’t used; the captions couldn’t be made",
  );
});

test("a finished edit whose job can't be read now is delivered once it is carried on", async () => {
  const { lane, answers, started, said, until } = scriptLane(folder);
  const runId = await started();
  answers["status"] = { ok: false, error: "no job with that id" };
  lane.onJobEvent({ type: "job-done", jobId: "job-1" });
  await vi.waitFor(() => expect(lane.frontCard()).toEqual({ kind: "carry-on", runId }));
  // A failure that nobody asked about only brings up the card. The sentence is said after a tap on
  // carry on has failed too.
  expect(said).not.toContain("I couldn't carry on with that edit.");
  await lane.cardAction("video-carry-on");
  await vi.waitFor(() => expect(lane.frontCard()).toEqual({ kind: "carry-on", runId }));
  expect(said).toContain("I couldn't carry on with that edit.");
  // The job can be read again but lists no files, so the run ends with gaps instead of asking once
  // more.
  answers["status"] = { ok: true, job: { files: [] } };
  await lane.cardAction("video-carry-on");
  await until(runId, "delivered-with-gaps");
});

test("an edit whose delivery breaks off is still told as finished", async () => {
  const { lane, deps, started, until } = scriptLane(folder);
  const runId = await started();
  // The status call succeeds and only reading `files` throws, so the error arises inside the
  // delivery and not as a refused status.
  deps.jobs.status = async () => ({ ok: true, job: Object.create(null, { files: { get: fail } }) });
  lane.onJobEvent({ type: "job-done", jobId: "job-1" });
  await until(runId, "delivered-with-gaps");
  function fail(): never {
    throw new Error("unexpected");
  }
});
