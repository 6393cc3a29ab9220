/**
 * NAME     native-capture: a recording's microphone and system sound, from the macOS audio addon
 * PURPOSE  macOS gives a page no system sound, so the far side of a call is captured here.
 * SCOPE    createNativeCapture, for the Notetaker's wire.
 * NOTES    Where there is no addon, the main window's frames are the only source.
 */
import type { EchoDetect } from "#main/audio/echo-detect.ts";
import type { NativeAudio } from "#main/audio/native-capture.ts";
import { FULL_SCALE, rms } from "#main/audio/pcm.ts";
import { sleep } from "#main/shared/async.ts";
import type { Clock } from "#main/shared/clock.ts";
import { attempt } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";
import { isRecord } from "#main/shared/values.ts";
import type { Channel } from "#main/speech/engine/types.ts";

const log = createLog("mac-audio-capture");

const LEVEL_EVERY_MS = 80;
/** The microphone delivers frames also in silence. After this long without any, it has gone. */
const MIC_GONE_MS = 3000;
/** How long the system's sound has to go on after a wake. */
const WAKE_MS = 3000;
/** Speech lies far below full scale. The page applies the same factor to its own levels. */
const LEVEL_GAIN = 3.5;

interface Deps {
  clock: Pick<Clock, "monotonic" | "after">;
  /** Null where the main window captures. */
  addon: () => NativeAudio | null;
  /** Whether a recording uses the native microphone rather than the main window's. */
  nativeMicCaptureOn: () => boolean;
  /** Dictation or a talk hold uses the one native microphone, and gives it back. */
  isLent: () => boolean;
  frame: (channel: Channel, frame: Buffer) => void;
  /** Receives the far side's level, from 0 to 1. */
  showLevel: (level: number) => void;
  /** Learns how loud the far side is, so that it can tell when the microphone hears the speakers. */
  echo: Pick<EchoDetect, "pushSystemFrame" | "reset">;
  /** The system refuses the microphone. */
  refused: (grant: "denied" | "restricted") => void;
}

export interface NativeCapture {
  /** Returns whether the native microphone started. */
  readonly startNativeMicCapture: () => boolean;
  /** Dictation or a talk hold has just let go of the microphone. */
  readonly takeMicrophoneBack: () => boolean;
  readonly startNativeSystemCapture: () => boolean;
  /**
   * Call after the computer has slept, when macOS may have ended the capture of the system's sound without a word.
   * Resolves to false if it does not start again. Later calls then go on trying, without another report.
   */
  readonly wakeSystemCapture: () => Promise<boolean>;
  readonly stop: () => void;
  /** True while the main window's frames of that side would repeat the native ones. */
  readonly hears: (channel: Channel) => boolean;
}

export function createNativeCapture(deps: Deps): NativeCapture {
  const { clock, frame, showLevel } = deps;
  let _nativeAudioActive = false;
  let _nativeSystemActive = false;
  let levelAt = -LEVEL_EVERY_MS;
  let micFrameAt = 0;
  let systemFrameAt = 0;
  /** This recording has captured the system's sound, even if it was lost since. */
  let hadSystemSound = false;

  const sink =
    (channel: Channel) =>
    (given: unknown): void => {
      if (!(given instanceof Uint8Array)) return;
      if (channel === "you") micFrameAt = clock.monotonic();
      else systemFrameAt = clock.monotonic();
      attempt(() => frame(channel, Buffer.from(given.buffer, given.byteOffset, given.byteLength)));
      if (channel === "you") return;
      deps.echo.pushSystemFrame(given);
      attempt(() => noteLevel(given));
    };

  function noteLevel(pcm: Uint8Array): void {
    const now = clock.monotonic();
    if (now - levelAt < LEVEL_EVERY_MS) return;
    levelAt = now;
    showLevel(Math.min(1, (LEVEL_GAIN * rms(pcm)) / FULL_SCALE));
  }

  function started(what: string, start: () => unknown): boolean {
    try {
      const isOn = start() === true;
      log.debug(`${what}: ${isOn ? "started" : "did not start"}`);
      return isOn;
    } catch (error) {
      log.warn(`${what} failed:`, error);
      return false;
    }
  }

  function startMicrophone(): boolean {
    const addon = deps.nativeMicCaptureOn() ? deps.addon() : null;
    if (!addon) return false;
    const probed = attempt(() => addon.probe());
    const grant = isRecord(probed) ? probed["micAuth"] : null;
    if (grant === "denied" || grant === "restricted") {
      deps.refused(grant);
      return false;
    }
    micFrameAt = clock.monotonic();
    _nativeAudioActive = started("microphone", () => addon.startMicCapture("you", sink("you")));
    return _nativeAudioActive;
  }

  function startNativeSystemCapture(): boolean {
    const addon = deps.addon();
    if (!addon?.startSystemCapture) return false;
    systemFrameAt = clock.monotonic();
    _nativeSystemActive = started("system sound", () => addon.startSystemCapture?.(sink("them")));
    hadSystemSound ||= _nativeSystemActive;
    return _nativeSystemActive;
  }

  return {
    startNativeSystemCapture,
    startNativeMicCapture: () => !deps.isLent() && startMicrophone(),
    takeMicrophoneBack: startMicrophone,
    async wakeSystemCapture() {
      if (!hadSystemSound) return true;
      await sleep(clock, WAKE_MS);
      const wasActive = _nativeSystemActive;
      const isHeard = wasActive && clock.monotonic() - systemFrameAt < WAKE_MS / 2;
      if (!hadSystemSound || isHeard) return true;
      attempt(() => deps.addon()?.stopSystemCapture?.());
      return startNativeSystemCapture() || !wasActive;
    },
    stop() {
      const addon = _nativeAudioActive || _nativeSystemActive ? deps.addon() : null;
      if (_nativeAudioActive && !deps.isLent()) attempt(() => addon?.stopMicCapture());
      if (_nativeSystemActive) attempt(() => addon?.stopSystemCapture?.());
      _nativeAudioActive = false;
      _nativeSystemActive = false;
      hadSystemSound = false;
      deps.echo.reset();
    },
    hears: (channel) => (channel === "you" ? hearsMicrophone() : _nativeSystemActive),
  };

  /** Once it has gone, for example with its headset, the main window's microphone takes over. */
  function hearsMicrophone(): boolean {
    return _nativeAudioActive && (deps.isLent() || clock.monotonic() - micFrameAt < MIC_GONE_MS);
  }
}
