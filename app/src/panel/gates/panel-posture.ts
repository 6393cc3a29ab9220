/**
 * NAME     panel-posture: decides which view the panel shows
 * PURPOSE  When idle it covers no app, and a live microphone is always indicated on screen.
 * SCOPE    Exports panelPosture and dismissedTo. Pure.
 */
export interface Posture {
  view: "closed" | "status" | "compose" | "card";
  /** It takes the keyboard. */
  focus: boolean;
  why: string;
}

export function panelPosture(now: {
  phase: string;
  /** Also true until the app first asks for the panel. */
  hidden: boolean;
  /** The user has closed the typing box during this phase. */
  dismissed: boolean;
  /** A notice is up. */
  card: boolean;
}): Posture {
  const { phase } = now;
  if (now.hidden) return { view: "closed", focus: false, why: "hidden" };
  if (now.card) return { view: "card", focus: false, why: "card" };
  if (phase === "listening" || phase === "thinking" || phase === "speaking")
    return { view: "status", focus: false, why: phase };
  if (phase !== "expanded") return { view: "closed", focus: false, why: "rest" };
  if (now.dismissed) return { view: "closed", focus: false, why: "dismissed" };
  return { view: "compose", focus: true, why: "opened" };
}

/**
 * Returns the phase to show after the typing box closes, given the one it opened over. A recording stays
 * visible; null closes the panel.
 */
export function dismissedTo(under: string | null): "listening" | null {
  return under === "listening" ? under : null;
}
