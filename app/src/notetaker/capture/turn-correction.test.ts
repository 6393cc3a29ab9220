import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { DEFAULTS } from "#main/services/settings/defaults.ts";
import { Discussion } from "../recording/discussion.ts";
import { createTurnCorrection } from "./turn-correction.ts";

test.each([
  {
    said: "a name and the punctuation",
    heard: "so pria sends it on monday",
    written: "So Priya sends it on Monday.",
    isKept: true,
  },
  {
    said: "the names of everyone present",
    heard: "with me are pria, hene, jon and kait",
    written: "With me are Priya, Henne, John and Cate.",
    isKept: true,
  },
  {
    said: "an invented sentence",
    heard: "so pria sends it on monday",
    written: "So Priya sends it on Monday. Ana will check the numbers first.",
    isKept: false,
  },
  {
    said: "an answer to its question",
    heard: "When does the ship sail?",
    written: "It sails in June.",
    isKept: false,
  },
])("a line that the model rewrote with $said: replaced $isKept", async (given) => {
  const { heard, written, isKept } = given;
  const pushed: unknown[] = [];
  const correct = createTurnCorrection({
    clock: createTestClock(),
    send: (_channel, ...payload) => void pushed.push(...payload),
    settings: () =>
      ({ ...DEFAULTS, transcriptCorrection: true, speakerNames: "Priya, Henne, John" }) as never,
    createProvider: () => ({
      ready: true,
      async stream({ onToken }) {
        onToken?.(written);
        return written;
      },
    }),
    sessionId: () => null,
    language: () => null,
    learnedTerms: () => ["Cate"],
    changed: () => {},
    corpusTerms: () => [],
  });
  const discussion = new Discussion(1);
  const stored = discussion.transcript.add({ text: heard, ts: 1 });
  if (stored) await correct(stored, discussion);
  expect(discussion.transcript.turns[0]?.text).toBe(isKept ? written : heard);
  expect(pushed).toMatchObject(isKept ? [{ ts: 1, text: written }] : []);
});
