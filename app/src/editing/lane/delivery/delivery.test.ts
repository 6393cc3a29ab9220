/*
 * The tests drive a scripted editing lane from a request through the end of its job, the import
 * and the export, with an operator that holds each offer until the test ends it. Most Final Cut
 * tests start from `imported`, which stops once the import card has been tapped. A test then ends
 * entries of `offers` and reads the outcome from the run's state, the spoken lines, the cards and
 * `lane.status`. The scripted answers are shared objects that are read when the lane asks, so they
 * must be set before the offer is ended or the clock is moved.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { expect, test, vi } from "vitest";
import { createFinalCut } from "#dev/editors/final-cut.ts";
import { scriptLane } from "#dev/test-kit/video/editing-lane.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { packTimeline } from "#main/editing/readback/pack-timeline.ts";
import { isRecord } from "#main/shared/values.ts";
import type {
  LaneOperator,
  MovieCheck,
  MovieChecksAsk,
  MovieSeen,
  OfferAnswer,
  OperatorHooks,
  OperatorNeed,
} from "../operator.ts";
import type { LaneDeps } from "../deps.ts";
import { createEditingLane } from "../index.ts";
import { TIMELINE_WAIT_MS } from "./timeline-wait.ts";

const folder = testFolder();
/**
 * With no names this is the edit's own folder, which is what the export is expected to get as
 * `out_dir`.
 */
const file = (...names: string[]) => folder("Edits", "Talk", ...names);

/**
 * Taken from the operator's own signature, so a change to what `check` returns shows up here as a
 * type error.
 */
type Check = Awaited<ReturnType<LaneOperator["check"]>>;
/**
 * A test has to give the status alone; `end` fills in null for the reason and the consent.
 */
type Ended = Pick<OfferAnswer, "status"> & Partial<OfferAnswer>;

/** Answers as the tests say, and holds each offer until it is tapped. */
function scriptOperator() {
  // Offers stay in the list after they end, so an index keeps its meaning and the length counts
  // the offers made so far.
  const offers: { need: OperatorNeed; hooks: OperatorHooks; end: (answer: Ended) => void }[] = [];
  const vetoed: string[] = [];
  const checked: MovieChecksAsk[] = [];
  // The length and rate agree with the project that `writeProject` writes: nine seconds at 25
  // frames a second.
  const movie = { file: file("Talk (Ottervale r1).mov"), evidence: { duration_s: 9, fps: "25/1" } };
  // The operator reads these fields at each call, so a test changes the next answer by assigning
  // to the field. Replacing the whole object would not reach the operator.
  const state = {
    check: { ok: true } as Check,
    watch: { status: "verified", ...movie } as MovieSeen,
    checks: ["frame-rate", "length", "picture", "sound"].map((id): MovieCheck => ({
      id,
      status: "passed",
      what: id,
    })),
  };
  const operator: LaneOperator = {
    offer: (need, hooks) =>
      new Promise((resolve) => {
        // The entry is stored before `onOffered` runs, so a hook that withdraws the offer at once
        // would still find it.
        offers.push({
          need,
          hooks,
          // The answer is spread last, so a reason or consent given by the test replaces the
          // nulls. A promise settles once, so a second `end` changes nothing.
          end: (answer) => resolve({ why: null, consent: null, ...answer }),
        });
        hooks.onOffered?.();
      }),
    check: async () => state.check,
    // Ends the waiting offer as stopped, which is how a stop by the lane gets back to whoever
    // awaits the offer. An unknown id is passed over.
    withdraw: (offerId) =>
      offers.find(({ need }) => need.offerId === offerId)?.end({ status: "stopped" }),
    vetoSession: (id) => void vetoed.push(id),
    isBusy: () => false,
    renderWatch: async () => state.watch,
    async renderQc(request) {
      // Requests are kept as they came, so the loudness tests can read what the lane asked for and
      // not just the result.
      checked.push(request);
      return { checks: state.checks };
    },
  };
  return { operator, state, offers, vetoed, checked };
}

const PROJECT = "Talk (Ottervale r1)";

/** Writes a version of the edit as the engine does. */
function writeProject(project: string): string {
  // The file is named after the project inside it. Its frame duration of 1/25 s and length of 9 s
  // come back as the expectations of the export offer.
  const written = file(`${project}.fcpxml`);
  writeFileSync(
    written,
    `<fcpxml version="1.11"><resources><format id="r1" frameDuration="1/25s"/></resources><library>
    <event name="Ottervale"><project name="${project}"><sequence format="r1" duration="9s"><spine/></sequence>
    </project></event></library></fcpxml>`,
  );
  return written;
}

/** An edit that was asked for with its movie, and has just been added to Final Cut. */
async function imported(
  check: Check = { ok: true },
  own: { native: string[]; readTimeline: LaneDeps["readTimeline"] } | null = null,
  text = "edit this and export the movie",
  studio = false,
) {
  // The order below matters: the dependencies and the planned answer are changed before the
  // request is entered, so the run meets them from its start.
  const rig = scriptLane(folder);
  const script = scriptOperator();
  script.state.check = check;
  const library = folder("Movies", "Films.fcpbundle");
  const { apps } = createFinalCut(folder(), { emptyReads: 0 });
  // The default intake is called once for its result, which the replacement below returns with a
  // Final Cut library added.
  const found = await rig.deps.intake({ text: "" });
  const flags = { ...rig.deps.flags(), studio };
  Object.assign(rig.deps, {
    finalCut: { apps },
    operator: script.operator,
    flags: () => flags,
    intake: async () => ({ ...found, library }),
    ...(own && {
      readTimeline: own.readTimeline,
      // Spread after the plain `flags`, this one wins, so a test that brings its own native
      // features also has `ownStepsOff` set to false.
      flags: () => ({ ...flags, ownStepsOff: false }),
    }),
  });
  const planned = rig.answers["plan"]?.["plan"];
  // The scripted plan is changed in place, giving one entry for each recipe in the order in which
  // the cards are expected.
  if (own && isRecord(planned)) planned["native"] = own.native.map((recipe) => ({ recipe }));
  const entered = await rig.lane.enter({ entry: "voice", text });
  // Throws with the lane's own reason, and narrows the type so that `runId` can be read.
  if (!entered.ok) throw new Error(entered.why);
  const { runId } = entered;
  await rig.lane.cardAction("video-start");
  // The project must be on disk and named in the status answer before the job-done event, because
  // that event sets the delivery going.
  rig.answers["status"] = { ok: true, job: { files: [writeProject(PROJECT)] } };
  rig.lane.onJobEvent({ type: "job-done", jobId: "job-1", spent: 20 });
  // The lane goes on working after an event or a tap returns, so the state is polled and not read
  // once.
  const reaches = (state: string) => vi.waitFor(() => expect(rig.stateOf(runId)).toBe(state));
  await reaches("waiting-for-you");
  // Nothing is awaited past this tap, since the next state differs: an export offer, a card that
  // asks for the project, or a delivered edit.
  await rig.lane.cardAction("video-import-yes");
  return { ...rig, ...script, runId, reaches };
}

test("the movie is exported after a tap on its own card, and checked", async () => {
  const { lane, said, shown, offers, reaches, runId } = await imported();
  await reaches("awaiting-operator");
  expect(said.at(-1)).toBe("I can export the movie. The steps are on screen.");
  const [offer] = offers;
  // The expected rate is the inverse of the frame duration: 1/25 s a frame gives 25/1. The nine
  // seconds are written as the fraction 9/1.
  expect(offer?.need).toMatchObject({
    recipe: "fcp.export-file",
    args: { project: PROJECT, out_dir: file(), name: PROJECT },
    expect: { frameDuration: "1/25", duration: "9/1", rate: "25/1" },
  });
  offer?.hooks.onSession?.("session-1");
  offer?.end({ status: "ok", consent: { via: "click" } });
  await reaches("delivered");
  expect(said.at(-1)).toBe(`Your movie “${PROJECT}.mov” is ready in the Talk folder.`);
  expect(shown.at(-1)?.text).toContain("Your movie is ready.");
  // The scripted operator returns four checks, all passed, which gives the counts 4 and 0.
  expect(lane.status(runId)).toMatchObject({
    delivery: { movie: `${PROJECT}.mov`, checks: { passed: 4, failed: 0 } },
  });
});

// The last row expects an empty object: `toEqual` takes undefined properties as absent, so neither
// a level nor a loudness check may have been asked for.
test.each([
  ["edit this at broadcast loudness and export the movie", { level: "broadcast", loudness: true }],
  ["edit this and export the movie", { level: null, loudness: true }],
  ["edit this, keep the sound as it is, and export the movie", {}],
])("the movie of “%s” is held to the loudness that was asked for", async (words, expected) => {
  const { offers, reaches, checked } = await imported({ ok: true }, null, words, true);
  await reaches("awaiting-operator");
  offers[0]?.end({ status: "ok" });
  await reaches("delivered");
  const [{ level, loudness } = {}] = checked;
  expect({ level, loudness }).toEqual(expected);
});

test("a change that asks for the movie has it exported, at the loudness of the change", async () => {
  const { lane, answers, offers, reaches, runId, stateOf, checked } = await imported(
    { ok: true },
    null,
    "edit this at broadcast loudness",
    true,
  );
  // The first request names no movie, so this run is delivered after its import with no offer
  // made.
  await reaches("delivered");
  answers["revise"] = {
    ok: true,
    plan: { jobId: "job-1", changes: ["draft", "loudness"], budget: 4 },
  };
  const words = "make it shorter, as loud as a podcast, and export it as an mp4";
  // A change gets a run id of its own. The waits below use that id, as the first run has already
  // been delivered.
  const revised = await lane.revise(runId, words, { via: "voice" });
  if (!revised.ok) throw new Error(revised.why);
  await lane.cardAction("video-revise-yes");
  // The second version is written under its own name before the event, just as the first was.
  answers["status"] = { ok: true, job: { files: [writeProject("Talk (Ottervale r2)")] } };
  lane.onJobEvent({ type: "job-done", jobId: "job-1", spent: 4 });
  await vi.waitFor(() => expect(stateOf(revised.runId)).toBe("waiting-for-you"));
  // The movie is asked for in the change, yet nothing is offered until the new version's import
  // has been agreed to.
  expect(offers).toEqual([]);
  await lane.cardAction("video-import-yes");
  await vi.waitFor(() => expect(offers).toHaveLength(1));
  expect(offers[0]?.need).toMatchObject({ recipe: "fcp.export-file" });
  offers[0]?.end({ status: "ok" });
  await vi.waitFor(() => expect(checked).toMatchObject([{ level: "podcast" }]));
});

// The type argument keeps each row a pair of an answer and its gaps; without it the status strings
// would widen and not fit `end`.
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
  const movie = state.watch;
  // Set before the offer ends, so that the look for the movie that follows the answer finds
  // nothing yet.
  state.watch = { status: "unverified" };
  // The consent shows that the tap took place, although the answer is blocked for want of a file.
  offers[0]?.end({ status: "blocked", why: "no-file", consent: { via: "click" } });
  await reaches("delivered-with-gaps");
  expect(said.at(-1)).toContain("I couldn’t see the finished movie");
  // The first minute passes with the movie still unseen, so the gap must stay. In the second
  // minute it is there, and the gap is taken away again.
  await clock.advance(60_000);
  expect(lane.status(runId)).toMatchObject({ delivery: { gaps: ["render-unverified"] } });
  state.watch = movie;
  await clock.advance(60_000);
  expect(said.at(-1)).toBe(`Your movie “${PROJECT}.mov” is ready in the Talk folder.`);
  expect(shown.at(-1)?.ids).toContain("video-open-movie");
  expect(lane.status(runId)).toMatchObject({ delivery: { gaps: [], movie: `${PROJECT}.mov` } });
});

test("a project that isn't open is asked for once, and its export is offered when it is", async () => {
  const { clock, said, shown, state, reaches } = await imported({
    ok: false,
    why: "project-not-open",
  });
  // The card has a single button, to decline. Going on depends on the project being found open,
  // which the check answers once the clock moves.
  await vi.waitFor(() => expect(shown.at(-1)?.ids).toEqual(["video-timeline-no"]));
  expect(said.at(-1)).toContain(`Open “${PROJECT}” in Final Cut Pro`);
  state.check = { ok: true };
  await clock.advance(5000);
  await reaches("awaiting-operator");
});

test("an export that is tapped with another project open is offered again once its own is open", async () => {
  const { clock, shown, state, offers, reaches, lane, runId } = await imported();
  // `as const` keeps the status a literal, which the type of `end` needs.
  const missed = { status: "failed", why: "not-ready" } as const;
  await reaches("awaiting-operator");
  // The check has to fail before the offer ends, so that the lane finds the project closed and
  // shows the card that asks for it.
  state.check = { ok: false, why: "project-not-open" };
  offers[0]?.end(missed);
  await vi.waitFor(() => expect(shown.at(-1)?.ids).toEqual(["video-timeline-no"]));
  state.check = { ok: true };
  await clock.advance(5000);
  // Two more offers follow the first: at 1 the list must hold two, at 2 it must hold three. The
  // third answer of not-ready ends the export with a gap.
  for (const at of [1, 2]) {
    await vi.waitFor(() => expect(offers).toHaveLength(at + 1));
    offers[at]?.end(missed);
  }
  await reaches("delivered-with-gaps"); // an editor that never gets ready ends it
  expect(lane.status(runId)).toMatchObject({ delivery: { gaps: ["export-failed"] } });
});

// Both rows end without an offer, but the gap tells a refusal from a wait that ran out.
test.each([
  ["Not now", "export-declined"],
  ["no answer", "export-not-open"],
])("%s leaves the edit as it was imported", async (how, gap) => {
  const { lane, clock, shown, reaches, runId, offers } = await imported({
    ok: false,
    why: "project-not-open",
  });
  await vi.waitFor(() => expect(shown.at(-1)?.ids).toEqual(["video-timeline-no"]));
  if (how === "Not now") await lane.cardAction("video-timeline-no");
  else await clock.advance(TIMELINE_WAIT_MS + 5000);
  await reaches("delivered-with-gaps");
  expect(lane.status(runId)).toMatchObject({ delivery: { gaps: [gap] } });
  expect(offers).toEqual([]);
});

test("each of Final Cut's own features has its card, and counts once the timeline shows it", async () => {
  // Wraps a piece of timeline as a successful reading, so a test states just the element that
  // should count as proof.
  const at = (body: string) => ({
    ok: true,
    fact: packTimeline(Buffer.from(`<fcpxml version="1.11">${body}</fcpxml>`), {
      file: "a.fcpxml",
      version: "1.11",
      route: "walkthrough",
      at: 0,
    }),
  });
  // Without an answer this returns undefined, so the first feature has no fresh timeline to be
  // judged by.
  const read = vi.fn();
  const native = ["fcp.smart-conform", "fcp.generate-captions", "fcp.detect-edits"];
  const { lane, deps, runId, offers, reaches, said } = await imported(
    { ok: true },
    { native, readTimeline: read },
  );
  // Calls the evidence hook as an operator would once its steps are done. A missing hook would
  // give undefined and fail the `toBeNull` below, so null has to be the hook's own answer.
  const proof = async (offer: number) => {
    await vi.waitFor(() => expect(offers).toHaveLength(offer + 1));
    const { signal } = new AbortController();
    return offers[offer]?.hooks.evidence?.("readbackDiff", { signal, ended: "done" });
  };
  expect(deps.flags().ownStepsOff).toBe(false);
  // The imported file was not written by Final Cut, so it proves no new frame.
  expect(await proof(0)).toBeNull();
  offers[0]?.end({ status: "unverified", why: "no-evidence" });

  // From here the timeline holds a caption, which proves the second feature.
  read.mockResolvedValue(at("<caption/>"));
  expect(await proof(1)).toMatchObject({ effect: "captions" });
  offers[1]?.end({ status: "ok" });
  // The timeline that proved the captions is now the state before the cuts, so an earlier change
  // can't count for a later feature.
  expect(await proof(2)).toMatchObject({
    effect: "cuts",
    before: expect.stringContaining("<caption/>"),
  });
  expect(said).toContain("Generate Captions is done.");
  offers[2]?.end({ status: "declined" });
  await vi.waitFor(() => expect(offers).toHaveLength(4)); // the movie's export
  expect(offers.map(({ need }) => need.recipe)).toEqual([...native, "fcp.export-file"]);
  offers[3]?.end({ status: "ok" });
  await reaches("delivered-with-gaps");
  // The captions leave no gap, and neither does the export. The first feature went unproved and
  // the third was declined, and the gaps keep that order.
  expect(lane.status(runId)).toMatchObject({
    delivery: { gaps: ["native-unverified", "native-declined"] },
  });
});

test("a stop takes the export's card down, and ends steps that begin all the same", async () => {
  const { lane, deps, offers, vetoed, reaches, runId } = await imported();
  await reaches("awaiting-operator");
  deps.jobs.active = () => []; // the job has ended
  await lane.stop(runId, { via: "click" });
  await reaches("stopped");
  // The stop has already ended the offer, but its steps may still report a session. That session's
  // id must be vetoed so they don't run on.
  offers[0]?.hooks.onSession?.("late");
  expect(vetoed).toEqual(["late"]);
});

test("a new request sets an export aside that nobody has tapped", async () => {
  const { lane, reaches, runId } = await imported();
  await reaches("awaiting-operator");
  // Nobody ends the offer here: entering a second request is enough to set the first run's export
  // aside as declined.
  await lane.enter({ entry: "voice", text: "edit this with captions" });
  await reaches("delivered-with-gaps");
  expect(lane.status(runId)).toMatchObject({ delivery: { gaps: ["export-declined"] } });
});

test("a change takes the place of an export that nobody has tapped", async () => {
  const { lane, clock, reaches, runId, namesOf, answers } = await imported();
  await reaches("awaiting-operator");
  answers["revise"] = { ok: true, plan: { jobId: "job-1", changes: ["draft"], budget: 4 } };
  // The turn is not awaited yet, so that the test can watch the first run end and move the clock
  // before it reads the answer.
  const turn = lane.turn("make it shorter", { heldSince: clock.now(), front: PROJECT });
  await reaches("delivered-with-gaps");
  await clock.advance(1000);
  expect(await turn).toEqual({ handled: true, kind: "revise" });
  expect(namesOf("revise")).toMatchObject([{ revise: { request: "make it shorter" } }]);
  // There is still one plan, the first edit's: the words went to `revise` and did not start a new
  // edit.
  expect(namesOf("plan")).toHaveLength(1);
  expect(lane.frontCard()).toMatchObject({ kind: "revision" });
  expect(lane.status(runId)).toMatchObject({ delivery: { gaps: ["export-declined"] } });
});

test("after a quit the movie is looked for, and only then offered again", async () => {
  const first = await imported();
  await first.reaches("awaiting-operator");
  await new Promise(setImmediate); // the last save
  // With no movie to be found, resuming has to ask again. A verified one would be taken as the
  // delivery.
  first.state.watch = { status: "unverified" };
  // A second lane over the same dependencies stands for the app after a relaunch.
  const lane = createEditingLane(first.deps);
  expect(await lane.recoverOnLaunch()).toEqual({ interrupted: [first.runId] });
  await lane.resume(first.runId, { via: "click" });
  await vi.waitFor(() => expect(first.shown.at(-1)?.ids).toContain("video-export-yes"));
  // Resuming shows a card but makes no offer by itself; the second offer comes from the tap below.
  expect(first.offers).toHaveLength(1);
  await lane.cardAction("video-export-yes");
  await vi.waitFor(() => expect(first.offers).toHaveLength(2));
});

test("an edit for Premiere Pro is brought in and its movie exported, each after a tap", async () => {
  const rig = scriptLane(folder);
  const { operator, offers, state } = scriptOperator();
  const found = await rig.deps.intake({ text: "" });
  // The library must not turn the edit into one for Final Cut, since the request names Premiere.
  const library = folder("Movies", "Films.fcpbundle"); // of Final Cut, where the recording lies
  Object.assign(rig.deps, { operator, intake: async () => ({ ...found, library }) });
  const text = "edit this for Premiere and export the movie";
  const entered = await rig.lane.enter({ entry: "typed", text });
  if (!entered.ok) throw new Error(entered.why);
  expect(rig.shown.at(-1)?.text).toContain("Makes the project “Talk” for Premiere Pro");
  await rig.lane.cardAction("video-start");
  const rate = "<rate><timebase>25</timebase><ntsc>FALSE</ntsc></rate>";
  // 225 frames at a timebase of 25 are nine seconds. The import offer expects the count in frames.
  writeFileSync(
    file(`${PROJECT}.xml`),
    `<sequence id="1"><name>${PROJECT}</name><duration>225</duration>${rate}</sequence>`,
  );
  // The r2 subtitles belong to another version, so the import must leave them out and take the r1
  // file alone.
  const names = [`${PROJECT}.xml`, `${PROJECT}.srt`, "Talk (Ottervale r2).srt"];
  // `file` takes any number of names, so it is wrapped here; passed to `map` directly it would
  // also get the index and the array.
  rig.answers["status"] = { ok: true, job: { files: names.map((name) => file(name)) } };
  rig.lane.onJobEvent({ type: "job-done", jobId: "job-1" });
  await vi.waitFor(() => expect(offers).toHaveLength(1));
  expect(offers[0]?.need).toMatchObject({
    recipe: "premiere.import-files",
    args: { captions: [file(`${PROJECT}.srt`)], sequence: PROJECT },
    expect: { durationFrames: 225, rate: "25/1" },
  });
  offers[0]?.end({ status: "ok" });
  await vi.waitFor(() => expect(offers).toHaveLength(2));

  // After a quit, the movie that was made meanwhile is found, and not asked for again.
  state.watch = { status: "verified", file: file(`${PROJECT}.mp4`), evidence: {} };
  // The first lane lives on with its export offer unanswered, while this one recovers the same run
  // from what was saved.
  const after = createEditingLane(rig.deps);
  await after.recoverOnLaunch();
  await after.resume(entered.runId, { via: "click" });
  await vi.waitFor(() =>
    expect(after.status(entered.runId)).toMatchObject({
      state: "delivered",
      delivery: { movie: `${PROJECT}.mp4` },
    }),
  );
  expect(offers).toHaveLength(2);

  const evidence = { file_name: `${PROJECT}.mp4`, duration_s: 9, fps: "25/1" };
  // Ending the held offer brings the first lane to delivered by its own path, with the movie's
  // name taken from the evidence.
  offers[1]?.end({ status: "ok", evidence });
  await vi.waitFor(() => expect(rig.stateOf(entered.runId)).toBe("delivered"));
  expect(rig.lane.status(entered.runId)).toMatchObject({
    delivery: { movie: `${PROJECT}.mp4`, checks: { passed: 4 } },
  });
});

// In the first row the recording's own name carries a version tag, giving “Talk (Ottervale r2)
// (Ottervale r2).xml”. In the second the project is plain “Talk.xml”.
test.each([
  { of: "an earlier edit's movie", clip: "Talk (Ottervale r2)", tag: " (Ottervale r2)" },
  { of: "a project that is named without its version", clip: "Talk", tag: "" },
])("$of: the newest version goes into Premiere Pro with its subtitles", async ({ clip, tag }) => {
  const rig = scriptLane(folder);
  const { operator, offers } = scriptOperator();
  const found = await rig.deps.intake({ text: "" });
  Object.assign(rig.deps, { operator, intake: async () => ({ ...found, clip }) });
  const written = (name: string) => folder("Edits", clip, `${clip} ${name}`);
  mkdirSync(folder("Edits", clip), { recursive: true });
  // An r1 project lies in the folder before the request, and the edit made next is r2.
  writeFileSync(written("(Ottervale r1).xml"), "");
  await rig.lane.enter({ entry: "typed", text: "edit this for Premiere with captions" });
  await rig.lane.cardAction("video-start");
  const rate = "<rate><timebase>25</timebase><ntsc>FALSE</ntsc></rate>";
  const project = folder("Edits", clip, `${clip}${tag}.xml`);
  const subtitles = written("(Ottervale r2).srt");
  // The sequence is called “New”, unlike its file, so the project can't be picked by the name
  // inside it.
  writeFileSync(project, `<sequence><name>New</name><duration>225</duration>${rate}</sequence>`);
  // The older project and subtitles come first, so taking the first match of either kind would
  // fail.
  const files = [written("(Ottervale r1).xml"), written("(Ottervale r1).srt"), project, subtitles];
  rig.answers["status"] = { ok: true, job: { files } };
  rig.lane.onJobEvent({ type: "job-done", jobId: "job-1" });
  await vi.waitFor(() => expect(offers).toHaveLength(1));
  expect(offers[0]?.need.args).toMatchObject({ project, captions: [subtitles] });
});
