/*
 * Plays the last step of an edit made for Final Cut: the offer to add it to a library, and what
 * follows from a yes, a no, a quit in between and a project that doesn't match. Each test starts
 * from a lane of its own through `made`, answers the card with `cardAction`, and waits on the
 * run's state before it reads what was said or shown.
 */
import { expect, test, vi } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { PROJECT, scriptLane } from "#dev/test-kit/video/editing-lane.ts";
import { madeForFinalCut } from "#dev/test-kit/video/final-cut-edit.ts";

const folder = testFolder();

async function made(given?: Parameters<typeof madeForFinalCut>[2]) {
  const rig = scriptLane(folder);
  return { ...rig, ...(await madeForFinalCut(folder, rig, given)) };
}

test("an edit goes into the library after a yes, and only then", async () => {
  const { lane, said, shown, finalCut, runId, until } = await made();
  expect(said.at(-1)).toBe(`Your edit is ready. Shall I add “${PROJECT}” to Films?`);
  expect(shown.at(-1)?.text).toContain("Add your edit to your Films library?");
  expect(finalCut.libraries[0]?.events).toEqual([]);
  // A question about the edit is no answer to the offer, so the card must still take the yes
  // below.
  await lane.turn("how's my edit going?", {});
  expect(said.at(-1)).toBe(`“${PROJECT}” is ready to add to Final Cut Pro.`);
  await lane.cardAction("video-import-yes");
  await until(runId, "delivered");
  expect(finalCut.libraries[0]?.events).toMatchObject([{ projects: [{ name: PROJECT }] }]);
  expect(said.at(-1)).toBe(`“${PROJECT}” is in Films.`);
});

test("a no leaves it in its folder", async () => {
  const { lane, said, finalCut, runId, until } = await made();
  await lane.cardAction("video-import-no");
  await until(runId, "delivered");
  expect(finalCut.running).toBe(false);
  expect(said.at(-1)).toContain("Your edit is in the Talk folder.");
});

test("a movie is still offered when the app quit while the edit was added", async () => {
  const { runId, saved, shown, lane: before, until, restart } = await made();
  await before.cardAction("video-import-yes");
  await until(runId, "delivered");
  // The saved record is altered by hand below, and a save still under way could write over it.
  await new Promise(setImmediate); // the last save
  const run = saved.get(runId);
  // The run has really been delivered. Its record is set back to an import that was sent but never
  // confirmed, with a movie still to export.
  const sent = { ...(run?.["delivery"] as object), import: { status: "sent", via: "click" } };
  Object.assign(run ?? {}, { state: "interrupted", exportStep: "operator", delivery: sent });
  const { lane } = await restart();
  await lane.resume(runId, { via: "click" });
  await vi.waitFor(() => expect(shown.at(-1)?.ids).toContain("video-export-yes"));
});

test("a project that isn't the edit is told as a gap", async () => {
  const { lane, said, clock, runId, stateOf } = await made({ framesOff: 5 });
  await lane.cardAction("video-import-yes");
  // The wait for the project runs on the lane's clock, so each retry moves that clock ten seconds
  // on until the import has ended.
  await vi.waitFor(async () => {
    await clock.advance(10_000);
    expect(stateOf(runId)).toBe("delivered-with-gaps");
  });
  expect(said.at(-1)).toContain("adding the edit didn’t work");
});
