/*
 * Plays the engine's two questions about sorted clips, "offer" and "check", against a scripted
 * lane in which a film's price has been approved. A shared helper brings each run to the point
 * where the card is up. From there the tests let the user say yes, let the storyboard arrive
 * first, or restart the lane in the middle of the import. What counts in each case is the answer
 * to "check", which tells the engine whether the event is already in the editor.
 */
import { describe, expect, test, vi } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { BOARD, scriptFilm } from "#dev/test-kit/video/story-services.ts";
import type { FinalCutInventory } from "#main/editing/fcp/inventory/index.ts";
import type { EditingLane } from "../index.ts";

const folder = testFolder();

describe("sorted clips, while their film is made,", () => {
  const context = { jobId: "job-1", outDir: null, signal: new AbortController().signal };
  // The file is placed in the run's own outDir because the lane takes no offer for a project
  // outside it. The second, identical offer must answer shown: false, since a run that has an
  // early import recorded gets no further card.
  const offered = async (kit: ReturnType<typeof scriptFilm>) => {
    const runId = await kit.priced();
    await kit.lane.cardAction("video-story-approve");
    const file = `${String(kit.saved.get(runId)?.["outDir"])}/Oslo sorted.fcpxml`;
    const offer = { phase: "offer", event: "Oslo", file, eta_s: 300 };
    const answer = await kit.lane.answerStoryNeed("organise-card", offer, context);
    expect(answer).toEqual({ shown: true });
    const again = await kit.lane.answerStoryNeed("organise-card", offer, context);
    expect(again).toEqual({ shown: false });
    return runId;
  };
  const isThere = ({ lane }: { lane: EditingLane }) =>
    lane.answerStoryNeed("organise-card", { phase: "check" }, context);

  test("are added on a yes, and their event is not sent again", async () => {
    const kit = scriptFilm(folder);
    await offered(kit);
    // A timeout after the file was opened leaves the outcome open, and that counts as imported:
    // the event may be there. With opened: false the same status would count as failed.
    kit.script.imported = { status: "unverified", why: "timeout", opened: true };
    await kit.lane.cardAction("video-organise-yes");
    expect(kit.said.at(-1)).toContain("The film will go into the same event.");
    expect(await isThere(kit)).toEqual({ imported: true });
  });

  test("come with the film once its storyboard is up", async () => {
    const kit = scriptFilm(folder);
    const runId = await offered(kit);
    kit.gate("storyboard", { storyboard: BOARD });
    await kit.until(runId, "awaiting-storyboard");
    // The unanswered "organise" question must be gone, not queued behind the storyboard's. The
    // clips are then left for the film, so "check" answers false and no import was made.
    expect(kit.lane.questions().map(({ kind }) => kind)).toEqual(["storyboard"]);
    expect(await isThere(kit)).toEqual({ imported: false });
    expect(kit.script.imports).toEqual([]);
  });

  // The second column is the event that the inventory shows after the restart, and null makes the
  // whole inventory unreadable. Only a readable library without "Oslo" may answer false.
  test.each([
    ["Final Cut can't be read", null, true],
    ["they are there", { name: "Oslo", projects: [] }, true],
    ["they are not there", { name: "Old", projects: [] }, false],
  ])("are looked for after a quit during their import: %s", async (_, event, imported) => {
    const kit = scriptFilm(folder);
    const runId = await offered(kit);
    // An import that never settles holds the run at "importing", so the restart falls in the
    // middle of it.
    kit.services.importEvent = () => new Promise(() => {});
    void kit.lane.cardAction("video-organise-yes");
    // The restart must not come before "importing" has been saved, because that saved state is
    // what makes the lane look for the event afterwards.
    await vi.waitFor(() =>
      expect(kit.saved.get(runId)).toMatchObject({ early: { state: "importing" } }),
    );
    const library = { name: "Trips", path: "/Trips.fcpbundle", events: [event] };
    kit.deps.inventory = async () =>
      event ? ({ ok: true, libraries: [library] } as unknown as FinalCutInventory) : null;
    const { lane } = await kit.restart();
    expect(await isThere({ lane })).toEqual({ imported });
  });
});
