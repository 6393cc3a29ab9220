/**
 * NAME     telling: tells the user why dictated words were not typed
 * PURPOSE  An open question holds back every other card. A subtitle tells at once what would wait behind it.
 * SCOPE    createDictationTelling, for dictation/wire.ts.
 */
import { refusalAction, TYPE_KEPT_SPEECH } from "#main/app/gates/refusal-action.ts";
import { errorPayload } from "#main/answer/refusal-payload.ts";
import { GatewayError } from "#main/services/gateway/errors.ts";
import { clearOldRefusal, reportRefusal } from "../answer/failure-telling.ts";
import { tellNow, type TellNowDeps } from "../answer/tell-now.ts";

type Deps = Parameters<typeof reportRefusal>[1] & TellNowDeps;

const SIGN_IN = "Sign in to dictate.";

export function createDictationTelling(deps: Deps) {
  const { send, cards, state } = deps;
  const openCard = () => (state.notchMode ? cards.state().card : null);
  const isKeptOffered = () => openCard()?.ids.includes(TYPE_KEPT_SPEECH.id) === true;
  const tell = (line: string, show: () => void) =>
    void tellNow(line, show, deps, { voice: "none" });

  /** Shows the gateway's refusal with its action. */
  function refused(error: unknown): void {
    const payload = errorPayload(error);
    const show = () => reportRefusal(error, deps);
    clearOldRefusal(cards);
    // The button is still needed after the question.
    if (refusalAction(payload) && openCard()?.decision) show();
    tell(payload.message, show);
  }

  /** Returns false if no card can be shown. */
  function offerKept(text: string): boolean {
    const isHeldBack = openCard()?.decision === true && !isKeptOffered();
    const isOffered =
      state.notchMode &&
      cards.card({
        icon: "exclamationmark.triangle",
        kind: "warning",
        text,
        actions: [TYPE_KEPT_SPEECH],
        stays: true,
      });
    if (isOffered && isHeldBack) cards.parts.withoutCard?.caption(text);
    return isOffered;
  }

  return {
    askToSignIn: () => refused(new GatewayError(401, "auth_required", SIGN_IN)),
    isKeptOffered,
    refused,
    offerKept,
    tell: (message: string) => tell(message, () => send("notice", { message, kind: "warning" })),
  };
}
