/**
 * NAME     audio-capture: the microphone of the macOS audio addon, played from a WAV file
 * PURPOSE  Journeys exercise the native capture. Without it, a Mac's holds use the main window's microphone.
 * SCOPE    offerAudioCapture, before the app boots, when OTTERVALE_NATIVE_AUDIO is set.
 * NOTES    The file plays from its start at every start, followed by silence. Remove it to unplug the microphone.
 */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { resamplePcm16 } from "#main/audio/resample.ts";
import { inApp } from "#main/shared/paths.ts";

const KEY = "ottervale.audio-capture";
const FRAME_MS = 30;
const FRAME_BYTES = 960;
const WAV_HEADER_BYTES = 44;

export function offerAudioCapture(microphone: string): void {
  Reflect.set(globalThis, Symbol.for(KEY), createAddon(microphone));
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

function createAddon(microphone: string) {
  let timer: NodeJS.Timeout | undefined;
  return {
    probe: () => ({ available: true, micAuth: "granted" }),
    startMicCapture(_channel: string, onFrame: (frame: Buffer) => void): boolean {
      clearInterval(timer);
      if (!existsSync(microphone)) return false;
      const wav = readFileSync(microphone);
      const pcm = resamplePcm16(wav.subarray(WAV_HEADER_BYTES), wav.readUInt32LE(24), 16_000);
      const startedAt = performance.now();
      let sent = 0;
      timer = setInterval(() => {
        // A late timer catches up, as a device's buffer would.
        for (; sent < Math.floor((performance.now() - startedAt) / FRAME_MS); sent++) {
          const frame = Buffer.alloc(FRAME_BYTES);
          frame.set(pcm.subarray(sent * FRAME_BYTES, (sent + 1) * FRAME_BYTES));
          onFrame(frame);
        }
      }, FRAME_MS);
      return true;
    },
    stopMicCapture: () => clearInterval(timer),
  };
}
