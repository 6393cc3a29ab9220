import { rmSync, writeFileSync } from "node:fs";
import { describe, expect, test, vi } from "vitest";
import { createFinalCut, type FinalCutState } from "#dev/editors/final-cut.ts";
import { plannedJob, scriptLane } from "#dev/test-kit/video/editing-lane.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { VT_TOLD } from "#page/app/team-moxel/video-edits/errors.ts";
import { LINES_HI, LINES_HI_LATN } from "#main/editing/cards/index.ts";
import { createLineSpeaker } from "#main/main-impl/video/line-speaker.ts";
import type { JobEnd } from "#main/jobs/runner/types.ts";
import type { FileStore } from "#main/jobs/store/file-store.ts";
import { createEditingLane } from "./index.ts";
import { planHash } from "./plan/plan-hash.ts";

const folder = testFolder();
const setUp = (options?: { spoken?: boolean }) => scriptLane(folder, options);

describe("an edit", () => {
  test("is priced on a card and aloud, and starts for a yes to exactly that price", async () => {
    const { lane, said, shown, namesOf, asked, stateOf, saved } = setUp();
    const runId = await asked();
    expect(shown.at(-1)?.text).toContain("Cost: about 73 credits, 169 at most");
    expect(said.at(-1)).toContain("costs about 73 credits, 169 at most. Shall I start?");
    expect(stateOf(runId)).toBe("awaiting-approval");

    const other = await lane.approve({ runId, via: "voice", plan_hash: "0".repeat(64) });
    expect(other).toEqual({ ok: false, error: "other-plan" });
    expect(namesOf("start")).toEqual([]);

    expect(await lane.cardAction("video-start")).toBe(true);
    expect(stateOf(runId)).toBe("running");
    expect(namesOf("start")).toEqual([{ jobId: "job-1", approve: { via: "click", credits: 56 } }]);
    await new Promise(setImmediate); // the last save
    expect(saved.get(runId)).toMatchObject({ state: "running", approval: { credits: 56 } });
  });

  test("whose price has a fraction is approved at the next whole number", async () => {
    const { lane, answers, asked, namesOf } = setUp();
    answers["plan"] = { ...answers["plan"], estimate: { budget: 12.4 } };
    await asked();
    await lane.cardAction("video-start");
    expect(namesOf("start")).toMatchObject([{ approve: { credits: 13 } }]);
  });

  test("that waits for its yes is never replaced by a new request", async () => {
    const { lane, namesOf, asked } = setUp();
    const runId = await asked();
    const again = await lane.enter({ entry: "voice", text: "edit another one" });
    expect(again).toMatchObject({ ok: false, why: "plan-waiting" });
    expect(namesOf("plan")).toHaveLength(1);
    lane.decline(runId);
    await expect(asked()).resolves.not.toBe(runId);
  });

  test("takes what is wished for into its plan, before and after “Change”", async () => {
    const { lane, said, namesOf, asked, clock } = setUp();
    await asked();
    const wish = (words: string) => lane.turn(words, { heldSince: clock.now() });
    expect(await wish("add a paragraph about the boats")).toMatchObject({ handled: false });
    expect(namesOf("plan")).toHaveLength(1);
    expect(await wish("oh, and no captions please")).toMatchObject({ handled: true });
    expect(namesOf("plan").at(-1)).toMatchObject({ captions: { burn: false } });
    expect(said.at(-1)).toContain("Shall I start?");

    await lane.cardAction("video-change");
    expect(lane.context({ heldSince: clock.now() }).changing).toBe(true);
    expect(await wish("what's the weather?")).toMatchObject({ handled: false });
    expect(await wish("make my other video shorter")).toMatchObject({ handled: false });
    expect(await wish("the captions are ugly")).toMatchObject({ handled: true });
    expect(namesOf("plan").at(-1)).toMatchObject({
      file: folder("Talk.mov"),
      request: "edit this with bold captions. oh, and no captions please. the captions are ugly",
    });
  });

  test("hears its job's first events after it has started", async () => {
    const { lane, deps, asked } = setUp();
    const runId = await asked();
    deps.jobs.start = () => {
      lane.onJobEvent({ type: "job-start", jobId: "job-1", total: 2, done: 0 });
      return Promise.resolve({ ok: true, jobId: "job-1" });
    };
    await lane.cardAction("video-start");
    expect(lane.status(runId)).toMatchObject({ state: "running", progress: { total: 2, done: 0 } });
  });

  test("that is stopped while its start is answered does not run on", async () => {
    const { lane, deps, asked, namesOf, stateOf } = setUp();
    const runId = await asked();
    deps.jobs.start = async () => {
      await lane.stop(runId, { via: "click" });
      return { ok: true, jobId: "job-1" };
    };
    await lane.cardAction("video-start");
    expect(stateOf(runId)).toBe("stopped");
    expect(namesOf("stop")).toEqual(["job-1"]);
  });

  test("that is stopped while it is priced says nothing more", async () => {
    const { lane, deps, said } = setUp();
    deps.jobs.planVideo = async () => {
      await lane.stop(String(lane.list()[0]?.["runId"]), { via: "voice" });
      return { ok: false, error: "No connection." };
    };
    const entered = await lane.enter({ entry: "voice", text: "edit this" });
    expect(entered).toEqual({ ok: false, why: "stopped", line: "" });
    expect(said).toEqual(["Okay, I've stopped the edit."]);
  });

  test("without a folder for its files tells why it ended", async () => {
    const { lane, deps, said } = setUp();
    const { flags, intake } = deps;
    deps.flags = () => ({ ...flags(), outRoot: null });
    deps.intake = async (asked) => ({ ...(await intake(asked)), file: folder("gone", "Talk.mov") });
    await lane.enter({ entry: "voice", text: "edit this" });
    expect(said).toEqual(["I couldn't finish Talk: its files couldn't be saved in their folder."]);
  });

  test("asks before it spends more, and says the amount", async () => {
    const { lane, said, asked, stateOf, namesOf } = setUp();
    const runId = await asked();
    await lane.cardAction("video-start");
    lane.onJobEvent({ type: "budget-question", jobId: "job-1", spent: 10.4, needed: 5 });
    expect(stateOf(runId)).toBe("budget");
    expect(said.at(-1)).toBe("Talk needs 18 more credits to finish. Shall I go on?");
    expect(lane.status(runId)).toMatchObject({ more: 6 });
    await lane.budgetAnswer({ runId, yes: true, via: "voice" });
    expect(namesOf("budget")).toEqual([
      { jobId: "job-1", approved: true, via: "voice", credits: 16 },
    ]);
    expect(stateOf(runId)).toBe("running");

    lane.onJobEvent({ type: "budget-question", jobId: "job-1", spent: 16 });
    const unknown = await lane.budgetAnswer({ runId, yes: true, via: "click" });
    expect(unknown).toEqual({ ok: false, error: "no-credits" });
  });

  test("hands on the answer to its job's question, from the card or spoken", async () => {
    const { lane, shown, asked, namesOf, clock } = setUp();
    const runId = await asked();
    await lane.cardAction("video-start");
    const stageId = "export";
    const question = { id: "q-1", ask: "Take out “Ahoy” as well?", why: "Its part goes.", stageId };
    const event = { type: "stage-asking", jobId: "job-1", stageId, question } as const;
    lane.onJobEvent(event);
    expect(shown.at(-1)?.text).toContain("Take out “Ahoy” as well?");
    await lane.cardAction("video-confirm-yes");
    expect(lane.frontCard()).toBeNull();
    lane.onJobEvent(event);
    await clock.advance(1000);
    await lane.answer("okay", { heldSince: clock.now() }); // may be meant for something else
    await lane.answer("no", { heldSince: clock.now() });
    const answer = { jobId: "job-1", askId: "q-1" };
    expect(namesOf("confirm")).toEqual([
      { ...answer, approved: true, via: "click" },
      { ...answer, approved: false, via: "voice" },
    ]);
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
    const { lane, said, asked, stateOf } = setUp();
    const runId = await asked();
    await lane.cardAction("video-start");
    lane.onJobEvent({ jobId: "job-1", ...event });
    expect(stateOf(runId)).toBe(state);
    expect(said.at(-1)).toContain(line);
  });

  test.each<[Omit<JobEnd, "jobId">, string]>([
    [{ type: "job-failed", code: "network_error" }, "There’s no internet connection."],
    [{ type: "job-stopped", reason: "credits_exhausted" }, "This month’s credits are used up."],
    [{ type: "job-stopped", reason: "budget" }, "It stopped part-way."],
  ])("can be carried on from its card after %j, which says why", async (event, why) => {
    const { lane, shown, asked, stateOf, namesOf } = setUp();
    const runId = await asked();
    await lane.cardAction("video-start");
    lane.onJobEvent({ jobId: "job-1", ...event });
    expect(lane.frontCard()).toEqual({ kind: "carry-on", runId });
    expect(shown.at(-1)?.text).toContain(`${why} What was done is kept.`);
    await Promise.all([lane.cardAction("video-carry-on"), lane.resume(runId, { via: "click" })]);
    expect(namesOf("resume")).toHaveLength(1);
    expect(stateOf(runId)).toBe("running");
    lane.onJobEvent({ jobId: "job-1", ...event });
    await lane.cardAction("video-carry-stop");
    expect(lane.frontCard()).toBeNull();
  });

  test("leaves no notice behind its card, which would come up once the edit goes on", async () => {
    const { lane, deps, asked } = setUp();
    await asked();
    await lane.cardAction("video-start");
    const notices: string[] = [];
    deps.say = createLineSpeaker({
      sayOrShow: () => ({ heard: false }),
      ttsWillSpeak: () => true,
      isTaken: () => true,
      isAskedOnCard: () => lane.frontCard() !== null,
      notice: (line) => void notices.push(line),
    });
    lane.onJobEvent({ type: "job-failed", jobId: "job-1", code: "credits_exhausted" });
    expect([lane.frontCard()?.kind, notices]).toEqual(["carry-on", []]);
  });

  test("is stopped once, and says so once", async () => {
    const { lane, said, asked, stateOf } = setUp();
    const runId = await asked();
    await lane.cardAction("video-start");
    await lane.stop(runId, { via: "click" });
    expect(stateOf(runId)).toBe("stopping");
    lane.onJobEvent({ type: "job-stopped", jobId: "job-1", reason: "stopped" });
    expect(lane.status(runId)).toMatchObject({ state: "stopped", reason: "stopped" });
    expect(said.filter((line) => line.includes("stopped"))).toHaveLength(1);
  });
});

test("a finished edit stays a file in its folder, which opens in its editor", async () => {
  const { lane, said, shown, answers, opened, asked, stateOf } = setUp();
  const runId = await asked();
  await lane.cardAction("video-start");
  const file = folder("Edits", "Talk", "Talk (Ottervale r1).fcpxml");
  const format = '<format id="r1" frameDuration="1/25s"/>';
  writeFileSync(
    file,
    `${format}<project name="Talk"><sequence format="r1" duration="9s"/></project>`,
  );
  answers["status"] = { ok: true, job: { files: [folder("elsewhere.fcpxml"), file] } };
  lane.onJobEvent({ type: "job-done", jobId: "job-1", spent: 20 });
  await vi.waitFor(() => expect(stateOf(runId)).toBe("delivered"));
  expect(said.at(-1)).toBe("Your edit is ready in the Talk folder.");
  expect(shown.at(-1)?.text).toContain("“Talk” in the Talk folder");
  await lane.cardAction("video-open-project");
  expect(opened).toEqual([file, "finalcut"]);
});

test("a finished edit says what of it failed", async () => {
  const { lane, said, answers, asked, stateOf } = setUp();
  const runId = await asked();
  await lane.cardAction("video-start");
  const stages = ["listen", "draft", "captions"].map((id) => ({
    id,
    status: id === "draft" ? "done" : "failed",
  }));
  answers["status"] = {
    ok: true,
    job: { files: [folder("Edits", "Talk", "Talk.fcpxml")], stages },
  };
  lane.onJobEvent({ type: "job-done", jobId: "job-1", spent: 20 });
  await vi.waitFor(() => expect(stateOf(runId)).toBe("delivered-with-gaps"));
  expect(said.at(-1)).toContain(
    "I couldn’t hear the recording, so its words weren’t used; the captions couldn’t be made",
  );
});

test("a finished edit whose job can't be read now is delivered once it is carried on", async () => {
  const { lane, answers, asked, said, stateOf } = setUp();
  const runId = await asked();
  await lane.cardAction("video-start");
  answers["status"] = { ok: false, error: "no job with that id" };
  lane.onJobEvent({ type: "job-done", jobId: "job-1" });
  await vi.waitFor(() => expect(lane.frontCard()).toEqual({ kind: "carry-on", runId }));
  expect(said).not.toContain("I couldn't carry on with that edit.");
  await lane.cardAction("video-carry-on");
  await vi.waitFor(() => expect(lane.frontCard()).toEqual({ kind: "carry-on", runId }));
  expect(said).toContain("I couldn't carry on with that edit.");
  answers["status"] = { ok: true, job: { files: [] } };
  await lane.cardAction("video-carry-on");
  await vi.waitFor(() => expect(stateOf(runId)).toBe("delivered-with-gaps"));
});

test("an edit whose delivery breaks off is still told as finished", async () => {
  const { lane, deps, asked, stateOf } = setUp();
  const runId = await asked();
  await lane.cardAction("video-start");
  deps.jobs.status = async () => ({ ok: true, job: Object.create(null, { files: { get: fail } }) });
  lane.onJobEvent({ type: "job-done", jobId: "job-1" });
  await vi.waitFor(() => expect(stateOf(runId)).toBe("delivered-with-gaps"));
  function fail(): never {
    throw new Error("unexpected");
  }
});

describe("with Final Cut Pro", () => {
  async function delivered(given: Partial<FinalCutState> = {}) {
    const rig = setUp();
    const library = folder("Movies", "Films.fcpbundle");
    const { apps, state } = createFinalCut(folder(), { emptyReads: 0, ...given });
    const found = await rig.deps.intake({ text: "" });
    Object.assign(rig.deps, { finalCut: { apps }, intake: async () => ({ ...found, library }) });
    const runId = await rig.asked();
    await rig.lane.cardAction("video-start");
    const file = folder("Edits", "Talk", "Talk (Ottervale r1).fcpxml");
    writeFileSync(
      file,
      `<fcpxml version="1.11"><resources><format id="r1" frameDuration="1/25s"/></resources><library>
      <event name="Ottervale"><project name="Talk"><sequence format="r1" duration="9s"><spine/></sequence>
      </project></event></library></fcpxml>`,
    );
    rig.answers["status"] = { ok: true, job: { files: [file] } };
    rig.lane.onJobEvent({ type: "job-done", jobId: "job-1", spent: 20 });
    const reaches = (end: string) => vi.waitFor(() => expect(rig.stateOf(runId)).toBe(end));
    await reaches("waiting-for-you");
    return { ...rig, runId, state, reaches };
  }

  test("an edit goes into the library after a yes, and only then", async () => {
    const { lane, said, shown, state, reaches } = await delivered();
    expect(said.at(-1)).toBe("Your edit is ready. Shall I add “Talk” to Films?");
    expect(shown.at(-1)?.text).toContain("Add your edit to your Films library?");
    expect(state.libraries[0]?.events).toEqual([]);
    await lane.turn("how's my edit going?", {});
    expect(said.at(-1)).toBe("“Talk” is ready to add to Final Cut Pro.");
    await lane.cardAction("video-import-yes");
    await reaches("delivered");
    expect(state.libraries[0]?.events).toMatchObject([{ projects: [{ name: "Talk" }] }]);
    expect(said.at(-1)).toBe("“Talk” is in Films.");
  });

  test("a no leaves it in its folder", async () => {
    const { lane, said, state, reaches } = await delivered();
    await lane.cardAction("video-import-no");
    await reaches("delivered");
    expect(state.running).toBe(false);
    expect(said.at(-1)).toContain("Your edit is in the Talk folder.");
  });

  test("a movie is still offered when the app quit while the edit was added", async () => {
    const { deps, runId, saved, shown, lane: before, reaches } = await delivered();
    await before.cardAction("video-import-yes");
    await reaches("delivered");
    await new Promise(setImmediate); // the last save
    const run = saved.get(runId);
    const sent = { ...(run?.["delivery"] as object), import: { status: "sent", via: "click" } };
    Object.assign(run ?? {}, { state: "interrupted", exportStep: "operator", delivery: sent });
    const lane = createEditingLane(deps);
    await lane.recoverOnLaunch();
    await lane.resume(runId, { via: "click" });
    await vi.waitFor(() => expect(shown.at(-1)?.ids).toContain("video-export-yes"));
  });

  test("a project that isn't the edit is told as a gap", async () => {
    const { lane, said, clock, runId, stateOf } = await delivered({ framesOff: 5 });
    await lane.cardAction("video-import-yes");
    await vi.waitFor(async () => {
      await clock.advance(10_000);
      expect(stateOf(runId)).toBe("delivered-with-gaps");
    });
    expect(said.at(-1)).toContain("adding the edit didn’t work");
  });
});

test("a question that was cut off can't be answered aloud", async () => {
  const { lane, hearLines, asked } = setUp();
  let finish: (heard: boolean) => void = () => {};
  hearLines(new Promise((resolve) => (finish = resolve)));
  await asked();
  expect(lane.questions()).toMatchObject([{ kind: "start", heard: false }]);
  finish(false);
  await Promise.resolve();
  await new Promise(setImmediate);
  expect(lane.questions()).toEqual([]);
});

describe("a spoken turn", () => {
  test("answers only a question that was heard before the hold", async () => {
    const { lane, clock, asked, stateOf } = setUp();
    const before = clock.now();
    await clock.advance(1000);
    const runId = await asked();
    expect(await lane.answer("yes", { heldSince: before })).toEqual({ handled: false });
    expect(lane.overlapped({ heldSince: clock.now() })).toMatchObject({ kind: "start" });
    await clock.advance(1000);
    expect(await lane.answer("okay", { heldSince: clock.now() })).toEqual({ handled: false });
    expect(await lane.turn("yes, go ahead", { heldSince: clock.now() })).toEqual({
      handled: true,
      kind: "answer",
    });
    expect(stateOf(runId)).toBe("running");
  });

  test.each([
    { name: "starts a plan that was on screen", words: "Start the edit", ends: "running" },
    { name: "declines it", words: "Don't start the edit", ends: "stopped" },
    { name: "must name the edit", words: "Yes", ends: "awaiting-approval" },
    {
      name: "does not count for a card that came up meanwhile",
      words: "Start the edit",
      heldFor: 2000,
      ends: "awaiting-approval",
    },
  ])("without a spoken question $name", async ({ words, heldFor = 0, ends }) => {
    const { lane, clock, asked, shown, stateOf } = setUp({ spoken: false });
    const runId = await asked();
    lane.cardSeen(shown.at(-1)?.ids ?? []);
    await clock.advance(1000);
    const { handled } = await lane.turn(words, { heldSince: clock.now() - heldFor });
    expect(handled).toBe(words !== "Yes");
    // Routing may still take the words for a request to the video team.
    if (heldFor > 0) await lane.enter({ entry: "voice", text: words });
    expect(stateOf(runId)).toBe(ends);
  });

  test.each([
    ["Yes, start it.", true],
    ["Okay, begin!", true],
    ["Start the timer.", false],
    ["Go ahead.", false],
  ])(
    "%j, said to a plan whose question has passed, is told what starts it: %s",
    async (words, told) => {
      const { lane, clock, said, asked, shown, stateOf } = setUp();
      const runId = await asked();
      lane.cardSeen(shown.at(-1)?.ids ?? []);
      await clock.advance(1000);
      lane.forgo({ heldSince: clock.now() });
      expect((await lane.turn(words, { heldSince: clock.now() })).handled).toBe(told);
      expect(said.at(-1)?.includes("Say “start the edit” to start it.")).toBe(told);
      expect(stateOf(runId)).toBe("awaiting-approval");
    },
  );

  test("has one chance, and the card stays", async () => {
    const { lane, clock, asked, shown } = setUp();
    await asked();
    await clock.advance(1000);
    lane.forgo({ heldSince: clock.now() });
    expect(lane.questions()).toEqual([]);
    expect(lane.cardSeen(shown.at(-1)?.ids ?? [])).toBe(true);
  });

  test("about the edit in hand stops it or asks after it, and never starts another", async () => {
    const { lane, said, asked, stateOf, namesOf } = setUp();
    const runId = await asked();
    await lane.cardAction("video-start");
    await lane.turn("how's my edit going?", {});
    expect(said.at(-1)).toBe("Editing Talk.");
    expect(await lane.enter({ entry: "voice", text: "start the edit" })).toMatchObject({
      why: "run-word",
    });
    expect(namesOf("plan")).toHaveLength(1);
    await lane.turn("stop it", {});
    expect(stateOf(runId)).toBe("stopping");
    expect(said.at(-1)).toBe("Okay, I've stopped the edit.");
  });

  test("that asks after an edit is answered at every stage, in the language of the words", async () => {
    const { lane, deps, said, asked } = setUp();
    const answerTo = async (language: string) => {
      await lane.turn("how's my edit going?", { language });
      return said.at(-1);
    };
    const { planVideo } = deps.jobs;
    let whilePlanned: string | undefined;
    deps.jobs.planVideo = async (params) => {
      whilePlanned = await answerTo("en");
      return planVideo(params);
    };
    await asked();
    expect(whilePlanned).toBe("The plan is nearly there.");
    expect(await answerTo("en")).toContain("The plan for Talk is on screen.");
    await lane.cardAction("video-start");
    expect(await answerTo("hi")).toBe(LINES_HI.underWay("Editing Talk"));
    await lane.turn("stop the edit", { language: "hi-Latn" });
    expect(said.at(-1)).toBe(LINES_HI_LATN.stopped);
    expect(await answerTo("en")).toBe("Okay, I've stopped the edit.");
    await lane.turn("stop the edit", { language: "hi" });
    expect(said.at(-1)).toBe(LINES_HI.stopped);
  });

  test.each([
    ["Scrap the edit.", "stopping"],
    ["Stop the edit, I don't like it.", "stopping"],
    ["End the edit with a fade.", "running"],
  ])("%j leaves a running edit %s", async (words, state) => {
    const { lane, asked, stateOf } = setUp();
    const runId = await asked();
    await lane.cardAction("video-start");
    expect(await lane.turn(words, {})).toMatchObject({ handled: state === "stopping" });
    expect(stateOf(runId)).toBe(state);
  });

  test("that was typed asks how far the edit is, unless something else may be meant", async () => {
    const { lane, said, asked } = setUp();
    await asked();
    const ask = async (options = {}) =>
      (await lane.typedCommand("How far are you?", options)).handled;
    expect(await ask()).toBe(false); // nothing is under way
    await lane.cardAction("video-start");
    expect(await ask({ mustName: true })).toBe(false);
    expect(await ask()).toBe(true);
    expect(said.at(-1)).toBe("Editing Talk.");
  });

  test("that was typed stops an edit, and starts none", async () => {
    const { lane, asked, shown, stateOf } = setUp();
    const runId = await asked();
    lane.cardSeen(shown.at(-1)?.ids ?? []);
    expect(await lane.typedCommand("start the edit")).toEqual({ handled: true });
    expect(stateOf(runId)).toBe("awaiting-approval");
    expect(await lane.typedCommand("scrap the edit")).toEqual({ handled: true });
    expect(stateOf(runId)).toBe("stopped");
  });
});

test("a tap counts only for the card on screen", async () => {
  const { lane, shown, asked } = setUp();
  expect(await lane.cardAction("video-start")).toBe(false);
  await asked();
  const ids = shown.at(-1)?.ids ?? [];
  expect(lane.cardSeen(ids.toReversed())).toBe(false);
  expect(lane.cardSeen(ids)).toBe(true);
});

describe("after a restart", () => {
  const restarted = async (first: ReturnType<typeof setUp>) => {
    await new Promise(setImmediate); // the last save
    const lane = createEditingLane(first.deps);
    return { lane, ...(await lane.recoverOnLaunch()) };
  };

  test("a running edit is offered, and carried on only by a yes", async () => {
    const first = setUp();
    const runId = await first.asked();
    await first.lane.cardAction("video-start");
    const { lane, interrupted } = await restarted(first);
    expect(interrupted).toEqual([runId]);
    expect(first.said.at(-1)).toBe("Talk stopped part-way. Shall I carry on with it?");
    expect(first.namesOf("resume")).toEqual([]);
    expect(first.removed).toEqual(["job-gone"]);
    await lane.disable(); // switched off in Settings
    expect([lane.frontCard(), lane.questions()]).toEqual([null, []]);
    expect(await lane.resume(runId, { via: "voice" })).toEqual({ ok: true, state: "running" });
  });

  test("an edit waits until its recording is back", async () => {
    const first = setUp();
    const runId = await first.asked();
    await first.lane.cardAction("video-start");
    const { lane } = await restarted(first);
    const file = folder("Talk.mov");
    rmSync(file);
    const answer = await lane.resume(runId, { via: "click" });
    expect(!answer.ok && VT_TOLD.has(answer.error)).toBe(true); // the page doesn't say it again
    expect(first.said.at(-1)).toMatch(/^I can't find Talk where it was/);
    expect(first.shown.at(-1)?.text).toContain("\nI can't find Talk where it was"); // for a user who can't hear it
    expect(first.namesOf("resume")).toEqual([]);
    expect(lane.frontCard()).toEqual({ kind: "carry-on", runId });
    writeFileSync(file, "x");
    expect(await lane.resume(runId, { via: "click" })).toMatchObject({ ok: true });
  });

  test.each<{ name: string; arrange: (rig: ReturnType<typeof setUp>) => void }>([
    {
      name: "an edit can't be opened",
      arrange: ({ deps }) => (deps.store.here().load = async () => null),
    },
    {
      name: "an edit didn't open at an earlier start",
      arrange: ({ deps }) => (deps.store.hasSetAside = () => true),
    },
    {
      name: "another account signs in meanwhile",
      arrange({ deps }) {
        const home = deps.store.here();
        home.list = async () => {
          deps.store.here = () => ({ ...home });
          return [];
        };
      },
    },
  ])("no version goes while $name", async ({ arrange }) => {
    const first = setUp();
    await first.asked();
    await new Promise(setImmediate);
    arrange(first);
    await restarted(first);
    expect(first.removed).toEqual([]);
  });

  test("an edit whose job had ended is delivered, and not run again", async () => {
    const first = setUp();
    const runId = await first.asked();
    await first.lane.cardAction("video-start");
    first.answers["status"] = { ok: true, job: { status: "done", files: [] } };
    first.answers["resume"] = { ok: false, error: "that job is finished" };
    const { lane } = await restarted(first);
    await lane.cardAction("video-carry-on");
    await vi.waitFor(() => expect(lane.status(runId)?.["state"]).toBe("delivered-with-gaps"));
  });

  test("an edit that is put off is still there to be carried on", async () => {
    const first = setUp();
    const runId = await first.asked();
    await first.lane.cardAction("video-start");
    const { lane } = await restarted(first);
    expect(await lane.turn("Not now.", {})).toMatchObject({ handled: true });
    expect(first.said.at(-1)).toContain("Say “carry on with the edit”");
    expect(await lane.resume(runId, { via: "voice" })).toEqual({ ok: true, state: "running" });
  });

  test.each<Omit<JobEnd, "jobId">>([
    { type: "job-failed", code: "network_error" },
    { type: "job-stopped", reason: "credits_exhausted" },
  ])("an edit that ended with %j is offered until the user answers", async (event) => {
    const first = setUp();
    const runId = await first.asked();
    await first.lane.cardAction("video-start");
    first.lane.onJobEvent({ jobId: "job-1", ...event });
    first.said.length = 0;
    await restarted(first);
    const second = await restarted(first); // the app quit before the answer
    const question = "Talk stopped part-way. Shall I carry on with it?";
    expect(first.said).toEqual([question, question]);
    expect(second.lane.frontCard()).toEqual({ kind: "carry-on", runId });
    expect(first.namesOf("resume")).toEqual([]);

    await second.lane.cardAction("video-carry-on");
    expect(first.namesOf("resume")).toEqual([{ jobId: "job-1", via: "click" }]);
    const third = await restarted(first); // this time in the middle of the job
    await third.lane.cardAction("video-carry-stop");
    expect((await restarted(first)).lane.frontCard()).toBeNull();
    expect([first.namesOf("plan").length, first.namesOf("start").length]).toEqual([1, 1]);
  });

  test("a failed edit that was turned down is not offered, and can still be carried on", async () => {
    const first = setUp();
    const runId = await first.asked();
    await first.lane.cardAction("video-start");
    first.lane.onJobEvent({ type: "job-failed", jobId: "job-1", code: "network_error" });
    await first.lane.cardAction("video-carry-stop");
    const { lane } = await restarted(first);
    await lane.disable();
    lane.enable();
    expect([lane.frontCard(), lane.questions()]).toEqual([null, []]);
    expect(await lane.resume(runId, { via: "click" })).toEqual({ ok: true, state: "running" });
    lane.onJobEvent({ type: "job-failed", jobId: "job-1", code: "network_error" });
    expect((await restarted(first)).lane.frontCard()).toEqual({ kind: "carry-on", runId });
  });

  test.each<{ name: string; end: (rig: ReturnType<typeof setUp>, runId: string) => unknown }>([
    {
      name: "was finished",
      async end({ lane, answers, stateOf }, runId) {
        answers["status"] = { ok: true, job: { files: [] } };
        lane.onJobEvent({ type: "job-done", jobId: "job-1" });
        await vi.waitFor(() => expect(stateOf(runId)).toBe("delivered-with-gaps"));
      },
    },
    {
      name: "the user stopped",
      async end({ lane }, runId) {
        await lane.stop(runId, { via: "click" });
        lane.onJobEvent({ type: "job-stopped", jobId: "job-1", reason: "stopped" });
      },
    },
    {
      name: "was to cost more than the user wanted",
      async end({ lane }) {
        lane.onJobEvent({ type: "budget-question", jobId: "job-1", spent: 10, needed: 5 });
        await lane.cardAction("video-budget-no");
        lane.onJobEvent({ type: "job-stopped", jobId: "job-1", reason: "budget" });
      },
    },
  ])("an edit that $name is not offered", async ({ end }) => {
    const first = setUp();
    const runId = await first.asked();
    await first.lane.cardAction("video-start");
    await end(first, runId);
    expect((await restarted(first)).lane.frontCard()).toBeNull();
  });

  test("an edit that two reads find is the same one", async () => {
    const first = setUp();
    await first.asked();
    await first.lane.cardAction("video-start");
    await new Promise(setImmediate);
    const lane = createEditingLane(first.deps);
    first.sent.length = 0;
    await Promise.all([lane.recoverOnLaunch(), lane.recoverOnLaunch()]);
    expect(first.sent).toMatchObject([{ type: "state", state: "interrupted" }]);
  });

  test("an edit without its yes has ended", async () => {
    const first = setUp();
    const runId = await first.asked();
    const { lane, interrupted } = await restarted(first);
    expect(interrupted).toEqual([]);
    expect(lane.status(runId)).toMatchObject({ state: "stopped", reason: "quit" });
  });
});

test("video editing that is switched off in Settings stops every edit, and says so once", async () => {
  const { lane, said, namesOf, asked, deps } = setUp();
  deps.jobs.planVideo = async () => plannedJob(`job-${lane.list().length}`);
  await asked();
  await lane.cardAction("video-start");
  await asked();
  said.length = 0;
  expect(await lane.disable()).toEqual({ ok: true, stopped: 2 });
  expect(lane.list()).toMatchObject([{ state: "stopped" }, { state: "stopping" }]);
  expect([lane.frontCard(), said]).toEqual([null, ["Okay, I've stopped the edit."]]);
  expect(namesOf("stop")).toEqual(["job-1"]);
});

test("nothing begins or goes on while video editing is switched off, and the newest is offered once it is on", async () => {
  const { lane, asked, deps, shown, namesOf } = setUp();
  const runId = await asked();
  await lane.cardAction("video-start");
  const next = createEditingLane(deps);
  const flags = deps.flags();
  deps.flags = () => ({ ...flags, enabled: false });
  await next.recoverOnLaunch();
  const off = { ok: false, why: "off", line: "Video editing is switched off in Settings." };
  expect(await next.request({ entry: "desk", text: "" })).toEqual(off);
  expect(await next.revise(runId, "shorter", { via: "desk" })).toEqual(off);
  expect(await next.resume(runId, { via: "click" })).toEqual({ ok: false, error: "off" });
  expect([namesOf("plan").length, namesOf("resume"), next.frontCard()]).toEqual([1, [], null]);

  deps.flags = () => flags;
  next.enable();
  expect(next.frontCard()).toEqual({ kind: "carry-on", runId });
  expect(shown.at(-1)?.text).toContain("Talk");
});

test("Moxel shows that a chosen recording is being looked at, until its plan is on screen", async () => {
  const { deps, asked } = setUp();
  const work: unknown[] = [];
  deps.showWork = (line) => work.push(line);
  const { intake } = deps;
  deps.intake = async (request) => {
    request.onReading?.(false); // the file panel
    request.onReading?.(true);
    work.push("read");
    return intake(request);
  };
  const planVideo = deps.jobs.planVideo;
  deps.jobs.planVideo = async (plan) => (work.push("priced"), planVideo(plan));
  await asked();
  const looking = "Looking at the recording";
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
  const { deps, asked } = setUp();
  const runId = await asked();
  await new Promise(setImmediate); // the last save
  const lane = createEditingLane(deps);
  const listed = lane.runsRead().then(() => lane.list());
  void lane.recoverOnLaunch();
  expect(await listed).toMatchObject([{ runId }]);
  const home = deps.store.here();
  deps.store.here = () => ({ ...home }); // another account's
  void lane.accountChanged();
  await lane.runsRead();
  expect(lane.list()).toMatchObject([{ runId }]);
});

test("a sign-out that moves to another folder reads its edits once, and offers one", async () => {
  const first = setUp();
  await first.asked();
  await first.lane.cardAction("video-start");
  await new Promise(setImmediate); // the last save
  const lane = createEditingLane(first.deps);
  const list = vi.fn(first.deps.store.list);
  const home = { ...first.deps.store.here(), list };
  first.deps.store.here = () => home;
  first.shown.length = 0;
  await Promise.all([lane.accountChanged(), lane.accountChanged()]);
  expect(list).toHaveBeenCalledOnce();
  expect(first.shown).toMatchObject([{ text: expect.stringContaining("Talk") }]);
});

test("an account that is left without a folder of its own leaves no edits to the next user", async () => {
  const { lane, asked, deps, saved } = setUp();
  const runId = await asked();
  await lane.cardAction("video-start");
  await lane.accountChanged(); // the same folder is read again
  expect(lane.list()).toEqual([]);
  const restarted = createEditingLane(deps);
  await restarted.recoverOnLaunch();
  expect([restarted.list(), saved.get(runId)]).toMatchObject([[], { reason: "signed-out" }]);
});

test("another account never sees the last one's edits, and they stop", async () => {
  const { lane, saved, sent, namesOf, asked, deps } = setUp();
  let work: string | null = null;
  deps.showWork = (line) => (work = line);
  const runId = await asked();
  await lane.cardAction("video-start");
  expect(work).toBe("Editing Talk");
  const old = deps.store.here();
  const empty: FileStore = { ...old, list: async () => [], load: async () => null };
  deps.store.here = () => empty;
  expect(await lane.accountChanged()).toEqual({ ok: true, stopped: 1 });
  expect([lane.list(), work]).toEqual([[], null]);
  expect(sent.at(-1)).toMatchObject({ type: "state", runId, state: "idle" }); // Moxel acts it out no longer
  expect(namesOf("stop")).toEqual(["job-1"]);
  expect(saved.get(runId)).toMatchObject({ state: "stopped", reason: "signed-out" });
});

test("a paid edit that a sign-out stopped is offered once its account is back, until the user answers", async () => {
  const { lane, said, namesOf, asked, deps } = setUp();
  const runId = await asked();
  await lane.cardAction("video-start");
  const own = deps.store.here();
  const signOut = () => {
    deps.store.here = () => ({ ...own, list: async () => [], load: async () => null });
    return lane.accountChanged();
  };
  const signIn = () => {
    deps.store.here = () => own;
    return lane.accountChanged();
  };
  await signOut();
  expect(lane.frontCard()).toBeNull();
  await signIn();
  expect(said.at(-1)).toBe("Talk stopped part-way. Shall I carry on with it?");
  await lane.cardAction("video-carry-on");
  expect(lane.status(runId)).toMatchObject({ state: "running" });
  await signOut();
  await signIn();
  await lane.cardAction("video-carry-stop");
  await signOut();
  await signIn();
  expect(lane.frontCard()).toBeNull();
  expect([namesOf("start").length, namesOf("resume").length]).toEqual([1, 1]);
});

test("an edit that a sign-out stopped can still go on when its job ends only after the next sign-in", async () => {
  const { lane, asked, stateOf, deps } = setUp();
  const runId = await asked();
  await lane.cardAction("video-start");
  const own = deps.store.here();
  deps.store.here = () => ({ ...own, list: async () => [], load: async () => null });
  await lane.accountChanged();
  deps.store.here = () => own;
  await lane.accountChanged();
  lane.onJobEvent({ type: "job-stopped", jobId: "job-1", reason: "stopped" });
  await lane.cardAction("video-carry-on");
  expect(stateOf(runId)).toBe("running");
});

test("an edit that was made as its account signed out is delivered once that is back", async () => {
  const { lane, namesOf, asked, deps, answers } = setUp();
  const runId = await asked();
  await lane.cardAction("video-start");
  const own = deps.store.here();
  deps.store.here = () => ({ ...own, list: async () => [], load: async () => null });
  await lane.accountChanged();
  deps.store.here = () => own;
  answers["status"] = { ok: true, job: { status: "done", files: [] } };
  await lane.accountChanged();
  await lane.cardAction("video-carry-on");
  await vi.waitFor(() =>
    expect(lane.status(runId)).toMatchObject({ state: expect.stringMatching(/^delivered/) }),
  );
  expect(namesOf("resume")).toEqual([]); // the runner refuses to carry on a finished job
});

test("a plan's hash changes with its card, its price and its spec", () => {
  const plan = { runId: "edit-1", credits: 5, cardText: "Edit?" };
  const hashes = [
    planHash(plan),
    planHash({ ...plan, credits: 6 }),
    planHash({ ...plan, cardText: "Edit!" }),
    planHash({ ...plan, specHash: "a".repeat(64), specV: 1 }),
  ];
  expect(new Set(hashes).size).toBe(4);
  expect(planHash({ ...plan, specHash: "A".repeat(64), project: "", importStep: "" })).toBe(
    hashes[0],
  );
  expect(hashes.every((hash) => /^[0-9a-f]{64}$/.test(hash))).toBe(true);
});

test("nothing is started, and so paid for, while the recording is out of reach", async () => {
  const { lane, asked, said, shown, stateOf, namesOf } = setUp();
  const runId = await asked();
  const price = shown.at(-1)?.text.split("\n").at(-1);
  rmSync(folder("Talk.mov"));
  await lane.cardAction("video-start");
  expect(namesOf("start")).toEqual([]);
  expect(said.at(-1)).toMatch(/^I can't find Talk where it was/);

  // The plan waits for the drive, and says so to a user who can't hear it.
  expect(shown.at(-1)?.text).toContain("\nI can't find Talk where it was");
  expect(shown.at(-1)?.text).toContain(price);
  writeFileSync(folder("Talk.mov"), "x");
  expect(lane.frontCard()).toEqual({ kind: "plan", runId });
  await lane.cardAction("video-start");
  expect(stateOf(runId)).toBe("running");
});
