/**
 * NAME     panel-posture: what the panel by the clock shows
 * PURPOSE  at rest it covers no part of any app; a live microphone is never without something on the screen
 * SCOPE    panelPosture, dismissedTo; pure
 */
export interface Posture {
  view: "closed" | "status" | "compose" | "card";
  /** It takes the keyboard. */
  focus: boolean;
  why: string;
}

export function panelPosture(now: {
  phase: string;
  /** Also before the app first asked for it. */
  hidden: boolean;
  /** The user closed the typing box since the phase came. */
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
 * The phase that a closed typing box gives way to, by the one it opened over: a recording goes on, and stays in sight.
 * Null leaves the panel closed.
 */
export function dismissedTo(under: string | null): "listening" | null {
  return under === "listening" ? under : null;
}
