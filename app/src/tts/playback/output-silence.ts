/**
 * NAME     output-silence: whether the speakers are silent
 * PURPOSE  Moxel does not speak into a muted output without telling the user.
 * SCOPE    createOutputSilence
 * NOTES    An unreadable state counts as audible, since a false "muted" would suppress an answer.
 */
import type { Clock } from "#main/shared/clock.ts";
import { isOutputSilent, parseVolumeSettings } from "../output-volume.ts";

const FRESH_MS = 5000;

export interface OutputSilence {
  /** Asks the system only when the last reading is too old. */
  readonly readOutputSilent: () => Promise<boolean>;
  /** Takes a new reading, so that a line that follows soon need not wait for one. */
  readonly refresh: () => Promise<boolean>;
  /** Never asks the system. False when the last reading is too old. */
  readonly wasSilent: () => boolean;
  /** Call when the volume is known to have changed. */
  readonly forget: () => void;
}

/** `volume` returns the system's volume line. */
export function createOutputSilence(
  volume: () => Promise<{ ok: boolean; text?: string }>,
  clock: Pick<Clock, "monotonic">,
): OutputSilence {
  const NONE = { at: -Infinity, silent: false };
  let reading = NONE;
  const isFresh = () => clock.monotonic() - reading.at < FRESH_MS;

  async function refresh(): Promise<boolean> {
    const answer = await volume().catch(() => null);
    if (!answer?.ok) return false;
    reading = { at: clock.monotonic(), silent: isOutputSilent(parseVolumeSettings(answer.text)) };
    return reading.silent;
  }

  return {
    refresh,
    readOutputSilent: async () => (isFresh() ? reading.silent : refresh()),
    wasSilent: () => isFresh() && reading.silent,
    forget: () => void (reading = NONE),
  };
}
