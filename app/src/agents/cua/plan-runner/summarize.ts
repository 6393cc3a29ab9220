/**
 * NAME     summarize: counts how reliably a run found and confirmed its steps
 * PURPOSE  Shows whether the planned lane suits an app.
 * SCOPE    summarize; pure
 */
import type { RunStepResult } from "./types.ts";

/**
 * Both rates are null, not 0, when nothing was there to measure, so an empty run does not look
 * like a failed one.
 */
export function summarize(results: readonly RunStepResult[]) {
  const count = (holds: (result: RunStepResult) => boolean) => results.filter(holds).length;
  const clicks = results.filter(({ step }) => step.verb === "click");
  // A click without an identity drops out here, so it counts in clicks but not in
  // uniqueIdentityRate.
  const identified = clicks.flatMap(({ identity }) => identity ?? []);
  const uniqueIdentity = identified.filter(({ candidates }) => candidates === 1).length;
  const confirmed = count(({ verify }) => verify === "confirmed");
  // Steps that carry no verdict stay out of confirmRate: 3 confirmed, 1 mismatch and 2 without a
  // verdict give 3 / 4 = 0.75.
  const judged = count(({ verify }) => verify !== undefined);
  return {
    steps: results.length,
    clicks: clicks.length,
    uniqueIdentity,
    ambiguous: identified.filter(({ candidates }) => candidates > 1).length,
    confirmed,
    unconfirmed: count(({ verify }) => verify === "unconfirmed"),
    mismatch: count(({ verify }) => verify === "mismatch"),
    retries: results.reduce((sum, { attempts = 1 }) => sum + Math.max(0, attempts - 1), 0),
    replans: count(({ replanned }) => replanned === true),
    confirmRate: judged > 0 ? confirmed / judged : null,
    uniqueIdentityRate: identified.length > 0 ? uniqueIdentity / identified.length : null,
  };
}
