/**
 * NAME     failure-telling: reports a failure to the user once, on the surface that is visible
 * PURPOSE  A gateway refusal keeps its own message and action. Raw errors are never shown on a card.
 * SCOPE    tellTypedFailure, tellSpokenFailure and tellRefusalCard for a question; reportRefusal for
 *          background work; noticeVoice for the voice conversation; clearOldRefusal for an answer's card.
 * NOTES    While the notch or panel is home, the main window is hidden and a card is shown instead. An open window
 *          that another one may cover shows the failure, and a subtitle repeats it.
 */
import type { PayloadOf } from "#bridge/channels.ts";
import type { ShowCard } from "#bridge/types/say.ts";
import { isRefusalButton, refusalAction, refusalCardText } from "#main/app/gates/refusal-action.ts";
import { ANSWER_FAILED, errorPayload, isRefusal } from "#main/answer/refusal-payload.ts";
import { isRecord, toText } from "#main/shared/values.ts";
import type { Core } from "../core/contract.ts";
import { isSettingsBehind, type State } from "../state.ts";
import { tellNow, type TellNowDeps } from "./tell-now.ts";

interface OpenCard {
  state: () => { card: { ids: readonly string[]; decision: boolean } | null };
  cardClear: () => boolean;
}
interface NoticeDeps extends Pick<Core, "send"> {
  state: Pick<Core["state"], "notchMode">;
  cards: Pick<Core["cards"], "showNotice"> & OpenCard & { card: ShowCard };
}
type Deps = NoticeDeps & TellNowDeps & { state: Pick<State, "settingsOnly" | "win"> };

const FAILED = "Something went wrong. Try again in a moment.";

export function tellTypedFailure(error: unknown, deps: Deps): "gateway" | "other" {
  const refusal = withCause(error).find(isRefusal);
  if (refusal) {
    tellRefusal(errorPayload(refusal), deps);
    return "gateway";
  }
  const { send, cards, state } = deps;
  send("answer:error", errorPayload(error));
  captionIfBehind(ANSWER_FAILED, deps);
  const card = { icon: "xmark.octagon", kind: "error", text: ANSWER_FAILED, reply: true };
  if (state.notchMode)
    void tellNow(ANSWER_FAILED, () => cards.card(card), deps, { voice: "system" });
  return "other";
}

/** `fallback` is shown for an unknown cause. `tell` shows a plain line, by default as a notice. */
export function tellSpokenFailure(
  error: unknown,
  fallback: string,
  deps: Deps,
  tell = (message: string): void =>
    void tellNow(message, () => deps.send("notice", { message, reply: true }), deps, {
      voice: "system",
    }),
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

/** `once`: shows it now or never, as it would be wrong after an open question. */
export function noticeVoice(
  text: string,
  icon: string | null,
  { send, cards, state }: NoticeDeps,
  { once = false } = {},
): void {
  if (state.notchMode) cards.card({ icon: icon || "info.circle", text, once });
  else send("notice", { message: text });
}

/** For a refusal that ended no answer. Without `reply`, its card also stays when the next question is asked. */
export function tellRefusalCard(refusal: unknown, deps: Deps, how?: { reply: boolean }): void {
  tellRefusal({ ...errorPayload(refusal), of: "other" }, deps, how);
}

function tellRefusal(
  payload: PayloadOf<"answer:error">,
  deps: Deps,
  { reply } = { reply: true },
): void {
  const { send, cards, state } = deps;
  send("answer:error", payload);
  captionIfBehind(payload.message, deps);
  if (!state.notchMode) return;
  clearOldRefusal(cards);
  const show = () => showRefusal(payload, cards, { reply });
  // The button is still needed once the open question is answered, so its card may wait.
  if (refusalAction(payload) && cards.state().card?.decision) show();
  const alwaysSaid = payload.action === "region";
  void tellNow(payload.message, show, deps, { alwaysSaid, voice: "system" });
}

function captionIfBehind(line: string, { state, cards }: Deps): void {
  if (isSettingsBehind(state)) cards.parts.withoutCard?.caption(line);
}

/** Reports a failure of background work without ending the running answer. */
export function reportRefusal(error: unknown, { send, cards, state }: NoticeDeps): void {
  const payload = isRefusal(error) ? errorPayload(error) : { message: FAILED };
  if (state.notchMode) showRefusal(payload, cards);
  else send("notice", { message: payload.message, kind: "warning" });
}

function withCause(error: unknown): unknown[] {
  return [error, error instanceof Error ? error.cause : null];
}

/** The card of an earlier refusal stays until it is answered, and would hold back the next one. */
export function clearOldRefusal(cards: OpenCard): void {
  if (cards.state().card?.ids.some(isRefusalButton)) cards.cardClear();
}

function showRefusal(
  payload: PayloadOf<"answer:error">,
  cards: NoticeDeps["cards"],
  { reply = false } = {},
): void {
  const { message, action } = payload;
  clearOldRefusal(cards);
  // Not an error. The same notice may be up already, because the first regional refusal shows it.
  if (action === "region") return cards.showNotice({ message, kind: "info" });
  const card = {
    icon: "exclamationmark.triangle",
    kind: action === "wait" ? "warning" : "error",
    text: message,
    ...(reply && { reply }),
  };
  const button = refusalAction(payload);
  if (button) {
    const { id, label } = button;
    const text = refusalCardText(message);
    if (cards.card({ ...card, text, actions: [{ id, label }], stays: true })) return;
  }
  cards.card(card); // no button, or cards cannot be answered right now
}
