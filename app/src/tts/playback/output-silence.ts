/**
 * NAME     output-silence: whether the speakers are silent
 * PURPOSE  Moxel does not speak into a muted output without telling the user.
 * SCOPE    createOutputSilence: an asynchronous read, and `lastReading` for callers that cannot
 *          wait
 * NOTES    An unreadable state counts as audible, since a false "muted" would suppress an answer.
 */
import type { Clock } from "#main/shared/clock.ts";

const FRESH_MS = 5000;

export interface OutputSilence {
  _readOutputSilent(): Promise<boolean>;
  /** False when the last reading is too old to count. */
  wasSilent(): boolean;
}

/**
 * `volume`: returns the system's volume report, as in `output volume:44, …, output muted:false`.
 */
export function createOutputSilence(
  volume: () => Promise<{ ok: boolean; text?: string }>,
  clock: Pick<Clock, "monotonic">,
): OutputSilence {
  let reading = { at: -Infinity, silent: false };
  const isFresh = () => clock.monotonic() - reading.at < FRESH_MS;
  return {
    async _readOutputSilent() {
      if (isFresh()) return reading.silent;
      const { ok, text } = await volume().catch(() => ({ ok: false, text: undefined }));
      if (!ok || text === undefined) return false;
      reading = { at: clock.monotonic(), silent: isOutputSilent(text) };
      return reading.silent;
    },
    wasSilent: () => isFresh() && reading.silent,
  };
}

function isOutputSilent(line: string): boolean {
  return /output muted:\s*true/i.test(line) || /output volume:\s*0\b/i.test(line);
}
