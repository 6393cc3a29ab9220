/**
 * NAME     voice-report: ties what the speech path reports to the turn that asked for the speech
 * PURPOSE  the turn log tells when a reply was asked for, heard and over
 * SCOPE    createVoiceReport; its answer is handed to the speech playback channels
 * NOTES    never throws: diagnostics do not reach a turn
 */
import type { TurnLog } from "./turn-log.ts";
import type { Clock } from "#main/shared/clock.ts";

export type VoiceState = "asked" | "sending" | "chunk" | "playing" | "ended" | "stopped";
export type VoiceReport = (gen: number, state: VoiceState) => void;

interface Deps {
  turnLog: TurnLog;
  clock: Pick<Clock, "monotonic">;
  /** A narrated line still waits to be spoken, so the turn goes on. */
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
      else tell(gen, state);
    } catch {
      // see NOTES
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

  function tell(gen: number, state: Exclude<VoiceState, "asked">): void {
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
