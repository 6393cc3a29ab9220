/**
 * NAME     spoken-target: whom a spoken answer is meant for
 * PURPOSE  An edit's question and the agent's consent prompt can wait at once. An answer that could
 *          be for either is asked back, never guessed.
 * SCOPE    Routes only. Nothing is accepted here.
 */
import { isRecord } from "#main/shared/values.ts";

export type SpokenTarget = "lane" | "prompt" | "which" | "none";

export function spokenTarget(turn: unknown): SpokenTarget {
  const { lane, laneNamed, prompt, promptWaiting, cardWords } = isRecord(turn) ? turn : {};
  const answers = (value: unknown) => value === "yes" || value === "no";
  const hasLane = answers(lane);
  if (promptWaiting !== true) return hasLane ? "lane" : "none";

  const hasPrompt = prompt === "approve" || prompt === "deny";
  if (answers(laneNamed) && !hasPrompt) return "lane";
  if (hasPrompt && !hasLane && cardWords === true) return "prompt";
  return hasPrompt || hasLane ? "which" : "none";
}
