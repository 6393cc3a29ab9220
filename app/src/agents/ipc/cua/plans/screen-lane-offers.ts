/**
 * NAME     screen-lane-offers: answers that a task belongs to screen control
 * PURPOSE  The page then asks for a screen-control run, after switching it on if need be.
 * SCOPE    computerLaneFor, for each request of the lane that plans with accessibility
 */
import type { LaneReadiness } from "#main/agents/cua/screen-control/lane-readiness.ts";
import { needsComputerUse, type PlanOutcome } from "#main/agents/gates/needs-computer-use.ts";
import type { Settings } from "#main/services/settings/types.ts";
import type { AxFrontmostRead } from "#main/screen/ax/reader/types.ts";
import type { Box } from "#page/lib/common/geometry.ts";
import { refuse } from "../gates.ts";

export interface OfferDeps {
  readiness: () => Promise<LaneReadiness>;
  displayOf: (window: Box | null) => { id: number } | null;
}

export type FrontRead = Pick<
  AxFrontmostRead,
  "granted" | "app" | "pid" | "windowBounds" | "targets"
>;

export type ScreenLaneOffer = ReturnType<typeof refuse>;

export interface ScreenLaneOffers {
  /** The gate's verdict. Null if the task can be planned with accessibility. */
  readonly check: (planned?: {
    outcome: PlanOutcome | null;
    ixo: unknown;
  }) => Promise<ScreenLaneOffer | null>;
  /** `why`: one word for the log. */
  readonly offer: (why: string) => Promise<ScreenLaneOffer>;
}

export function computerLaneFor(
  { cua }: Pick<Settings, "cua">,
  read: FrontRead | null,
  { readiness, displayOf }: OfferDeps,
): ScreenLaneOffers {
  async function offer(why: string): Promise<ScreenLaneOffer> {
    const { app = "", pid = null, windowBounds = null } = read ?? {};
    return refuse("needs-computer-use", {
      why,
      app,
      pid,
      displayId: displayOf(windowBounds)?.id ?? null,
      computerUse: cua.computerUse,
      ...(await readiness()),
    });
  }
  return {
    offer,
    async check({ outcome, ixo } = { outcome: null, ixo: null }) {
      const verdict = needsComputerUse({
        observation: read,
        planOutcome: outcome,
        ixo,
        screenFirst: cua.computerUse,
      });
      return verdict.use ? offer(verdict.why) : null;
    },
  };
}
