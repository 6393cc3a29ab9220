import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { scriptLane } from "#dev/test-kit/video/editing-lane.ts";

const folder = testFolder();

test("a plan that is being changed in the Studio can't be started, until the changes are given up", async () => {
  const { lane, namesOf, asked, said, stateOf } = scriptLane(folder);
  const runId = await asked();
  const card = lane.frontCard();
  lane.setAside(runId);
  expect(lane.frontCard()).toBeNull();
  const refused = await lane.approve({ runId, via: "voice", plan_hash: null });
  expect(refused).toEqual({ ok: false, error: "changed" });
  expect([stateOf(runId), namesOf("start")]).toEqual(["awaiting-approval", []]);
  expect(await lane.turn("start the edit", {})).toMatchObject({ handled: true });
  expect(said.at(-1)).toBe("Choose the edit in the Edit Studio, then start it there.");

  lane.bringBack(runId);
  expect(lane.frontCard()).toEqual(card);
  await lane.cardAction("video-start");
  expect([stateOf(runId), namesOf("start").length]).toEqual(["running", 1]);
});
