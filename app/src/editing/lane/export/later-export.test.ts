/*
 * Checks that the movie of an edit already in Final Cut Pro can still be asked for by voice. A
 * helper drives a scripted lane through import and delivery, with an operator that notes each
 * offered recipe and declines it. The tests then speak a turn, move the scripted clock on and
 * count the offers. Since declining leaves the edit delivered, one rig can take a second request.
 * The last cases vary what Final Cut shows, to pin down which project the words are about.
 */
import { expect, test, vi } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { PROJECT, scriptLane } from "#dev/test-kit/video/editing-lane.ts";
import { madeForFinalCut } from "#dev/test-kit/video/final-cut-edit.ts";

const folder = testFolder();
/**
 * The edit's own project and one of the user's sit in the same event, so both names are known to
 * the lane when a turn mentions or shows one.
 */
const projects = [PROJECT, "Wedding"].map((name) => ({
  name,
  id: name,
  frameDuration: null,
  duration: null,
  start: null,
  tcFormat: "",
}));
const libraries = [{ name: "Films", path: "", events: [{ name: "Ottervale", projects }] }];

/** An edit that is in Final Cut Pro, but for which the movie was not exported. */
async function delivered({
  agentMode,
  text = "edit this and export the movie",
}: {
  agentMode: boolean;
  text?: string;
}) {
  const rig = scriptLane(folder);
  const offered: string[] = [];
  const operator = {
    async offer({ recipe }: { recipe: string }) {
      offered.push(recipe);
      return { status: "declined", why: "declined", consent: null };
    },
    check: async () => ({ ok: true }),
    isBusy: () => false,
  };
  // One object is handed out on each call of flags(), so a test that sets agentMode on it later
  // changes what the lane reads from then on.
  const flags = { ...rig.deps.flags(), agentMode };
  const inventory = async () => ({ ok: true, truncated: false, libraries });
  Object.assign(rig.deps, { operator, flags: () => flags, inventory });
  const { runId } = await madeForFinalCut(folder, rig, { text });
  await rig.lane.cardAction("video-import-yes");
  // Matches "delivered" as well as "delivered-with-gaps", as a declined export leaves a gap.
  await rig.until(runId, /^delivered/);
  await rig.clock.advance(60_000);
  return { ...rig, offered, flags };
}

const turn = (now: number) => ({ heldSince: now, finalCutFront: true, front: PROJECT });

test("the movie is offered once “Let Moxel act” is on, as Moxel said", async () => {
  const { lane, said, offered, flags, clock } = await delivered({ agentMode: false });
  expect(said).toContain("Turn on Let Moxel act in Settings, and I export the movie.");
  flags.agentMode = true;
  await lane.turn("export the movie", turn(clock.now()));
  await clock.advance(1000);
  expect(offered).toEqual(["fcp.export-file"]);
});

test("a movie that was not wanted “for now” can be asked for later", async () => {
  const { lane, said, offered, clock } = await delivered({ agentMode: true });
  expect(said).toContain("Okay, no movie for now.");
  await lane.turn("export the movie", turn(clock.now()));
  await clock.advance(1000);
  // One offer was made and declined during the delivery, the other follows the spoken request.
  expect(offered).toHaveLength(2);
});

test("the movie of an edit that was asked for without one can be asked for later", async () => {
  const { lane, offered, clock } = await delivered({ agentMode: true, text: "edit this" });
  expect(offered).toEqual([]);
  await lane.turn("now export the movie", turn(clock.now()));
  await clock.advance(1000);
  expect(offered).toEqual(["fcp.export-file"]);
});

test("an edit whose movie was being exported later stays delivered after a quit", async () => {
  const { lane, deps, clock, restart } = await delivered({ agentMode: true, text: "edit this" });
  // An offer that never settles holds the run in "awaiting-operator", so that the restart below
  // falls in the middle of an export.
  Object.assign(deps.operator ?? {}, { offer: () => new Promise(() => {}) });
  await lane.turn("export the movie", turn(clock.now()));
  await vi.waitFor(() => expect(lane.list()[0]?.["state"]).toBe("awaiting-operator"));
  await clock.advance(1000);

  const { lane: next } = await restart();
  // The gap fits what settleLaterExport leaves open, "render-unverified", since nobody saw the
  // movie appear.
  expect(next.list()[0]?.["state"]).toBe("delivered-with-gaps");
  expect(next.frontCard()).toBeNull();
});

/**
 * The edit's project is listed under Libraries in each scene, whatever name is passed. The name
 * given stands outside that outline, as the title above the timeline, so a match in the sidebar
 * alone must not make the edit the one that is shown.
 */
const timeline = (name: string) => ({
  app: "com.apple.FinalCut",
  windowTitle: "Final Cut Pro",
  targets: [
    { token: "n1", role: "AXOutline", label: "Libraries" },
    { token: "n2", role: "AXStaticText", label: PROJECT, parent: "n1" },
    { token: "n3", role: "AXStaticText", label: name, parent: null },
  ],
});

test.each([
  { shows: "the edit", where: { front: "Final Cut Pro", scene: timeline(PROJECT) }, isOurs: true },
  { shows: "a project of the user's", where: { front: "Wedding" }, isOurs: false },
  {
    shows: "no project",
    where: { front: "Final Cut Pro", scene: timeline("No project is open") },
    isOurs: true,
  },
  {
    shows: "another project above its timeline",
    where: { front: "Final Cut Pro", scene: timeline("Wedding") },
    isOurs: false,
  },
])("“export the movie” is about the edit when Final Cut shows $shows: $isOurs", async (row) => {
  const { lane, offered, clock } = await delivered({ agentMode: true, text: "edit this" });
  // The row is spread last, so its `front` replaces the one that turn() sets to the edit's
  // project.
  await lane.turn("export the movie", { ...turn(clock.now()), ...row.where });
  await clock.advance(1000);
  expect(offered).toHaveLength(row.isOurs ? 1 : 0);
});
