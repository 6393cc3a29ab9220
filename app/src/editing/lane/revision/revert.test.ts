/*
 * Delivers one edit and one change to it, then says an undo phrase and checks that the engine
 * priced no further change.
 */
import { expect, test, vi } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { scriptLane } from "#dev/test-kit/video/editing-lane.ts";

const folder = testFolder();

test.each(["undo the last change", "go back to the previous version"])(
  "“%s” has no version made and paid for, since the one before is still there",
  async (words) => {
    const { lane, answers, asked, stateOf, clock, namesOf } = scriptLane(folder);
    answers["status"] = { ok: true, job: { files: [] } };
    answers["revise"] = { ok: true, plan: { jobId: "job-1", changes: ["draft"], budget: 4 } };
    const delivered = async (runId: string) => {
      lane.onJobEvent({ type: "job-done", jobId: "job-1" });
      await vi.waitFor(() => expect(stateOf(runId)).toMatch(/^delivered/));
      // The later steps start a second after the delivery, so no two of them share its time on the
      // scripted clock.
      await clock.advance(1000);
    };
    const runId = await asked();
    await lane.cardAction("video-start");
    await delivered(runId);
    const second = await lane.revise(runId, "make it shorter", { via: "voice" });
    if (!second.ok) throw new Error(second.why);
    await lane.cardAction("video-revise-yes");
    await delivered(second.runId);

    await lane.turn(words, { heldSince: clock.now(), finalCutFront: true });
    // The one call is “make it shorter”. A second one would mean that the undo words were priced
    // as a change.
    expect(namesOf("revise")).toHaveLength(1);
  },
);
