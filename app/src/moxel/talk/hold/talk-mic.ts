/**
 * NAME     talk-mic: the microphone of a talk hold or a dictation
 * PURPOSE  Opens the native capture or the main window's, and reopens one that delivers nothing.
 * SCOPE    createTalkMic, for chord-hold.ts and the dictation session.
 */
import type { NativeMic } from "#main/audio/native-capture.ts";
import { computeMicRestart, MIC_STUCK_MS } from "#main/moxel/gates/mic-recovery.ts";
import type { Clock } from "#main/shared/clock.ts";
import { attempt } from "#main/shared/errors.ts";
import type { HoldMic, HoldMicOwner } from "#main/speech/ipc/hold-mic.ts";

export interface MicListener {
  /** 16 kHz mono 16-bit PCM. `seq` starts at 0 whenever the microphone is opened or reopened. */
  frame(pcm: Buffer, seq: number): void;
  /** No more frames will come. "taken": the other owner has the microphone now. */
  lost(why: "failed" | "taken"): void;
}

export interface MicReport {
  bytes: number;
  /** Every sample was zero, as from a muted device. */
  isMute: boolean;
  /** When the main window was asked for the microphone, and when its first frame came. Null for the native capture. */
  pageTimes: { openAt: number; firstAt: number | null } | null;
}

export interface TalkMic {
  /** Returns whether the microphone is open. The listener is never called synchronously. */
  startTalkMicTap(listener: MicListener): boolean;
  /** Returns null if it was not open. */
  stopTalkMicTap(): MicReport | null;
}

/** Hears the first words of a hold, although its keys may still turn out to be part of another shortcut. */
export interface MicAhead {
  /** Opens the microphone. The next `startTalkMicTap` gets what was heard until then. */
  listenAhead(): void;
  /** Closes it again, unless it was started. */
  forgetAhead(): void;
}

interface Deps {
  /** "talk" by default. */
  owner?: HoldMicOwner;
  clock: Pick<Clock, "now" | "after">;
  holdMic: Pick<HoldMic, "open" | "close" | "watch" | "firstAt">;
  /** Null where the main window captures. */
  nativeMic: () => NativeMic | null;
  /** There is only one native capture, so a recording that used it must start it again. */
  nativeStopped: () => void;
  /** The microphone can be opened without asking the user, and without taking it from a recording. */
  isMicFree: () => boolean;
}

interface Capture {
  listener: MicListener;
  native: NativeMic | null;
  page: { id: number; openAt: number } | null;
  bytes: number;
  isMute: boolean;
  restarted: boolean;
  cancelWatchdog: () => void;
  unwatch: () => void;
}

/** Who receives the frames of the one native capture. */
const nativeHolders = new WeakMap<NativeMic, Capture>();

export function createTalkMic(deps: Deps): TalkMic & MicAhead {
  const { clock, holdMic, nativeMic, nativeStopped, owner = "talk" } = deps;
  let open: Capture | null = null;
  /** The frames of a capture that nobody has started yet. */
  let ahead: Parameters<MicListener["frame"]>[] | null = null;

  function listenAhead(): void {
    if (open || !deps.isMicFree()) return;
    const heard: typeof ahead = [];
    const frame: MicListener["frame"] = (pcm, seq) => void heard.push([pcm, seq]);
    if (startTalkMicTap({ frame, lost: forgetAhead })) ahead = heard;
  }

  function forgetAhead(): void {
    if (ahead) stopTalkMicTap();
  }

  function startTalkMicTap(listener: MicListener): boolean {
    if (open && ahead) {
      const heard = ahead;
      ahead = null;
      open.listener = listener;
      queueMicrotask(() => {
        for (const frame of heard) listener.frame(...frame);
      });
      return true;
    }
    stopTalkMicTap();
    const capture: Capture = {
      listener,
      native: nativeMic(),
      page: null,
      bytes: 0,
      isMute: true,
      restarted: false,
      cancelWatchdog: () => {},
      unwatch: () => {},
    };
    if (!startCapture(capture)) {
      attempt(nativeStopped); // a start tears the running capture down before it can fail
      return false;
    }
    open = capture;
    if (capture.native) capture.unwatch = holdMic.watch(() => capture.listener.lost("taken"));
    capture.cancelWatchdog = clock.after(MIC_STUCK_MS, () => {
      if (!computeMicRestart({ ...capture, activeMs: MIC_STUCK_MS })) return;
      capture.restarted = true;
      // Starting again rebuilds the capture on the current default input.
      if (!startCapture(capture)) capture.listener.lost("failed");
    });
    return true;
  }

  function startCapture(capture: Capture): boolean {
    const { native } = capture;
    let seq = 0;
    function talkMicFrame(frame: unknown): void {
      if (open !== capture || !(frame instanceof Uint8Array) || frame.byteLength === 0) return;
      capture.bytes += frame.byteLength;
      capture.isMute &&= frame.every((byte) => byte === 0);
      attempt(() =>
        capture.listener.frame(
          Buffer.from(frame.buffer, frame.byteOffset, frame.byteLength),
          seq++,
        ),
      );
    }
    if (!native) {
      startTalkMicRenderer(capture, talkMicFrame);
      return true;
    }
    if (attempt(() => native.startMicCapture("you", talkMicFrame)) !== true) return false;
    const previous = nativeHolders.get(native);
    nativeHolders.set(native, capture);
    if (previous && previous !== capture) previous.listener.lost("taken");
    return true;
  }

  /** Asks the main window's page for the microphone. If that fails, the listener is told later. */
  function startTalkMicRenderer(capture: Capture, sink: (frame: unknown) => void): void {
    const openAt = clock.now();
    const id = holdMic.open(owner, {
      sink,
      onFailed: () => capture.listener.lost("failed"),
      onReplaced: () => capture.listener.lost("taken"),
    });
    capture.page = { id, openAt };
  }

  function stopTalkMicTap(): MicReport | null {
    if (!open) return null;
    const { native, page, bytes, isMute, cancelWatchdog, unwatch } = open;
    const holdsNative = native && nativeHolders.get(native) === open;
    open = null;
    ahead = null;
    cancelWatchdog();
    unwatch();
    holdMic.close(owner);
    if (holdsNative) {
      nativeHolders.delete(native);
      attempt(() => native.stopMicCapture());
      attempt(nativeStopped);
    }
    const pageTimes = page && { openAt: page.openAt, firstAt: holdMic.firstAt(page.id) };
    return { bytes, isMute, pageTimes };
  }

  return { startTalkMicTap, stopTalkMicTap, listenAhead, forgetAhead };
}
