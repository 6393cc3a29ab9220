import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createTestSecrets } from "#dev/test-kit/secrets.ts";
import { createSpeechHold } from "#main/moxel/gates/speech-hold.ts";
import { createPump } from "./pump.ts";
import type { LineCache } from "./rendered-audio.ts";
import { createSinkDoor } from "./sink-door.ts";

const NOTHING_CACHED: LineCache = {
  cachedLine: () => null,
  storeLine: () => {},
  noteLineRev: () => {},
};

/** Returns the text that the voice gets for a line. */
async function asSaid(text: string, language: string): Promise<string> {
  const clock = createTestClock();
  let said = "";
  const pump = createPump({
    clock,
    door: createSinkDoor(() => {}, clock),
    overlaySpeech: () => {},
    express: () => {},
    fellSilent: () => {},
    report: () => {},
    settings: () => ({ tts: { provider: "managed" } }),
    voiceFor: () => ({
      name: "managed",
      mime: "audio/mpeg",
      async speak(line) {
        said = line.text;
        return new Blob([Uint8Array.of(1)]).stream();
      },
    }),
    speakFields: () => ({}),
    languageOf: async () => language,
    cache: NOTHING_CACHED,
    speechHold: createSpeechHold(),
    isSilenced: () => false,
    secrets: createTestSecrets(),
    inMeeting: () => false,
    isMuted: async () => false,
    pageLoaded: async () => {},
    forceNative: false,
    wakeOutput: () => {},
    speakNative: async () => false,
    tellMuted: () => {},
    tellFailure: () => {},
    refusals: { take: () => null },
    reportRefusal: () => {},
  });
  await pump.playTtsForText(text, null, { language });
  return said;
}

test.each([
  { language: "de", text: "In Berlin sind es 20 °C." },
  { language: "fr", text: "3 × 4 + 5 = 17, c’est juste." },
  { language: "es", text: "El área es π × r²." },
  { language: "it", text: "Aggiungi ½ litro di latte." },
])("“$text” is said without English words", async ({ language, text }) => {
  expect(await asSaid(text, language)).not.toMatch(
    /degrees|times|plus|equals|squared|\bpi\b|one half/,
  );
});
