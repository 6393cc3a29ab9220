/**
 * NAME     card-hand-back: decides whether to return focus after a click on a card
 * PURPOSE  Answering a card must not take the user out of the app they were working in.
 * SCOPE    Exports decideCardHandBack.
 */
export interface HandBackState {
  /** The frontmost app at mouse-down. */
  front: string | null;
  /** Every id that the system may use for this app. */
  own: readonly string[];
  /** The last frontmost app other than this one. */
  lastOther: string | null;
  /** This app was already active before the click. */
  activeBefore: boolean;
  /** One of this app's windows had the focus before the click. */
  ownInUse: boolean;
  /** One of this app's file pickers is open. */
  panelOpen: boolean;
  active: boolean;
  /** The answer opened Settings, a link, a file or an app. */
  raised: boolean;
  /** The focus is now in a window of ours that did not exist at the click. */
  newWindow: boolean;
}

export type HandBack =
  | { act: "restore"; to: string; why: "active" }
  /** Return focus once the click has activated this app. */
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
