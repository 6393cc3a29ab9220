import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { createRoutingRig } from "#dev/test-kit/routing-rig.ts";
import { scriptLane } from "#dev/test-kit/video/editing-lane.ts";
import { laneForRouting } from "./routing-gates.ts";

const folder = testFolder();
const MAIL = "com.apple.mail";
const VERTICAL = { aspect: "9:16" };

/** “Shall I start?” has been asked of a plan. Says each of the words over that app, a few seconds apart. */
async function say(app: string, words: readonly string[], { waitMs = 5000 } = {}) {
  const rig = scriptLane(folder);
  const { lane, clock, namesOf, said, stateOf } = rig;
  const runId = await rig.asked();
  const editing = laneForRouting(
    lane,
    () => {},
    () => [],
  );
  // The wait comes before the first words, so `waitMs` is the age of the question when they are
  // heard.
  await clock.advance(waitMs);
  const routing = createRoutingRig({ clock, neighbours: { editing }, front: { app } });
  for (const one of words) {
    await routing.hear(one);
    await clock.advance(3000);
  }
  // The first plan is the one the question was about. Without it the list holds just the changes:
  // one change gives one entry, and words that were not for the edit give an empty list.
  return { plans: namesOf("plan").slice(1), said, state: stateOf(runId) };
}

// In the second row “change it” makes no plan of its own; it announces the change that follows.
// The match also checks the length, so two plans would fail.
test.each([
  { over: "Mail", app: MAIL, words: ["make it vertical"] },
  { over: "Mail", app: MAIL, words: ["change it", "make it vertical"] },
  { over: "Final Cut Pro", app: "com.apple.FinalCut", words: ["make it vertical"] },
])("“Shall I start?” is answered with $words over $over", async ({ app, words }) => {
  const { plans, said } = await say(app, words);
  expect(plans).toMatchObject([VERTICAL]);
  expect(said.at(-1)).toContain("Shall I start?");
});

test("it needn’t be heard to its end for that", async () => {
  const { plans } = await say(MAIL, ["make it vertical"], { waitMs: 0 });
  expect(plans).toMatchObject([VERTICAL]);
});

// 90 seconds are too long for a reply. The plan must stay as it was and still wait for approval,
// not be dropped.
test("minutes later, the same words are about the mail", async () => {
  const { plans, state } = await say(MAIL, ["make it vertical"], { waitMs: 90_000 });
  expect([plans, state]).toEqual([[], "awaiting-approval"]);
});

// Over a mail, “make it shorter” may be about the text, so it changes nothing until “change it”
// has been said. Finder has no text that could be meant, and there the same words are enough.
test.each([
  { app: MAIL, words: ["cut the second sentence"], changes: 0 },
  { app: MAIL, words: ["make it shorter"], changes: 0 },
  { app: MAIL, words: ["the ending is too long"], changes: 0 },
  { app: MAIL, words: ["change it", "make it shorter"], changes: 1 },
  { app: "com.apple.finder", words: ["make it shorter"], changes: 1 }, // it shows no text
])("right after “Shall I start?”, $words over $app change the plan $changes times", async (row) => {
  const { plans } = await say(row.app, row.words);
  expect(plans).toHaveLength(row.changes);
});

// “change it” must not leave the lane waiting for a change alone: the next words may still approve
// the old plan.
test("a plan whose change was not said can still be started", async () => {
  const { state } = await say(MAIL, ["change it", "start the edit"]);
  expect(state).toBe("running");
});

// With `planInStudio` the lane hands back both spoken and typed words, and the count stays at the
// one plan it began with.
test("a plan in front in the Edit Studio is changed there", async () => {
  const { lane, clock, asked, namesOf } = scriptLane(folder);
  await asked();
  await clock.advance(5000);
  const turn = { heldSince: clock.now(), planInStudio: true };
  expect(await lane.turn("make it vertical", turn)).toMatchObject({ handled: false });
  expect(await lane.typedCommand("make it vertical", turn)).toEqual({ handled: false });
  expect(namesOf("plan")).toHaveLength(1);
});

// Here the first plan is counted too, so 2 means one change and 1 means none.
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

test.each(["make it vertical", "no captions please", "add some music"])(
  "a plan that was asked for in writing takes %j in writing, whatever app is behind it",
  async (words) => {
    const { lane, clock, namesOf } = scriptLane(folder);
    // The request itself is typed, which makes the first plan; the words after it make the second.
    // Compare the tests above, where the lane was asked by `asked`.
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
  // From here on planning fails, so the reply has to carry the reason in place of a plan.
  answers["plan"] = { ok: false, errors: ["The service could not be reached."] };
  const failed = await lane.typedCommand("make it vertical");
  expect(failed.line).toContain("The service could not be reached.");
});
