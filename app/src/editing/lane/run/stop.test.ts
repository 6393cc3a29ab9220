import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { scriptLane } from "#dev/test-kit/video/editing-lane.ts";

const folder = testFolder();

async function running() {
  const rig = scriptLane(folder);
  const runId = await rig.asked();
  await rig.lane.cardAction("video-start");
  await rig.clock.advance(60_000);
  const say = async (words: string) => {
    await rig.clock.advance(1000);
    const hold = { heldSince: rig.clock.now() };
    const { handled } = await rig.lane.answer(words, hold);
    return handled || (await rig.lane.turn(words, hold)).handled;
  };
  return { ...rig, runId, say };
}

test("an edit that a “stop” has ended can be carried on, since its work is paid for", async () => {
  const { lane, namesOf, say } = await running();
  await say("stop"); // perhaps meant for Moxel's voice
  lane.onJobEvent({ type: "job-stopped", jobId: "job-1", reason: "stopped" });
  expect(await say("carry on with the edit")).toBe(true);
  expect(namesOf("resume")).toEqual([{ jobId: "job-1", via: "voice" }]);
});

test.each(["not now", "later", "no"])(
  "“%s” to more credits keeps the work that is paid for",
  async (words) => {
    const { lane, namesOf, say } = await running();
    lane.onJobEvent({ type: "budget-question", jobId: "job-1", spent: 50, needed: 6 });
    await say(words);
    lane.onJobEvent({ type: "job-stopped", jobId: "job-1", reason: "budget" });
    expect(await say("carry on with the edit")).toBe(true);
    expect(namesOf("resume")).toEqual([{ jobId: "job-1", via: "voice" }]);
  },
);
