/**
 * NAME     voice: speaks a sentence into the app's microphone with the development voice
 * PURPOSE  Spoken features can be tried on a computer without a microphone.
 * SCOPE    speakIntoApp
 * NOTES    The microphone is replaced only until the sentence has been played, so a real one keeps working.
 *          The app still asks for permission, records, and has the gateway recognise the sound.
 */
import { synthesize, VOICE_RATE } from "#dev/gateway/voice.ts";
import { machineSlowness } from "#dev/machine-slowness.ts";
import type { Host } from "../host.ts";

/** The page that records while a chord is held. */
const RECORDING_PAGE = "index.html";
/** On a quiet machine. */
const TIMING = {
  /** How long the app may take to open the microphone. */
  openMs: 10_000,
  /** Silence first: the page connects the stream only after it has received it. */
  leadMs: 800,
  tailMs: 300,
};

/** Calls `hold` to make the app listen. Resolves true once the words were played, false if the app never listened. */
export async function speakIntoApp(
  host: Host,
  words: string,
  hold: () => Promise<void>,
): Promise<boolean> {
  const page = [...host.windows]
    .map((window) => window.page)
    .find((contents) => contents.getURL().includes(RECORDING_PAGE));
  if (!page) return false;
  const [samples] = await Promise.all([synthesize(words), addToGrammar(words)]);
  const slowness = machineSlowness();
  const sound = {
    base64: samples.toString("base64"),
    rate: VOICE_RATE,
    openMs: TIMING.openMs * slowness,
    leadMs: TIMING.leadMs * slowness,
    tailMs: TIMING.tailMs,
  };
  const install = `(${replaceMicrophone.toString()})(${JSON.stringify(sound)})`;
  await page.evaluate(`void (globalThis.viewerVoice = ${install})`);
  await hold();
  return (await page.evaluate("globalThis.viewerVoice")) === true;
}

/** The development recogniser only hears phrases that it was given. Other gateways are left alone. */
async function addToGrammar(phrase: string): Promise<void> {
  const origin = process.env["QRX_GATEWAY_URL"] ?? "";
  if (!/^http:\/\/(127\.0\.0\.1|localhost):/.test(origin)) return;
  await fetch(`${origin}/dev/phrases`, {
    method: "POST",
    headers: { "content-type": "application/json" },
    body: JSON.stringify({ phrase }),
  });
}

/** Runs in the page, so it must not refer to anything outside itself. */
function replaceMicrophone(
  sound: { base64: string; rate: number } & typeof TIMING,
): Promise<boolean> {
  const devices = navigator.mediaDevices;
  const original = devices.getUserMedia.bind(devices);
  return new Promise((resolve) => {
    const finish = (wasPlayed: boolean) => {
      devices.getUserMedia = original;
      resolve(wasPlayed);
    };
    const giveUp = setTimeout(() => finish(false), sound.openMs);
    let opens = 0;

    // The app reopens a microphone that is slow to start. The sentence then starts again, on the new stream.
    devices.getUserMedia = async (constraints) => {
      clearTimeout(giveUp);
      const own = ++opens;
      try {
        for (const track of (await original(constraints)).getTracks()) track.stop();
      } catch (error) {
        // A missing device is the case this exists for; a refused permission still holds.
        if (error instanceof DOMException && error.name === "NotAllowedError") {
          finish(false);
          throw error;
        }
      }
      const bytes = Uint8Array.from(atob(sound.base64), (char) => char.charCodeAt(0));
      const samples = Float32Array.from(new Int16Array(bytes.buffer), (value) => value / 32_768);
      const [lead = 0, tail = 0] = [sound.leadMs, sound.tailMs].map((ms) =>
        Math.round((ms * sound.rate) / 1000),
      );
      const buffer = new AudioBuffer({
        length: lead + samples.length + tail,
        sampleRate: sound.rate,
      });
      buffer.copyToChannel(samples, 0, lead);
      const context = new AudioContext();
      const source = new AudioBufferSourceNode(context, { buffer });
      const output = new MediaStreamAudioDestinationNode(context);
      source.connect(output);
      source.addEventListener("ended", () => {
        if (own === opens) finish(true);
        void context.close();
      });
      source.start();
      // A context without a working sound device never plays, and its source never ends.
      setTimeout(() => own === opens && finish(false), buffer.duration * 1000 + sound.openMs);
      return output.stream;
    };
  });
}
