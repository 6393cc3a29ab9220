import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { steady } from "#dev/test-kit/sound.ts";
import { EchoDetect } from "./echo-detect.ts";

test.each([
  { mic: 1000, system: [1500], echo: false },
  { mic: 1000, system: [1400], echo: true },
  { mic: 3000, system: [2500], echo: true },
  { mic: 700, system: [1000], echo: false },
  { mic: 1000, system: [400, 1800], echo: true }, // on average
  { mic: 200, system: [200], echo: true },
  { mic: 199, system: [200], echo: false },
  { mic: 200, system: [199], echo: false },
  { mic: 1000, system: [], echo: false },
  { mic: 1000, system: [9000, ...Array<number>(40).fill(1000)], echo: true }, // only the last 40
])("a microphone at $mic over $system.length frames from $system.0: $echo", (it) => {
  const detect = new EchoDetect(createTestClock());
  for (const level of it.system) detect.pushSystemFrame(steady(level, 50));
  expect(detect.isEcho(steady(it.mic, 50))).toBe(it.echo);
});

test("ignores system audio older than two seconds", async () => {
  const clock = createTestClock();
  const detect = new EchoDetect(clock);
  detect.pushSystemFrame(steady(1000, 50));
  await clock.advance(1999);
  expect(detect.isEcho(steady(1000, 50))).toBe(true);
  await clock.advance(1);
  expect(detect.isEcho(steady(1000, 50))).toBe(false);
  detect.pushSystemFrame(steady(1000, 50));
  detect.reset();
  expect(detect.isEcho(steady(1000, 50))).toBe(false);
});
