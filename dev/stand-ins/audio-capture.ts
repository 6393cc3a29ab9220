/**
 * NAME     audio-capture: the macOS audio addon, with its microphone and the system's sound played from WAV files
 * PURPOSE  Journeys exercise the native capture. Without it, a Mac's holds use the main window's microphone.
 * SCOPE    offerAudioCapture, before the app boots, when OTTERVALE_NATIVE_AUDIO or --system-sound is set.
 * NOTES    A file plays from its beginning at every start, and again when it is replaced, followed by silence. Remove the
 *          microphone's to unplug it.
 */
import { existsSync, readFileSync, statSync } from "node:fs";
import { resamplePcm16 } from "#main/audio/resample.ts";
import { offerAddon } from "./native-addon.ts";

const FRAME_MS = 30;
const FRAME_BYTES = 960;
const WAV_HEADER_BYTES = 44;

export function offerAudioCapture(microphone: string, systemSound: string): void {
  offerAddon("mac_audio_capture", createAddon(microphone, systemSound));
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
  const inode = () => statSync(file, { throwIfNoEntry: false })?.ino ?? playing;
  let playing = 0;
  let pcm: Uint8Array = new Uint8Array();
  let startedAt = 0;
  let sent = 0;
  const start = (): void => {
    playing = inode();
    const wav = readFileSync(file);
    pcm = resamplePcm16(wav.subarray(WAV_HEADER_BYTES), wav.readUInt32LE(24), 16_000);
    startedAt = performance.now();
    sent = 0;
  };
  start();
  const timer = setInterval(() => {
    if (inode() !== playing) start();
    // A late timer catches up, as a device's buffer would.
    for (; sent < Math.floor((performance.now() - startedAt) / FRAME_MS); sent++) {
      const frame = Buffer.alloc(FRAME_BYTES);
      frame.set(pcm.subarray(sent * FRAME_BYTES, (sent + 1) * FRAME_BYTES));
      onFrame(frame);
    }
  }, FRAME_MS);
  return () => clearInterval(timer);
}
