/**
 * NAME     far-side: the sound of a call, captured by this page where the main process cannot
 * PURPOSE  The other people stay in the notes when the computer's output moves to another device.
 * SCOPE    createFarSide, for `createCapture`
 * NOTES    A new capture replaces the old one only once it works. For a moment both run, and only the live one sends.
 */
import type { MainSurfaces } from "#page/bridges.ts";
import { createLog } from "#page/lib/common/log.ts";
import type { Loopback, openLoopback } from "./graph.ts";
import { CALL_BACK, DEVICE_STOPPED, type Report } from "./lines.ts";

const MAX_RESTARTS = 3;
/** Each attempt waits this much longer than the one before. */
const RESTART_MS = 1_000;
/** Nobody stays silent this long in a call, and a captured stream of zeros reports no failure. */
const SILENT_MS = 120_000;

const log = createLog("capture");

export interface FarSide {
  /** Rejects if it cannot be opened. `signal` ends with the capture. */
  open(signal: AbortSignal): Promise<{ ownAudioLeftOut: boolean }>;
  /** The computer's audio devices changed: captures the output that is in use now. */
  follow(signal: AbortSignal): void;
  /** Null while this page does not capture the far side. */
  level(): number | null;
  close(): void;
}

interface Deps {
  ov: Pick<MainSurfaces["ov"], "audioFarSideArm" | "systemFrame">;
  openLoopback: typeof openLoopback;
  reportStatus: Report;
}

export function createFarSide({ ov, openLoopback: openSource, reportStatus }: Deps): FarSide {
  let source: Loopback | null = null;
  /** Counts the sources. Only the frames of the live one are sent; 0 for none. */
  let latest = 0;
  let live = 0;
  let restarts = 0;
  let isLost = false;
  let restartTimer = 0;
  let silenceTimer = 0;
  let reopening = false;
  /** Set by a device change during a reopen, which may have captured the old output. */
  let again: AbortSignal | null = null;

  async function openAs(gen: number, signal: AbortSignal): Promise<Loopback> {
    if ((await ov.audioFarSideArm()) !== true) throw new Error("the far side was not armed");
    return openSource({
      onFrame(frame) {
        if (gen !== live) return;
        if (silenceTimer !== 0 && !isSilent(frame)) stopSilenceTimer();
        ov.systemFrame(frame);
      },
      onEnded: () => onEnded(gen, signal),
    });
  }

  async function reopen(signal: AbortSignal): Promise<boolean> {
    if (signal.aborted || reopening) return false;
    reopening = true;
    try {
      const gen = ++latest;
      const next = await openAs(gen, signal);
      if (signal.aborted) {
        next.close();
        return false;
      }
      const before = source;
      [source, live, restarts] = [next, gen, 0];
      before?.close();
      if (isLost) reportStatus(CALL_BACK, { call: false });
      isLost = false;
      return true;
    } catch (error) {
      log.warn("the far side did not reopen:", error);
      return false;
    } finally {
      reopening = false;
      const wanted = again;
      again = null;
      if (wanted) void reopen(wanted);
    }
  }

  function onEnded(gen: number, signal: AbortSignal): void {
    if (signal.aborted || gen !== live) return;
    if (restarts >= MAX_RESTARTS) {
      isLost = true;
      return reportStatus(DEVICE_STOPPED, { call: true });
    }
    restarts += 1;
    window.clearTimeout(restartTimer);
    restartTimer = window.setTimeout(() => {
      void reopen(signal).then((isOpen) => isOpen || onEnded(gen, signal));
    }, RESTART_MS * restarts);
  }

  function stopSilenceTimer(): void {
    window.clearTimeout(silenceTimer);
    silenceTimer = 0;
  }

  return {
    async open(signal) {
      live = ++latest;
      restarts = 0;
      isLost = false;
      source = await openAs(live, signal);
      silenceTimer = window.setTimeout(() => {
        silenceTimer = 0;
        reportStatus(
          "No sound from the call so far. If others are talking, stop and restart notes.",
        );
      }, SILENT_MS);
      return source;
    },
    follow(signal) {
      if (!source) return;
      if (reopening) again = signal;
      else void reopen(signal);
    },
    level: () => source && source.level(),
    close() {
      window.clearTimeout(restartTimer);
      stopSilenceTimer();
      live = 0;
      source?.close();
      source = null;
    },
  };
}

function isSilent(frame: ArrayBuffer): boolean {
  return new Int16Array(frame).every((sample) => sample === 0);
}
