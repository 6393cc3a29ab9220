import { execFileSync } from "node:child_process";
import { expect, test } from "vitest";
import { canSpeak, VOICE_RATE, WAV_HEADER_BYTES } from "#dev/gateway/voice.ts";
import { createTestTranscriber } from "#dev/test-kit/transcriber.ts";
import { GatewayTurnsSession } from "./gateway-turns.ts";

/** As long as the conversation's frames. */
const FRAME_BYTES = 2 * Math.round(0.04 * VOICE_RATE);

test.runIf(canSpeak()).each([
  { said: "Oui.", language: "fr" },
  { said: "Non.", language: "fr" },
  { said: "No.", language: "es" },
  { said: "Tak.", language: "pl" },
])("the answer $said is heard in a conversation ($language)", ({ said, language }) => {
  const { lanes, uploads } = createTestTranscriber();
  const session = new GatewayTurnsSession({ lanes, sampleRate: VOICE_RATE });
  const voice = execFileSync("espeak-ng", ["-v", language, "--stdout", said]);
  const pause = Buffer.alloc(2 * VOICE_RATE);
  const sound = Buffer.concat([pause, voice.subarray(WAV_HEADER_BYTES), pause]);
  for (let at = 0; at + FRAME_BYTES <= sound.length; at += FRAME_BYTES)
    session.sendAudio(sound.subarray(at, at + FRAME_BYTES));
  expect(uploads.length).toBe(1);
});
