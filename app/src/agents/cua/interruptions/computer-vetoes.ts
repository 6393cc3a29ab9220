/**
 * NAME     computer-vetoes: stops screen control when the user leaves the computer
 * PURPOSE  A locked, sleeping or handed-over computer takes no input, and a display change makes every screenshot stale.
 * SCOPE    Exports wireComputerVetoes, called once at start, and LEFT_EVENTS. Runs of planned steps go on.
 */
import { attempt } from "#main/shared/errors.ts";
import type { Displays, Power } from "#main/shell/contract.ts";

/** The user has left the computer. */
export const LEFT_EVENTS = ["lock-screen", "suspend", "user-did-resign-active"] as const;
const DISPLAY_EVENTS = ["display-metrics-changed", "display-added", "display-removed"] as const;

interface Deps {
  powerMonitor: Pick<Power, "on" | "removeListener">;
  screen: Pick<Displays, "on" | "removeListener">;
  vetoKind: (kind: "computer") => unknown;
  onDisplayChange: () => void;
}

/** Returns a function that removes the listeners. */
export function wireComputerVetoes(deps: Deps): () => void {
  const { powerMonitor, screen, vetoKind, onDisplayChange } = deps;
  const stop = () => attempt(() => vetoKind("computer"));
  const change = () => attempt(onDisplayChange);
  for (const event of LEFT_EVENTS) powerMonitor.on(event, stop);
  // One call each: the listener's type depends on the event.
  screen.on("display-metrics-changed", change);
  screen.on("display-added", change);
  screen.on("display-removed", change);
  return () => {
    for (const event of LEFT_EVENTS) powerMonitor.removeListener(event, stop);
    for (const event of DISPLAY_EVENTS) screen.removeListener(event, change);
  };
}
