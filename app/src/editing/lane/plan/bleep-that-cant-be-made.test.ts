import { writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import type { PlanParams, VideoOptions } from "#main/jobs/video-options/index.ts";
import { scriptLane } from "#dev/test-kit/video/editing-lane.ts";
import { createLaneState } from "../context.ts";
import { withSoundFiles } from "./own-files.ts";

const folder = testFolder();

test("the user is told when words are muted because their bleep couldn't be written", async () => {
  writeFileSync(folder("a file"), ""); // no folder can be made in it
  const sound = { bleep: "bleep", mute: ["damn"] };
  const params = { outDir: folder("a file", "Talk"), sound } as unknown as PlanParams;
  const lane = createLaneState(scriptLane(folder).deps);
  const told = await withSoundFiles(lane, params, { soundEffects: "off" } as VideoOptions);
  expect(params.bleep).toBeUndefined();
  expect(told).toHaveLength(1);
});
