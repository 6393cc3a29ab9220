/*
 * Plays spoken and typed turns against a scripted lane and checks the run's state, the last line
 * said and whether the turn was handled. Every test builds its own lane, brings a run to a waiting
 * plan with `asked` or to a running edit with `started`, then speaks. Time moves only through the
 * lane's clock, since an answer counts by whether its question or card was there before the hold
 * began.
 */
import { describe, expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { scriptLane } from "#dev/test-kit/video/editing-lane.ts";
import { LINES_HI, LINES_HI_LATN } from "#main/editing/cards/index.ts";

const folder = testFolder();

describe("a spoken turn", () => {
  test("answers only a question that was heard before the hold", async () => {
    const { lane, clock, asked, stateOf } = scriptLane(folder);
    const before = clock.now();
    await clock.advance(1000);
    const runId = await asked();
    // This hold began at least 1000 ms before the question was put, so even a plain yes can't be
    // meant for it.
    expect(await lane.answer("yes", { heldSince: before })).toEqual({ handled: false });
    expect(lane.overlapped({ heldSince: clock.now() })).toMatchObject({ kind: "start" });
    await clock.advance(1000);
    // A bare "okay" is too weak a yes to spend on. It leaves the question open, which is why the
    // next words can still answer it.
    expect(await lane.answer("okay", { heldSince: clock.now() })).toEqual({ handled: false });
    expect(await lane.turn("yes, go ahead", { heldSince: clock.now() })).toEqual({
      handled: true,
      kind: "answer",
    });
    expect(stateOf(runId)).toBe("running");
  });

  // `heldFor` is how long the user had been holding when the words ended. The card is seen 1000 ms
  // earlier, so a hold of 2000 ms began 1000 ms before the card was up.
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
    const { lane, clock, asked, shown, stateOf } = scriptLane(folder, { spoken: false });
    const runId = await asked();
    lane.cardSeen(shown.at(-1)?.ids ?? []);
    await clock.advance(1000);
    const { handled } = await lane.turn(words, { heldSince: clock.now() - heldFor });
    // Handled doesn't mean started: the row with the late card is handled too, yet its plan keeps
    // waiting.
    expect(handled).toBe(words !== "Yes");
    // Routing may still take the words for a request to the video team.
    if (heldFor > 0) await lane.enter({ entry: "voice", text: words });
    expect(stateOf(runId)).toBe(ends);
  });

  // "Go ahead" lacks the start or begin that explainStart looks for. "Start the timer" has it, but
  // isn't the shape of a start command.
  test.each([
    ["Yes, start it.", true],
    ["Okay, begin!", true],
    ["Start the timer.", false],
    ["Go ahead.", false],
  ])(
    "%j, said to a plan whose question has passed, is told what starts it: %s",
    async (words, told) => {
      const { lane, clock, said, asked, shown, stateOf } = scriptLane(folder);
      const runId = await asked();
      lane.cardSeen(shown.at(-1)?.ids ?? []);
      await clock.advance(1000);
      // Drops the question but leaves the card up, so the words can no longer count as its answer.
      lane.forgo({ heldSince: clock.now() });
      expect((await lane.turn(words, { heldSince: clock.now() })).handled).toBe(told);
      expect(said.at(-1)?.includes("Say “start the edit” to start it.")).toBe(told);
      expect(stateOf(runId)).toBe("awaiting-approval");
    },
  );

  test("has one chance, and the card stays", async () => {
    const { lane, clock, asked, shown } = scriptLane(folder);
    await asked();
    await clock.advance(1000);
    lane.forgo({ heldSince: clock.now() });
    expect(lane.questions()).toEqual([]);
    expect(lane.cardSeen(shown.at(-1)?.ids ?? [])).toBe(true);
  });

  test("about the edit in hand stops it or asks after it, and never starts another", async () => {
    const { lane, said, stateOf, namesOf, started } = scriptLane(folder);
    const runId = await started();
    await lane.turn("how's my edit going?", {});
    expect(said.at(-1)).toBe("Editing Talk.");
    expect(await lane.enter({ entry: "voice", text: "start the edit" })).toMatchObject({
      why: "run-word",
    });
    // Still the one plan that `started` made: the start words were kept from routing as a new
    // request.
    expect(namesOf("plan")).toHaveLength(1);
    await lane.turn("stop it", {});
    expect(stateOf(runId)).toBe("stopping");
    expect(said.at(-1)).toBe("Okay, I've stopped the edit.");
  });

  test("that asks after an edit is answered at every stage, in the language of the words", async () => {
    const { lane, deps, said, asked } = scriptLane(folder);
    const answerTo = async (language: string) => {
      await lane.turn("how's my edit going?", { language });
      return said.at(-1);
    };
    const { planVideo } = deps.jobs;
    let whilePlanned: string | undefined;
    // Asks from inside the planning job, the only moment when the run is under way but has no plan
    // to show. The real job is kept in `planVideo` first, so the wrapper doesn't call itself.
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
    // A second stop gets the stopped line again, not the one for nothing to stop, because stopAll
    // also looks for a run that is already stopping.
    await lane.turn("stop the edit", { language: "hi" });
    expect(said.at(-1)).toBe(LINES_HI.stopped);
  });

  test.each([
    ["Scrap the edit.", "stopping"],
    ["Stop the edit, I don't like it.", "stopping"],
    ["End the edit with a fade.", "running"],
  ])("%j leaves a running edit %s", async (words, state) => {
    const { lane, stateOf, started } = scriptLane(folder);
    const runId = await started();
    expect(await lane.turn(words, {})).toMatchObject({ handled: state === "stopping" });
    expect(stateOf(runId)).toBe(state);
  });

  test("that was typed asks how far the edit is, unless something else may be meant", async () => {
    const { lane, said, asked } = scriptLane(folder);
    await asked();
    const ask = async (options = {}) =>
      (await lane.typedCommand("How far are you?", options)).handled;
    expect(await ask()).toBe(false); // nothing is under way
    await lane.cardAction("video-start");
    // These words ask for progress without naming the edit, so `mustName` leaves them for whatever
    // else is running.
    expect(await ask({ mustName: true })).toBe(false);
    expect(await ask()).toBe(true);
    expect(said.at(-1)).toBe("Editing Talk.");
  });

  test("that was typed stops an edit, and starts none", async () => {
    const { lane, asked, shown, stateOf } = scriptLane(folder);
    const runId = await asked();
    lane.cardSeen(shown.at(-1)?.ids ?? []);
    // Typed start words are only answered with where the plan stands.
    expect(await lane.typedCommand("start the edit")).toEqual({ handled: true });
    expect(stateOf(runId)).toBe("awaiting-approval");
    expect(await lane.typedCommand("scrap the edit")).toEqual({ handled: true });
    expect(stateOf(runId)).toBe("stopped");
  });
});

test("a question that was cut off can't be answered aloud", async () => {
  const { lane, hearLines, asked } = scriptLane(folder);
  let finish: (heard: boolean) => void = () => {};
  // The promise runs its callback at once, so `finish` is the real resolver before the question is
  // asked.
  hearLines(new Promise((resolve) => (finish = resolve)));
  await asked();
  expect(lane.questions()).toMatchObject([{ kind: "start", heard: false }]);
  finish(false);
  await Promise.resolve();
  // Lets the lane's pending callbacks run after the line is cut off, before its questions are
  // read.
  await new Promise(setImmediate);
  expect(lane.questions()).toEqual([]);
});
