/*
 * Enters requests for several recordings at once and checks that they are priced, approved,
 * stopped and changed together. Picked files pass through intake; those that can't be read are
 * named on the card, and the others are each planned as a job of their own. One tap on the shared
 * card then starts those jobs one after the other. Most of the setup is in `priced`, which swaps
 * the picker, the intake and the planner of a rig before it enters the request, so a test that
 * needs other answers replaces them afterwards.
 */
import { rmSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { plannedJob, scriptLane, stageNow } from "#dev/test-kit/video/editing-lane.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import type { JobView } from "#main/jobs/runner/job-view.ts";

const folder = testFolder();

/** Two recordings at 56 and 20 messages, and one that can't be read. */
async function priced(more: Partial<JobView> = {}) {
  const rig = scriptLane(folder);
  const { deps, lane } = rig;
  // Taken before intake is replaced: its good answer is the base that the fake one spreads for
  // Monday and Tuesday.
  const one = await deps.intake({ text: "" });
  if (!one.ok) throw new Error(one.why);
  const file = (name: string) => folder(`${name}.mov`);
  // The files must exist, since an approval looks for the recordings before it starts anything.
  for (const name of ["Monday", "Tuesday"]) writeFileSync(file(name), "x");
  deps.pickRecordings = async () => ["Monday", "Tuesday", "Broken"].map(file);
  deps.intake = async ({ file: given }) => {
    if (!given || given === file("Broken")) return { ok: false, why: "unreadable" };
    return { ...one, file: given, clip: given === file("Monday") ? "Monday" : "Tuesday" };
  };
  // The nth planning call takes the nth price, so Monday costs 56 and Tuesday 20. A third call on
  // the same rig gets undefined.
  const prices = [56, 20];
  let planned = 0;
  deps.jobs.planVideo = async () => {
    planned += 1;
    return plannedJob(`job-${planned}`, prices[planned - 1], more);
  };
  const text = "Cut the pauses out of these recordings";
  const entered = await lane.enter({ entry: "voice", text });
  if (!entered.ok) throw new Error(entered.why);
  const states = () => lane.list().map(({ name, state }) => [name, state]);
  return { ...rig, runId: entered.runId, states };
}

test("several recordings are priced on one card, and start with one yes", async () => {
  const { lane, runId, shown, said, namesOf, states } = await priced();
  expect(shown.at(-1)?.text).toContain("Edit these 2 recordings?");
  expect(shown.at(-1)?.text).toContain("Monday and Tuesday");
  expect(shown.at(-1)?.text).toContain("couldn’t be read: Broken");
  expect(said.at(-1)).toContain("2 recordings");
  // The Edit Studio shows the same.
  expect(lane.studioSeed(runId)).toMatchObject({ others: 1 });
  // The card shows the sum, 56 + 20 = 76, while each job is started below with its own share.
  expect(lane.priceOnCard(runId)).toMatchObject({ credits: 76 });
  const { plan } = lane.status(runId) as { plan: { hash: string } };
  // A run in a batch can't be approved by its own plan's hash: `approve` compares the hash with
  // that of the batch, which covers both.
  const own = await lane.approve({ runId, via: "click", plan_hash: plan.hash });
  expect(own).toEqual({ ok: false, error: "batch" });

  // Two taps at once still give one start per job, because `approveBatch` marks the batch as
  // approved before its first await.
  await Promise.all([lane.cardAction("video-start"), lane.cardAction("video-start")]);
  expect(namesOf("start")).toEqual([
    { jobId: "job-1", approve: { via: "click", credits: 56 } },
    { jobId: "job-2", approve: { via: "click", credits: 20 } },
  ]);
  expect(states()).toEqual([
    ["Tuesday", "running"],
    ["Monday", "running"],
  ]);
});

test("a stop while the second recording is looked at ends the request for all of them", async () => {
  const rig = await priced();
  const { lane, deps, shown, states } = rig;
  // Ends the first request, so its two runs are already stopped when the second request begins.
  // They make up half of the four at the end.
  await lane.cardAction("video-cancel");
  const cards = shown.length;
  let onScreen: string | undefined;
  // Keeps the run id of the work line last shown; it is undefined once the line is cleared.
  deps.showWork = (_line, info) => (onScreen = info?.runId);
  const { planVideo } = deps.jobs;
  let planned = 0;
  deps.jobs.planVideo = async (given) => {
    planned += 1;
    // The stop arrives while the second plan is still being made, so that plan's answer comes back
    // to a request that has ended.
    if (planned === 2) await lane.stop(onScreen ?? "", { via: "click" });
    return planVideo(given);
  };
  await lane.enter({ entry: "voice", text: "Cut the pauses out of these recordings" });
  expect([planned, onScreen, shown.length]).toEqual([2, undefined, cards]);
  expect(states().map(([, state]) => state)).toEqual(Array(4).fill("stopped"));
});

test("recordings whose drive is not connected keep their plan until it is back", async () => {
  const { lane, namesOf, said } = await priced();
  const files = ["Monday", "Tuesday"].map((name) => folder(`${name}.mov`));
  for (const file of files) rmSync(file);
  // With every recording gone, `approveBatch` takes back its approved mark and shows the card
  // again, which is why the second tap can work. Were only one gone, the other would start and the
  // missing one's run would end as failed.
  await lane.cardAction("video-start");
  expect(said.at(-1)).toMatch(/^I can't find .* where it was/);
  for (const file of files) writeFileSync(file, "x");
  await lane.cardAction("video-start");
  expect(namesOf("start")).toHaveLength(2);
});

test("a touch-up that is held says so, and sends no pictures", async () => {
  const { shown } = await priced({
    stages: [stageNow("retouch")],
    notes: { skin: "Skin: held until Final Cut checks it once." },
  });
  expect(shown.at(-1)).toMatchObject({
    text: expect.stringContaining("held in this version"),
    detail: undefined,
  });
});

test("none of them starts once one has ended", async () => {
  const { lane, runId, namesOf, states } = await priced();
  // Picks the run that doesn't carry the card, to show that stopping either one ends both.
  const other = lane.list().find((run) => run["runId"] !== runId);
  await lane.stop(String(other?.["runId"]), { via: "click" });
  expect(states()).toEqual([
    ["Tuesday", "stopped"],
    ["Monday", "stopped"],
  ]);
  expect(lane.frontCard()).toBeNull();
  // False, since no card is left to take the tap.
  expect(await lane.cardAction("video-start")).toBe(false);
  expect(namesOf("start")).toEqual([]);
});

test("the only recording that can be read brings a card that names the other", async () => {
  const { deps, lane, shown } = scriptLane(folder);
  const { intake } = deps;
  deps.pickRecordings = async () => ["Monday", "Broken"].map((name) => folder(`${name}.mov`));
  deps.intake = async (asked) =>
    asked.file === folder("Broken.mov") ? { ok: false, why: "unreadable" } : intake(asked);
  await lane.enter({ entry: "voice", text: "Cut the pauses out of these recordings" });
  expect(shown.at(-1)?.text).toContain("Not yet: Broken (it couldn’t be read)");
});

test("recordings beyond the twentieth are named as left out", async () => {
  const { deps, lane, shown } = scriptLane(folder);
  // Indexes 0 to 19 become Take 1 to Take 20, which are priced; Take 21 and Take 22 are only
  // named.
  deps.pickRecordings = async () =>
    Array.from({ length: 22 }, (_, at) => folder(`Take ${at + 1}.mov`));
  await lane.enter({ entry: "voice", text: "Cut the pauses out of these recordings" });
  expect(shown.at(-1)?.text).toContain("Edit these 20 recordings?");
  expect(shown.at(-1)?.text).toContain("20 is the most at once: Take 21 and Take 22");
});

test("recordings of one name get projects of their own", async () => {
  const { deps, lane } = scriptLane(folder);
  // Intake isn't replaced here and names both recordings "Talk", so the second project needs a
  // number to stay apart.
  deps.pickRecordings = async () => [
    folder("Monday", "zoom_0.mp4"),
    folder("Friday", "zoom_0.mp4"),
  ];
  const names: unknown[] = [];
  deps.jobs.planVideo = async (params) => {
    names.push("name" in params && params.name);
    return plannedJob(`job-${names.length}`);
  };
  await lane.enter({ entry: "voice", text: "Cut the pauses out of these recordings" });
  expect(names).toEqual(["Talk", "Talk 2"]);
});

test("a stop while they are priced leaves none of them waiting", async () => {
  const { deps, lane } = scriptLane(folder);
  deps.pickRecordings = async () => ["Monday", "Tuesday", "Friday"].map((name) => folder(name));
  let planned = 0;
  deps.jobs.planVideo = async () => {
    planned += 1;
    // The list runs from newest to oldest, so its last entry is the first recording's run.
    if (planned === 2) await lane.stop(String(lane.list().at(-1)?.["runId"]), { via: "click" });
    return plannedJob(`job-${planned}`);
  };
  await lane.enter({ entry: "voice", text: "Cut the pauses out of these recordings" });
  // Two runs, not three: the third recording is never taken up after the stop.
  expect(lane.list().map(({ state }) => state)).toEqual(["stopped", "stopped"]);
});

test("“Change” on a plan of two recordings changes the plan of both", async () => {
  const { lane, shown, picks } = scriptLane(folder);
  picks("Monday", "Tuesday");
  await lane.enter({ entry: "voice", text: "Cut the pauses out of these recordings" });
  await lane.cardAction("video-change");
  // These words name no recordings, so the new plan must carry over both from the one being
  // changed.
  await lane.enter({ entry: "voice", text: "with bold captions" });
  expect(shown.at(-1)?.text).toContain("Edit these 2 recordings?");
});
