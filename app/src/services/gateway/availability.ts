/**
 * NAME     availability: asks in advance whether the service is offered in the user's country
 * PURPOSE  Setup tells a user who would be refused, before they make an account.
 * NOTES    Only an explicit refusal counts. Without a response, setup continues and the gateway enforces the rule.
 */
import type { GatewayClient } from "./client.ts";
import { isRegionHeld } from "./region.ts";

const AVAILABILITY_TIMEOUT_MS = 2500;

/** Returns true if offered here, false if held, null without a response. */
export async function checkAvailability(
  gateway: Pick<GatewayClient, "get">,
): Promise<boolean | null> {
  try {
    const answer = await gateway.get("/v1/availability", {
      auth: false,
      signal: AbortSignal.timeout(AVAILABILITY_TIMEOUT_MS),
    });
    if (typeof answer !== "object" || answer === null || !("available" in answer)) return null;
    return typeof answer.available === "boolean" ? answer.available : null;
  } catch (error) {
    return isRegionHeld(error) ? false : null;
  }
}
