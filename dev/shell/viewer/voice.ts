/**
 * NAME     voice: speaks a sentence into the app's microphone with the development voice
 * PURPOSE  Spoken features can be tried on a computer without a microphone.
 * SCOPE    speakIntoApp; forgetQuestion, before the user speaks
 * NOTES    Only the microphone's sound is replaced, and only until the sentence has been played. The app still asks for
 *          permission, records, and has the gateway recognise the sound. Nobody hears the sentence, so the development
 *          gateway is told a question's words, and about half of it is played.
 */
import { arrangeGateway, localGateway } from "#dev/gateway/arrange.ts";
import { synthesize, VOICE_RATE } from "#dev/gateway/voice.ts";
import { machineSlowness } from "#dev/machine-slowness.ts";
import { BYTES_PER_SAMPLE, durationMs, toWav } from "#main/audio/pcm.ts";
import type { Host } from "../electron-api/window.ts";

/** Silence before and after the words. */
const PAUSE_MS = 300;
/** Half of what a word takes. The app doubts words that come much faster. */
const HALF_WORD_MS = 200;

export type SpokenWith = "talk" | "dictation";

/**
 * Calls `hold` to make the app listen. Resolves true once the words were played, false if the app never listened.
 * `openMs` is how long it may take to open the microphone, on a quiet machine.
 */
export async function speakIntoApp(
  host: Host,
  words: string,
  openMs: number,
  chord: SpokenWith,
  hold: () => Promise<void>,
): Promise<boolean> {
  const origin = localGateway();
  const isTold = origin !== null && chord === "talk";
  const whole = await synthesize(words);
  const halfMs = Math.max(500, HALF_WORD_MS * words.split(" ").length);
  const speech = isTold ? whole.subarray(0, bytesIn(halfMs)) : whole;
  // The development recogniser only hears phrases that it was given.
  await forgetQuestion();
  if (isTold) await arrangeGateway(origin, "heard", { text: words });
  else if (origin) await arrangeGateway(origin, "phrases", { phrase: words });
  const samples = Buffer.concat([silence(PAUSE_MS), speech, silence(PAUSE_MS)]);
  const played = host.microphone.play({
    wav: toWav(samples, VOICE_RATE),
    durationMs: durationMs(samples, VOICE_RATE),
    patienceMs: openMs * machineSlowness(),
    isHeard: () => nextFrame(host),
  });
  await hold();
  const isPlayed = await played;
  if (!isPlayed) await forgetQuestion();
  return isPlayed;
}

/** Resolves when the app gets sound from a held microphone, be it silence: a slow computer takes long to open one. */
function nextFrame({ channels }: Host): Promise<void> {
  return new Promise((resolve) => {
    const onFrame = () => {
      channels.removeListener("audio:hold", onFrame);
      resolve();
    };
    channels.on("audio:hold", onFrame);
  });
}

/** The app may have dropped a question before the gateway was sent it. The next recording would be taken for it. */
export async function forgetQuestion(): Promise<void> {
  const origin = localGateway();
  if (origin) await arrangeGateway(origin, "heard", { forget: true });
}

const bytesIn = (ms: number): number => Math.round((ms * VOICE_RATE) / 1000) * BYTES_PER_SAMPLE;
const silence = (ms: number): Buffer => Buffer.alloc(bytesIn(ms));
