/*
 * Speaks short phrases to voice routing while another app is in front, and checks whether the
 * editing lane acts on them or leaves them alone. `running` starts an edit on the scripted lane
 * and returns its rig with a `say` helper, which passes the lane through `laneForRouting` and
 * gives back the last entry that routing reports. The tests then look at the edit's state, the
 * calls made or that last entry.
 */
import { writeFileSync } from "node:fs";
import { expect, test, vi } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { createRoutingRig } from "#dev/test-kit/routing-rig.ts";
import { plannedJob, scriptLane } from "#dev/test-kit/video/editing-lane.ts";
import { createEditingLane, type EditingLane } from "#main/editing/lane/index.ts";
import { laneForRouting } from "./routing-gates.ts";

const folder = testFolder();
const SAFARI = "com.apple.Safari";

/** An edit that is being made, while the user is in a web browser. */
async function running() {
  const rig = scriptLane(folder);
  const runId = await rig.asked();
  await rig.lane.cardAction("video-start");
  await rig.clock.advance(60_000);
  // The lane is a parameter so that the relaunch test can speak to a second lane made from the
  // same deps. A new routing rig is made for each phrase.
  const say = async (words: string, lane: EditingLane = rig.lane) => {
    const editing = laneForRouting(
      lane,
      () => {},
      () => [],
    );
    const front = { app: SAFARI, url: "https://videos.example/watch" };
    const routing = createRoutingRig({ clock: rig.clock, neighbours: { editing }, front });
    return (await routing.hear(words)).at(-1);
  };
  return { ...rig, runId, say };
}

test.each([
  ["Stop the video", "running"],
  ["Stop the edit", "stopping"],
])("“%s”, said over a web page that plays one, leaves the edit %s", async (words, state) => {
  const { runId, say, stateOf } = await running();
  await say(words);
  expect(stateOf(runId)).toBe(state);
});

test.each(["How long is this video?", "How long is the movie?"])(
  "“%s” is answered for what the page plays",
  async (words) => {
    const { say } = await running();
    expect(await say(words)).toMatch(/^answer /);
  },
);

test.each(["Play the video", "Play it"])("“%s” opens no earlier movie", async (words) => {
  const { lane, runId, say, opened, answers, stateOf } = await running();
  answers["status"] = { ok: true, job: { files: [] } };
  lane.onJobEvent({ type: "job-done", jobId: "job-1" });
  // The edit is not delivered as soon as the event call returns, so its state is polled until the
  // text begins with "delivered".
  await vi.waitFor(() => expect(stateOf(runId)).toMatch(/^delivered/));
  writeFileSync(folder("Talk.mp4"), "x");
  lane.movieSaved(runId, folder("Talk.mp4"));
  answers["plan"] = { ...plannedJob("job-2") };
  await lane.enter({ entry: "voice", text: "edit this other one" });
  await lane.cardAction("video-start");
  await say(words);
  // The first edit has a saved movie and the second is under way, so an empty list shows that the
  // phrase did not reach back to Talk.mp4.
  expect(opened).toEqual([]);
});

test.each([
  ["Go on", 0],
  ["Continue", 0],
  ["Carry on with the edit", 1],
])("“%s”, an hour after an edit was cut short, resumes %i", async (words, resumed) => {
  const { deps, clock, say, namesOf } = await running();
  // The new lane must find no active job at launch, or the edit would not count as cut short.
  deps.jobs.active = () => [];
  const lane = createEditingLane(deps); // the app was started again
  await lane.recoverOnLaunch();
  await clock.advance(3_600_000);
  await say(words, lane);
  expect(namesOf("resume")).toHaveLength(resumed);
});

test.each([
  ["Skip this song", "com.apple.Music", false],
  ["No more songs like this", "com.apple.Music", false],
  ["No music, please", "com.apple.FinalCut", true],
])("“%s”, said over %s while a plan waits, is for the plan: %s", async (words, app, isPlan) => {
  const { lane, asked, clock } = scriptLane(folder);
  await asked();
  await clock.advance(600_000);
  const editing = laneForRouting(
    lane,
    () => {},
    () => [],
  );
  const routing = createRoutingRig({ clock, neighbours: { editing }, front: { app } });
  // The comparison is true only if the lane took the words as its turn: both phrases over
  // com.apple.Music give false, "No music, please" over com.apple.FinalCut gives true.
  expect((await routing.hear(words)).at(-1) === "end lane lane-turn").toBe(isPlan);
});
