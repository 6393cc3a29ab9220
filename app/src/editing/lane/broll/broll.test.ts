/*
 * Plays the question about cutaways against a scripted lane, from the job's stop at its gate to
 * the answer that the job receives. A job-gate event makes the lane read the job's status, keep
 * the proposed set and show a card; a tap, the chooser or spoken words then answer it. The
 * scripted answers decide what the job replies, and the recorded calls show what it was given. The
 * set has to be in place before an answer, or the lane refuses with "not-asked". Later tests cover
 * a refusal by the job, a stop, the files kept for the Edit Studio, and edits that end up without
 * cutaways.
 */
import { expect, test, vi } from "vitest";
import { scriptLane } from "#dev/test-kit/video/editing-lane.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import type { BrollSheetFact } from "#main/editing/broll/index.ts";

const folder = testFolder();
const HASH = `sha256:${"a".repeat(64)}`;
/**
 * Stands for a set that replaced the first one, so that an answer with HASH comes too late.
 */
const OTHER = `sha256:${"b".repeat(64)}`;

/**
 * Ids and clips count from one, B1 with b1, and the proposals lie a minute apart. The second
 * starts at 12.9 + 60 = 72.9 s, which the card gives as 1:12. Its sentence breaks off inside a
 * word, to show that the card cuts back to a whole word.
 */
const setOf = (set_hash: string, count: number) => ({
  id: "f".repeat(32),
  set_hash,
  coverage: 0.2,
  proposals: Array.from({ length: count }, (_, at) => ({
    id: `B${at + 1}`,
    said: at === 1 ? "Then we pull the line until the sail sto" : "the old boat",
    clip: `b${at + 1}`,
    name: "Harbour.mov",
    at_s: 12.9 + 60 * at,
    dur_s: 2.5,
    src_in_s: 1,
    confidence: 0.9,
    seen: "A boat",
    why: "",
    sound: false,
  })),
});

async function proposed({ count = 2, studio = false } = {}) {
  const rig = scriptLane(folder);
  const flags = rig.deps.flags();
  rig.deps.flags = () => ({ ...flags, studio });
  const runId = await rig.started();
  // The status has to be scripted before the event, because the gate reads it to get the set. That
  // read is asynchronous, so the helper waits until the view shows the new hash. A second call
  // with another hash replaces the set while the question is open.
  const propose = async (hash: string) => {
    rig.answers["status"] = { ok: true, job: { broll: setOf(hash, count) } };
    rig.lane.onJobEvent({ type: "job-gate", jobId: "job-1", gate: "broll" });
    await vi.waitFor(() => expect(rig.lane.brollView(runId)).toMatchObject({ hash }));
  };
  return { ...rig, runId, propose, given: () => rig.namesOf("brollAnswer") };
}

test("a tap takes all the cutaways of the card, and the card lists what fits", async () => {
  const { lane, propose, given, shown, said, runId, stateOf } = await proposed({ count: 5 });
  await propose(HASH);
  const { text = "", ids = [] } = shown.at(-1) ?? {};
  expect(text).toContain("Use these 5 cutaways from your own footage?");
  expect(text).toContain("• Harbour.mov, 2.5 s, over “the old boat” at 0:12");
  expect(text).toContain("over “Then we pull the line until the sail…” at 1:12");
  expect(text).toContain("• 1 more under Choose");
  expect(said.at(-1)).toContain("I found 5 cutaways from your own footage for “Talk”.");
  // The card's first button accepts the whole set, including the cutaway that the card only counts
  // under Choose.
  await lane.cardAction(ids[0] ?? "");
  const accept = ["B1", "B2", "B3", "B4", "B5"];
  expect(given()).toEqual([{ jobId: "job-1", set_hash: HASH, accept, via: "click" }]);
  expect([stateOf(runId), said.at(-1)]).toEqual([
    "running",
    "Placing 5 cutaways. The edit goes on.",
  ]);
});

test("the chooser's answer takes only what was turned on, of the set that was shown", async () => {
  const { lane, propose, given, runId, sent, stateOf } = await proposed();
  await propose(HASH);
  await lane.cardAction("video-broll-choose");
  expect(sent).toContainEqual({ type: "broll-open", runId, hash: HASH });
  await propose(OTHER);
  // B9 is not in the set of two. It is dropped without an error, so one cutaway is accepted and
  // the job gets B2 alone.
  const answer = { runId, via: "click", accept: ["B2", "B9"] } as const;
  expect(await lane.brollAnswer({ ...answer, set_hash: HASH })).toEqual({
    ok: false,
    error: "other-set",
  });
  // The late answer changed nothing: the job heard nothing and the run still waits, so the same
  // choice can be sent again with the current hash.
  expect([given(), stateOf(runId)]).toEqual([[], "awaiting-broll"]);
  expect(await lane.brollAnswer({ ...answer, set_hash: OTHER })).toEqual({ ok: true, accepted: 1 });
  expect(given()).toMatchObject([{ set_hash: OTHER, accept: ["B2"] }]);
  // A taken answer clears the set and moves the run on, so the chooser has nothing left to show.
  expect(lane.brollView(runId)).toEqual({ ok: false, error: "not-asked" });
});

// A spoken no goes to the job as well, as an empty list, because the job waits until it has an
// answer.
test.each([
  { words: "yes, use them", accept: ["B1", "B2"] },
  { words: "no B-roll", accept: [] },
])("“$words” is an answer", async ({ words, accept }) => {
  const { lane, clock, propose, given } = await proposed();
  await propose(HASH);
  await clock.advance(1000);
  expect(await lane.answer(words, { heldSince: clock.now() })).toEqual({ handled: true });
  expect(given()).toMatchObject([{ accept, via: "voice" }]);
});

test("an answer that the job doesn't take brings its set up again", async () => {
  const { lane, answers, propose, said, shown, runId, stateOf } = await proposed();
  await propose(HASH);
  answers["brollAnswer"] = { ok: false, error: "those are not the cutaways shown" };
  const cards = shown.length;
  // The refusal sends the lane back through brollGate, which reads the job again and shows one
  // more card. The question is spoken last, so the line about the change is the one before it.
  await lane.cardAction("video-broll-accept");
  expect(said.at(-2)).toBe("Those cutaways changed. Have another look on screen.");
  expect([stateOf(runId), shown.length]).toEqual(["awaiting-broll", cards + 1]);
});

test("a stop keeps the question for later", async () => {
  const { lane, propose, given, said, runId, stateOf } = await proposed();
  await propose(HASH);
  expect(await lane.turn("stop the edit", {})).toMatchObject({ handled: true });
  expect(said.at(-1)).toContain("The edit is waiting for your B-roll answer.");
  expect(await lane.resume(runId, { via: "click" })).toMatchObject({ state: "running" });
  // After the resume the job has to reach its gate again before the user is asked. The empty list
  // of calls shows that neither the stop nor the resume was passed on as an answer.
  await propose(HASH);
  expect([stateOf(runId), given()]).toEqual(["awaiting-broll", []]);
});

test("the Edit Studio may read the clips of accepted cutaways, and no others", async () => {
  const { lane, deps, propose, saved, runId } = await proposed({ studio: true });
  const context = { jobId: "job-1", outDir: null, signal: new AbortController().signal };
  deps.broll.drawSheet = vi.fn(async () => ({}) as BrollSheetFact);
  // Both clips are offered to the run first, so that leaving b1 out of the used files can only
  // come from the answer.
  for (const clip of ["b1", "b2"]) {
    await lane.brollSheetNeed({ clip, file: folder("Summer", `${clip}.mov`) }, context);
  }
  await propose(HASH);
  await lane.brollAnswer({ runId, via: "click", set_hash: HASH, accept: ["B2"] });
  // The folder is in picks although nobody picked it in this test: keepUsed adds the folder of an
  // accepted file that lies outside the picked ones. The record is saved in the background, hence
  // the wait.
  await vi.waitFor(() =>
    expect(saved.get(runId)).toMatchObject({
      used: { broll: [folder("Summer", "b2.mov")] },
      picks: { broll: [folder("Summer")] },
    }),
  );
});

test("a job whose cutaways can't be read is offered to be carried on", async () => {
  const { lane, answers, shown, runId, until } = await proposed();
  // No set was shown before, so brollGate has none to fall back on and returns false. Had there
  // been one, it would ask about that set again.
  answers["status"] = { ok: false, error: "the store is locked" };
  lane.onJobEvent({ type: "job-gate", jobId: "job-1", gate: "broll" });
  await until(runId, "failed");
  expect(shown.at(-1)?.ids).toContain("video-carry-on");
});

test.each([
  { isSeen: true, why: "No clip in your library matched what you say closely enough." },
  { isSeen: false, why: "None of your clips could be read." },
])("an edit that got no cutaways says so: $why", async ({ isSeen, why }) => {
  const { lane, deps, answers, said, shown } = await proposed();
  // A drawn sheet marks the run as having seen a clip, and a thrown error leaves it unmarked. That
  // mark separates "nothing matched" from "nothing could be read".
  deps.broll.drawSheet = async () => {
    if (!isSeen) throw new Error("the disk is gone");
    return {} as BrollSheetFact;
  };
  const context = { jobId: "job-1", outDir: null, signal: new AbortController().signal };
  // The lane passes the error on to its caller, so the test has to catch it here.
  await lane.brollSheetNeed({ clip: "b1", file: folder("b1.mov") }, context).catch(() => null);
  answers["status"] = { ok: true, job: { files: [], noBroll: true } };
  lane.onJobEvent({ type: "job-done", jobId: "job-1", spent: 20 });
  await vi.waitFor(() => expect(said.at(-1)).toContain(`There’s no B-roll for this edit. ${why}`));
  expect(shown.at(-1)?.text).toContain("Not done: cutaways from your own footage");
});
