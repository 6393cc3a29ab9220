/**
 * NAME     lane-readiness: whether a screen-control run could start now
 * PURPOSE  A task is offered to screen control only if it could follow, and otherwise the user hears what is missing.
 * SCOPE    computerLaneReadiness, for the agent's channels; pure
 */
import type { ComputerUse } from "#main/providers/types.ts";
import type { VerbResult } from "../input-helper/index.ts";
import { enabledMembers } from "./computer-members.ts";

export type LaneReadiness = { available: true } | { available: false; unavailable: string };

export interface LaneFacts {
  /** Where a model step would run. */
  provider: ComputerUse;
  /** The input helper's answer. */
  caps: VerbResult<{ caps: readonly string[] }>;
  /** The Screen Recording permission. */
  captureGranted: boolean;
  screenLocked: boolean;
}

export function computerLaneReadiness(facts: LaneFacts): LaneReadiness {
  const { provider, caps, captureGranted, screenLocked } = facts;
  if (!provider.available) return no(provider.reason);
  // Without the arm the helper says nothing about its build. The channel arms it only for a run.
  if (!caps.ok && caps.reason !== "cua-disabled") return no("computer-use-unavailable");
  if (caps.ok && !enabledMembers(caps.caps).includes("type")) return no("native-update-required");
  if (!captureGranted) return no("screen-recording-denied");
  return screenLocked ? no("screen-locked") : { available: true };
}

function no(unavailable: string): LaneReadiness {
  return { available: false, unavailable };
}
