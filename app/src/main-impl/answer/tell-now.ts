/**
 * NAME     tell-now: tells the user at once what became of the words they have just said or typed
 * PURPOSE  While a question is open, a notice card waits behind it and would appear when it is no longer true.
 * SCOPE    tellNow, for refusals and failures of a question, and for a hold that heard nothing; warnNow, for what stays
 *          true after the open question, such as a microphone that is gone from the notes; besideAnswer, for why an
 *          answer is not heard.
 */
import type { Core } from "../core/contract.ts";

export interface TellNowDeps {
  state: Pick<Core["state"], "notchMode">;
  cards: {
    state: () => { card: { decision: boolean } | null };
    parts: Pick<Core["cards"]["parts"], "withoutCard">;
  };
}

interface Options {
  /** Says the line even if its card could be seen. */
  alwaysSaid?: boolean;
  /** "system" needs no gateway, which may be what failed. "none" leaves the voice to an answer that follows. */
  voice?: "own" | "system" | "none";
}

const isHeldBack = ({ state, cards }: TellNowDeps) =>
  state.notchMode && cards.state().card?.decision === true;

/** `show` puts the line on its usual card or notice. It is called only if that can be seen now. */
export async function tellNow(
  line: string,
  show: () => void,
  deps: TellNowDeps,
  { alwaysSaid = false, voice = "own" }: Options = {},
): Promise<void> {
  const isHidden = () => isHeldBack(deps);
  const { withoutCard } = deps.cards.parts;
  if (!withoutCard || !(alwaysSaid || isHidden())) return show();
  const systemVoice = voice === "system";
  if (voice !== "none" && (await withoutCard.say(line, { systemVoice }))) return;
  if (isHidden()) withoutCard.caption(line);
  else show();
}

/** The notice still follows once the question is answered. */
export function warnNow(message: string, deps: TellNowDeps & Pick<Core, "send">): void {
  if (isHeldBack(deps)) deps.cards.parts.withoutCard?.caption(message);
  deps.send("notice", { message, kind: "warning" });
}

/** The returned `card` leaves an answer on screen: it gives its text as a subtitle, and a card with a button follows later. */
export function besideAnswer<C extends Pick<Core["cards"], "card" | "state" | "parts">>(
  cards: C,
): C {
  return {
    ...cards,
    card(wish: Parameters<C["card"]>[0]) {
      const { reply = false, decision = false } = cards.state().card ?? {};
      if (!reply || decision) return cards.card(wish);
      cards.parts.withoutCard?.caption(wish.text ?? "");
      return !wish.actions?.length || cards.card({ ...wish, afterReply: true });
    },
  };
}
