/*
 * Checks where a user's words about an edit end up: they change a plan that waits, steer a running
 * or delivered edit, ask for a new one, or are left to the app in front. A scripted lane records
 * the calls it makes, and `turnsOver` joins it to a routing rig with a chosen app in front.
 * `reply` covers the time after a price was asked, `running` an edit in progress, and `hear` the
 * sentences that come from a table. Waiting is done on a test clock, so the order of `advance` and
 * speech decides what the lane takes for a reply.
 */
import { readFileSync, writeFileSync } from "node:fs";
import { expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { createRoutingRig, type RigOptions, standInEditing } from "#dev/test-kit/routing-rig.ts";
import { plannedJob, scriptLane } from "#dev/test-kit/video/editing-lane.ts";
import { scriptStory } from "#dev/test-kit/video/story-services.ts";
import { createEditingLane, type EditingLane } from "#main/editing/lane/index.ts";
import { laneForRouting } from "./routing-gates.ts";

const folder = testFolder();
const MAIL = "com.apple.mail";
const FINDER = "com.apple.finder";

type Rig = ReturnType<typeof scriptLane>;

/** Turns of a user who has that in front, and whose edits are in the lane. */
function turnsOver(
  front: NonNullable<RigOptions["front"]>,
  { lane, clock }: Pick<Rig, "lane" | "clock">,
  options: Partial<RigOptions> = {},
) {
  // The lane's real routing adapter is used, with a speaker that does nothing and no agent runs,
  // so that "the edit" can't mean a task in an app.
  const editing = laneForRouting(
    lane,
    () => {},
    () => [],
  );
  // `options` comes last, so a test can replace the neighbours or add the router's answer.
  return createRoutingRig({ clock, neighbours: { editing }, front, ...options });
}

/** “Shall I start?” was asked of a plan `waitMs` ago. Says each of the words over that app, a few seconds apart. */
async function reply(
  words: string | readonly string[],
  app: string,
  {
    waitMs = 5000,
    isTyped = false,
    ...router
  }: { waitMs?: number; isTyped?: boolean; lane?: [string, number] } = {},
) {
  // `asked` leaves a first plan waiting. The words follow one by one with 3 seconds after each, so
  // with the default wait a second sentence comes 8 seconds after the question.
  const rig = scriptLane(folder);
  const { clock, namesOf, said, sent, stateOf } = rig;
  const runId = await rig.asked();
  await clock.advance(waitMs);
  const { hear, neighbours } = turnsOver({ app }, rig, router);
  let route: string[] = [];
  for (const one of [words].flat()) {
    // Typed words bypass the spoken route, so `route` stays empty and the returned one is
    // `undefined`.
    if (isTyped) await neighbours.video.typedRequest(one, { app, turnId: "t" });
    else route = await hear(one);
    await clock.advance(3000);
  }
  // Planning goes on after the words were heard. The number of messages that left "idle" says how
  // many plans were begun, and the poll waits until as many calls are recorded. Without it, a test
  // that expects no change could pass too early.
  const begun = sent.filter(({ from }) => from === "idle").length;
  await expect.poll(() => namesOf("plan")).toHaveLength(begun);
  // The first plan is the one that was asked for, so it is cut off and only the changes are left.
  return { changes: namesOf("plan").slice(1), said, state: stateOf(runId), route: route.at(-1) };
}

const VERTICAL = { aspect: "9:16" };
test.each([
  { over: "Mail", app: MAIL, words: ["make it vertical"] },
  { over: "Mail", app: MAIL, words: ["change it", "make it vertical"] },
  { over: "Final Cut Pro", app: "com.apple.FinalCut", words: ["make it vertical"] },
])("“Shall I start?” is answered with $words over $over", async ({ app, words }) => {
  const { changes, said } = await reply(words, app);
  expect(changes).toMatchObject([VERTICAL]);
  expect(said.at(-1)).toContain("Shall I start?");
});

// With a wait of 0 the reply comes at the very moment of the question.
test("it needn’t be heard to its end for that", async () => {
  const { changes } = await reply("make it vertical", MAIL, { waitMs: 0 });
  expect(changes).toMatchObject([VERTICAL]);
});

// 90 seconds are past the time in which these words count as a reply over another app. The plan
// itself is untouched and still waits for approval.
test("minutes later, the same words are about the mail", async () => {
  const { changes, state } = await reply("make it vertical", MAIL, { waitMs: 90_000 });
  expect([changes, state]).toEqual([[], "awaiting-approval"]);
});

// The Finder is in front here, and no answer from the router model is scripted: the words alone
// have to be enough.
test.each([
  "make it shorter",
  "for TikTok please",
  "I want it for Instagram",
  "don't zoom in",
  "don't cut so much",
  "with chapters please",
  "use Premiere",
  "make it for TikTok",
  "put it into Final Cut",
  "yellow captions",
  "a bit shorter please",
  "and some shorts for YouTube",
])("“%s”, said in reply to a price, changes the plan", async (words) => {
  expect((await reply(words, FINDER)).changes).toHaveLength(1);
});

// These are too vague, or in a language that the words alone don't settle, so the router is
// scripted to answer "video" with 0.95.
test.each([
  "and music?",
  "I speak German in it",
  "I just want a movie file",
  "ohne Untertitel bitte",
  "mach es hochkant",
  "sin subtítulos",
  "en vertical por favor",
  "sans musique",
])("so does “%s”, once the router model knows that a video is meant", async (words) => {
  const { changes } = await reply(words, FINDER, { lane: ["video", 0.95] });
  expect(changes).toHaveLength(1);
});

// The counterpart for an app with text of its own: "make it shorter" changes a plan over the
// Finder, but over Mail it may mean the message.
test.each([
  "cut the second sentence",
  "make it shorter",
  "the ending is too long",
  "turn the music down",
  "make this sound friendlier",
  "play the next song",
  "send it to Anna",
  "make it bold",
  "how long is this video",
  "give me a minute",
  "wait a second",
  "add music to my shopping list",
  "I'm hungry",
])("“%s”, said over a mail, is no reply", async (words) => {
  expect((await reply(words, MAIL)).changes).toEqual([]);
});

// “Change it” opens the subject, so the same "make it shorter" that is left to the mail above now
// belongs to the plan.
test("after “change it”, words that could be about the mail change the plan", async () => {
  expect((await reply(["change it", "make it shorter"], MAIL)).changes).toHaveLength(1);
});

// An announced change must not block the plan: it can still be started as it was.
test("a plan whose change was not said can still be started", async () => {
  expect((await reply(["change it", "start the edit"], MAIL)).state).toBe("running");
});

test.each([
  { words: "make it shorter", changes: 1 },
  { words: "make it black and white", changes: 1 },
  { words: "change the chart to a line chart", changes: 0 },
  { words: "open YouTube", changes: 0 },
])("“$words”, typed over a mail, changes the plan $changes times", async ({ words, changes }) => {
  expect((await reply(words, MAIL, { isTyped: true })).changes).toHaveLength(changes);
});

// Ten minutes have passed, so this is no longer about a quick reply. What counts is the app:
// "music" over a player means the player, and over an editor it means the plan.
test.each([
  ["Skip this song", "com.apple.Music", false],
  ["No more songs like this", "com.apple.Music", false],
  ["No music, please", "com.apple.FinalCut", true],
])("“%s”, said over %s while a plan waits, is for the plan: %s", async (words, app, isPlan) => {
  const { route } = await reply(words, app, { waitMs: 600_000 });
  expect(route === "end lane lane-turn").toBe(isPlan);
});

// The studio handles changes to a plan that it has in front. The lane has to decline both spoken
// and typed words, or the plan would be changed in two places. The count stays at the one plan
// that was asked for.
test("a plan in front in the Edit Studio is changed there", async () => {
  const { lane, clock, asked, namesOf } = scriptLane(folder);
  await asked();
  await clock.advance(5000);
  const turn = { heldSince: clock.now(), planInStudio: true };
  expect(await lane.turn("make it vertical", turn)).toMatchObject({ handled: false });
  expect(await lane.typedCommand("make it vertical", turn)).toEqual({ handled: false });
  expect(namesOf("plan")).toHaveLength(1);
});

// `elsewhere` marks words typed over another app. After 5 seconds they make a second plan, and
// after 90 the first one remains the only one.
test.each([
  { waitMs: 5000, plans: 2 },
  { waitMs: 90_000, plans: 1 },
])("words typed over Mail $waitMs ms after the question make $plans plans", async (row) => {
  const { lane, clock, asked, namesOf } = scriptLane(folder);
  await asked();
  await clock.advance(row.waitMs);
  await lane.typedCommand("make it vertical", { elsewhere: true });
  expect(namesOf("plan")).toHaveLength(row.plans);
});

// The request was typed, so a typed change is taken even with `elsewhere` set. One plan for the
// request and one for the change make two.
test.each(["make it vertical", "no captions please", "add some music"])(
  "a plan that was asked for in writing takes %j in writing, whatever app is behind it",
  async (words) => {
    const { lane, clock, namesOf } = scriptLane(folder);
    await lane.enter({ entry: "typed", text: "edit my video with captions" });
    await clock.advance(5000);
    expect(await lane.typedCommand(words, { elsewhere: true })).toMatchObject({ handled: true });
    expect(namesOf("plan")).toHaveLength(2);
  },
);

test("a typed change is answered, with what the edit can't do, or why there is no plan", async () => {
  const { lane, asked, answers } = scriptLane(folder);
  await asked();
  const { line } = await lane.typedCommand("make the captions bigger");
  expect(line).toMatch(/^I can't do another caption size yet\. The plan for .+ is on screen\./);
  // From here the scripted service fails, so the second change has to pass on the service's own
  // reason in its line.
  answers["plan"] = { ok: false, errors: ["The service could not be reached."] };
  const failed = await lane.typedCommand("make it vertical");
  expect(failed.line).toContain("The service could not be reached.");
});

/** An edit that is being made, while the user is in a web browser. */
async function running() {
  const rig = scriptLane(folder);
  const runId = await rig.asked();
  await rig.lane.cardAction("video-start");
  await rig.clock.advance(60_000);
  const front = { app: "com.apple.Safari", url: "https://videos.example/watch" };
  // The lane can be swapped, because one test below speaks to a lane that was built anew after a
  // restart.
  const say = async (words: string, lane: EditingLane = rig.lane) =>
    (await turnsOver(front, { ...rig, lane }).hear(words)).at(-1);
  return { ...rig, runId, say };
}

// Over a page with a video, "the video" may be the page's, so the edit runs on. "The edit" can
// only be the user's own.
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

// The first edit is delivered and its movie saved, and a second edit is running when the words are
// said. The saved movie is there to be opened, so an empty `opened` shows that the words were not
// taken for it.
test.each(["Play the video", "Play it"])("“%s” opens no earlier movie", async (words) => {
  const { lane, runId, say, opened, answers, stateOf } = await running();
  answers["status"] = { ok: true, job: { files: [] } };
  lane.onJobEvent({ type: "job-done", jobId: "job-1" });
  await vi.waitFor(() => expect(stateOf(runId)).toMatch(/^delivered/));
  writeFileSync(folder("Talk.mp4"), "x");
  lane.movieSaved(runId, folder("Talk.mp4"));
  answers["plan"] = { ...plannedJob("job-2") };
  await lane.enter({ entry: "voice", text: "edit this other one" });
  await lane.cardAction("video-start");
  await say(words);
  expect(opened).toEqual([]);
});

test.each([
  ["Go on", 0],
  ["Continue", 0],
  ["Carry on with the edit", 1],
])("“%s”, an hour after an edit was cut short, resumes %i", async (words, resumed) => {
  const { deps, clock, say, namesOf } = await running();
  // No job is active any more, and a second lane is built on the same deps, so what it knows of
  // the edit has to come from the store. The plain "Go on" could mean anything an hour later;
  // naming the edit is what resumes it.
  deps.jobs.active = () => [];
  const lane = createEditingLane(deps); // the app was started again
  await lane.recoverOnLaunch();
  await clock.advance(3_600_000);
  await say(words, lane);
  expect(namesOf("resume")).toHaveLength(resumed);
});

/**
 * A row of the table is a situation, a tab and a sentence. `sentences` picks the rows of one
 * situation.
 */
const rows = readFileSync(new URL("words-about-edits.tsv", import.meta.url), "utf8")
  .trim()
  .split("\n")
  .map((line) => line.split("\t"));
const sentences = (where: string) =>
  rows.flatMap(([kind, words = ""]) => (kind === where ? words : []));

/** Says the words over that app, and returns whether they change an edit by `call`, ask for a new one, or neither. */
async function hear(rig: Rig, words: string, front: object, call: string) {
  // The recorded call is checked before the route, so a sentence that changed an edit counts as
  // "change" whatever route it took.
  const route = await turnsOver(front, rig).hear(words);
  if (rig.namesOf(call).length > 0) return "change";
  return route.at(-1)?.startsWith("end video-team") ? "new" : "none";
}

/** An edit was delivered this morning. `scene`: what was in front when it was asked for. */
async function deliver({ lane, answers, stateOf, clock }: Rig, scene: object | null) {
  const entered = await lane.enter({ entry: "voice", text: "edit this with captions", scene });
  if (!entered.ok) throw new Error(entered.why);
  await lane.cardAction("video-start");
  answers["status"] = { ok: true, job: { files: [] } };
  lane.onJobEvent({ type: "job-done", jobId: "job-1" });
  await vi.waitFor(() => expect(stateOf(entered.runId)).toMatch(/^delivered/), { interval: 1 });
  await clock.advance(3 * 3_600_000);
}

/** The user's own project is in front. */
async function editFor(words: string) {
  const rig = scriptLane(folder);
  await deliver(rig, null);
  return hear(rig, words, { app: "com.apple.FinalCut", docTitle: "Wedding" }, "revise");
}

const premiere = (film: string) => ({
  app: "Adobe Premiere Pro.exe",
  windowTitle: `Adobe Premiere Pro 2025 - ${film}.prproj`,
});

/** The edit is kept in the Edit Studio. It was asked for while Premiere Pro showed "Harbour". */
async function keptFor(words: string, film: string) {
  // The rig's deps are changed in place before the edit is entered, so that the whole edit runs
  // with the studio on. Only the film in the window title differs between the cases: "Harbour" is
  // the one that was edited, "Wedding" is another.
  const rig = scriptLane(folder);
  const flags = { ...rig.deps.flags(), studio: true, pc: true };
  Object.assign(rig.deps, { openEditor: async () => true, flags: () => flags });
  await deliver(rig, premiere("Harbour"));
  return hear(rig, words, premiere(film), "revise");
}

const hash = `sha256:${"a".repeat(64)}`;
const price = { hash, credits: 12, clips: 3, raw_s: 90, skipped: {} };
const storyboard = {
  hash,
  rows: [{ tiles: [{ shot: "s1" }] }],
  clock: { kind: "loops", length_s: 60 },
  candidates: [{ id: "p1" }],
  plan: "p1",
  thumbs: {},
};

/** The user is in another app, and a film's storyboard has waited since this morning. */
async function filmFor(words: string, app: string) {
  const { services, endRead } = scriptStory(folder);
  const rig = scriptLane(folder, { story: services });
  const { lane, answers, stateOf, namesOf, clock } = rig;
  const entered = await lane.enter({ entry: "voice", text: "make a film from these clips" });
  if (!entered.ok) throw new Error(entered.why);
  const until = (check: () => void) => vi.waitFor(check, { interval: 1 });
  endRead();
  await until(() => expect(namesOf("start")).toHaveLength(1));
  // Scripts the job's status, reports the gate, and waits until the run stands at it. Approving
  // the price before that state is reached would come too early.
  const gate = async (name: "price" | "storyboard", job: object) => {
    answers["status"] = { ok: true, job };
    lane.onJobEvent({ type: "job-gate", jobId: "job-1", gate: name });
    await until(() => expect(stateOf(entered.runId)).toBe(`awaiting-${name}`));
  };
  await gate("price", { price, stages: [] });
  await lane.cardAction("video-story-approve");
  await gate("storyboard", { storyboard, budget: 12 });
  await clock.advance(3 * 3_600_000);
  return hear(rig, words, { app }, "storyOps");
}

/** The Edit Studio is in front. */
async function isForStudio(words: string): Promise<boolean> {
  const neighbours = { editing: standInEditing() };
  const { video } = createRoutingRig({ clock: createTestClock(), neighbours });
  return video.isVideoTask(words, { studioFront: true });
}

test.each([
  { where: "final cut", does: editFor, expected: "none" },
  { where: "change", does: editFor, expected: "change" },
  { where: "other project", does: editFor, expected: "new" },
  {
    where: "same film",
    does: (words: string) => keptFor(words, "Harbour"),
    expected: "change",
  },
  {
    where: "other film",
    does: (words: string) => keptFor(words, "Wedding"),
    expected: "new",
  },
  { where: "mail", does: (words: string) => filmFor(words, MAIL), expected: "none" },
  {
    where: "another video",
    does: (words: string) => filmFor(words, MAIL),
    expected: "new",
  },
  {
    where: "finder",
    does: (words: string) => filmFor(words, FINDER),
    expected: "none",
  },
  { where: "studio", does: isForStudio, expected: true },
])("$where: what each sentence does to an edit is $expected", async ({ where, does, expected }) => {
  // Collects the sentences that went wrong and compares at the end, so that one failure lists them
  // all. Each sentence gets a rig of its own, so none is heard in the context of an earlier one.
  const wrong: string[] = [];
  for (const words of sentences(where)) if ((await does(words)) !== expected) wrong.push(words);
  expect(wrong).toEqual([]);
});
