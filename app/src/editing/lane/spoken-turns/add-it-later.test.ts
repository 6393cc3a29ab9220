import { writeFileSync } from "node:fs";
import { expect, test, vi } from "vitest";
import { createFinalCut } from "#dev/editors/final-cut.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { scriptLane } from "#dev/test-kit/video/editing-lane.ts";

const folder = testFolder();
const PROJECT = "Talk (Ottervale r1)";

test.each(["okay, add it now", "add it to my library", "add the project to my library"])(
  "after “Not now”, “%s” over Final Cut adds the edit, and has nothing made anew",
  async (words) => {
    const rig = scriptLane(folder);
    const found = await rig.deps.intake({ text: "" });
    const library = folder("Movies", "Films.fcpbundle");
    Object.assign(rig.deps, {
      finalCut: { apps: createFinalCut(folder(), { emptyReads: 0 }).apps },
      intake: async () => ({ ...found, library }),
    });
    const runId = await rig.asked();
    await rig.lane.cardAction("video-start");
    const file = folder("Edits", "Talk", `${PROJECT}.fcpxml`);
    writeFileSync(
      file,
      `<fcpxml version="1.11"><resources><format id="r1" frameDuration="1/25s"/></resources><library>
      <event name="Ottervale"><project name="${PROJECT}"><sequence format="r1" duration="9s"><spine/></sequence>
      </project></event></library></fcpxml>`,
    );
    rig.answers["status"] = { ok: true, job: { files: [file] } };
    rig.lane.onJobEvent({ type: "job-done", jobId: "job-1" });
    await vi.waitFor(() => expect(rig.stateOf(runId)).toBe("waiting-for-you"));
    await rig.lane.cardAction("video-import-no");
    await vi.waitFor(() => expect(rig.stateOf(runId)).toBe("delivered"));
    await rig.clock.advance(60_000);

    await rig.lane.turn(words, { heldSince: rig.clock.now(), finalCutFront: true });
    expect(rig.namesOf("revise")).toEqual([]);
    expect(rig.opened).toEqual([file, "finalcut"]);
  },
);
