import { readdirSync } from "node:fs";
import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { scriptLane } from "#dev/test-kit/video/editing-lane.ts";

const folder = testFolder();

test("a plan that is declined leaves no empty folder among the user's edits", async () => {
  const { lane, asked, stateOf } = scriptLane(folder);
  const runId = await asked();
  await lane.cardAction("video-cancel");
  expect(stateOf(runId)).not.toBe("awaiting-approval");
  expect(readdirSync(folder("Edits"))).toEqual([]);
});
