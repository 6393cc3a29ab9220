/*
 * Checks that a new request, for an edit or for a film, frees an earlier edit whose export is
 * waiting on its card. The test takes one edit through its start, its finished job and its import
 * until it reaches "awaiting-operator". There the scripted operator holds the export open, and
 * only withdraw can settle it. The second request must therefore cause the withdrawal, or the
 * first run would never reach a delivered state.
 */
import { writeFileSync } from "node:fs";
import { expect, test, vi } from "vitest";
import { createFinalCut } from "#dev/editors/final-cut.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { scriptLane } from "#dev/test-kit/video/editing-lane.ts";
import { scriptStory } from "#dev/test-kit/video/story-services.ts";

const folder = testFolder();
/**
 * The same name serves as file name and as project name inside the written file.
 */
const PROJECT = "Talk (Ottervale r1)";

test.each(["edit this with captions", "make a film from these clips"])(
  "“%s” takes down the card on which an earlier edit's export waits",
  async (words) => {
    const rig = scriptLane(folder, { story: scriptStory(folder).services });
    // Does nothing until offer replaces it with the resolver of its own promise, which lets
    // withdraw end the pending export from outside.
    let settle = (_end: object) => {};
    const operator = {
      offer: (_need: object, { onOffered }: { onOffered?: () => void }) => {
        onOffered?.();
        return new Promise((resolve) => (settle = resolve));
      },
      check: async () => ({ ok: true }),
      withdraw: () => settle({ status: "stopped", why: "stopped", consent: null }),
      isBusy: () => false,
    };
    // Taken from the original intake before it is replaced below; the new one returns the same
    // find with a library added.
    const found = await rig.deps.intake({ text: "" });
    Object.assign(rig.deps, {
      finalCut: { apps: createFinalCut(folder(), { emptyReads: 0 }).apps },
      operator,
      intake: async () => ({ ...found, library: folder("Movies", "Films.fcpbundle") }),
    });
    const entered = await rig.lane.enter({
      entry: "voice",
      text: "edit this and export the movie",
    });
    if (!entered.ok) throw new Error(entered.why);
    const { runId } = entered;
    await rig.lane.cardAction("video-start");
    const written = folder("Edits", "Talk", `${PROJECT}.fcpxml`);
    writeFileSync(
      written,
      `<fcpxml version="1.11"><resources><format id="r1" frameDuration="1/25s"/></resources><library>
      <event name="Ottervale"><project name="${PROJECT}"><sequence format="r1" duration="9s"><spine/></sequence>
      </project></event></library></fcpxml>`,
    );
    // Set before the job-done event, so that the finished job's status names the file just
    // written.
    rig.answers["status"] = { ok: true, job: { files: [written] } };
    rig.lane.onJobEvent({ type: "job-done", jobId: "job-1" });
    await vi.waitFor(() => expect(rig.stateOf(runId)).toBe("waiting-for-you"));
    await rig.lane.cardAction("video-import-yes");
    // The lane's timers run on the scripted clock, so each try moves it on by 500 ms; waiting in
    // real time alone would not bring the state about.
    await vi.waitFor(async () => {
      await rig.clock.advance(500);
      expect(rig.stateOf(runId)).toBe("awaiting-operator");
    });

    await rig.lane.enter({ entry: "voice", text: words });
    await rig.clock.advance(5000);
    // The pattern accepts any state that begins with "delivered", because a withdrawn export may
    // leave a gap in the delivery.
    expect(rig.stateOf(runId)).toMatch(/^delivered/);
  },
);
