/**
 * NAME     audio-capture: the macOS audio addon, with its microphone and the system's sound played from WAV files
 * PURPOSE  Journeys exercise the native capture. Without it, a Mac's holds use the main window's microphone.
 * SCOPE    offerAudioCapture, before the app boots, when OTTERVALE_NATIVE_AUDIO or --system-sound is set.
 * NOTES    A file plays from its beginning at every start, and again when it is replaced, followed by silence. Remove the
 *          microphone's to unplug it.
 */
import { existsSync, readFileSync, statSync } from "node:fs";
import type { Microphone, MicrophoneSound } from "#dev/shell/microphone.ts";
import { resamplePcm16 } from "#main/audio/resample.ts";
import { offerAddon } from "./native-addon.ts";

const FRAME_MS = 30;
const FRAME_BYTES = 960;
const WAV_HEADER_BYTES = 44;

interface Sounds {
  /** A file that is heard while nothing is spoken into `device`. */
  microphone: string;
  device: Pick<Microphone, "openPlayed" | "ended">;
  systemSound: string;
  /** Called whenever a capture begins to play it. */
  onSystemSound?: (() => void) | undefined;
}

export function offerAudioCapture(sounds: Sounds): void {
  offerAddon("mac_audio_capture", createAddon(sounds));
}

export function createAddon({ microphone, device, systemSound, onSystemSound }: Sounds) {
  let stopMicCapture = () => {};
  let stopSystemCapture = () => {};
  return {
    probe: () => ({ available: true, micAuth: "granted" }),
    startMicCapture(_channel: string, onFrame: (frame: Buffer) => void): boolean {
      stopMicCapture();
      if (!existsSync(microphone)) return false;
      const spoken = device.openPlayed();
      const stop = play(
        microphone,
        onFrame,
        spoken,
        () => spoken && device.ended(spoken.opening, true),
      );
      stopMicCapture = () => {
        stop();
        if (spoken) device.ended(spoken.opening, false);
      };
      return true;
    },
    startSystemCapture(onFrame: (frame: Buffer) => void): boolean {
      stopSystemCapture();
      stopSystemCapture = play(systemSound, onFrame);
      onSystemSound?.();
      return true;
    },
    stopMicCapture: () => stopMicCapture(),
    stopSystemCapture: () => stopSystemCapture(),
  };
}

/** Plays `first` instead of the file's content, until the file is replaced. Returns a function that stops the frames. */
function play(
  file: string,
  onFrame: (frame: Buffer) => void,
  first: MicrophoneSound | null = null,
  onPlayed = () => {},
): () => void {
  const inode = () => statSync(file, { throwIfNoEntry: false })?.ino ?? playing;
  let playing = 0;
  let pcm: Uint8Array = new Uint8Array();
  let startedAt = 0;
  let sent = 0;
  const start = (wav = readFileSync(file)): void => {
    playing = inode();
    pcm = resamplePcm16(wav.subarray(WAV_HEADER_BYTES), wav.readUInt32LE(24), 16_000);
    startedAt = performance.now();
    sent = 0;
  };
  start(first?.wav ? Buffer.from(first.wav) : undefined);
  const timer = setInterval(() => {
    if (inode() !== playing) start();
    // A late timer catches up, as a device's buffer would.
    for (; sent < Math.floor((performance.now() - startedAt) / FRAME_MS); sent++) {
      const frame = Buffer.alloc(FRAME_BYTES);
      frame.set(pcm.subarray(sent * FRAME_BYTES, (sent + 1) * FRAME_BYTES));
      onFrame(frame);
    }
    if (sent * FRAME_BYTES >= pcm.length) onPlayed();
  }, FRAME_MS);
  return () => clearInterval(timer);
}
