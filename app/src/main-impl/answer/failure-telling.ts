/**
 * NAME     failure-telling: what went wrong is told once, where the user looks
 * PURPOSE  a refusal of the gateway comes in its own words and with the one thing that helps; no raw error is ever shown
 * SCOPE    _tellTypedFailure and _tellRefusalCard for a question, _tellRefusal for work that runs beside one
 * NOTES    while the notch or the panel is home the main window is hidden, and a card says it instead
 */
import type { PayloadOf } from "#bridge/channels.ts";
import type { ShowCard } from "#bridge/types/say.ts";
import { refusalAction, refusalCardText } from "#main/app/gates/refusal-action.ts";
import { _errorPayload, isRefusal } from "#main/answer/refusal-payload.ts";
import type { Core } from "../core/contract.ts";

interface Deps extends Pick<Core, "send"> {
  state: Pick<Core["state"], "notchMode">;
  cards: { card: ShowCard } & Pick<Core["cards"], "showNotice">;
}

export const ANSWER_FAILED = "I couldn’t answer that. Try asking again.";
const FAILED = "Something went wrong. Try again in a moment.";

export function _tellTypedFailure(error: unknown, deps: Deps): "gateway" | "other" {
  const cause = error instanceof Error ? error.cause : null;
  const refusal = [error, cause].find(isRefusal);
  if (refusal) {
    _tellRefusalCard(refusal, deps);
    return "gateway";
  }
  const { send, cards, state } = deps;
  send("answer:error", _errorPayload(error));
  const card = { icon: "xmark.octagon", kind: "error", text: ANSWER_FAILED };
  if (state.notchMode) cards.card(card);
  return "other";
}

export function _tellRefusalCard(refusal: unknown, { send, cards, state }: Deps): void {
  const payload = _errorPayload(refusal);
  send("answer:error", payload);
  if (state.notchMode) showRefusal(payload, cards);
}

/** An answer that is just being written goes on. */
export function _tellRefusal(error: unknown, { send, cards, state }: Deps): void {
  const payload = isRefusal(error) ? _errorPayload(error) : { message: FAILED };
  if (state.notchMode) showRefusal(payload, cards);
  else send("notice", { message: payload.message, kind: "warning" });
}

function showRefusal(payload: PayloadOf<"answer:error">, cards: Deps["cards"]): void {
  const { message, action } = payload;
  // No fault of anybody's; it may stand there already, since whoever is first refused for the country says it.
  if (action === "region") return cards.showNotice({ message, kind: "info" });
  const card = {
    icon: "exclamationmark.triangle",
    kind: action === "wait" ? "warning" : "error",
    text: message,
  };
  const button = refusalAction(payload);
  if (button) {
    const { id, label } = button;
    const text = refusalCardText(message);
    if (cards.card({ ...card, text, actions: [{ id, label }], stays: true })) return;
  }
  cards.card(card); // at least it is said, where nothing could be answered
}
