/**
 * NAME     native-capture: the microphone and the system sound of the macOS audio addon
 * PURPOSE  Checks the loaded addon before anything calls it.
 * SCOPE    NativeMic and NativeAudio, loadNativeAudioAddon
 */
import { platform } from "#main/platform/index.ts";
import { warnOfAddon } from "#main/platform/missing-addon.ts";
import type { SoundArea } from "#main/platform/types.ts";
import { attempt } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";
import { isRecord } from "#main/shared/values.ts";

const log = createLog("mac-audio-capture");

export interface NativeMic {
  /** Delivers 16 kHz mono 16-bit buffers. Returns true if it started. A second call restarts it. */
  startMicCapture(channel: "you", onFrame: (frame: unknown) => void): unknown;
  stopMicCapture(): unknown;
}

export interface NativeAudio extends NativeMic {
  /** Returns `available` and `micAuth`, the system's access status for the microphone. */
  probe(): unknown;
  /** Delivers what the computer plays, in the same buffers. Returns true if it started. */
  startSystemCapture?(onFrame: (frame: unknown) => void): unknown;
  stopSystemCapture?(): unknown;
}

type Sound = Pick<SoundArea, "captureVia" | "nativeCapture">;

const loaded = new WeakMap<Sound, NativeAudio | null>();

/**
 * Null where the main window captures, which includes a Mac whose addon does not load. A failure lasts until the app
 * restarts: the integrity check of a bad file blocks, and this is called for every hold.
 */
export function loadNativeAudioAddon(sound: Sound = platform().sound): NativeAudio | null {
  const known = loaded.get(sound);
  if (known !== undefined) return known;
  const addon = sound.captureVia() === "native" ? loadOnce(sound) : null;
  loaded.set(sound, addon);
  return addon;
}

function loadOnce(sound: Sound): NativeAudio | null {
  const { addon, error } = sound.nativeCapture();
  if (!hasMicrophone(addon)) {
    warnOfAddon(log, error);
    return null;
  }
  const probed = attempt(() => addon.probe());
  const isAvailable = isRecord(probed) && probed["available"] === true;
  if (!isAvailable) log.warn("native addon cannot capture here:", probed);
  return isAvailable ? addon : null;
}

function hasMicrophone(addon: unknown): addon is NativeAudio {
  const calls = ["probe", "startMicCapture", "stopMicCapture"];
  return isRecord(addon) && calls.every((name) => typeof addon[name] === "function");
}
