/*
 * Runs whole edits through a real lane whose jobs, store, clock, voice and cards are scripted by
 * scriptLane. A test brings an edit to its price card with asked, or on to a running job with
 * started, then feeds job events in by hand and checks what was said, shown, saved and sent to the
 * jobs. Several tests replace a function in deps after the lane is built, to make something happen
 * in the middle of a call. Each test builds its own lane, so only the folder is shared.
 */
import { describe, expect, test } from "vitest";
import { scriptLane } from "#dev/test-kit/video/editing-lane.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { createLineSpeaker } from "#main/main-impl/video/line-speaker.ts";
import type { JobEnd } from "#main/jobs/runner/types.ts";
import { createEditingLane } from "./index.ts";

/**
 * Called with path parts, it gives a path inside the test folder.
 */
const folder = testFolder();

// The test names read on from "an edit", which is why they begin with a verb or with "that".
describe("an edit", () => {
  test("is priced on a card and aloud, and starts for a yes to exactly that price", async () => {
    const { lane, said, shown, namesOf, asked, stateOf, saved } = scriptLane(folder);
    const runId = await asked();
    expect(shown.at(-1)?.text).toContain("Cost: about 73 credits, 169 at most");
    expect(said.at(-1)).toContain("costs about 73 credits, 169 at most. Shall I start?");
    expect(stateOf(runId)).toBe("awaiting-approval");

    const other = await lane.approve({ runId, via: "voice", plan_hash: "0".repeat(64) });
    expect(other).toEqual({ ok: false, error: "other-plan" });
    // Checked before the tap, so that a start caused by the refused yes can't hide behind the
    // proper one.
    expect(namesOf("start")).toEqual([]);

    expect(await lane.cardAction("video-start")).toBe(true);
    expect(stateOf(runId)).toBe("running");
    // The job is approved for 56, not for the 73 or 169 on the card: the amounts shown to the user
    // are on another scale than those sent to the job.
    expect(namesOf("start")).toEqual([{ jobId: "job-1", approve: { via: "click", credits: 56 } }]);
    // The action can resolve before the save has landed, so the event loop gets one turn before
    // the saved run is read.
    await new Promise(setImmediate); // the last save
    expect(saved.get(runId)).toMatchObject({ state: "running", approval: { credits: 56 } });
  });

  test("whose price has a fraction is approved at the next whole number", async () => {
    const { answers, namesOf, started } = scriptLane(folder);
    // Only the estimate is replaced; the rest of the scripted plan stays as it was.
    answers["plan"] = { ...answers["plan"], estimate: { budget: 12.4 } };
    await started();
    // 12.4 goes up to 13. Rounding to the nearest would give 12, less than the job needs.
    expect(namesOf("start")).toMatchObject([{ approve: { credits: 13 } }]);
  });

  test("that waits for its yes is never replaced by a new request", async () => {
    const { lane, namesOf, asked } = scriptLane(folder);
    const runId = await asked();
    const again = await lane.enter({ entry: "voice", text: "edit another one" });
    expect(again).toMatchObject({ ok: false, why: "plan-waiting" });
    // Still the first plan only: the refused request was not even priced.
    expect(namesOf("plan")).toHaveLength(1);
    // Declining frees the lane, so the next request gets a run of its own.
    lane.decline(runId);
    await expect(asked()).resolves.not.toBe(runId);
  });

  test("takes what is wished for into its plan, before and after “Change”", async () => {
    const { lane, said, namesOf, asked, clock } = scriptLane(folder);
    await asked();
    // Each wish is held from the present moment of the test clock, and so counts as said after the
    // card came up.
    const wish = (words: string) => lane.turn(words, { heldSince: clock.now() });
    // An instruction, but about some text and not about the edit, so it must not cause a new plan.
    expect(await wish("add a paragraph about the boats")).toMatchObject({ handled: false });
    expect(namesOf("plan")).toHaveLength(1);
    expect(await wish("oh, and no captions please")).toMatchObject({ handled: true });
    // The wish is priced again as a new plan, and the question is asked again with it.
    expect(namesOf("plan").at(-1)).toMatchObject({ captions: { burn: false } });
    expect(said.at(-1)).toContain("Shall I start?");

    await lane.cardAction("video-change");
    expect(lane.context({ heldSince: clock.now() }).changing).toBe(true);
    // Even while a change is awaited, words about something else or about another video are left
    // alone.
    expect(await wish("what's the weather?")).toMatchObject({ handled: false });
    expect(await wish("make my other video shorter")).toMatchObject({ handled: false });
    expect(await wish("the captions are ugly")).toMatchObject({ handled: true });
    // Wishes are added to the first request in the order they were said, so the later one about
    // ugly captions doesn't lose the earlier "no captions".
    expect(namesOf("plan").at(-1)).toMatchObject({
      file: folder("Talk.mov"),
      request: "edit this with bold captions. oh, and no captions please. the captions are ugly",
    });
  });

  test("hears its job's first events after it has started", async () => {
    const { lane, deps, asked } = scriptLane(folder);
    const runId = await asked();
    // The event comes before the start has answered with its job id, when the lane can't yet know
    // whose job-1 is.
    deps.jobs.start = () => {
      lane.onJobEvent({ type: "job-start", jobId: "job-1", total: 2, done: 0 });
      return Promise.resolve({ ok: true, jobId: "job-1" });
    };
    await lane.cardAction("video-start");
    expect(lane.status(runId)).toMatchObject({ state: "running", progress: { total: 2, done: 0 } });
  });

  test("that is stopped while its start is answered does not run on", async () => {
    const { lane, deps, asked, namesOf, stateOf } = scriptLane(folder);
    const runId = await asked();
    // The stop arrives while the lane has no job id to stop.
    deps.jobs.start = async () => {
      await lane.stop(runId, { via: "click" });
      return { ok: true, jobId: "job-1" };
    };
    await lane.cardAction("video-start");
    expect(stateOf(runId)).toBe("stopped");
    // Once the start answers, the job has to be stopped after all, or it would run on and spend
    // credits for a stopped edit.
    expect(namesOf("stop")).toEqual(["job-1"]);
  });

  test("that is stopped while it is priced says nothing more", async () => {
    const { lane, deps, said } = scriptLane(folder);
    deps.jobs.planVideo = async () => {
      // enter hasn't returned yet, so the run id is taken from the list, where the newest comes
      // first.
      await lane.stop(String(lane.list()[0]?.["runId"]), { via: "voice" });
      return { ok: false, error: "No connection." };
    };
    const entered = await lane.enter({ entry: "voice", text: "edit this" });
    // The stop outranks the failed pricing: the reason is "stopped", and the connection error is
    // neither returned nor spoken.
    expect(entered).toEqual({ ok: false, why: "stopped", line: "" });
    expect(said).toEqual(["Okay, I've stopped the edit."]);
  });

  test("without a folder for its files tells why it ended", async () => {
    const { lane, deps, said } = scriptLane(folder);
    const { flags, intake } = deps;
    // Takes away both places for the files: no output root is set, and the recording's own folder
    // doesn't exist.
    deps.flags = () => ({ ...flags(), outRoot: null });
    deps.intake = async (asked) => ({ ...(await intake(asked)), file: folder("gone", "Talk.mov") });
    await lane.enter({ entry: "voice", text: "edit this" });
    expect(said).toEqual(["I couldn't finish Talk: its files couldn't be saved in their folder."]);
  });

  test("asks before it spends more, and says the amount", async () => {
    const { lane, said, stateOf, namesOf, started } = scriptLane(folder);
    const runId = await started();
    // 10.4 spent and 5 needed make 15.4, so the new limit is 16. From 10.4 up to 16 is 5.6,
    // rounded up to the 6 in "more", which the spoken line gives as 18 on the user's scale.
    lane.onJobEvent({ type: "budget-question", jobId: "job-1", spent: 10.4, needed: 5 });
    expect(stateOf(runId)).toBe("budget");
    expect(said.at(-1)).toBe("Talk needs 18 more credits to finish. Shall I go on?");
    expect(lane.status(runId)).toMatchObject({ more: 6 });
    await lane.budgetAnswer({ runId, yes: true, via: "voice" });
    expect(namesOf("budget")).toEqual([
      { jobId: "job-1", approved: true, via: "voice", credits: 16 },
    ]);
    expect(stateOf(runId)).toBe("running");

    // No needed amount this time, so even a yes can't be turned into a limit.
    lane.onJobEvent({ type: "budget-question", jobId: "job-1", spent: 16 });
    const unknown = await lane.budgetAnswer({ runId, yes: true, via: "click" });
    expect(unknown).toEqual({ ok: false, error: "no-credits" });
  });

  test("hands on the answer to its job's question, from the card or spoken", async () => {
    const { lane, shown, namesOf, clock, started } = scriptLane(folder);
    const runId = await started();
    const stageId = "export";
    const question = { id: "q-1", ask: "Take out “Ahoy” as well?", why: "Its part goes.", stageId };
    const event = { type: "stage-asking", jobId: "job-1", stageId, question } as const;
    lane.onJobEvent(event);
    expect(shown.at(-1)?.text).toContain("Take out “Ahoy” as well?");
    await lane.cardAction("video-confirm-yes");
    expect(lane.frontCard()).toBeNull();
    // The same question once more: the first was answered, so it is put up again.
    lane.onJobEvent(event);
    // Time has to pass between the question and the words that answer it.
    await clock.advance(1000);
    await lane.answer("okay", { heldSince: clock.now() }); // may be meant for something else
    await lane.answer("no", { heldSince: clock.now() });
    const answer = { jobId: "job-1", askId: "q-1" };
    // Two answers and not three: the spoken "okay" left no trace, while the clear "no" was handed
    // on.
    expect(namesOf("confirm")).toEqual([
      { ...answer, approved: true, via: "click" },
      { ...answer, approved: false, via: "voice" },
    ]);
    // Asked a third time and left open. The end of its stage must take away both card and
    // question, without ending the edit.
    lane.onJobEvent(event);
    lane.onJobEvent({ type: "stage-done", jobId: "job-1", stageId: "export" });
    expect([lane.frontCard(), lane.questions()]).toEqual([null, []]);
    expect(lane.status(runId)).toMatchObject({ state: "running" });
  });

  test.each<[Omit<JobEnd, "jobId">, string, string]>([
    [{ type: "job-failed", code: "network_error" }, "failed", "there's no internet connection"],
    [{ type: "job-failed", code: "x", reason: "stack trace" }, "failed", "I couldn't finish Talk."],
    [{ type: "job-stopped", reason: "credits_exhausted" }, "stopped", "credits are used up"],
  ])("ends with its job at %j", async (event, state, line) => {
    const { lane, said, stateOf, started } = scriptLane(folder);
    const runId = await started();
    lane.onJobEvent({ jobId: "job-1", ...event });
    expect(stateOf(runId)).toBe(state);
    // For the unknown code, the full stop right after the name shows that the raw reason is not
    // read out.
    expect(said.at(-1)).toContain(line);
  });

  test.each<[Omit<JobEnd, "jobId">, string]>([
    [{ type: "job-failed", code: "network_error" }, "There’s no internet connection."],
    [{ type: "job-stopped", reason: "credits_exhausted" }, "This month’s credits are used up."],
    [{ type: "job-stopped", reason: "budget" }, "It stopped part-way."],
  ])("can be carried on from its card after %j, which says why", async (event, why) => {
    const { lane, shown, stateOf, namesOf, started } = scriptLane(folder);
    const runId = await started();
    lane.onJobEvent({ jobId: "job-1", ...event });
    expect(lane.frontCard()).toEqual({ kind: "carry-on", runId });
    expect(shown.at(-1)?.text).toContain(`${why} What was done is kept.`);
    // Both calls are made before either has finished, as with a tap and a spoken word at once.
    // Only one may reach the job.
    await Promise.all([lane.cardAction("video-carry-on"), lane.resume(runId, { via: "click" })]);
    expect(namesOf("resume")).toHaveLength(1);
    expect(stateOf(runId)).toBe("running");
    // The job ends the same way again after it was resumed, and the card has to come back so that
    // it can be turned down.
    lane.onJobEvent({ jobId: "job-1", ...event });
    await lane.cardAction("video-carry-stop");
    expect(lane.frontCard()).toBeNull();
  });

  test("leaves no notice behind its card, which would come up once the edit goes on", async () => {
    const { lane, deps, started } = scriptLane(folder);
    await started();
    const notices: string[] = [];
    // Uses the real line speaker, with a voice that reports each line as not heard, the case in
    // which a notice could be left.
    deps.say = createLineSpeaker({
      sayOrShow: () => ({ heard: false }),
      ttsWillSpeak: () => true,
      isTaken: () => true,
      // Reads the lane's own front card, so the result depends on the card being up by the time
      // the line is spoken.
      isAskedOnCard: () => lane.frontCard() !== null,
      notice: (line) => void notices.push(line),
    });
    lane.onJobEvent({ type: "job-failed", jobId: "job-1", code: "credits_exhausted" });
    expect([lane.frontCard()?.kind, notices]).toEqual(["carry-on", []]);
  });

  test("is stopped once, and says so once", async () => {
    const { lane, said, stateOf, started } = scriptLane(folder);
    const runId = await started();
    await lane.stop(runId, { via: "click" });
    expect(stateOf(runId)).toBe("stopping");
    lane.onJobEvent({ type: "job-stopped", jobId: "job-1", reason: "stopped" });
    expect(lane.status(runId)).toMatchObject({ state: "stopped", reason: "stopped" });
    // Counts over the whole run, so it doesn't matter whether the line comes with the tap or with
    // the job's event.
    expect(said.filter((line) => line.includes("stopped"))).toHaveLength(1);
  });
});

test("a tap counts only for the card on screen", async () => {
  const { lane, shown, asked } = scriptLane(folder);
  expect(await lane.cardAction("video-start")).toBe(false);
  await asked();
  const ids = shown.at(-1)?.ids ?? [];
  // Works only because the price card has more than one action; a single id reversed would be the
  // same list.
  expect(lane.cardSeen(ids.toReversed())).toBe(false);
  expect(lane.cardSeen(ids)).toBe(true);
});

test("Moxel shows that a chosen recording is being looked at, until its plan is on screen", async () => {
  const { deps, asked } = scriptLane(folder);
  const work: unknown[] = [];
  // Null means that nothing is shown as under way.
  deps.showWork = (line) => work.push(line);
  const { intake } = deps;
  deps.intake = async (request) => {
    request.onReading?.(false); // the file panel
    request.onReading?.(true);
    work.push("read");
    return intake(request);
  };
  // Kept before it is replaced, so that the wrapper calls the original and not itself.
  const planVideo = deps.jobs.planVideo;
  deps.jobs.planVideo = async (plan) => (work.push("priced"), planVideo(plan));
  await asked();
  const looking = "Looking at the recording";
  // Equal neighbours are dropped, so showing the same line twice is allowed. What counts is the
  // order: the line is up before and after both reading and pricing, and gone at the end.
  expect(work.filter((line, at) => line !== work[at - 1])).toEqual([
    null,
    looking,
    "read",
    looking,
    "priced",
    looking,
    null,
  ]);
});

test("a page that loads before the saved edits are read can wait for them", async () => {
  const { deps, asked } = scriptLane(folder);
  const runId = await asked();
  await new Promise(setImmediate); // the last save
  // A second lane on the same store, as after a restart: it knows no runs until it reads them.
  const lane = createEditingLane(deps);
  // Asked before any read has begun, so this wait hangs on the first read and not on one under
  // way.
  const listed = lane.runsRead().then(() => lane.list());
  void lane.recoverOnLaunch();
  expect(await listed).toMatchObject([{ runId }]);
  const home = deps.store.here();
  // A new object with the same contents: the account counts as changed, yet the same saved run can
  // be expected.
  deps.store.here = () => ({ ...home }); // another account's
  // Not awaited on purpose: runsRead has to wait for this read by itself.
  void lane.accountChanged();
  await lane.runsRead();
  expect(lane.list()).toMatchObject([{ runId }]);
});
