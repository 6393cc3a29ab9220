/**
 * NAME     dictation: channels to start and stop dictation and read its timings
 * PURPOSE  The main window offers the same control as the chord.
 * SCOPE    registerDictationIpc.
 */
import type { ChannelRegistry, SenderCheck } from "#main/app/channel-registry.ts";
import type { PerfTelemetry } from "../perf-telemetry.ts";

export interface DictationIpcDeps {
  channels: ChannelRegistry;
  fromTrustedFrame: SenderCheck;
  /** The same function that the chord calls. Its result is returned to the window unchanged. */
  startDictation: () => unknown;
  stopDictation: () => unknown;
  perf: Pick<PerfTelemetry, "stats">;
}

const REFUSED = { ok: false };

export function registerDictationIpc(deps: DictationIpcDeps): void {
  const { channels, fromTrustedFrame, startDictation, stopDictation, perf } = deps;
  if (!channels || !fromTrustedFrame)
    throw new TypeError("registerDictationIpc needs channels and fromTrustedFrame");

  channels.handle("dictation:start", fromTrustedFrame, () => startDictation(), REFUSED);
  channels.handle(
    "dictation:stop",
    fromTrustedFrame,
    async () => {
      await stopDictation();
      return { ok: true };
    },
    REFUSED,
  );
  channels.handle(
    "dictation:perf-stats",
    fromTrustedFrame,
    () => ({ ok: true, stats: perf.stats() }),
    REFUSED,
  );
}
