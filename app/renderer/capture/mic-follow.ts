/**
 * NAME     mic-follow: the microphone that takes notes, and the one that replaces it
 * PURPOSE  A pulled headset costs a moment of sound, not the rest of the meeting.
 * SCOPE    createNotesMic, for `createCapture`
 */
import type { MainSurfaces } from "#page/bridges.ts";
import {
  type AudioDevice,
  pickMicFallback,
  type ReliabilitySettings,
} from "#page/lib/capture/mic-fallback.ts";
import { createLog } from "#page/lib/common/log.ts";
import type { openMicrophone, SoundSource } from "./graph.ts";
import { BACKUP_MIC, DEVICE_STOPPED, DEVICES_CHANGED, type Report } from "./lines.ts";

const log = createLog("capture");

export interface NotesMic {
  /** Rejects if it cannot be opened. `signal` ends with the capture. */
  open(signal: AbortSignal): Promise<void>;
  /** Moves to another microphone if the current one is gone. */
  follow(signal: AbortSignal): Promise<void>;
  level(): number;
  close(): void;
}

interface Deps {
  ov: Pick<MainSurfaces["ov"], "micFrame">;
  openMicrophone: typeof openMicrophone;
  listDevices: () => Promise<readonly AudioDevice[]>;
  settings: () => ReliabilitySettings | null;
  reportStatus: Report;
}

export function createNotesMic(deps: Deps): NotesMic {
  const { ov, listDevices, settings, reportStatus } = deps;
  let source: SoundSource | null = null;
  /** Checks run one at a time, in the order in which they were asked for. */
  let micCheck: Promise<void> = Promise.resolve();

  const openSource = (signal: AbortSignal, deviceId?: string) =>
    deps.openMicrophone(
      { onFrame: (frame) => ov.micFrame(frame), onEnded: () => void follow(signal, true) },
      deviceId,
    );

  function follow(signal: AbortSignal, ended = false): Promise<void> {
    micCheck = micCheck
      .then(() => check(signal, ended))
      .catch((error: unknown) => log.warn("the microphone was not checked:", error));
    return micCheck;
  }

  async function check(signal: AbortSignal, ended: boolean): Promise<void> {
    if (signal.aborted) return;
    const lost = ended ? DEVICE_STOPPED : DEVICES_CHANGED;
    const devices = await listDevices().catch(() => null);
    if (signal.aborted) return;
    if (!devices) return reportStatus(lost, ended ? { mic: true } : undefined);

    const running = source?.hasEnded() ? null : source;
    // A removed device can stay listed for a moment. "default" by then names another one.
    const gone = running || source?.deviceId === "default" ? undefined : source?.deviceId;
    const present = devices.filter(({ deviceId }) => gone === undefined || deviceId !== gone);
    const decision = pickMicFallback(running?.deviceId ?? null, present, settings());
    if (!decision.needsSwitch) {
      if (ended && !running) reportStatus(DEVICE_STOPPED, { mic: true });
      return;
    }
    source?.close();
    source = null;
    try {
      const next = await openSource(signal, decision.fallbackDeviceId);
      if (signal.aborted) return next.close();
      source = next;
      reportStatus(BACKUP_MIC, { mic: false });
    } catch (error) {
      log.warn("the backup microphone did not open:", error);
      if (!signal.aborted) reportStatus(lost, { mic: true });
    }
  }

  return {
    async open(signal) {
      source = await openSource(signal);
    },
    follow,
    level: () => source?.level() ?? 0,
    close() {
      source?.close();
      source = null;
    },
  };
}
