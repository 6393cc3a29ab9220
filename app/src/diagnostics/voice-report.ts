/**
 * NAME     voice-report: attributes speech playback events to the turn that requested the speech
 * PURPOSE  The turn log records when a reply was requested, started playing and ended.
 * SCOPE    createVoiceReport; its result is passed to the speech playback channels
 * NOTES    Never throws: diagnostics must not affect a turn.
 */
import type { TurnLog } from "./turn-log.ts";
import type { Clock } from "#main/shared/clock.ts";

export type VoiceState = "asked" | "sending" | "chunk" | "playing" | "ended" | "stopped";
export type VoiceReport = (gen: number, state: VoiceState) => void;

interface Deps {
  turnLog: TurnLog;
  clock: Pick<Clock, "monotonic">;
  /** True while a narrated line is still queued, which keeps the turn open. */
  narrationPending: () => boolean;
}

const MAX_REMEMBERED = 8;
/** After this much silence the voice has to warm up again. */
const COLD_AFTER_MS = 30_000;

export function createVoiceReport({ turnLog, clock, narrationPending }: Deps): VoiceReport {
  const turnOfVoice = new Map<number, string>();
  let lastEndedAt = -Infinity;

  return function _voiceReport(gen, state) {
    try {
      if (state === "asked") remember(gen);
      else record(gen, state);
    } catch {
      // diagnostics must not affect a turn
    }
  };

  function remember(gen: number): void {
    const turn = turnLog.currentId();
    turnLog.time("tts_req", turn);
    if (!turn) return;
    turnOfVoice.delete(gen);
    turnOfVoice.set(gen, turn);
    const [oldest] = turnOfVoice.keys();
    if (turnOfVoice.size > MAX_REMEMBERED && oldest !== undefined) turnOfVoice.delete(oldest);
  }

  function record(gen: number, state: Exclude<VoiceState, "asked">): void {
    const silentFor = clock.monotonic() - lastEndedAt;
    if (state === "ended") lastEndedAt = clock.monotonic();
    const turn = turnOfVoice.get(gen);
    if (!turn) return;
    if (state === "sending") turnLog.mark({ cold: silentFor > COLD_AFTER_MS }, turn);
    else if (state === "chunk") turnLog.time("tts_chunk", turn);
    else if (state === "playing") turnLog.time("playing", turn);
    else if (state === "stopped") turnLog.end("stopped", turn);
    else if (!narrationPending()) turnLog.end("done", turn);
  }
}
