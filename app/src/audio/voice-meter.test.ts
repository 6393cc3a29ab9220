import { expect, test } from "vitest";
import { steady } from "#dev/test-kit/sound.ts";
import { createVoiceMeter } from "./voice-meter.ts";

const at = (db: number) => Math.round(32_768 * 10 ** (db / 20));

function meterAt() {
  const time = { now: 0 };
  const meter = createVoiceMeter({ now: () => time.now });
  /** Feeds a 30 ms frame every 30 ms and records each reading with its time. */
  const hear = (db: number, frames: number) =>
    Array.from({ length: frames }, () => {
      const reading = meter.push(steady(at(db), 30));
      const told = reading && { at: time.now, ...reading };
      time.now += 30;
      return told;
    }).filter((reading) => reading !== null);
  return { meter, time, hear };
}

test("reports when speech starts, when the level moves, and periodically", () => {
  const { hear } = meterAt();
  expect(hear(-30, 13)).toEqual([
    { at: 0, level: 0.33, speaking: false },
    { at: 90, level: 0.68, speaking: true },
    { at: 360, level: 0.7, speaking: true },
  ]);
  const stopped = hear(-Infinity, 10);
  expect(stopped.at(-1)).toMatchObject({ at: 660, speaking: false });
  expect(stopped.slice(0, -1).every(({ speaking }) => speaking)).toBe(true);
});

test.each([
  [-70, 0],
  [-58, 0],
  [-38, 0.5],
  [-18, 1],
  [-6, 1],
])("a steady %i dBFS reads %d", (db, level) => {
  const { meter, hear } = meterAt();
  hear(db, 60);
  expect(meter.state().level).toBe(level);
});

test("a level between the gates neither starts nor ends speech", () => {
  const { meter, hear } = meterAt();
  hear(-46, 30);
  expect(meter.state().speaking).toBe(false);
  hear(-30, 3);
  hear(-46, 30);
  expect(meter.state().speaking).toBe(true);
  meter.reset();
  expect(meter.state()).toEqual({ level: 0, speaking: false, db: -70 });
});

test("accepts any view of samples and ignores other values", () => {
  const { meter } = meterAt();
  for (const none of [5, "sound", null, undefined, {}, Buffer.alloc(1)])
    expect(meter.push(none)).toBeNull();
  expect(meter.push(new Int16Array(480).fill(at(-30)))).toEqual({ level: 0.33, speaking: false });
});
