/**
 * NAME     vocabulary: names and rates shared by the app and the gateway
 * PURPOSE  Recordings and credits are named and counted the same way in prices, refusals and bills.
 * SCOPE    Used by the lanes, the notetaker, video jobs and every page that shows credits.
 * NOTES    Work is counted in agent messages and converted to credits only for display or speech.
 */
import { CREDIT_MICRO } from "./wire.ts";

export { CREDIT_MICRO } from "./wire.ts";

/** A meeting, or a video job that transcribes a recording. */
export const RECORDING = "meeting";
export const RECORDING_STT = "meeting-stt";
export const RECORDING_EXHAUSTED = "meeting_hours_exhausted";
/** Price of transcribing one second in a video job, in micro-dollars. */
const LISTEN_MICRO_PER_SECOND = 28;

/** The listening part of a video job's price. */
export function listenCredits(seconds: number): number {
  if (!(seconds > 0) || !Number.isFinite(seconds)) return 0;
  return Math.ceil((Math.ceil(seconds) * LISTEN_MICRO_PER_SECOND) / CREDIT_MICRO);
}
