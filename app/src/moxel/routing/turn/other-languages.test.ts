/*
 * Checks that requests in other languages reach the right lane when the word rules are backed by a
 * router model. The rig replaces the model with a fixed lane and confidence, so the tests measure
 * the code around it and not a model's skill. They cover spoken and typed words, orders, unsure or
 * late models, and voice commands for notes.
 */
import { readFileSync } from "node:fs";
import { expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { asked } from "#dev/test-kit/question.ts";
import { createTypedIntent } from "#main/moxel/routing/steps/classify.ts";
import { createRoutingRig, type RigOptions, standInNotetaker } from "#dev/test-kit/routing-rig.ts";

/**
 * The columns are language, lane and words. Trimming first keeps a final line break from adding an
 * empty row.
 */
const rows = readFileSync(new URL("other-languages.tsv", import.meta.url), "utf8")
  .trim()
  .split("\n")
  .map((line) => line.split("\t"));
/**
 * `given` is spread last, so a test can override any of these defaults.
 */
const rig = (given: Partial<RigOptions>) =>
  createRoutingRig({ clock: createTestClock(), isPackaged: true, usualLanguage: "de", ...given });

test.each(["es", "fr", "de", "pt", "it", "ja", "zh", "hi"])(
  "in %s, 9 in 10 guides and lessons get their lane in a packaged build",
  async (language) => {
    const said = rows.filter(([of]) => of === language);
    const missed: string[] = [];
    for (const [, lane = "", words = ""] of said) {
      // The stub names the expected lane at 0.9, so a miss means that the routing did not ask for
      // it or did not follow it.
      const { hear, answers } = rig({ lane: [lane, 0.9], usualLanguage: language });
      await hear(words);
      if (answers[0]?.intent !== lane) missed.push(words);
    }
    // With 20 sentences, two may miss. A language without rows gives 0/0, which is NaN and fails.
    // The missed sentences become the failure message.
    expect(missed.length / said.length, missed.join("\n")).toBeLessThanOrEqual(0.1);
  },
);

// The English row stays general although the stub says "teach" with 0.9.
test.each([
  ["Erklär mir die Photosynthese", "teach"],
  ["光合成を説明して", "teach"],
  ["Who painted this?", "general"],
])("typed, “%s” gets the lane %s", async (words, lane) => {
  const { rules, router } = rig({ lane: ["teach", 0.9] });
  const typedIntent = createTypedIntent({ rules, router, clock: createTestClock() });
  expect((await typedIntent(asked(words), "")).intent).toBe(lane);
});

const ORDER = "Lösche den markierten Text";
test.each<{ name: string; words: string; with: Partial<RigOptions>; did: string }>([
  {
    name: "an order is done, whatever lane the router model gives it",
    words: ORDER,
    with: { lane: ["guide", 0.95], check: "DO" },
    did: "end task-unavailable do-or-ask",
  },
  {
    name: "an unsure router model changes nothing",
    words: "Erklär mir die Photosynthese",
    with: { lane: ["teach", 0.6] },
    did: "answer general",
  },
  {
    name: "a packaged build doesn't ask it about English words",
    words: "This spreadsheet makes no sense to me at all",
    with: { lane: ["teach", 0.9] },
    did: "answer general",
  },
])("$name", async ({ words, with: given, did }) => {
  // Only the last thing the rig did is compared, so earlier steps are free to differ.
  expect((await rig(given).hear(words)).at(-1)).toBe(did);
});

test("a late router model and a late check leave the answer to the words", async () => {
  const clock = createTestClock();
  // A promise that never settles stands for both the late router and the late check.
  const never = () => new Promise<never>(() => {});
  const router = { isEnabled: () => true, skipsRoutingLanes: () => true, decideSafe: never };
  const { hear, did } = rig({
    clock,
    router,
    createProvider: () => ({ ready: true, stream: never }),
  });
  void hear(ORDER);
  // Nothing may happen at 1,499 ms; one more millisecond brings the fallback answer, which fixes
  // the whole wait at 1,500 ms for both together.
  await clock.advance(1499);
  expect(did).toEqual([]);
  await clock.advance(1);
  expect(did).toEqual(["answer general"]);
});

test.each([
  { words: "Halte bitte alles fest, was wir besprechen", lane: "begin notes", command: "start" },
  { words: "Jetzt brauchst du nichts mehr festzuhalten", lane: "end notes", command: "stop" },
])("the router model knows that “$words” is for the notes", async ({ words, lane, command }) => {
  const notesByVoice = vi.fn();
  const neighbours = { notetaker: standInNotetaker({ notesByVoice }) };
  await rig({ neighbours, lane: [lane, 0.9], check: "DO" }).hear(words);
  // Comparing the full list of calls also proves that the command was given exactly once.
  expect(notesByVoice.mock.calls).toEqual([[command]]);
});
