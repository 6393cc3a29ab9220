import { expect, test } from "vitest";
import { pcm, steady } from "#dev/test-kit/sound.ts";
import { VAD, type VadOptions } from "./vad.ts";

const FRAME_MS = 30;

/**
 * Feeds 30 ms frames at these levels. Returns the indexes at which a segment opened or closed, and the reported
 * lengths.
 */
function listen(levels: readonly number[], options: VadOptions = {}) {
  const closed: number[] = [];
  const vad = new VAD({ ...options, onClose: (voicedMs) => closed.push(voicedMs) });
  const changed = levels.flatMap((level, i) =>
    vad.process(steady(level, FRAME_MS)).changed ? [i] : [],
  );
  return { vad, closed, changed };
}

const frames = (count: number, level: number) => Array<number>(count).fill(level);
/** Alternates loud and soft frames, like speech. */
const talk = (count: number) => Array.from({ length: count }, (_, i) => (i % 3 === 0 ? 400 : 3000));

test.each<{
  said: string;
  levels: number[];
  options?: VadOptions;
  changed: number[];
  ms: number[];
}>([
  {
    said: "a click reports its own length, without the hangover",
    levels: [3000, ...frames(20, 0)],
    options: { hangoverMs: 400 },
    changed: [0, 13],
    ms: [30],
  },
  {
    said: "a level equal to a gate passes it",
    levels: [214, 215, 125, 124, 125, ...frames(20, 0)],
    options: { hangoverFrames: 3 },
    changed: [1, 7],
    ms: [90],
  },
  {
    said: "a dip between words keeps the segment open",
    levels: [...talk(9), ...frames(12, 0), ...talk(9), ...frames(13, 0)],
    options: { hangoverMs: 400 },
    changed: [0, 42],
    ms: [540],
  },
  {
    said: "with no hangover the first quiet frame closes the segment",
    levels: [3000, 0],
    options: { hangoverFrames: 0 },
    changed: [0, 1],
    ms: [30],
  },
  {
    said: "continuous speech is closed at the cap and reopens",
    levels: talk(502),
    options: { maxSpeechMs: 15_000 },
    changed: [0, 499, 500],
    ms: [15_000],
  },
  {
    said: "a steady tone above the highest gate reports no voiced time",
    levels: frames(500, 9000),
    options: { maxSpeechMs: 15_000 },
    changed: [0, 499],
    ms: [0],
  },
])("$said", ({ levels, options, changed, ms }) => {
  const heard = listen(levels, options);
  expect(heard.changed).toEqual(changed);
  expect(heard.closed).toEqual(ms);
});

test("closes on fan noise and still detects speech over it", () => {
  const fan = frames(200, 300);
  const { vad, changed } = listen([...fan, ...talk(30).map((level) => level + 300), ...fan]);
  expect(changed).toHaveLength(4);
  expect(changed[1]).toBeLessThan(100);
  expect(changed[2]).toBe(201); // its first loud frame
  expect(vad.speaking).toBe(false);
});

test("closes on room noise whose level varies slightly", () => {
  let seed = 1;
  const random = () => (seed = (seed * 48_271) % 2_147_483_647) / 2_147_483_647 - 0.5;
  const vad = new VAD();
  const noise = () => vad.process(pcm(480, () => Math.round(1000 * random()))).speaking;
  expect(noise()).toBe(true);
  expect(Array.from({ length: 150 }, noise).at(-1)).toBe(false);
});

test.each([185, 290, 410])(
  "pauses close utterances in noise of RMS %i, even when speech starts at once",
  (noise) => {
    const room = (count: number) => frames(count, noise).map((it, i) => it * (i % 2 ? 0.8 : 1.2));
    const sentence = [...talk(60).map((level) => level + noise), ...room(30)];
    const word = [...frames(11, 1500), ...room(30)];
    const { closed } = listen([...sentence, ...sentence, ...word], { hangoverMs: 400 });
    expect(closed).toHaveLength(3);
    expect(closed[2]).toBe(330);
  },
);

test("does not take a held vowel for room noise", () => {
  const { closed } = listen([...frames(15, 700), ...frames(20, 400), ...frames(20, 0)]);
  expect(closed).toEqual([1050]);
});

test("callbacks see the state after the change", () => {
  const told: unknown[] = [];
  const vad: VAD = new VAD({ hangoverFrames: 1, onOpen: () => told.push(vad.speaking) });
  vad.handlers.end = (ms) => told.push([vad.speaking, vad.voicedMs, ms]);
  vad.process(steady(3000, 20), 20);
  vad.process(steady(0, 20), 20);
  expect(told).toEqual([true, [false, 0, 20]]);
  vad.process(steady(3000, 20));
  vad.reset();
  expect([vad.speaking, vad.voicedMs, vad.ambientRms, told.length]).toEqual([false, 0, 0, 3]);
});

test("a misspelt option is refused", () => {
  const misspelt = { holdRms: 125, holdrms: 3 };
  expect(() => new VAD(misspelt)).toThrow(new TypeError('VAD: unknown option "holdrms"'));
});
