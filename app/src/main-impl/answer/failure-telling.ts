/**
 * NAME     failure-telling: reports a failure to the user once, where it can be seen
 * PURPOSE  A gateway refusal keeps its own message and action. Raw errors are never shown.
 * SCOPE    tellTypedFailure, tellSpokenFailure and tellRefusalCard for a question; reportRefusal for background work.
 * NOTES    The main window's page shows a failed answer itself, which the user sees only while they work there.
 */
import type { PayloadOf } from "#bridge/channels.ts";
import { refusalAction, refusalCardText } from "#main/app/gates/refusal-action.ts";
import { ANSWER_FAILED, errorPayload, isRefusal } from "#main/answer/refusal-payload.ts";
import { ANSWERS } from "#main/overlay/card-desk/contract.ts";
import { isRecord, toText } from "#main/shared/values.ts";
import type { Core } from "../core/contract.ts";
import { isInWindow } from "../state.ts";

interface Deps extends Pick<Core, "send"> {
  state: Parameters<typeof isInWindow>[0];
  cards: Pick<Core["cards"], "ask"> & { parts: Pick<Core["cards"]["parts"], "withoutCard"> };
}

/** The owner of refusals that have nothing to do with the user's question. */
export const BACKGROUND = "background";
/** What became of a question is told at once. */
const OUTCOME = { rank: "answer", voice: "system" } as const;
const FAILED = "Something went wrong. Try again in a moment.";

export function tellTypedFailure(error: unknown, deps: Deps): "gateway" | "other" {
  const refusal = withCause(error).find(isRefusal);
  if (refusal) {
    tellRefusal(errorPayload(refusal), deps);
    return "gateway";
  }
  deps.send("answer:error", errorPayload(error));
  if (!isInWindow(deps.state))
    deps.send("notice", { message: ANSWER_FAILED, kind: "error", ...OUTCOME });
  return "other";
}

/** `fallback` is shown for an unknown cause. `tell` shows a plain line, by default as what became of the question. */
export function tellSpokenFailure(
  error: unknown,
  fallback: string,
  deps: Deps,
  tell = (message: string): void => deps.send("notice", { message, kind: "warning", ...OUTCOME }),
): "gateway" | "refusal" | "generic" {
  const errors = withCause(error);
  const refusal = errors.find(isRefusal);
  if (refusal) {
    tellRefusal({ ...errorPayload(refusal), of: "spoken" }, deps);
    return "gateway";
  }
  const declined = errors.filter(isRecord).find(({ stopReason }) => stopReason === "refusal");
  tell(toText(declined?.["userMessage"] || declined?.["message"]) || fallback);
  return declined ? "refusal" : "generic";
}

/** For a refusal that ended no answer. `owner`: with another one, its card also stays when the next question is asked. */
export function tellRefusalCard(refusal: unknown, deps: Deps, owner = ANSWERS): void {
  tellRefusal({ ...errorPayload(refusal), of: "other" }, deps, owner);
}

function tellRefusal(payload: PayloadOf<"answer:error">, deps: Deps, owner = ANSWERS): void {
  deps.send("answer:error", payload);
  if (isInWindow(deps.state)) return;
  if (payload.action === "region") void sayOrShow(payload.message, deps);
  else showRefusal(payload, deps, owner);
}

/** Reports a failure of background work without ending the running answer. */
export function reportRefusal(error: unknown, deps: Deps): void {
  const payload = isRefusal(error) ? errorPayload(error) : { message: FAILED };
  if (!isInWindow(deps.state)) showRefusal(payload, deps, BACKGROUND);
  else deps.send("notice", { message: payload.message, kind: "warning" });
}

function withCause(error: unknown): unknown[] {
  return [error, error instanceof Error ? error.cause : null];
}

/** That Ottervale doesn't work in this region is no error, and is said even if the card could be seen. */
async function sayOrShow(message: string, { cards, send }: Deps): Promise<void> {
  const isSaid = await cards.parts.withoutCard?.say(message, { systemVoice: true });
  if (!isSaid) send("notice", { message });
}

function showRefusal(payload: PayloadOf<"answer:error">, { cards }: Deps, owner: string): void {
  const { message, action } = payload;
  const button = refusalAction(payload);
  const card = {
    icon: "exclamationmark.triangle",
    kind: action === "wait" ? "warning" : "error",
    text: button ? refusalCardText(message) : message,
    ...(button && { actions: [button] }),
  };
  if (owner === ANSWERS)
    cards.ask({ owner, rank: button ? "offer" : "answer", card, voice: "system" });
  else cards.ask({ owner, rank: button ? "offer" : "notice", card });
}
