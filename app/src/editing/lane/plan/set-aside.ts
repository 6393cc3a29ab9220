/**
 * NAME     set-aside: takes a plan off the screen while the user changes its choices in the Edit Studio
 * PURPOSE  A yes to the card before the changes would pay for an edit without them.
 * SCOPE    setAside at the first change. bringBack when the changes are given up.
 */
import { dropCards, showCard } from "../cards/card-queue.ts";
import { dropQuestions } from "../cards/questions.ts";
import type { Lane } from "../context.ts";

export function setAside(lane: Lane, runId: string): void {
  const run = lane.runs.get(runId);
  if (run?.state !== "awaiting-approval" || lane.starting.has(runId)) return;
  if (lane.asidePlans.has(run)) return;
  const queued = lane.cards.find((card) => card.runId === runId && card.kind === "plan");
  lane.asidePlans.set(run, queued ?? null);
  delete run.priceHeard;
  dropQuestions(lane, runId, "start");
  dropCards(lane, runId, "plan");
}

export function bringBack(lane: Lane, runId: string): void {
  const run = lane.runs.get(runId);
  const queued = run && lane.asidePlans.get(run);
  if (run) lane.asidePlans.delete(run);
  if (queued && run.state === "awaiting-approval")
    showCard(lane, run, "plan", queued.card, queued.hash);
}
