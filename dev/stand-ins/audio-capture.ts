/**
 * NAME     audio-capture: the macOS audio addon, with its microphone and the system's sound played from WAV files
 * PURPOSE  Journeys exercise the native capture. Without it, a Mac's holds use the main window's microphone.
 * SCOPE    offerAudioCapture, before the app boots, when OTTERVALE_NATIVE_AUDIO is set.
 * NOTES    A file plays from its beginning at every start, followed by silence. Remove the microphone's to unplug it.
 */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { resamplePcm16 } from "#main/audio/resample.ts";
import { inApp } from "#main/shared/paths.ts";

const KEY = "ottervale.audio-capture";
const FRAME_MS = 30;
const FRAME_BYTES = 960;
const WAV_HEADER_BYTES = 44;

export function offerAudioCapture(microphone: string, systemSound: string): void {
  Reflect.set(globalThis, Symbol.for(KEY), createAddon(microphone, systemSound));
  const folder = inApp("native", "build", "Release", "mac_audio_capture.node");
  if (existsSync(join(folder, "package.json"))) return; // another run may be loading it
  mkdirSync(folder, { recursive: true });
  writeFileSync(
    join(folder, "index.cjs"),
    `module.exports = globalThis[Symbol.for("${KEY}")];
if (!module.exports) throw new Error("this run has no native audio");\n`,
  );
  writeFileSync(join(folder, "package.json"), '{ "main": "index.cjs" }\n');
}

function createAddon(microphone: string, systemSound: string) {
  let stopMicCapture = () => {};
  let stopSystemCapture = () => {};
  return {
    probe: () => ({ available: true, micAuth: "granted" }),
    startMicCapture(_channel: string, onFrame: (frame: Buffer) => void): boolean {
      stopMicCapture();
      if (!existsSync(microphone)) return false;
      stopMicCapture = play(microphone, onFrame);
      return true;
    },
    startSystemCapture(onFrame: (frame: Buffer) => void): boolean {
      stopSystemCapture();
      stopSystemCapture = play(systemSound, onFrame);
      return true;
    },
    stopMicCapture: () => stopMicCapture(),
    stopSystemCapture: () => stopSystemCapture(),
  };
}

/** Returns a function that stops the frames. */
function play(file: string, onFrame: (frame: Buffer) => void): () => void {
  const wav = readFileSync(file);
  const pcm = resamplePcm16(wav.subarray(WAV_HEADER_BYTES), wav.readUInt32LE(24), 16_000);
  const startedAt = performance.now();
  let sent = 0;
  const timer = setInterval(() => {
    // A late timer catches up, as a device's buffer would.
    for (; sent < Math.floor((performance.now() - startedAt) / FRAME_MS); sent++) {
      const frame = Buffer.alloc(FRAME_BYTES);
      frame.set(pcm.subarray(sent * FRAME_BYTES, (sent + 1) * FRAME_BYTES));
      onFrame(frame);
    }
  }, FRAME_MS);
  return () => clearInterval(timer);
}
