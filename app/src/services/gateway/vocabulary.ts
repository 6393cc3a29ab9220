/**
 * NAME     vocabulary: the words and rates on which the app and its gateway agree
 * PURPOSE  recordings and credits are named and counted once, the same in a price, a refusal and on a bill
 * SCOPE    the lanes, the note-taker, the video jobs and every page that shows credits
 * NOTES    work is counted in agent messages; they become credits only where a number is shown or spoken
 */
import { CREDIT_MICRO } from "./wire.ts";

export { CREDIT_MICRO } from "./wire.ts";

/** A meeting, or a video job that hears a recording. */
export const RECORDING = "meeting";
export const RECORDING_STT = "meeting-stt";
/** A question asked about one discussion. */
export const RECORDING_QA = "meeting-qa";
export const RECORDING_EXHAUSTED = "meeting_hours_exhausted";
/** Under which the usage answer has the recordings. */
export const USAGE_KEY = "meetings";
export const CREDITS_EXHAUSTED = "credits_exhausted";
export const CREDITS_PER_AGENT_MESSAGE = 3;
/** One second of a recording that a video job hears, in micro-dollars. */
export const LISTEN_MICRO_PER_SECOND = 28;

export function creditsFor(agentMessages: number): number {
  return Math.ceil(agentMessages) * CREDITS_PER_AGENT_MESSAGE;
}

/** The listening part of a video job's price. */
export function listeningCredits(seconds: number): number {
  if (!(seconds > 0) || !Number.isFinite(seconds)) return 0;
  return Math.ceil((Math.ceil(seconds) * LISTEN_MICRO_PER_SECOND) / CREDIT_MICRO);
}
