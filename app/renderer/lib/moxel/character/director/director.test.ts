/*
 * Drives a real MoxelDirector, with its real stage and life core, through turns, spoken lines,
 * video jobs and interruptions. The day is a small fake, and a test clock moves only when a test
 * advances it. Day changes, modes and gestures all land in one log, in the order in which they
 * happen, and most tests compare that log with an expected string. A gesture ends in an
 * exclamation mark there, a mode or activity is a bare name, and a resumed day begins with "day".
 */
import { describe, expect, test, vi } from "vitest";
import type { JobSignal, TurnMessage, TurnPhase } from "#bridge/types/resident.ts";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { expressionOfLine } from "#main/moxel/talk/expression/index.ts";
import { endMsg, envMsg, startMsg } from "../../audio/voice-envelope/messages.ts";
import { createCore } from "../life/core.ts";
import { createStage } from "../perform/stage.ts";
import { MIN_MS, VARIANT } from "../perform/tables.ts";
import { MoxelDirector } from "./index.ts";

const { TIMING } = MoxelDirector;

/** A real director, stage and life over a day that only records. `seen` returns what is new. */
function open() {
  // Life, stage and director read the same clock, so advancing it both fires their timers and
  // moves the time that they measure with.
  const clock = createTestClock();
  const core = createCore({ seed: 1, now: () => clock.monotonic(), wall: () => clock.now() });
  const log: string[] = [];
  // Null once the day has settled. A note of the activity taken after that would find nothing to
  // return to.
  let showing: string | null = "coffee";
  const world = {
    current: () => (showing === null ? null : { id: showing }),
    go: (id: string) => ((showing = id), log.push(id) > 0),
    // A start without a state is logged as "day next". So "day coffee" proves that the director
    // remembered the activity, and "day next" that no state was passed.
    start: (options?: { state?: string }) =>
      void log.push(`day ${(showing = options?.state ?? "next")}`),
    // Returns the blend time that it was given. The director waits that long before it frees the
    // arms and plays a queued gesture.
    settle(ms = 300, options?: { keepProps?: boolean }) {
      showing = null;
      log.push(options?.keepProps ? "settle with props" : "settle");
      return ms;
    },
  };
  // The originals are bound before they are replaced, so the wrappers below can log a call and
  // still let life carry it out.
  const [mode, gesture] = [core.mode.bind(core), core.gesture.bind(core)];
  // Taken before core.state is replaced, since a call from inside the replacement would recurse
  // without end.
  const state = core.state();
  core.mode = (name) => (log.push(name), mode(name));
  core.gesture = (id, options) => (log.push(`${id}!`), gesture(id, options));
  // Life is not ticked here, so a test says whether it still hears the line.
  const hears = vi.fn(() => true);
  core.state = () => Object.assign({}, state, { voice: hears() ? {} : null });
  const onFail = vi.fn();
  const stage = createStage({ world, life: core, clock });
  const director = MoxelDirector.create({ world, life: core, stage, onFail, clock });
  const stamp = (gen: number) => ({ gen, at: clock.now(), lane: "pcm" as const });
  const job = (signal: JobSignal) => director.onJob({ ...signal, v: 1, at: 0 });
  return {
    director,
    core,
    stamp,
    hears,
    onFail,
    job,
    // Empties the log as it reads it, so each check covers just what happened since the one
    // before.
    seen: () => log.splice(0).join(", "),
    wait: (ms: number) => clock.advance(ms),
    // The default seq ties the phases of a test to one turn, and a test passes another seq to open
    // a second. The phase is spread last, so `more` cannot replace it.
    turn: (phase: TurnPhase, more: Partial<TurnMessage> = {}) =>
      director.turn({
        v: 1,
        src: "chord",
        seq: 1,
        at: 0,
        kind: null,
        empty: false,
        lead: false,
        ...more,
        phase,
      }),
    speak: (gen = 1) => director.onEnvelope(startMsg(stamp(gen))),
    hush: (gen = 1) => director.onEnvelope(endMsg({ ...stamp(gen), reason: "ended" })),
    lane: (state: string, runId = "a") => job({ kind: "state", runId, state }),
    stage: (id: string, step: "start" | "done" = "start") =>
      job({ kind: "stage", jobId: "j", stage: { id, step } }),
  };
}

describe("a turn", () => {
  test("listens, thinks, talks and returns to the activity that it interrupted", async () => {
    const { turn, wait, speak, hush, seen, director } = open();
    const level = { v: 1, level: 0.5, speaking: true, seq: 1, at: 0 } as const;
    turn("listen");
    await wait(1500);
    expect(director.onUserLevel(level)).toBe(true);
    turn("release");
    expect(director.onUserLevel(level)).toBe(false);
    turn("heard");
    await wait(3000);
    turn("composing");
    speak();
    turn("done");
    await wait(TIMING.doneWaitMs * 2);
    hush(7);
    expect(seen()).toBe("settle, attend, perk!, listen, attend, nod!, think, speak");
    hush();
    await wait(TIMING.lingerMs + TIMING.returnMs);
    expect(seen()).toBe("linger, rest, day coffee");
    expect(turn("error")).toBe(false);
  });

  // Only "heard" with seq 5 opens a turn here. Seq 4 is older, seq 6 was never opened, and 6.5 is
  // refused although it is newer and "listen" can open a turn. Turn 5 survives all of this, so its
  // own "done" is still taken.
  test("refuses turns that it never saw open, and older ones", () => {
    const { turn } = open();
    const taken = [
      turn("release"),
      turn("heard", { seq: 5 }),
      turn("done", { seq: 4 }),
      turn("done", { seq: 6 }),
      turn("listen", { seq: 6.5 }),
      turn("done", { seq: 5 }),
    ];
    expect(taken).toEqual([false, true, false, false, false, true]);
  });

  // An unknown kind gets the usual reaction. "constructor" is a key that plain objects inherit, so
  // a careless table lookup would find something for it.
  test.each([
    { name: "nothing", heard: { empty: true }, expected: "attend, tilt!, rest, day coffee" },
    {
      name: "a greeting that is never spoken",
      heard: { kind: "greeting" },
      expected: "attend, wave!",
    },
    {
      name: "a hello before a question",
      heard: { lead: true },
      expected: "attend, wave-small!, think",
    },
    { name: "an unknown kind", heard: { kind: "constructor" }, expected: "perk!, think" },
  ])("reacts to hearing $name", async ({ heard, expected }) => {
    const { turn, wait, seen } = open();
    turn("heard", heard);
    await wait(10_000);
    expect(seen()).toBe(`settle, attend, ${expected}`);
  });

  test.each([
    { next: "voice", expected: "speak, wave!" },
    { next: "error", expected: "attend, shrug!, rest, day coffee" },
  ])("a waiting wave meets the $next", async ({ next, expected }) => {
    const { turn, speak, wait, seen } = open();
    turn("heard", { kind: "greeting" });
    // After a second the wave is still held back for the voice. Speech then releases it at once,
    // while an error drops it for a shrug.
    await wait(1000);
    seen();
    if (next === "voice") speak();
    else turn("error");
    await wait(10_000);
    expect(seen()).toBe(expected);
  });

  test("talks over the day with the face only, and startles at a barge-in", () => {
    const { speak, turn, seen, core, director } = open();
    speak();
    // The day keeps the body while Moxel speaks, which is why no "settle" comes before "speak" in
    // the log.
    expect(core.own()).toMatchObject({ body: false, head: true });
    turn("listen");
    expect(seen()).toBe("speak, settle, attend, startle!");
    expect(director.state().speaking).toBe(false);
  });

  // The first row ends at the first poll, because life reports no voice. In the second, life goes
  // on reporting one, so the time limit has to end the line.
  test.each([
    { name: "life hears nothing", isHeard: false, ms: TIMING.voicePollMs },
    {
      name: "no message comes, even past the turn's deadline",
      isHeard: true,
      ms: TIMING.speakMaxMs + 2000,
    },
  ])("ends a line without an end message when $name", async ({ isHeard, ms }) => {
    const { turn, speak, wait, hears, director } = open();
    hears.mockReturnValue(isHeard);
    turn("heard");
    speak();
    await wait(ms);
    expect(director.state().speaking).toBe(false);
  });

  test("remembers the activity through a second turn that opens before the day resumes", async () => {
    const { turn, wait, seen } = open();
    turn("heard", { empty: true });
    // Settling has emptied the day by now. The earlier note has to be kept, since a fresh one
    // would be null and the log would end in "day next".
    await wait(TIMING.emptyWaitMs + 1);
    turn("heard", { empty: true, seq: 2 });
    await wait(10_000);
    expect(seen()).toMatch(/tilt!, rest, day coffee$/);
  });
});

describe("the words of a spoken line", () => {
  const LINE = "Hello, you are back. It was moved last week. Shall I look for it in the archive?";
  const SOUND = { fromMs: 500, toMs: 8500, lengthMs: 9000 };

  /** Begins to speak the line. `labelled` is the line that the labels belong to. */
  async function speakLine({ line = LINE, inTurn = true, labelled = 1, sound = false }) {
    const moxel = open();
    if (inTurn) moxel.turn("heard");
    // Gives the turn time to settle the day and free the arms. Without a turn they stay with the
    // day, and the gestures fall to the head.
    await moxel.wait(3000);
    const labels = expressionOfLine(line, labelled) ?? expect.fail("no labels");
    moxel.director.onExpression(labels);
    moxel.speak();
    // One level stands for 10 ms, so entries 50 to 849 of 900 are loud. The audible span runs from
    // 500 to 8500 ms, and the words are spread over that instead of the whole 9000.
    const env = new Uint8Array(SOUND.lengthMs / 10).fill(80, SOUND.fromMs / 10, SOUND.toMs / 10);
    if (sound) moxel.director.onEnvelope(envMsg({ ...moxel.stamp(1), lane: "blob", env }));
    moxel.seen();
    return moxel;
  }

  /** The gestures of the next 12 seconds, each with its time to a tenth of a second. */
  async function gestures({ wait, seen }: ReturnType<typeof open>): Promise<string[]> {
    const found: string[] = [];
    for (let ms = 0; ms < 12_000; ms += 100) {
      await wait(100);
      // The time noted is the start of the step, so "open 5200" fired within the 100 ms after
      // 5200. Modes carry no exclamation mark and are passed over.
      for (const [id] of seen().matchAll(/[\w-]+(?=!)/g)) found.push(`${id} ${ms}`);
    }
    return found;
  }

  test.each([
    {
      name: "at their share of its sound",
      given: { sound: true },
      expected: ["wave-small 200", "open 5200"],
    },
    {
      name: "at a usual pace without its sound",
      given: {},
      expected: ["wave-small 0", "open 3500"],
    },
    { name: "by the head over the day", given: { inTurn: false }, expected: ["nod 0", "nod 3500"] },
    { name: "not at all by another line's", given: { labelled: 2 }, expected: [] },
  ])("move Moxel $name", async ({ given, expected }) => {
    expect(await gestures(await speakLine(given))).toEqual(expected);
  });

  // A gesture that would outlast the voice is left out. A nod alone has a smaller form to fall
  // back on, so a line whose cue is another movement gets nothing.
  test.each([
    { line: "Sorry.", expected: ["nod-small 0"] },
    { line: "Nope, not there.", expected: [] }, // no nod
  ])("move Moxel only a little in a short line: $line", async ({ line, expected }) => {
    expect(await gestures(await speakLine({ line }))).toEqual(expected);
  });

  test("move nothing once the line is cut off", async () => {
    const moxel = await speakLine({});
    await moxel.wait(1000);
    moxel.hush();
    // The cue for "open" was due at about 3500 ms. The end of the line at 1000 ms cancels it, and
    // the 12 seconds that follow stay empty.
    expect(moxel.seen()).toBe("wave-small!, linger");
    expect(await gestures(moxel)).toEqual([]);
  });
});

test("a lesson ends a lone wave but not a turn, and a press cancels a click", async () => {
  const { director, turn, wait, seen } = open();
  director.clicked();
  // The press cancels the click's timer, so the second that follows adds nothing to the log.
  director.grabbed();
  await wait(1000);
  expect(director.greet()).toBe(true);
  // The greeting's wave is still queued when the lesson starts and is dropped, so no "wave!" is
  // logged. The day resumes when the lesson ends.
  director.away(true);
  await wait(10_000);
  director.away(false);
  expect(seen()).toBe("settle, attend, rest, day coffee");
  turn("listen");
  director.away(true);
  director.away(false);
  expect(director.state()).toMatchObject({ social: true, turn: { open: true } });
  expect(seen()).not.toContain("day");
});

test("three throws stop the director and hand Moxel back to the day", async () => {
  const { core, turn, wait, seen, onFail, director } = open();
  // This also replaces the logging wrappers, so the log below holds only calls on the day.
  core.mode = core.gesture = () => {
    throw new Error("broken");
  };
  turn("listen");
  // One message does not bring enough throws to stop the director. The rest come from the timers
  // of the turn, and onFail must still be called just once.
  expect(onFail).not.toHaveBeenCalled();
  await wait(TIMING.listenMaxMs * 2);
  expect(onFail.mock.calls).toEqual([["errors"]]);
  expect(seen()).toBe("settle, day coffee");
  expect(director.greet()).toBe(false);
});

describe("a video job", () => {
  const delivered = { kind: "delivered", runId: "a", gaps: false, movie: true } as const;

  test("is acted out no faster than it can be read, asks at once and cheers once", async () => {
    const { lane, stage, job, wait, seen } = open();
    stage("listen");
    await wait(1000);
    stage("draft");
    // The draft was asked for 1000 ms after "pf-listen" began. This wait ends at MIN_MS - 1, one
    // millisecond before the change is allowed.
    await wait(MIN_MS - 1001);
    expect(job({ kind: "progress", runId: "a", done: 1, total: 2 })).toBe(false);
    expect(seen()).toBe("pf-listen");
    await wait(1);
    // An ask does not wait for MIN_MS, even with an ending of the state's name that no one has
    // listed. The export that follows is held back until the ask is answered.
    lane("awaiting-something-new");
    stage("export");
    expect(seen()).toBe("pf-cut, pf-ask");
    await wait(MIN_MS);
    lane("running");
    await wait(MIN_MS);
    stage("export", "done");
    // The end is reported twice, as a state and as a delivery, and may bring one cheer between
    // them.
    lane("delivered");
    job(delivered);
    await wait(60_000);
    expect(seen()).toBe("pf-project, pf-cut, settle, cheer!, day next");
  });

  test.each<{ end: JobSignal; expected: string }>([
    { end: { ...delivered, gaps: true }, expected: "nod!" },
    { end: { ...delivered, state: "delivered-with-gaps" }, expected: "nod!" },
    { end: { kind: "state", runId: "a", state: "failed" }, expected: "shrug!" },
  ])("does not cheer $end", async ({ end, expected }) => {
    const { job, wait, seen, core } = open();
    job(end);
    await wait(10_000);
    expect(seen()).toBe(`settle, ${expected}, day next`);
    expect(core.own().arms).toBe(false);
  });

  test("that is stopped while it asks does not make the next job ask", async () => {
    const { lane, stage, wait, seen } = open();
    lane("awaiting-approval");
    lane("stopped");
    // The ask must be forgotten with its job, or this draft would show "pf-ask" again.
    stage("draft");
    await wait(10_000);
    expect(seen()).toBe("pf-ask, settle, nod-small!, pf-cut");
  });

  test("returns to the day when the ask is answered and nothing runs", async () => {
    const { lane, wait, seen } = open();
    lane("asking");
    lane("running");
    await wait(10_000);
    expect(seen()).toBe("pf-ask, settle, day next");
  });

  test("only glances during a long quiet", async () => {
    const { stage, wait, seen } = open();
    stage("draft");
    await wait(VARIANT.calmMs + VARIANT.everyMs);
    expect(seen()).toBe("pf-cut, nod-small!, tilt!, tilt!");
  });

  test("keeps its props through a turn, and an end that a turn cut off plays afterwards", async () => {
    const { stage, turn, job, wait, seen } = open();
    stage("draft");
    turn("heard", { empty: true });
    // This arrives while the turn holds the stage. It is kept and shown after "rest", not in the
    // middle of the turn.
    stage("export");
    await wait(5000);
    expect(seen()).toBe("pf-cut, settle with props, attend, attend, tilt!, rest, pf-project");
    job(delivered);
    turn("heard", { empty: true, seq: 2 });
    await wait(20_000);
    // The first "settle" belongs to the job's end and the second to the turn that cuts it off
    // before the cheer. Once the turn is over the end is played again from its start.
    expect(seen()).toBe("settle, settle, attend, attend, tilt!, rest, settle, cheer!, day next");
  });
});
