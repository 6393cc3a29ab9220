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
  const { turns, pushed } = await correct([heard], written);
  expect(turns).toEqual([isKept ? written : heard]);
  expect(pushed).toMatchObject(isKept ? [{ ts: 1, text: written }] : []);
});

test.each([
  {
    name: "names and punctuation",
    heard: ["ana can you ask pria about the, um, the texts", "i'll do it today", "thanks hene"],
    written: "Ana, can you ask Priya about the texts? I'll do it today. Thanks, Henne.",
    expected: ["Ana, can you ask Priya about the texts?", "I'll do it today.", "Thanks, Henne."],
  },
  {
    name: "a name at the end of a line",
    heard: ["das macht pria", "pria ist im urlaub"],
    written: "Das macht Priya. Priya ist im Urlaub.",
    expected: ["Das macht Priya.", "Priya ist im Urlaub."],
  },
  {
    name: "lines without spaces",
    heard: ["会議は金曜日です", "分かりました"],
    written: "会議は金曜日です。分かりました。",
    expected: ["会議は金曜日です。", "分かりました。"],
  },
  {
    name: "marks before a question",
    heard: ["lo hace pria", "vienes el lunes"],
    written: "Lo hace Priya. ¿Vienes el lunes?",
    expected: ["Lo hace Priya.", "¿Vienes el lunes?"],
  },
  {
    name: "a line left out",
    heard: ["so pria sends it on monday", "and who pays for the train"],
    written: "So Priya sends it on Monday.",
    expected: ["So Priya sends it on Monday.", "and who pays for the train"],
  },
])("the lines of several people are corrected together: $name", async (given) => {
  const { turns } = await correct(given.heard, given.written);
  expect(turns).toEqual(given.expected);
});

async function correct(heard: readonly string[], written: string) {
  const pushed: unknown[] = [];
  const maybeCorrectTurn = createTurnCorrection({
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
  const { transcript } = discussion;
  const lines = heard.flatMap((text, at) => transcript.add({ text, ts: at + 1 }) ?? []);
  await maybeCorrectTurn(lines, discussion);
  return { turns: transcript.turns.map(({ text }) => text), pushed };
}
