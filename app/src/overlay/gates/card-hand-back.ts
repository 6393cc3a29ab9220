/**
 * NAME     card-hand-back: decides whether to return focus after a click on a card
 * PURPOSE  Answering a card must not take the user out of the app they were working in.
 * SCOPE    Exports decideCardHandBack.
 */
export interface HandBackState {
  /** The app in front at mouse-down. */
  front: string | null;
  /** That is this app. */
  isOurs: boolean;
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
  const { front, isOurs, lastOther } = state;
  if (state.panelOpen) return { act: "none", why: "panel" };
  if (isOurs && state.activeBefore && state.ownInUse) return { act: "none", why: "in-ottervale" };
  const to = isOurs ? lastOther : front;
  if (!to) return { act: "none", why: "unknown" };
  if (state.raised) return { act: "none", why: "raised" };
  if (state.newWindow) return { act: "none", why: "window" };
  return state.active
    ? { act: "restore", to, why: "active" }
    : { act: "wait", to, why: "not-active" };
}
