/**
 * NAME     run-words: what an edit's lead task and card say, and which buttons its state allows
 * SCOPE    runNote, deskActions, storyLabel, reasonWords, ACTION_LABELS. Pure.
 */
import { creditsFor } from "../../common/credits.ts";
import type { UnknownRecord } from "../../common/records.ts";
import { STOP_NOTES } from "../stop-notes.ts";
import { isBeforeStart, isDelivered, isStarted } from "./roles.ts";
import { lineOf } from "./reading.ts";

export type DeskAction = "stop" | "carry-on" | "approve-more" | "open-movie" | "changes" | "what";

export const ACTION_LABELS: Readonly<Record<DeskAction, string>> = Object.freeze({
  "approve-more": "Approve more",
  "carry-on": "Carry on",
  stop: "Stop",
  "open-movie": "Open the movie",
  changes: "Ask for changes",
  what: "What did the team do?",
});

const STAGE_NAME_MAX = 60;
const numbers = new Intl.NumberFormat("en-US");

export const STATE_LINES: ReadonlyMap<string, string> = new Map([
  ["intake", "Finding the recording"],
  ["analysing", "Looking at the recording"],
  ["reading", "Reading your clips"],
  ["planned", "Pricing the plan"],
  ["awaiting-approval", "Waiting for you to approve the plan"],
  ["revising", "Planning your changes"],
  ["running", "Working on it"],
  ["verifying", "Checking the edit"],
  ["stopping", "Stopping"],
  ["asking", "Waiting for your answer"],
  ["budget", "Asking before spending more"],
  ["waiting-for-you", "Waiting for you"],
  ["awaiting-price", "Waiting for you to approve the price"],
  ["awaiting-storyboard", "Waiting for you: the storyboard"],
  ["awaiting-broll", "Waiting for you to choose the cutaways"],
  ["awaiting-operator", "Waiting for you to export the movie"],
  ["delivering", "Checking the project file"],
  ["importing", "Adding the project to Final Cut"],
  ["rendering", "Final Cut is making the movie"],
  ["qc", "Checking the movie"],
  ["interrupted", "Paused"],
  ["delivered", "Delivered"],
  ["stopped", "Stopped"],
  ["failed", "It did not finish"],
  ["blocked", "This recording can’t be edited"],
]);

const REASONS: ReadonlyMap<string, string> = new Map([
  ...STOP_NOTES,
  ["failed", "It did not finish"],
  ["declined", "You turned the plan down"],
  ["change", "You asked for another plan"],
  ["sleep", "The computer went to sleep"],
  ["quit", "Ottervale was closed"],
  ["signed-out", "You signed out"],
  ["disabled", "Video editing was switched off"],
  ["offline", "The connection was lost"],
  ["out-of-credits", "Out of this month's credits"],
  ["out-of-allowance", "This month's limit for agent work is reached"],
  ["service-unavailable", "The video service could not be reached"],
]);

/** What the words of a run are made of. */
export interface RunFacts {
  runId: string | null;
  state: string | null;
  reason: string | null;
  /** Why the edit failed, as a clause. */
  failWhy?: string;
  /** The agent messages that the edit asks for beyond what was approved. Null when that isn't known. */
  more?: number | null;
  resumable: boolean;
  secondsLeft: number | null;
  gaps: readonly unknown[];
  movie: string | null;
  jobDone: boolean;
}

export function runNote(run: RunFacts): string {
  const { state, reason, failWhy, more, gaps, secondsLeft, jobDone } = run;
  const line = STATE_LINES.get(state ?? "") ?? "Working";
  if (state === "failed" && reason === "failed" && failWhy) return `${line}: ${failWhy}`;
  if (state === "budget" && more)
    return `Asking before spending ${numbers.format(creditsFor(more))} more credits`;
  if (state === "stopped" || state === "failed" || state === "blocked")
    return reasonWords(reason) ?? line;
  if (state === "delivered-with-gaps") {
    if (gaps.length === 0) return "Delivered";
    return `Delivered, ${gaps.length} ${gaps.length === 1 ? "thing" : "things"} it could not do`;
  }
  if (state === "running" && secondsLeft !== null) return timeLeft(secondsLeft);
  return state === "waiting-for-you" && jobDone ? "Waiting for you to add it to Final Cut" : line;
}

export function reasonWords(reason: string | null): string | null {
  return REASONS.get(reason ?? "") ?? null;
}

export function timeLeft(seconds: number): string {
  return seconds < 60 ? "Under a minute left" : `About ${Math.round(seconds / 60)} min left`;
}

/** In the order of the card's buttons. */
export function deskActions({ runId, state, more, resumable, movie }: RunFacts): DeskAction[] {
  const offered: readonly (readonly [DeskAction, boolean])[] = [
    ["approve-more", state === "budget" && more !== null],
    ["carry-on", state === "interrupted" || (state === "failed" && resumable)],
    [
      "stop",
      (isStarted(state) && state !== "stopping") || isBeforeStart(state) || state === "interrupted",
    ],
    ["open-movie", isDelivered(state) && movie !== null],
    ["changes", isDelivered(state)],
    ["what", runId !== null],
  ];
  return offered.filter(([, isOffered]) => isOffered).map(([action]) => action);
}

/** The words of a film's stage, or null. */
export function storyLabel(stage: UnknownRecord, summary: UnknownRecord): string | null {
  const { id, name } = stage;
  if (id === "storyboard") return "Waiting for you: the storyboard";
  if (id === "deliver") return "Waiting for you: add the film";
  const { clips, of }: UnknownRecord = Object(summary["read"]);
  if (id === "index-clips" && isWhole(clips) && isWhole(of))
    return `Reading ${numbers.format(clips)} of ${numbers.format(of)} clips`;
  return lineOf(name, STAGE_NAME_MAX) || null;
}

function isWhole(value: unknown): value is number {
  return Number.isInteger(value) && Number(value) >= 0;
}
