/*
 * Sends voice messages to a fresh core, films the ticks that follow, and compares the peaks in the
 * pose with times worked out from known syllables. `spoken` builds the levels, `pops` finds the
 * eye peaks, and `leading` turns the times at which syllables are heard into the times at which
 * the eyes should move. Filmed time adds up within a test, so the order of messages and filming is
 * part of each case.
 */
import { expect, test } from "vitest";
import { openCore, peaksOf, WALL } from "#dev/test-kit/page/life.ts";
import { clockMsg, endMsg, envMsg, startMsg } from "../../audio/voice-envelope/messages.ts";
import type { RigPose } from "./channels.ts";
import { SPEECH } from "./voice-line.ts";

/** The levels of `ms` of audio with a syllable at each time. Every third one is stressed. */
function spoken(syllablesMs: number[], ms: number): Uint8Array {
  // One level stands for 10 ms. Each syllable is a peak that loses 1 per 4 ms of distance, so 40
  // ms away from a peak of 78 the level is 68.
  return Uint8Array.from({ length: ms / 10 }, (_, i) =>
    Math.max(0, ...syllablesMs.map((at, k) => (k % 3 ? 78 : 90) - Math.abs(at - i * 10) / 4)),
  );
}

const SYLLABLES = [400, 700, 1_000, 1_800, 2_100];
const env = spoken(SYLLABLES, 2_400);
const line = { gen: 3, lane: "blob", at: WALL } as const;
const pops = (ticks: (RigPose & { t: number })[]) => peaksOf(ticks, (it) => it.parts.eyes.sy, 1.06);
/**
 * The eyes lead by 60 ms, so a syllable heard at 400 pops at 340.
 */
const leading = (times: number[]) => times.map((ms) => ms - SPEECH.eyeLeadMs);

test.each([1, 2])("at %i× the eyes pop just before each syllable is heard", (rate) => {
  const { core, film } = openCore();
  const later = { ...line, at: WALL + 300, rate };
  core.voice(startMsg(later));
  core.voice(envMsg({ ...later, env }));
  // At double rate the syllable at 400 is heard at 300 + 200 = 500, so its pop is due at 440.
  expect(pops(film(300 + 2_400 / rate))).toEqual(leading(SYLLABLES.map((ms) => 300 + ms / rate)));
});

test("streamed batches land by their stamps, even before the start and out of order", () => {
  const { core, film } = openCore();
  const batch = (from: number, to: number) =>
    core.voice(envMsg({ ...line, lane: "pcm", at: WALL + from * 10, env: env.slice(from, to) }));
  // This batch opens the line by itself; the start message then joins it, because the generations
  // match.
  batch(0, 80);
  core.voice(startMsg({ ...line, lane: "pcm" }));
  const first = film(200);
  // Level 150 lands before 80 to 149 exist. The store leaves zeros there until the next batch
  // fills them.
  batch(150, 240);
  batch(80, 150);
  expect(pops([...first, ...film(2_800)])).toEqual(leading(SYLLABLES));
  // A pcm line has no known end. It stays live until 3,000 ms after its last batch, which came at
  // 200, so it is still active at 3,000 and over by 4,500.
  expect(core.active()).toBe(true);
  film(1_500);
  expect(core.active()).toBe(false);
});

test("the face keeps up with a stream that arrives only just ahead of the sound", () => {
  const { core, film } = openCore();
  const streamed = { ...line, lane: "pcm", at: WALL + 200 } as const;
  core.voice(startMsg(streamed));
  const syllables = [0, 2_400, 4_800].flatMap((start) => SYLLABLES.map((ms) => start + ms));
  const levels = spoken(syllables, 7_200);
  const ticks = Array.from({ length: 72 }, (_, i) => {
    const batch = levels.slice(i * 10, (i + 1) * 10);
    // Each batch arrives 200 ms before it is heard. The 7,200 ms also outlast the 3,000 ms kept
    // behind the play head, so later analyses begin mid-line.
    core.voice(envMsg({ ...streamed, at: streamed.at + i * 100, env: batch }));
    return film(100);
  });
  expect(pops(ticks.flat())).toEqual(leading(syllables.map((ms) => ms + 200)));
});

test("a clock moves the whole line, and messages of other lines change nothing", () => {
  const { core, film } = openCore();
  core.speaking(true, { audible: true, gen: 3 });
  // `speaking` stamped the line at WALL. The start message must replace that stamp, or the levels
  // would land 50 ms late.
  const later = { ...line, at: WALL + 50 };
  core.voice(startMsg(later));
  expect(core.voice(clockMsg({ ...line, at: WALL + 200 }))).toBe(true);
  core.voice(envMsg({ ...later, env }));
  // The first clock would move the line by 2,500 ms, over the limit of 2,000.
  const refused = [
    clockMsg({ ...line, at: WALL + 2_700 }),
    clockMsg({ ...line, gen: 2 }),
    envMsg({ ...line, gen: 2, env: new Uint8Array(200) }),
    endMsg({ gen: 2 }),
    { ...endMsg({ gen: 3 }), v: 2 },
    { kind: "pause" },
    null,
  ];
  expect(refused.filter((message) => core.voice(message))).toEqual([]);
  expect(pops(film(2_600))).toEqual(leading(SYLLABLES.map((ms) => ms + 200)));
});

test.each([
  { name: "an end", message: endMsg({ gen: 3 }) },
  { name: "a newer line", message: startMsg({ ...line, gen: 4 }) },
])("after $name the motion eases out", ({ message }) => {
  const { core, after } = openCore();
  core.voice(envMsg({ ...line, env }));
  const open = after(350).parts.face.ty;
  core.voice(message);
  // A third of the 150 ms ease has passed, which leaves a weight of about 0.74. At 150 ms the old
  // offsets are dropped, and a newer line is still waiting out its 200 ms before made-up speech.
  expect(after(50).parts.face.ty / open).toBeCloseTo(0.74, 1);
  expect(after(100).parts.face.ty).toBe(0);
});

test("without levels a made-up voice speaks, until levels come", () => {
  const madeUp = (gen: number) => {
    const opened = openCore();
    opened.core.voice(startMsg({ ...line, gen }));
    return { ...opened, popsMs: pops(opened.film(5_000)) };
  };
  const { core, film, popsMs } = madeUp(3);
  expect(popsMs[0]).toBeGreaterThan(SPEECH.synthAfterMs);
  expect(popsMs.length).toBeGreaterThan(15);
  // The core's seed and the generation together fix the syllables.
  expect(madeUp(3).popsMs).toEqual(popsMs);
  expect(madeUp(4).popsMs).not.toEqual(popsMs);

  core.voice(envMsg({ ...line, at: WALL + 5_000, env }));
  // Skips the 180 ms cross-fade, in which made-up syllables can still sound.
  film(200);
  expect(pops(film(2_200))).toEqual(leading(SYLLABLES.map((ms) => ms + 5_000)));
});

test("levels that run out before the end hand over to the made-up voice, which stops too", () => {
  const { core, film, after } = openCore();
  core.voice(startMsg(line));
  core.voice(envMsg({ ...line, env }));
  // The output turns null 150 ms after the last level, at 2,550; the made-up voice starts only
  // after 2,900.
  expect([after(2_400).voice === null, after(300).voice === null]).toEqual([false, true]);
  expect(pops(film(3_000)).length).toBeGreaterThan(5);
  expect(after(SPEECH.runOutMaxMs)).toMatchObject({ voice: null, active: false });
});

test("a line whose levels cannot be used never throws", () => {
  const broken = () => {
    throw new Error("detectors failed");
  };
  const popCount = (options: Parameters<typeof openCore>[0], at: number) => {
    const { core, film } = openCore(options);
    core.voice(startMsg(line));
    core.voice(envMsg({ ...line, at, env }));
    return pops(film(2_400)).length;
  };
  expect(popCount({ envelope: null }, WALL)).toBeGreaterThan(SYLLABLES.length);
  // Levels that arrive cancel the made-up voice even if their analysis fails, so the face stays
  // still.
  expect(popCount({ envelope: { analyse: broken } }, WALL)).toBe(0);
  expect(() => popCount({}, WALL * 1_000)).not.toThrow();
});

test.each([
  { own: { arms: true }, beats: ["beat-r", "beat-l"] },
  { own: { arms: false }, beats: [] },
  { own: { arms: true, body: false }, beats: [] },
])("stressed syllables get alternating hand beats with $own: $beats", ({ own, beats }) => {
  const { core, film } = openCore();
  core.own(own);
  core.voice(envMsg({ ...line, env }));
  const ticks = film(2_400);
  expect([...new Set(ticks.flatMap(({ gestures }) => gestures))]).toEqual(beats);
  // Stressed syllables at 400 and 1,800, less the body's lead of 150 ms.
  expect(peaksOf(ticks, ({ parts }) => Math.abs(parts.head.rot), 1)).toEqual([250, 1_650]);
});

test("pauses bring blinks and glances, but no glance near the line's end", () => {
  const syllables = Array.from({ length: 8 }, (_, i) => 300 + i * 800);
  // Blinks and glances are left to chance, so twelve seeds are pooled.
  const ticks = Array.from({ length: 12 }, (_, seed) => {
    const { core, film } = openCore({ seed });
    core.own({ blinks: true });
    core.voice(envMsg({ ...line, env: spoken(syllables, 6_400) }));
    return film(6_400);
  }).flat();
  const glancing = ticks.filter(({ parts }) => Math.abs(parts.eyes.tx) > 1).map(({ t }) => t);
  expect(glancing).not.toEqual([]);
  // A glance may begin just before the lock at 4,000 and last 520 ms, hence 4,520.
  expect(Math.max(...glancing)).toBeLessThan(6_400 - SPEECH.lockMs + SPEECH.glanceMs);
  const shutAt = peaksOf(ticks, ({ parts }) => 1 - parts["blink-l"].sy, 0.9);
  expect(shutAt).not.toEqual([]);
  expect(shutAt.filter((t) => syllables.some((at) => Math.abs(t - at) < 150))).toEqual([]);
});
