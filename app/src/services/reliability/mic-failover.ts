/**
 * NAME     mic-failover: switches to another microphone when the current one disappears
 * PURPOSE  Capture continues after a headset is unplugged, and the user is told.
 * SCOPE    handleDeviceChange, called on every device change during capture. Never throws.
 */
import {
  type AudioDevice,
  type MicDecision,
  pickMicFallback,
  type ReliabilitySettings,
} from "#page/lib/capture/mic-fallback.ts";
import { bestEffort } from "./best-effort.ts";

const SWITCHED = "Input device changed — switched to a backup mic.";

export interface MicIo {
  enumerate?: () => Promise<readonly AudioDevice[]>;
  /** Restarts capture on that device. */
  startStream?: (deviceId: string) => Promise<void>;
  onNotice?: (text: string) => void;
}

export type MicChange =
  | MicDecision
  | { needsSwitch: false; reason: "bad-io" | "enumerate-failed" }
  | { needsSwitch: true; fallbackDeviceId: string; restarted: true }
  | {
      needsSwitch: true;
      fallbackDeviceId: string;
      restarted: false;
      reason: "no-restart-io" | "restart-failed";
      detail?: string;
    };

export async function handleDeviceChange(
  { selectedDeviceId }: { selectedDeviceId: string | null },
  { enumerate, startStream, onNotice }: MicIo,
  settings?: ReliabilitySettings | null,
): Promise<MicChange> {
  if (!enumerate) return { needsSwitch: false, reason: "bad-io" };
  let devices: readonly AudioDevice[];
  try {
    devices = await enumerate();
  } catch {
    return { needsSwitch: false, reason: "enumerate-failed" };
  }
  const decision = pickMicFallback(selectedDeviceId, devices, settings);
  if (!decision.needsSwitch) return decision;
  if (!startStream) return { ...decision, restarted: false, reason: "no-restart-io" };
  try {
    await startStream(decision.fallbackDeviceId);
  } catch (error) {
    const detail = error instanceof Error ? error.message : String(error);
    return { ...decision, restarted: false, reason: "restart-failed", detail };
  }
  bestEffort(() => onNotice?.(SWITCHED));
  return { ...decision, restarted: true };
}
