/*
 * Follows a change to a delivered edit from the words said or typed to the job calls, cards and
 * spoken lines that come of it, and then Undo, Redo and restarts. `delivered` sets up a scripted
 * lane whose first edit has ended, and a test plays the engine by setting `answers` or replacing a
 * function in `deps`. No job really runs: its end is reported through onJobEvent, and the test
 * waits for the run's state where it needs the delivery. Counting the calls with namesOf shows
 * what was priced ("revise") and what was started ("start").
 */
import { describe, expect, test } from "vitest";
import { partOf, scriptLane, plannedJob } from "#dev/test-kit/video/editing-lane.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { deferred } from "#main/shared/async.ts";
import type { Revised as PricedChange } from "#main/jobs/runner/changes/revise.ts";
import type { EditOp } from "#main/shared/video-wire.ts";
import { createEditingLane } from "../index.ts";
import { opsSaid } from "./ops-said.ts";

const folder = testFolder();
/**
 * Two stages for 4 credits. The card lists "draft" as the cut and "captions" as the captions.
 */
const CHANGE = {
  ok: true,
  plan: { jobId: "job-1", changes: ["draft", "captions"], blocked: [], budget: 4 },
};

/** An edit that has just been delivered as a file. */
async function delivered() {
  const rig = scriptLane(folder);
  rig.answers["status"] = { ok: true, job: { files: [] } };
  rig.answers["revise"] = CHANGE;
  const runId = await rig.started();
  // The event only sets the delivery going, so the state is waited for before the clock moves on.
  const ends = async (id: string) => {
    rig.lane.onJobEvent({ type: "job-done", jobId: "job-1" });
    await rig.until(id, /^delivered/);
    await rig.clock.advance(1000);
  };
  await ends(runId);
  /** Makes the next version, and returns its run. */
  const change = async (words: string) => {
    // The first run is named each time, also when later versions exist. revise looks up the job's
    // latest version itself, so a second call makes version 3.
    const revised = await rig.changed(runId, words);
    await ends(revised);
    return revised;
  };
  return { ...rig, runId, change };
}

type Delivered = Awaited<ReturnType<typeof delivered>>;

/** Makes a change whose delivery does not end. */
async function makeUndelivered({ lane, deps, runId }: Delivered): Promise<void> {
  await lane.revise(runId, "shorter", { via: "voice" });
  await lane.cardAction("video-revise-yes");
  // The status that never comes holds the delivery open. It is replaced before job-done is sent,
  // because the scripted answer would let the delivery end.
  deps.jobs.status = () => new Promise(() => {});
  lane.onJobEvent({ type: "job-done", jobId: "job-1" });
}

async function signOutAndIn({ lane, deps }: Delivered): Promise<void> {
  const home = deps.store.here();
  // An empty list plays the account without runs. The first store is put back before the second
  // accountChanged, so the same records are found again.
  deps.store.here = () => ({ ...home, list: async () => [] });
  await lane.accountChanged();
  deps.store.here = () => home;
  await lane.accountChanged();
}

/** Says yes to a change and stops it. Returns its run. */
async function makeStopped({ lane, runId }: Delivered): Promise<string> {
  const revised = await lane.revise(runId, "shorter", { via: "voice" });
  // expect.fail throws, which also tells TypeScript that `revised` has a run from here on.
  if (!revised.ok) return expect.fail("refused");
  await lane.cardAction("video-revise-yes");
  await lane.stop(revised.runId, { via: "click" });
  // The stop is asked for first, and then the job reports that it has stopped. The change had its
  // yes by then, which is what lets a later refusal find it by its approval.
  lane.onJobEvent({ type: "job-stopped", jobId: "job-1", reason: "stopped" });
  return revised.runId;
}

describe("a change to a delivered edit", () => {
  test("is priced on its own card, and made only after the yes", async () => {
    const { lane, runId, shown, said, namesOf, stateOf, clock } = await delivered();
    const turn = { heldSince: clock.now(), finalCutFront: true };
    expect(await lane.turn("make it shorter", turn)).toEqual({ handled: true, kind: "revise" });
    expect(namesOf("revise")).toMatchObject([{ revise: { request: "make it shorter" } }]);
    // The delivered edit is version 1, and startFrom adds one to the latest version.
    expect(shown.at(-1)?.text).toContain("Makes version 2; the one before stays as it is");
    expect(shown.at(-1)?.text).toContain("Redoes the cut and the captions");
    // priceText words the plan's 4 credits as 12 here, while the approval below carries the plan's
    // own 4.
    expect(said.at(-1)).toContain("costs about 12 credits");
    // This one start is the first edit's own. Pricing the change has added none.
    expect(namesOf("start")).toHaveLength(1);
    await lane.cardAction("video-revise-yes");
    expect(namesOf("start").at(-1)).toEqual({
      jobId: "job-1",
      approve: { via: "click", credits: 4 },
    });
    // The first version stays delivered after the yes, since the change is a run of its own.
    expect(stateOf(runId)).toMatch(/^delivered/);
  });

  test("is made when the words on its card's button are said", async () => {
    const { lane, namesOf, clock } = await delivered();
    await lane.turn("take the captions off", { heldSince: clock.now(), finalCutFront: true });
    await clock.advance(1000);
    // A change asked for by voice also asks its question aloud, so these words are taken as the
    // answer to it.
    const said = await lane.turn("Make the change.", { heldSince: clock.now() });
    expect(said).toEqual({ handled: true, kind: "answer" });
    // Two starts are the edit and its change. One revise shows that the button's words were not
    // priced as another change.
    expect([namesOf("revise").length, namesOf("start").length]).toEqual([1, 2]);
  });

  test.each([true, false])(
    "that was typed is not made, or replaced, when the words on its button are said: %s",
    async (finalCutFront) => {
      const { lane, runId, shown, said, namesOf, clock } = await delivered();
      await lane.revise(runId, "shorter", { via: "typed" });
      lane.cardSeen(shown.at(-1)?.ids ?? []);
      await clock.advance(1000);
      const turn = { heldSince: clock.now(), finalCutFront };
      // showChange asks aloud only for a change that came by voice. A typed one has just its card,
      // so the turn points to that and starts nothing.
      expect(await lane.turn("Make the change.", turn)).toEqual({ handled: true, kind: "start" });
      expect(said.at(-1)).toContain("is on screen, with its price.");
      expect([namesOf("revise").length, namesOf("start").length]).toEqual([1, 1]);
    },
  );

  test("that can't be made leaves the edit as it was, and says why", async () => {
    const { lane, runId, said, shown, answers } = await delivered();
    const blocked = [{ ask: "a new song", why: "there is no music in it" }];
    // There is no code here, so the reason told is the `why` of the first blocked row.
    answers["revise"] = { ok: false, error: "x", why: "blocked", blocked };
    await lane.revise(runId, "another song", { via: "typed", isShown: true });
    expect(lane.frontCard()?.kind).not.toBe("cant-change"); // it would say it twice
    const revised = await lane.revise(runId, "another song", { via: "voice" });
    expect(revised).toMatchObject({ ok: false, why: "blocked" });
    expect(lane.frontCard()?.kind).toBe("cant-change");
    expect(shown.at(-1)?.text).toMatch(/to “Talk”\.\s+There is no music in it/);
    expect(said.at(-1)).toBe(
      "I can't make that change: there is no music in it. Your edit is as it was.",
    );
    expect(lane.status(runId)).toMatchObject({ state: expect.stringMatching(/^delivered/) });
    // This code has no entry in REASONS and no blocked rows come with it, so the words come from
    // failWords.
    answers["revise"] = { ok: false, error: "x", why: "failed", code: "network_error" };
    await lane.revise(runId, "another song", { via: "voice" });
    expect(said.at(-1)).toContain("no internet connection");
  });

  test("waits for its yes once: the next change to the edit replaces it", async () => {
    const { lane, runId } = await delivered();
    const first = await lane.revise(runId, "shorter", { via: "voice" });
    // The first change still waits for its yes, so revise declines it and goes on. Both are
    // version 2, because each is counted from the delivered version 1.
    const second = await lane.revise(runId, "louder", { via: "voice" });
    expect(first.ok && lane.status(first.runId)).toMatchObject({ state: "stopped" });
    expect(second).toMatchObject({ ok: true, revision: 2 });
    // A new edit doesn't replace the waiting change as another change does. It is refused until
    // that one is answered.
    expect(await lane.enter({ entry: "voice", text: "edit this" })).toMatchObject({
      why: "plan-waiting",
      line: "There's a change waiting for your answer. Make it or leave it first.",
    });
  });

  test("takes the place of one that failed, which can't be carried on any more", async () => {
    const { lane, runId, namesOf } = await delivered();
    const failed = await lane.revise(runId, "shorter", { via: "voice" });
    await lane.cardAction("video-revise-yes");
    lane.onJobEvent({ type: "job-failed", jobId: "job-1", code: "network_error" });
    // Once this change has its price, revise gives up the failed one: it is marked as lost and its
    // carry-on card is dropped.
    const next = await lane.revise(runId, "louder", { via: "voice" });
    expect(next).toMatchObject({ ok: true, revision: 2 });
    // The new change's card is in front, with no offer to carry on before it.
    expect(lane.frontCard()).toMatchObject({ kind: "revision" });
    const resumed = failed.ok && (await lane.resume(failed.runId, { via: "click" }));
    expect(resumed).toEqual({ ok: false, error: "not-resumable" });
    // The lane refuses the lost run itself, so the job is not asked to resume.
    expect(namesOf("resume")).toEqual([]);
  });

  test("is delivered also when a stopped one before it ends only after it was asked for", async () => {
    const { lane, deps, runId, until } = await delivered();
    const { revise } = deps.jobs;
    const ended = deferred<PricedChange>();
    // Holds back the engine's answer to the first change, so that it can arrive after the second
    // change has been asked for.
    deps.jobs.revise = () => ended.promise;
    const first = lane.revise(runId, "shorter", { via: "voice" });
    // The newest run is first in the list. Its id is read from there because `first` has not
    // resolved yet.
    await lane.stop(String(lane.list()[0]?.["runId"]), { via: "click" });
    deps.jobs.revise = revise;
    const second = await lane.revise(runId, "louder", { via: "voice" });
    // The late answer finds its run no longer "revising". revise then points the job back to the
    // delivered edit only if the job still belongs to that run; here the second change has taken
    // it over and must keep it.
    ended.resolve({ ok: false, error: "stopped" });
    await first;
    await lane.cardAction("video-revise-yes");
    lane.onJobEvent({ type: "job-done", jobId: "job-1" });
    const made = second.ok ? second.runId : "";
    await until(made, /^delivered/);
  });

  test("waits for one that is made already, and was not delivered yet", async () => {
    const edit = await delivered();
    const { runId, namesOf, restart } = edit;
    await makeUndelivered(edit);
    const { lane: next } = await restart();
    const asked = namesOf("revise").length;
    // The job is done with the first change, so its state is already that version. revise offers
    // to carry on with the delivery and returns before it asks for a price.
    expect(await next.revise(runId, "louder", { via: "typed" })).toMatchObject({ why: "changing" });
    expect(next.frontCard()).toMatchObject({ kind: "carry-on" });
    // The count was taken after the restart and has not grown, so nothing was priced.
    expect(namesOf("revise")).toHaveLength(asked);
  });

  test("that a sign-out cut off from its delivery comes before the next one", async () => {
    const edit = await delivered();
    const { lane, runId, namesOf } = edit;
    await makeUndelivered(edit);
    // The same hold applies without a restart: the run comes back with the account, its job done
    // and its delivery missing.
    await signOutAndIn(edit);
    const asked = namesOf("revise").length;
    expect(await lane.revise(runId, "louder", { via: "typed" })).toMatchObject({ why: "changing" });
    expect(lane.frontCard()).toMatchObject({ kind: "carry-on" });
    expect(namesOf("revise")).toHaveLength(asked);
  });

  test("that needs the one before it brings that back, also after the user stopped it", async () => {
    const edit = await delivered();
    const { lane, runId, answers, namesOf } = edit;
    const first = await makeStopped(edit);
    // With this code the engine says that the job can only go on with its unfinished change.
    // revise then offers the last approved change that can still be carried on.
    answers["revise"] = { ok: false, error: "x", why: "failed", code: "change_unfinished" };
    const second = await lane.revise(runId, "louder", { via: "typed" });
    expect(second).toMatchObject({ line: expect.stringContaining("carry on with it first") });
    expect(lane.frontCard()).toEqual({ kind: "carry-on", runId: first });
    await lane.cardAction("video-carry-on");
    // The yes resumes the job where it stopped.
    expect(namesOf("resume")).toEqual([{ jobId: "job-1", via: "click" }]);
  });

  test("comes after one that a sign-out cut off from its delivery only until the user turns that down", async () => {
    const edit = await delivered();
    const { lane, runId, namesOf } = edit;
    await makeUndelivered(edit);
    await signOutAndIn(edit);
    // revise holds back for a finished change while it is interrupted or not yet quiet. Turned
    // down, it no longer stands in the way, and the next change is priced.
    await lane.cardAction("video-carry-stop");
    const asked = namesOf("revise").length;
    expect(await lane.revise(runId, "louder", { via: "typed" })).toMatchObject({ ok: true });
    expect(namesOf("revise")).toHaveLength(asked + 1);
  });

  test.each([
    { name: "can't go on is not offered", replan: true, offered: false },
    { name: "failed is offered", replan: false, offered: true },
  ])("that needs one before it that $name", async ({ replan, offered }) => {
    const { lane, runId, answers } = await delivered();
    const first = await lane.revise(runId, "shorter", { via: "voice" });
    await lane.cardAction("video-revise-yes");
    const failed = { type: "job-failed", jobId: "job-1", code: "video_state_expired" } as const;
    // With `replan` the failed change can't be carried on. It is still found by its approval, but
    // canCarryOn rejects it.
    lane.onJobEvent({ ...failed, ...(replan && { replan }) });
    answers["revise"] = { ok: false, error: "x", why: "failed", code: "change_unfinished" };
    // `isShown` keeps the "cant-change" card away, so the front card is either the offer to carry
    // on or null.
    await lane.revise(runId, "louder", { via: "typed", isShown: true });
    const card = { kind: "carry-on", runId: first.ok && first.runId };
    expect(lane.frontCard()).toEqual(offered ? card : null);
  });

  test("that needs one that a quit cut short brings that back, and not an earlier one", async () => {
    const edit = await delivered();
    const { lane, runId, answers, restart } = edit;
    await makeStopped(edit);
    // The second change is approved too, so two runs have an approval when the app restarts. The
    // later one must be offered, because the job's work is now that change.
    const second = await lane.revise(runId, "louder", { via: "voice" });
    await lane.cardAction("video-revise-yes");
    const { lane: next } = await restart();
    answers["revise"] = { ok: false, error: "x", why: "failed", code: "change_unfinished" };
    await next.revise(runId, "brighter", { via: "typed", isShown: true });
    expect(next.frontCard()).toEqual({ kind: "carry-on", runId: second.ok && second.runId });
    await next.cardAction("video-carry-stop");
    // Turning it down doesn't bring up the stopped change before it.
    expect(next.frontCard()).toBeNull();
  });

  test("is no change over another app", async () => {
    const { lane, clock } = await delivered();
    const turn = { heldSince: clock.now(), finalCutFront: false };
    // The same words are a change when Final Cut is in front. Over another app they are left
    // alone, both spoken and typed.
    expect(await lane.turn("make it shorter", turn)).toEqual({ handled: false, kind: "none" });
    expect(await lane.typedChange("make it shorter", { finalCutFront: false })).toEqual({
      handled: false,
    });
  });

  test("is left to other features while video editing is switched off, and refused aloud", async () => {
    const { lane, deps, runId, said, clock } = await delivered();
    const flags = deps.flags();
    // The lane calls deps.flags each time it needs them, so the replaced function counts at once,
    // without a new lane.
    deps.flags = () => ({ ...flags, enabled: false });
    const turn = { heldSince: clock.now(), finalCutFront: true };
    expect(await lane.turn("make it shorter", turn)).toEqual({ handled: false, kind: "none" });
    // Called directly, revise refuses before it looks at the job, and by voice it also says why.
    await lane.revise(runId, "make it shorter", { via: "voice" });
    expect(said.at(-1)).toBe("Video editing is switched off in Settings.");
  });

  test("is not a film from clips, which is a request of its own", async () => {
    const { lane, clock, namesOf } = await delivered();
    const film = "make a film from my clips";
    const turn = { heldSince: clock.now(), finalCutFront: true };
    // Final Cut is in front and an edit is delivered, so only the words themselves keep this from
    // being priced as a change.
    expect(await lane.turn(film, turn)).toEqual({ handled: false, kind: "none" });
    expect(await lane.typedChange(film, { finalCutFront: true })).toEqual({ handled: false });
    expect(namesOf("revise")).toEqual([]);
  });

  test("by hand is refused from an old view of the edit", async () => {
    const { lane, runId, change, answers } = await delivered();
    const ops = [{ op: "cut_words", first: 1, last: 2, why: "cut" }];
    const second = await change("shorter");
    // Set after the second version is made, so that only the changes by hand below are refused by
    // the engine.
    answers["revise"] = { ok: false, error: "x", why: "failed", code: "network_error" };
    // reviseOps passes on the engine's `why` as its error. That run has ended, so version 2 is
    // still the latest for the checks that follow.
    expect(await lane.reviseOps(second, { ops })).toMatchObject({
      error: "failed",
      line: expect.stringContaining("no internet connection"),
    });
    expect(await lane.reviseOps(runId, { ops })).toEqual({ ok: false, error: "superseded" });
    // The window showed version 1 while the run is version 2, so the word numbers in the ops may
    // name other words.
    expect(await lane.reviseOps(second, { ops, base: 1 })).toEqual({ ok: false, error: "stale" });
    expect(await lane.reviseOps(second, { ops, via: "voice" })).toMatchObject({
      error: "not-approved",
    });
    // Undo shows the first version, but its words are no longer the job's.
    await lane.revert(second);
    // After the Undo the first run is no longer superseded, but the job's latest version is still
    // the second, and ops are taken only for that one.
    expect(await lane.reviseOps(runId, { ops })).toMatchObject({ ok: false });
  });
});

test("Undo, Redo and a number show another version, and pay nothing", async () => {
  const { lane, deps, runId, change, namesOf } = await delivered();
  // Versions 1 and 2 must be in the store to be shown again. Version 3 needs no entry, since the
  // latest one can be shown without it.
  for (const version of [1, 2]) {
    await deps.versions?.save("job-1", version, { spec: {}, revision: version });
  }
  const second = await change("shorter");
  const third = await change("louder");
  const paid = namesOf("start").length;
  expect(await lane.history(third)).toMatchObject({
    back: { version: 2 },
    forward: null,
    versions: [{ version: 1 }, { version: 2 }, { version: 3, current: true }],
  });
  expect(await lane.revert(third)).toMatchObject({ ok: true, runId: second, version: 2 });
  expect(lane.status(third)).toMatchObject({ undone: true });
  // Only the job's own last version can be changed by its words.
  const ofEach = () => lane.list().map(({ revision, older }) => [revision, older === true]);
  // Version 2 is on screen and the latest, 3, is undone, so no row is free of the `older` mark.
  // The Redo below brings back exactly one: version 3.
  expect(ofEach().filter(([, isOlder]) => !isOlder)).toEqual([]);
  expect(await lane.revert(second, "forward")).toMatchObject({ ok: true, runId: third });
  expect(ofEach().filter(([, isOlder]) => !isOlder)).toEqual([[3, false]]);
  expect(await lane.revert(third, 1)).toMatchObject({ ok: true, runId, version: 1 });
  // The jump from 3 to 1 left a link on each version it passed, so Redo goes forward one step at a
  // time, to 2 and not straight to 3.
  expect(await lane.revert(runId, "forward")).toMatchObject({ ok: true, runId: second });
  expect(await lane.revert(second, 7)).toEqual({ ok: false, error: "no-version" });
  // Five moves and one refused number later, no further job was started.
  expect(namesOf("start")).toHaveLength(paid);

  // A change made now starts from the latest version, and all that led to it stands again.
  const fourth = await change("brighter");
  // Version 2 is shown, but the change is made from 3, so it becomes version 4.
  expect(lane.status(fourth)).toMatchObject({ revision: 4 });
  expect(lane.status(third)).not.toHaveProperty("undone");
});

test.each(["undo the last change", "go back to the previous version"])(
  "“%s” has no version made and paid for, since the one before is still there",
  async (words) => {
    const { lane, clock, change, namesOf } = await delivered();
    await change("make it shorter");
    await lane.turn(words, { heldSince: clock.now(), finalCutFront: true });
    // The only call is “make it shorter”. The undo phrase went to the version that is still there.
    expect(namesOf("revise")).toHaveLength(1);
  },
);

test("words that the engine did not give are told as unread", async () => {
  const { lane, runId, answers } = await delivered();
  answers["transcript"] = { ok: false, error: "the edit’s transcript could not be read" };
  // The engine's sentence is not passed on. The caller gets a short code that it can word itself.
  expect(await lane.transcript(runId)).toEqual({ ok: false, error: "unread" });
});

test("a version that is no longer on this computer moves nothing", async () => {
  const { lane, deps, change } = await delivered();
  const second = await change("shorter");
  // Saving null takes version 1 out of the store, so it can't be shown although its run is still
  // known.
  await deps.versions?.save("job-1", 1, null);
  expect(await lane.revert(second)).toEqual({ ok: false, error: "not-kept" });
  // The store is checked before moveTo, so the shown version keeps its place when the one before
  // it is missing.
  expect(lane.status(second)).not.toHaveProperty("undone");
});

test("a change that was being read when the app quit leaves the edit delivered", async () => {
  const { lane, deps, runId } = await delivered();
  deps.jobs.revise = () => new Promise(() => {});
  void lane.revise(runId, "shorter", { via: "voice" });
  // Gives the unfinished revise time to write its run to the store, which the second lane then
  // reads from the same deps.
  await new Promise(setImmediate);
  const next = createEditingLane(deps);
  // A change that was only being read had no yes and no work in the job. It ends as stopped, and
  // there is nothing to carry on.
  expect(await next.recoverOnLaunch()).toEqual({ interrupted: [] });
  expect(next.list()).toMatchObject([{ state: "stopped" }, { runId }]);
  deps.jobs.revise = async () => partOf(CHANGE);
  // The delivered edit is still the latest version, so the same change can be asked for again.
  expect(await next.revise(runId, "shorter", { via: "voice" })).toMatchObject({ ok: true });
});

test("after a restart, a change is still about the edit that was delivered last", async () => {
  const { clock, restart } = await delivered();
  const { lane: next } = await restart();
  const turn = { heldSince: clock.now(), finalCutFront: true };
  // The words name no edit, so the new lane has to find the delivered one from its stored records.
  expect(await next.turn("make it shorter", turn)).toEqual({ handled: true, kind: "revise" });
});

test("a change on top of the user's own edits reads them back, also after a restart", async () => {
  const { lane, runId, restart } = await delivered();
  expect(lane.readbackEditor("job-1")).toBeNull();
  // “Keep my changes” is matched by namesHandEdits, which sets `handEdited` on the run. Before
  // that, the job has no editor to read back from.
  await lane.revise(runId, "keep my changes and make it tighter", { via: "voice" });
  await lane.cardAction("video-revise-yes");
  expect(lane.readbackEditor("job-1")).toBe("finalcut");
  const { lane: next } = await restart();
  // The answer is the same from the stored run, so a quit between the yes and the work doesn't
  // lose the user's own edits.
  expect(next.readbackEditor("job-1")).toBe("finalcut");
});

const CUT: EditOp = { op: "cut_words", first: 1, last: 2, why: "cut" };
// Each row holds the ops, the gestures that made them, and the words expected. Without gestures
// the ops are counted by their kind; with them, the same two cuts are told as trims and the added
// zoom as a moved punch-in.
test.each([
  [
    [CUT, CUT, { op: "tighten_pause", removal_id: "a", keep_ms: 200 }],
    undefined,
    "2 cut, 1 pause tightened",
  ],
  [[{ op: "caption_fix", caption: 1, from: "a", to: "b" }], undefined, "1 caption fixed"],
  [
    [CUT, CUT, { op: "zoom_add", word: 1, scale: 1.2 }],
    ["trim", "trim", "punch"],
    "2 trimmed, 1 punch-in moved",
  ],
] as [EditOp[], string[] | undefined, string][])(
  "%j is told as a change",
  (ops, gestures, said) => {
    expect(opsSaid(ops, gestures)).toContain(`: ${said}.`);
  },
);

test("a change goes to the edit that is in front, also if the recording has another one", async () => {
  const { lane, deps, answers, clock, namesOf, started, until, changed } = scriptLane(folder);
  answers["status"] = { ok: true, job: { files: [] } };
  const jobs = ["wide", "vertical"];
  const runs: string[] = [];
  deps.jobs.planVideo = async (given) => {
    const { name, revision } = given as { name: string; revision: number };
    const project = `${name} (Ottervale r${revision})`; // as the engine names it
    // `runs` grows only after a delivery, so the first plan gets "wide" and the second "vertical".
    // Both are edits of the same recording, told apart by job and project name.
    return plannedJob(jobs[runs.length] ?? "", 5, { project });
  };
  const delivered = async (jobId: string, runId: string) => {
    lane.onJobEvent({ type: "job-done", jobId });
    await until(runId, /^delivered/);
    await clock.advance(1000);
  };
  for (const jobId of jobs) {
    const runId = await started();
    await delivered(jobId, runId);
    runs.push(runId);
  }

  // Set only now, because both first versions are planned and delivered without a revision.
  answers["revise"] = { ok: true, plan: { jobId: "wide", changes: ["draft"], budget: 4 } };
  const revised = await changed(runs[0] ?? "", "make it shorter");
  await delivered("wide", revised);

  // Pricing gives a change a project name with its own version in it, so the name in front is read
  // from the changed run and not from the first one.
  const front = String(lane.status(revised)?.["project"]);
  const turn = { heldSince: clock.now(), finalCutFront: true, front };
  await lane.turn("make the captions bigger", turn);
  // The last request goes to the job whose project is in front, though "vertical" comes from the
  // same recording.
  expect(namesOf("revise").at(-1)).toMatchObject({ jobId: "wide" });
});
