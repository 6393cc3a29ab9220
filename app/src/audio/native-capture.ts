/**
 * NAME     native-capture: the microphone and the system sound of the macOS audio addon
 * PURPOSE  Checks the loaded addon before anything calls it.
 * SCOPE    NativeMic and NativeAudio, systemNativeMic
 */
import { platform } from "#main/platform/index.ts";
import { attempt } from "#main/shared/errors.ts";
import { isRecord } from "#main/shared/values.ts";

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

/** Returns null for a missing addon, and for one that reports that it cannot capture here. */
function nativeMicOf(addon: unknown): NativeAudio | null {
  if (!hasMicrophone(addon)) return null;
  const probed = attempt(() => addon.probe());
  return isRecord(probed) && probed["available"] === true ? addon : null;
}

/** Null where the main window captures, which includes a Mac whose addon does not load. */
export function systemNativeMic(): NativeAudio | null {
  const { sound } = platform();
  return sound.captureVia() === "native" ? nativeMicOf(sound.nativeCapture().addon) : null;
}

function hasMicrophone(addon: unknown): addon is NativeAudio {
  const calls = ["probe", "startMicCapture", "stopMicCapture"];
  return isRecord(addon) && calls.every((name) => typeof addon[name] === "function");
}
