/**
 * NAME     background-run: starts the task that the user has just approved from the overlay
 * PURPOSE  One yes starts one task, in whichever way the app in front can be worked.
 * SCOPE    execStart, for `cua:exec-start`
 */
import { type CuaRefusal, type GateDeps, gateTask } from "../gates.ts";
import { createScreenLaneOffers, type FrontRead, type OfferDeps } from "./screen-lane-offers.ts";

export interface BackgroundRunDeps extends GateDeps, OfferDeps {
  readFront: () => Promise<FrontRead>;
}

export async function execStart(
  words: unknown,
  consent: unknown,
  deps: BackgroundRunDeps,
): Promise<CuaRefusal> {
  const gated = gateTask({ task: words, consent }, ["background", "background-disabled"], deps);
  if ("ok" in gated) return gated;
  const read = await deps.readFront().catch(() => null);
  const offers = createScreenLaneOffers(deps.settings(), read, deps);
  return (await offers.check()) ?? offers.offer("screen-first");
}
