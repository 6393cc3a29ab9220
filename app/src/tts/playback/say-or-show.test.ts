import { expect, test } from "vitest";
import { audio, createTestSpeech } from "#dev/test-kit/speech-output.ts";
import { createSayOrShow } from "./say-or-show.ts";

test.each<{ what: string; reports: string[]; isHeard: boolean }>([
  { what: "played to its end", reports: ["playing", "ended"], isHeard: true },
  { what: "could not be played", reports: ["ended"], isHeard: false },
  { what: "was never reported", reports: [], isHeard: false },
])("a question that $what counts as heard: $isHeard", async ({ reports, isHeard }) => {
  const { clock, pump, plays } = createTestSpeech();
  const say = createSayOrShow({ ttsWillSpeak: () => true, speech: pump, notice: () => {} });
  const told = say("Shall I start?");
  await clock.advance(0);
  for (const state of reports) plays(state, 1);
  await clock.advance(60_000);
  expect(told.heard && (await told.done)).toBe(isHeard);
});

test("a short line that takes long to say is waited for to its end", async () => {
  const speak = async () => audio(...new Uint8Array(100_000));
  const { clock, pump, plays } = createTestSpeech({ speak });
  const say = createSayOrShow({ ttsWillSpeak: () => true, speech: pump, notice: () => {} });
  const told = say("The total is $48,291,377.52.");
  await clock.advance(0);
  plays("playing", 1);
  await clock.advance(13_000);
  plays("ended", 1);
  expect(told.heard && (await told.done)).toBe(true);
});
