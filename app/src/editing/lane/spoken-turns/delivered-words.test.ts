import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { scriptLane } from "#dev/test-kit/video/editing-lane.ts";
import { madeForFinalCut } from "#dev/test-kit/video/final-cut-edit.ts";

const folder = testFolder();

test.each(["okay, add it now", "add it to my library", "add the project to my library"])(
  "after “Not now”, “%s” over Final Cut adds the edit, and has nothing made anew",
  async (words) => {
    const rig = scriptLane(folder);
    const { lane, clock } = rig;
    const { runId, file } = await madeForFinalCut(folder, rig);
    await lane.cardAction("video-import-no");
    await rig.until(runId, "delivered");
    await clock.advance(60_000);

    await lane.turn(words, { heldSince: clock.now(), finalCutFront: true });
    expect(rig.namesOf("revise")).toEqual([]);
    expect(rig.opened).toEqual([file, "finalcut"]);
  },
);
