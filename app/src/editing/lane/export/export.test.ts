/*
 * Drives one edit from its import into Final Cut to the end of its movie export, with an operator
 * that does what the test tells it. A helper builds the lane, swaps in that operator and taps the
 * import card; the test then ends the offered steps with a chosen result and reads the run's
 * state, gaps and spoken lines. Time moves by the scripted clock, so waits and polls pass when a
 * test advances it. What the operator will find has to be set before the step that looks at it. A
 * second helper puts the operator wiring in place of the scripted one, for the case of a leftover
 * movie.
 */
import { writeFileSync } from "node:fs";
import { expect, test, vi } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { partOf, PROJECT, scriptLane } from "#dev/test-kit/video/editing-lane.ts";
import { madeForFinalCut } from "#dev/test-kit/video/final-cut-edit.ts";
import { createTestWiring } from "#dev/test-kit/video/operator-wiring.ts";
import { type Ended, scriptOperator } from "#dev/test-kit/video/scripted-operator.ts";
import { scriptStory } from "#dev/test-kit/video/story-services.ts";
import { TIMELINE_WAIT_MS } from "../delivery/timeline-wait.ts";

const folder = testFolder();
/**
 * The reason matters: waitFor takes the project as closed just for the reasons in its closed set,
 * and this is one of them. A refusal for a reason outside both that set and the passing ones would
 * count as open, and no card would ask for the project.
 */
const NOT_OPEN = { ok: false, why: "project-not-open" } as const;

/** An edit that was asked for with its movie, and has just been added to Final Cut. */
async function imported({ text = "edit this and export the movie", isOpen = true } = {}) {
  const rig = scriptLane(folder, { story: scriptStory(folder).services });
  const script = scriptOperator();
  // Set before the import is tapped, because the first look at the timeline comes before any
  // polling.
  if (!isOpen) script.state.check = NOT_OPEN;
  // The flags are copied once, before the function that gives them is replaced. Reading them
  // inside the new function would make it call itself.
  const flags = { ...rig.deps.flags(), studio: true };
  Object.assign(rig.deps, { operator: script.operator, flags: () => flags });
  const { runId } = await madeForFinalCut(folder, rig, { text });
  await rig.lane.cardAction("video-import-yes");
  return { ...rig, ...script, runId, reaches: (state: string) => rig.until(runId, state) };
}

test("the movie is exported after a tap on its own card, and checked", async () => {
  const { lane, said, shown, offers, reaches, runId } = await imported();
  await reaches("awaiting-operator");
  expect(said.at(-1)).toBe("I can export the movie. The steps are on screen.");
  const [offer] = offers;
  // The frame length and the rate are reciprocal fractions, 1/25 and 25/1, kept as text so that no
  // rounding enters the comparison.
  expect(offer?.need).toMatchObject({
    recipe: "fcp.export-file",
    args: { project: PROJECT, out_dir: folder("Edits", "Talk"), name: PROJECT },
    expect: { frameDuration: "1/25", duration: "9/1", rate: "25/1" },
  });
  // The session is announced before the steps end, in the order a run of steps has. The stop test
  // below announces it too late on purpose.
  offer?.hooks.onSession?.("session-1");
  offer?.end({ status: "ok", consent: { via: "click" } });
  await reaches("delivered");
  expect(said.at(-1)).toBe(`Your movie “${PROJECT}.mov” is ready in the Talk folder.`);
  expect(shown.at(-1)?.text).toContain("Your movie is ready.");
  expect(lane.status(runId)).toMatchObject({
    delivery: { movie: `${PROJECT}.mov`, checks: { passed: 4, failed: 0 } },
  });
});

// In the last row both values are expected to be undefined, which toEqual treats like an empty
// object. Null is not the same to it, so the second row does require a level of null.
test.each([
  ["edit this at broadcast loudness and export the movie", { level: "broadcast", loudness: true }],
  ["edit this and export the movie", { level: null, loudness: true }],
  ["edit this, keep the sound as it is, and export the movie", {}],
])("the movie of “%s” is held to the loudness that was asked for", async (words, expected) => {
  const { offers, reaches, checked } = await imported({ text: words });
  await reaches("awaiting-operator");
  offers[0]?.end({ status: "ok" });
  await reaches("delivered");
  const [{ level, loudness } = {}] = checked;
  expect({ level, loudness }).toEqual(expected);
});

test("a change that asks for the movie has it exported, at the loudness of the change", async () => {
  const rig = await imported({ text: "edit this at broadcast loudness" });
  const { lane, answers, offers, offered, reaches, runId, checked } = rig;
  await reaches("delivered");
  answers["revise"] = {
    ok: true,
    plan: { jobId: "job-1", changes: ["draft", "loudness"], budget: 4 },
  };
  // The first request named broadcast loudness and no movie. Both the export and the podcast level
  // can therefore come from these words alone.
  const words = "make it shorter, as loud as a podcast, and export it as an mp4";
  const revised = await rig.changed(runId, words);
  rig.finishJob(rig.writeProject("Talk (Ottervale r2)"));
  await rig.until(revised, "waiting-for-you");
  // Still empty here: the first version asked for no movie, and the new one has yet to be
  // imported.
  expect(offers).toEqual([]);
  await lane.cardAction("video-import-yes");
  const { need, end } = await offered(1);
  expect(need).toMatchObject({ recipe: "fcp.export-file" });
  end({ status: "ok" });
  // The check follows the end of the steps asynchronously, hence the retry. An array must match in
  // length too, so a second check would fail this.
  await vi.waitFor(() => expect(checked).toMatchObject([{ level: "podcast" }]));
});

// The gap follows from the status and the reason together: a block over the language has a gap of
// its own, while a timeout reads as unanswered. The list has to match in length, so one more gap
// would fail the row.
test.each<[Ended, string[]]>([
  [{ status: "declined" }, ["export-declined"]],
  [{ status: "blocked", why: "language" }, ["export-language"]],
  [{ status: "timeout", why: "no-answer" }, ["export-unanswered"]],
  [{ status: "failed", why: "error" }, ["export-failed"]],
])("an export that ends as %j leaves a gap", async (answer, gaps) => {
  const { lane, offers, reaches, runId } = await imported();
  await reaches("awaiting-operator");
  offers[0]?.end(answer);
  await reaches("delivered-with-gaps");
  expect(lane.status(runId)).toMatchObject({ delivery: { gaps } });
});

test("a movie that Final Cut begins late is told as missing, and taken once it is there", async () => {
  const { lane, clock, said, shown, state, offers, reaches, runId } = await imported();
  await reaches("awaiting-operator");
  // Set before the steps end, so that the search which follows finds no movie. While this stands,
  // a minute on the clock changes nothing; once it is null, the next minute takes the movie and
  // clears the gap.
  state.watch = { status: "unverified" };
  offers[0]?.end({ status: "blocked", why: "no-file", consent: { via: "click" } });
  await reaches("delivered-with-gaps");
  expect(said.at(-1)).toContain("I couldn’t see the finished movie");
  await clock.advance(60_000);
  expect(lane.status(runId)).toMatchObject({ delivery: { gaps: ["render-unverified"] } });
  state.watch = null;
  await clock.advance(60_000);
  expect(said.at(-1)).toBe(`Your movie “${PROJECT}.mov” is ready in the Talk folder.`);
  expect(shown.at(-1)?.ids).toContain("video-open-movie");
  expect(lane.status(runId)).toMatchObject({ delivery: { gaps: [], movie: `${PROJECT}.mov` } });
});

test("a project that isn't open is asked for once, and its export is offered when it is", async () => {
  const { clock, said, shown, state, reaches } = await imported({ isOpen: false });
  await vi.waitFor(() => expect(shown.at(-1)?.ids).toEqual(["video-timeline-no"]));
  expect(said.at(-1)).toContain(`Open “${PROJECT}” in Final Cut Pro`);
  state.check = { ok: true };
  // Polls are 3000 ms apart, so 5000 ms reaches the first one and stops short of the second at
  // 6000.
  await clock.advance(5000);
  await reaches("awaiting-operator");
});

test("an export that is tapped with another project open is offered again once its own is open", async () => {
  const { clock, shown, state, offers, offered, reaches, lane, runId } = await imported();
  const missed = { status: "failed", why: "not-ready" } as const;
  await reaches("awaiting-operator");
  // The project has to be closed before the steps end, since the lane then looks again and asks
  // for it instead of counting the export as failed.
  state.check = NOT_OPEN;
  offers[0]?.end(missed);
  await vi.waitFor(() => expect(shown.at(-1)?.ids).toEqual(["video-timeline-no"]));
  state.check = { ok: true };
  await clock.advance(5000);
  // The check now says the project is open, yet the steps still miss. With nothing left to ask the
  // user for, the third offer's failure becomes the gap.
  for (const count of [2, 3]) (await offered(count)).end(missed);
  await reaches("delivered-with-gaps"); // an editor that never gets ready ends it
  expect(lane.status(runId)).toMatchObject({ delivery: { gaps: ["export-failed"] } });
});

test.each([
  ["Not now", "export-declined"],
  ["no answer", "export-not-open"],
])("%s leaves the edit as it was imported", async (how, gap) => {
  const { lane, clock, shown, reaches, runId, offers } = await imported({ isOpen: false });
  await vi.waitFor(() => expect(shown.at(-1)?.ids).toEqual(["video-timeline-no"]));
  // The answer wakes the sleeping poll, so this branch needs no clock. The other one has to
  // outlast the whole wait: 600,000 ms at 3000 ms a poll is 200 polls, and 5000 ms more leaves a
  // margin.
  if (how === "Not now") await lane.cardAction("video-timeline-no");
  else await clock.advance(TIMELINE_WAIT_MS + 5000);
  await reaches("delivered-with-gaps");
  expect(lane.status(runId)).toMatchObject({ delivery: { gaps: [gap] } });
  // Steps are not offered while the project is closed, whichever way the wait ends.
  expect(offers).toEqual([]);
});

test("a stop takes the export's card down, and ends steps that begin all the same", async () => {
  const { lane, deps, offers, vetoed, reaches, runId } = await imported();
  await reaches("awaiting-operator");
  deps.jobs.active = () => []; // the job has ended
  await lane.stop(runId, { via: "click" });
  await reaches("stopped");
  // The test still holds the hooks of an offer that was withdrawn. A session that begins through
  // them must be vetoed, or steps would run in Final Cut after the stop.
  offers[0]?.hooks.onSession?.("late");
  expect(vetoed).toEqual(["late"]);
});

test.each(["edit this with captions", "make a film from these clips"])(
  "“%s” takes down the card on which an earlier edit's export waits",
  async (words) => {
    const { lane, reaches, runId } = await imported();
    await reaches("awaiting-operator");
    await lane.enter({ entry: "voice", text: words });
    await reaches("delivered-with-gaps");
    // Being pushed aside by a new request leaves the same gap as a refusal of the export itself.
    expect(lane.status(runId)).toMatchObject({ delivery: { gaps: ["export-declined"] } });
  },
);

test("a change takes the place of an export that nobody has tapped", async () => {
  const { lane, clock, reaches, runId, namesOf, answers } = await imported();
  await reaches("awaiting-operator");
  answers["revise"] = { ok: true, plan: { jobId: "job-1", changes: ["draft"], budget: 4 } };
  // Left unawaited so that the earlier edit can be seen to close, and the clock moved on, before
  // the change is answered.
  const turn = lane.turn("make it shorter", { heldSince: clock.now(), front: PROJECT });
  await reaches("delivered-with-gaps");
  await clock.advance(1000);
  expect(await turn).toEqual({ handled: true, kind: "revise" });
  expect(namesOf("revise")).toMatchObject([{ revise: { request: "make it shorter" } }]);
  // The one plan is that of the first edit; the change went through revise and planned nothing
  // anew.
  expect(namesOf("plan")).toHaveLength(1);
  expect(lane.frontCard()).toMatchObject({ kind: "revision" });
  expect(lane.status(runId)).toMatchObject({ delivery: { gaps: ["export-declined"] } });
});

test("after a quit the movie is looked for, and only then offered again", async () => {
  const first = await imported();
  await first.reaches("awaiting-operator");
  first.state.watch = { status: "unverified" };
  const { lane, interrupted } = await first.restart();
  expect(interrupted).toEqual([first.runId]);
  await lane.resume(first.runId, { via: "click" });
  await vi.waitFor(() => expect(first.shown.at(-1)?.ids).toContain("video-export-yes"));
  // The one offer dates from before the quit. Showing the card again adds none; the tap below
  // brings the second.
  expect(first.offers).toHaveLength(1);
  await lane.cardAction("video-export-yes");
  await first.offered(2);
});

/** Has an edit added to Final Cut and its movie exported. `left`: what an earlier export wrote. */
async function exported(left: readonly string[]) {
  const rig = scriptLane(folder);
  // The first ten characters of an ISO time are its day, in UTC. It comes from the scripted clock,
  // so the menu counts as verified on the day the lane believes it is.
  const at = new Date(rig.clock.now()).toISOString().slice(0, 10);
  const verified = { how: "ax-menu", at } as const;
  // One constant serves as both the menu item and the share destination, so the two can't drift
  // apart.
  const name = "Export File (default)…";
  const { wiring, sent } = createTestWiring(PROJECT, {
    clock: rig.clock,
    caps: () => ["key", "keys-ext"],
    catalog: () =>
      partOf({
        lang: "en",
        commands: [
          {
            id: "ShareDefaultDestination",
            keys: "cmd+e",
            menu: ["File", "Share", name],
            enabled: true,
            verified,
          },
        ],
        share: { from: "ax-menu", destinations: [{ name, is_default: true, verified }] },
      }),
  });
  rig.deps.operator = wiring.lane;
  const text = "edit this and export the movie";
  const { runId } = await madeForFinalCut(folder, rig, { text });
  // Written before the import is tapped, so the export meets the file from its start.
  // writeFileSync makes no folders, so the results folder has to exist by now.
  for (const file of left) writeFileSync(folder("Edits", "Talk", file), "cut short");
  await rig.lane.cardAction("video-import-yes");
  // Each try moves the clock by 500 ms. It ends when something was sent or the run was delivered,
  // with or without gaps, so an export that is held back doesn't hang the test.
  await vi.waitFor(async () => {
    await rig.clock.advance(500);
    expect(sent.length > 0 || String(rig.stateOf(runId)).startsWith("delivered")).toBe(true);
  });
  return { isOffered: sent.length > 0, said: rig.said.join(" ") };
}

test("a movie that an earlier export left behind doesn't block the next one without a word", async () => {
  // With an empty folder the steps must be sent. This shows that the wiring can offer them, so a
  // different result below comes from the leftover file.
  expect((await exported([])).isOffered).toBe(true);
  const { isOffered, said } = await exported([`${PROJECT}.mov`]);
  // Either outcome will do: the export goes ahead, or the user is told that a movie is there.
  expect(isOffered || /already|there is a (?:file|movie)/.test(said)).toBe(true);
});
