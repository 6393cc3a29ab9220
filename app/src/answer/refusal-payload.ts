/**
 * NAME     refusal-payload: converts a failure into the payload sent to the page
 * PURPOSE  Preserves the code and the action of a gateway refusal, so that the user can act on it.
 * SCOPE    errorPayload for `answer:error`; isRefusal; tellUpdateCard for a refusal of a build that is too old
 */
import type { PayloadOf } from "#bridge/channels.ts";
import type { CardDesk } from "#main/overlay/card-desk/index.ts";
import { ModelError } from "#main/providers/human-error.ts";
import type { GatewayRefusal } from "#main/providers/types.ts";
import { GatewayError, userMessage } from "#main/services/gateway/errors.ts";

/** Shown for a failure whose cause would mean nothing to the user. */
export const ANSWER_FAILED = "I couldn’t answer that. Try asking again.";

export function errorPayload(error: unknown): PayloadOf<"answer:error"> {
  const refusal = refusalIn(error);
  const message = userMessage(error, refusal?.code);
  if (!refusal) return { message };
  const { code, action, bucket, resetsAt, retryAfter, minClient = null } = refusal;
  return { message, code, action, bucket, resetsAt, retryAfter, minClient };
}

export const isRefusal = (error: unknown): boolean => refusalIn(error) !== null;

/** A lane's own error may carry the refusal that caused it. */
function refusalIn(error: unknown): GatewayError | GatewayRefusal | null {
  if (error instanceof GatewayError) return error;
  if (error instanceof ModelError) return error.gateway ?? null;
  const carried = error instanceof Error && "gateway" in error ? error.gateway : null;
  return carried instanceof GatewayError ? carried : null;
}

/** Shows a card whose button runs the next update step. */
export function tellUpdateCard(text: string, { ask }: Pick<CardDesk, "ask">): void {
  const actions = [{ id: "refusal-update", label: "Update" }];
  const card = { icon: "arrow.down.circle", kind: "info", text, actions };
  ask({ owner: "updater", rank: "offer", card });
}
