import { beforeEach, expect, test } from "vitest";
import { createTestClock, type TestClock } from "#dev/test-kit/clock.ts";
import { createDrip, type DripOptions } from "./drip.ts";

let clock: TestClock;
let shown: string[];
let paused: boolean;
const make = (options: DripOptions = {}) =>
  createDrip((text) => shown.push(text), { clock, random: () => 0, ...options });

beforeEach(() => {
  clock = createTestClock();
  shown = [];
  paused = false;
});

test("when disabled, passes each chunk through unchanged", () => {
  const drip = make({ enabled: false });
  drip.push("one ");
  drip.push("");
  drip.flush({ force: true });
  drip.destroy();
  expect(shown).toEqual(["one ", ""]);
});

test("when disabled, still buffers while paused, then emits the buffer as one chunk", async () => {
  const drip = make({ enabled: false, isPaused: () => paused });
  paused = true;
  drip.push("a");
  drip.push("b");
  await clock.advance(250);
  expect(shown).toEqual([]);
  paused = false;
  await clock.advance(50);
  expect(shown).toEqual(["ab"]);
  paused = true;
  drip.push("c");
  paused = false;
  drip.push("d");
  expect(shown).toEqual(["ab", "c", "d"]);
  expect(clock.waiting).toBe(0);
});

test("emits whole characters one by one, with longer pauses at line ends", async () => {
  make().push("👍\nok");
  expect(shown).toEqual(["👍"]);
  await clock.advance(50);
  expect(shown.join("")).toBe("👍\n");
  await clock.advance(199);
  expect(shown.join("")).toBe("👍\n");
  await clock.advance(1 + 50);
  expect(shown.join("")).toBe("👍\nok");
});

test.each([
  { said: "a blank line", pieces: ["One.", " Two.", "\n\nThree."], first: "One. Two." },
  { said: "a heading", pieces: ["One.\n", "#### Two"], first: "One.\n" },
  { said: "a fence", pieces: ["One.", "\n```js"], first: "One.\n" },
  {
    said: "no heading of five signs",
    pieces: ["One.\n", "##### Two"],
    first: "One.\n",
    waits: true,
  },
  { said: "no sign within a line", pieces: ["C", "# is a language"], first: "C", waits: true },
])("pauses before a new section: $said", async ({ pieces, first, waits = false }) => {
  const drip = make({ minPauseMs: 3000, minCharMs: 1 });
  for (const piece of pieces) drip.push(piece);
  await clock.advance(2999);
  expect(shown.join("")).toBe(first);
  await clock.advance(1000);
  expect(shown.join("")).toBe(waits ? first : pieces.join(""));
  drip.flush();
  expect(shown.join("")).toBe(pieces.join(""));
});

test("a stop flushes everything and emits nothing afterwards", async () => {
  const drip = make({ isPaused: () => paused });
  drip.push("One.");
  drip.push("\n\nTwo.");
  paused = true;
  drip.flush();
  await clock.advance(1000);
  expect(shown.join("")).toBe("O");
  drip.destroy();
  drip.push("Three.");
  expect(shown.join("")).toBe("One.\n\nTwo.");
  expect(clock.waiting).toBe(0);
});
