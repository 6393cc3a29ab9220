/*
 * Takes one edit through three Final Cut features, in the order its plan names them, and then the
 * movie's export. The test plays the Operator: it asks for proof through the hook that an offer
 * carries, and then ends that offer itself. A feature goes up only once the one before it has
 * ended, so `proof` first waits until enough offers have been made.
 */
import { expect, test, vi } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { scriptLane } from "#dev/test-kit/video/editing-lane.ts";
import { madeForFinalCut } from "#dev/test-kit/video/final-cut-edit.ts";
import { scriptOperator } from "#dev/test-kit/video/scripted-operator.ts";
import { packTimeline } from "#main/editing/readback/pack-timeline.ts";

const folder = testFolder();

test("each of Final Cut's own features has its card, and counts once the timeline shows it", async () => {
  const at = (body: string) => ({
    ok: true,
    fact: packTimeline(Buffer.from(`<fcpxml version="1.11">${body}</fcpxml>`), {
      file: "a.fcpxml",
      version: "1.11",
      route: "walkthrough",
      at: 0,
    }),
  });
  const read = vi.fn();
  const native = ["fcp.smart-conform", "fcp.generate-captions", "fcp.detect-edits"];
  const rig = scriptLane(folder);
  const { operator, offers, offered } = scriptOperator();
  const flags = { ...rig.deps.flags(), ownStepsOff: false };
  Object.assign(rig.deps, { operator, readTimeline: read, flags: () => flags });
  // `Object()` returns the same object when it is given one, so the next assignment changes the
  // rig's own plan. That has to happen before the edit is made from it.
  const planned = Object(rig.answers["plan"]?.["plan"]);
  planned.native = native.map((recipe) => ({ recipe }));
  const text = "edit this and export the movie";
  const { runId } = await madeForFinalCut(folder, rig, { text });
  await rig.lane.cardAction("video-import-yes");
  const proof = async (offer: number) => {
    const { hooks } = await offered(offer + 1);
    const { signal } = new AbortController();
    return hooks.evidence?.("readbackDiff", { signal, ended: "done" });
  };
  // The imported file was not written by Final Cut, so it proves no new frame.
  expect(await proof(0)).toBeNull();
  offers[0]?.end({ status: "unverified", why: "no-evidence" });

  // The first proof ended before any read. From here on, each read finds a caption, for the third
  // feature as well.
  read.mockResolvedValue(at("<caption/>"));
  expect(await proof(1)).toMatchObject({ effect: "captions" });
  offers[1]?.end({ status: "ok" });
  // The captions were verified, so the timeline read for them is what the cuts are compared with,
  // in place of the imported file.
  expect(await proof(2)).toMatchObject({
    effect: "cuts",
    before: expect.stringContaining("<caption/>"),
  });
  expect(rig.said).toContain("Generate Captions is done.");
  offers[2]?.end({ status: "declined" });
  await offered(4); // the movie's export
  expect(offers.map(({ need }) => need.recipe)).toEqual([...native, "fcp.export-file"]);
  offers[3]?.end({ status: "ok" });
  await rig.until(runId, "delivered-with-gaps");
  // The first feature gives `native-unverified` and the third `native-declined`. The captions and
  // the movie add no gap.
  expect(rig.lane.status(runId)).toMatchObject({
    delivery: { gaps: ["native-unverified", "native-declined"] },
  });
});
