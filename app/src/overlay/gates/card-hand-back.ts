/**
 * NAME     card-hand-back: whether a click on a card gives the front back
 * PURPOSE  answering him never takes the user out of the app they were working in
 * SCOPE    decideCardHandBack
 */
export interface HandBackState {
  /** In front as the button went down. */
  front: string | null;
  /** Every id the system may call this app by. */
  own: readonly string[];
  /** The last app in front that wasn't this one. */
  lastOther: string | null;
  /** This app was active before the click, and not by it. */
  activeBefore: boolean;
  /** One of its windows had the keyboard then. */
  ownInUse: boolean;
  /** One of its file panels is open. */
  panelOpen: boolean;
  active: boolean;
  /** The answer opened Settings, a link or a file. */
  raised: boolean;
  /** The keyboard is now in a window of ours that wasn't there at the click. */
  newWindow: boolean;
}

export type HandBack =
  | { act: "restore"; to: string; why: "active" }
  /** Once the click has made this app active. */
  | { act: "wait"; to: string; why: "not-active" }
  | { act: "none"; why: "panel" | "in-ottervale" | "unknown" | "raised" | "window" };

export function decideCardHandBack(state: HandBackState): HandBack {
  const { front, lastOther } = state;
  const isOwn = (id: string) => state.own.some((own) => own.toLowerCase() === id.toLowerCase());
  if (state.panelOpen) return { act: "none", why: "panel" };
  const wasOurs = front !== null && isOwn(front);
  if (wasOurs && state.activeBefore && state.ownInUse) return { act: "none", why: "in-ottervale" };
  const to = wasOurs ? lastOther : front;
  if (!to || isOwn(to)) return { act: "none", why: "unknown" };
  if (state.raised) return { act: "none", why: "raised" };
  if (state.newWindow) return { act: "none", why: "window" };
  return state.active
    ? { act: "restore", to, why: "active" }
    : { act: "wait", to, why: "not-active" };
}
