import { writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { scriptLane } from "#dev/test-kit/video/editing-lane.ts";
import { testFolder } from "#dev/test-kit/folder.ts";

const folder = testFolder();

test("“Change” on a plan of two recordings changes the plan of both", async () => {
  const { deps, lane, shown } = scriptLane(folder);
  const files = ["Monday", "Tuesday"].map((name) => folder(`${name}.mov`));
  for (const file of files) writeFileSync(file, "x");
  const { intake } = deps;
  deps.pickRecordings = async () => files;
  deps.intake = async (asked) => ({
    ...(await intake(asked)),
    ...(asked.file && { file: asked.file }),
  });
  await lane.enter({ entry: "voice", text: "Cut the pauses out of these recordings" });
  await lane.cardAction("video-change");
  await lane.enter({ entry: "voice", text: "with bold captions" });
  expect(shown.at(-1)?.text).toContain("Edit these 2 recordings?");
});
