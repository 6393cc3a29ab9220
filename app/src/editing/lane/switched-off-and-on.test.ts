import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { scriptLane } from "#dev/test-kit/video/editing-lane.ts";

const folder = testFolder();

test("an edit that is under way can be carried on after video editing was switched off and on", async () => {
  const { lane, asked, stateOf } = scriptLane(folder);
  const runId = await asked();
  await lane.cardAction("video-start");
  await lane.disable();
  lane.onJobEvent({ type: "job-stopped", jobId: "job-1", reason: "stopped", spent: 20 });
  expect(stateOf(runId)).toBe("stopped");
  lane.enable();
  expect(lane.frontCard()).toEqual({ kind: "carry-on", runId });
});
