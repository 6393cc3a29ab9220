/**
 * NAME     voice: speaks a sentence into the app's microphone with the development voice
 * PURPOSE  Spoken features can be tried on a computer without a microphone.
 * SCOPE    speakIntoApp
 * NOTES    Only the microphone's sound is replaced, and only until the sentence has been played. The app still asks for
 *          permission, records, and has the gateway recognise the sound.
 */
import { arrangeGateway, localGateway } from "#dev/gateway/arrange.ts";
import { synthesize, VOICE_RATE } from "#dev/gateway/voice.ts";
import { machineSlowness } from "#dev/machine-slowness.ts";
import { BYTES_PER_SAMPLE, durationMs, toWav } from "#main/audio/pcm.ts";
import type { Host } from "../host.ts";

/** Silence before the words, as the page connects the stream only after it has received it. */
const LEAD_MS = 800;
/** A very busy machine opens the microphone late, and the app ends a hold that has no words in its first 15 s. */
const MAX_LEAD_MS = 2000;
const TAIL_MS = 300;

/**
 * Calls `hold` to make the app listen. Resolves true once the words were played, false if the app never listened.
 * `openMs` is how long it may take to open the microphone, on a quiet machine.
 */
export async function speakIntoApp(
  host: Host,
  words: string,
  openMs: number,
  hold: () => Promise<void>,
): Promise<boolean> {
  const [speech] = await Promise.all([synthesize(words), addToGrammar(words)]);
  const slowness = machineSlowness();
  const samples = Buffer.concat([
    silence(Math.min(LEAD_MS * slowness, MAX_LEAD_MS)),
    speech,
    silence(TAIL_MS),
  ]);
  const isPlayed = host.microphone.play({
    wav: toWav(samples, VOICE_RATE),
    durationMs: durationMs(samples, VOICE_RATE),
    patienceMs: openMs * slowness,
  });
  await hold();
  return isPlayed;
}

function silence(ms: number): Buffer {
  return Buffer.alloc(Math.round((ms * VOICE_RATE) / 1000) * BYTES_PER_SAMPLE);
}

/** The development recogniser only hears phrases that it was given. Other gateways are left alone. */
async function addToGrammar(phrase: string): Promise<void> {
  const origin = localGateway();
  if (origin) await arrangeGateway(origin, "phrases", { phrase });
}
