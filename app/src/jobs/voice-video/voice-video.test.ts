import { describe, expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { deferred } from "#main/shared/async.ts";
import { createVoiceVideoLane, PENDING_MS, type VoiceVideoDeps } from "./index.ts";
import { pricePhrase } from "./lines.ts";

const JOB = "job-1";
const SOURCE = { duration_s: 600, width: 1920, height: 1080, fps: "25/1" };

function rig(more: Partial<VoiceVideoDeps["jobs"]> = {}) {
  const clock = createTestClock();
  const said: string[] = [];
  /** Settles how the last question was heard. */
  let heard = deferred<boolean>();
  const jobs = {
    ready: () => true,
    pickRecording: vi.fn(async () => ({ ok: true, file: "/films/Boat talk.mov", source: SOURCE })),
    planVideo: vi.fn(async () => ({
      ok: true,
      plan: { jobId: JOB },
      estimate: { budget: 40, messages: 25.3, p50_s: 170 },
      notDone: [{ ask: "the other cameras" }],
    })),
    start: vi.fn(async () => ({ ok: true })),
    budgetAnswer: vi.fn(async () => ({ ok: true })),
    openResult: vi.fn(async () => ({ ok: true })),
    stop: vi.fn(async () => ({ ok: true })),
    status: vi.fn(async () => ({ ok: true, job: { files: ["/films/Edit.fcpxml"] } })),
    ...more,
  };
  const lane = createVoiceVideoLane({
    clock,
    jobs,
    resultFolder: () => ({ dir: "/films/Edits", own: false }),
    editorApp: async () => "com.apple.FinalCut",
    say(line, { notice, noticeOnly }) {
      said.push(noticeOnly ? `shown: ${notice}` : line);
      heard = deferred<boolean>();
      return { heard: !noticeOnly, done: heard.promise };
    },
  });
  const hearAll = async (isWhole = true) => {
    heard.resolve(isWhole);
    await clock.advance(1);
  };
  const price = async () => {
    await lane.plan("cut the pauses out of my video", null, "turn-1");
    return said.at(-1) ?? "";
  };
  /** The next turn, held from now on. */
  const turn = async (words: string) => {
    const question = lane.takePending({ heldSince: clock.now() });
    return question ? lane.answer(question, words) : { handled: false };
  };
  return { clock, said, jobs, lane, hearAll, price, turn };
}

describe("a spoken request", () => {
  test("names what can't be done, and its whole price, before it starts on a yes", async () => {
    const { price, hearAll, turn, jobs, said } = rig();
    const line = await price();
    expect(line).toContain("I can't do the other cameras yet. ");
    expect(line).toContain("about three minutes and about 80 credits, 122 at most.");
    expect(line).toContain("It'll go in the Edits folder in films. Shall I start?");
    await hearAll();
    expect(await turn("yes, start it")).toEqual({ handled: true });
    expect(jobs.start).toHaveBeenCalledWith({ jobId: JOB, approve: { via: "voice", credits: 40 } });
    expect(said.at(-1)).toContain("Starting the edit.");
  });

  test("never starts on a yes that was said over the price", async () => {
    const { price, hearAll, turn, lane, clock, jobs, said } = rig();
    await price();
    const hold = { heldSince: clock.now() };
    expect(await turn("yes")).toEqual({ handled: false });
    await hearAll(false); // the hold cut the line off
    expect(lane.overlappedYes("yes", hold)).toEqual({ handled: true });
    expect(said.at(-1)).toBe("To start it, say “start the edit”.");
    expect(jobs.start).not.toHaveBeenCalled();
    await lane.command("start the edit");
    expect(jobs.start).toHaveBeenCalledTimes(1);
  });

  test("a price can't be started later than two minutes after it was said", async () => {
    const { price, clock, lane, jobs, said } = rig();
    await price();
    await clock.advance(PENDING_MS);
    await lane.command("start the edit");
    expect(said.at(-1)).toBe("There's no priced edit waiting to start.");
    expect(jobs.start).not.toHaveBeenCalled();
  });
});

test("what the job tells before its start is answered comes after the start line", async () => {
  const started = deferred<{ ok: boolean }>();
  const { price, lane, said } = rig({ start: () => started.promise });
  await price();
  const done = lane.command("start the edit");
  await lane.onEvent({ type: "job-failed", jobId: JOB, reason: "the disk is full" });
  started.resolve({ ok: true });
  await done;
  expect(said.slice(-2)).toEqual([
    expect.stringContaining("Starting the edit."),
    "The edit of Boat talk didn't finish: The disk is full.",
  ]);
});

describe("a running edit", () => {
  async function running() {
    const all = rig();
    await all.price();
    await all.lane.command("start the edit");
    return all;
  }

  test("asks for more credits, and a yes approves the total", async () => {
    const { lane, said, hearAll, turn, jobs } = await running();
    await lane.onEvent({ type: "budget-question", jobId: JOB, spent: 30.4, needed: 14.2 });
    expect(said.at(-1)).toContain("needs about 45 more credits to finish, 135 in all.");
    await hearAll();
    await turn("yes");
    expect(jobs.budgetAnswer).toHaveBeenCalledWith({
      jobId: JOB,
      approved: true,
      via: "voice",
      credits: 45,
    });
  });

  test("that the user stopped is not announced as stopped", async () => {
    const { lane, said } = await running();
    await lane.command("stop the edit");
    await lane.onEvent({ type: "job-stopped", jobId: JOB, reason: "stopped" });
    expect(said.at(-1)).toBe("Okay, I've stopped the edit.");
  });

  test("is offered in its editor when it is done, and opens there", async () => {
    const { lane, said, jobs, hearAll, turn } = await running();
    await lane.onEvent({ type: "job-done", jobId: JOB });
    expect(said.at(-1)).toBe(
      "Your edit is ready in the Edits folder. Shall I open it in Final Cut Pro?",
    );
    await hearAll();
    await turn("yes");
    expect(jobs.openResult).toHaveBeenCalledWith({ jobId: JOB, app: "com.apple.FinalCut" });
  });
});

test.each([
  [0, null, null, "no credits"],
  [0, null, 600, "about 2 credits"],
  [40, 40, 600, "about 122 credits"],
  [400, 0, 0, "about 1,200 credits"],
])("%s messages, about %s, for %s seconds: %s", (messages, about, seconds, said) => {
  expect(pricePhrase(messages, about, seconds)).toBe(said);
});
