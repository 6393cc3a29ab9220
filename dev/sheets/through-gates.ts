/**
 * NAME     through-gates: one action through every gate, in the order in which a run asks them
 * PURPOSE  a gate answers the next one's record; whoever changes one sees here what becomes of a step
 * SCOPE    the gates' common test, the agent-gates sheet and the benchmark
 */
import { askedOnce, commonSense } from "#main/agents/gates/common-sense/index.ts";
import type { Approved } from "#main/agents/gates/common-sense/index.ts";
import { cuActionTier } from "#main/agents/gates/cu-action-tier/index.ts";
import type { TierContext } from "#main/agents/gates/cu-action-tier/index.ts";
import { jobDecision } from "#main/agents/gates/job-permits.ts";
import { stepNeedsYou } from "#main/agents/gates/needs-you/index.ts";
import { checkVerdict } from "./recorded-surfaces.ts";
import type { Screen } from "./recorded-surfaces.ts";

export interface Outcome {
  does: "runs" | "asks" | "refused" | "switches";
  why: string;
}

export interface Answered {
  yes?: Approved | null;
  permits?: readonly string[];
  /** in a dialog over the window of the yes */
  inDialog?: boolean;
  screen?: Screen;
}

export async function throughGates(
  context: TierContext,
  { yes, permits, inDialog, screen }: Answered = {},
): Promise<Outcome> {
  const { action, target, focused, url, column, probe, turnNotes } = context;
  const act = { member: action?.member, text: action?.text, keys: action?.keys };
  const surface = screen && (await checkVerdict(screen, { ...act, dip: action?.point?.dip }));
  if (surface && surface !== "runs") return { does: "refused", why: surface };

  const rated = cuActionTier(context);
  if (rated.tier === "deny") return { does: "refused", why: rated.why };
  const verb = action?.member === "key" ? "press" : action?.member;
  const policy = stepNeedsYou({ verb, text: action?.text, keys: action?.keys, why: turnNotes });
  if (policy.needsYou) return { does: "refused", why: policy.why };

  const place = { app: target?.app, bundle: target?.bundle, url, column };
  const sensible = commonSense(rated, { ...place, focused });
  const windowId = probe?.windowId ?? null;
  const once = askedOnce(sensible, yes, { focused, windowId, inDialog, column });
  const { tier, why } = jobDecision(once, permits);
  if (tier === "switch") return { does: "switches", why };
  return { does: tier === "confirm" ? "asks" : "runs", why };
}
