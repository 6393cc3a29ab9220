/**
 * NAME     rest-signal: tells each overlay when to pause its animation
 * PURPOSE  Nothing moves or is drawn while it cannot be seen.
 * SCOPE    Exports createRestSignal. The fleet's windows are tracked when built and rechecked after each pass.
 * NOTES    A page starts awake, so only changes are sent.
 */
import { attempt } from "#main/shared/errors.ts";
import type { Clock } from "#main/shared/clock.ts";
import type { Power, ShellWindow } from "#main/shell/contract.ts";

/** A lock older than this is rechecked, in case the unlock was not reported. */
export const LOCK_RECHECK_MS = 10_000;

/** State that applies to the whole computer. */
export interface SystemRest {
  locked: boolean;
  suspended: boolean;
  screensAsleep: boolean;
  /** Another user has the screen. */
  switchedOut: boolean;
}
type Change = readonly [event: string, flag: keyof SystemRest, on: boolean];

export const POWER_EVENTS = [
  ["lock-screen", "locked", true],
  ["unlock-screen", "locked", false],
  ["suspend", "suspended", true],
  ["resume", "suspended", false],
  ["user-did-resign-active", "switchedOut", true],
  ["user-did-become-active", "switchedOut", false],
] as const satisfies readonly Change[];
export const SCREEN_EVENTS = [
  ["NSWorkspaceScreensDidSleepNotification", "screensAsleep", true],
  ["NSWorkspaceScreensDidWakeNotification", "screensAsleep", false],
] as const satisfies readonly Change[];

/** `aside`: the window was on the screen, and is no longer shown. */
export function overlayAsleep(rest: Partial<SystemRest & { aside: boolean }>): boolean {
  const { locked, suspended, screensAsleep, switchedOut, aside } = rest;
  return [locked, suspended, screensAsleep, switchedOut, aside].includes(true);
}

export interface RestSignal {
  /** Tracks a window from its creation. */
  track(win: RestingWindow): void;
  /** Rechecks every window. */
  refresh(): void;
  /** Attaches the system listeners, once. */
  arm(system: {
    power: Pick<Power, "on">;
    subscribeWorkspace: (name: string, heard: () => void) => unknown;
    readLocked: () => boolean;
  }): void;
  /** False while the screen is locked, asleep or another user's. */
  isUserHere(): boolean;
  /** Registers a listener for when the user leaves or is back. */
  onUserMoved(listener: () => void): void;
}
export type RestingWindow = Pick<ShellWindow, "isDestroyed" | "isVisible" | "on"> & {
  readonly webContents: Pick<ShellWindow["webContents"], "on" | "send">;
};

export function createRestSignal(deps: {
  clock: Pick<Clock, "monotonic">;
  windows: () => Iterable<RestingWindow>;
}): RestSignal {
  const { clock } = deps;
  const system: SystemRest = {
    locked: false,
    suspended: false,
    screensAsleep: false,
    switchedOut: false,
  };
  const seen = new WeakSet<RestingWindow>();
  const sent = new WeakMap<RestingWindow, boolean>();
  const listeners: (() => void)[] = [];
  const isUserHere = (): boolean => !overlayAsleep(system);
  let lockedAt = 0;
  let readLocked: (() => boolean) | null = null;

  function push(win: RestingWindow): void {
    attempt(() => {
      if (win.isDestroyed()) return;
      const isVisible = win.isVisible();
      if (isVisible) seen.add(win);
      const asleep = overlayAsleep({ ...system, aside: !isVisible && seen.has(win) });
      if (asleep === (sent.get(win) ?? false)) return;
      sent.set(win, asleep);
      win.webContents.send("overlay:rest", { asleep });
    });
  }

  function refresh(): void {
    const isOldLock = system.locked && clock.monotonic() - lockedAt >= LOCK_RECHECK_MS;
    if (isOldLock && attempt(() => readLocked?.()) === false) set("locked", false);
    for (const win of attempt(deps.windows) ?? []) push(win);
  }

  function set(flag: keyof SystemRest, on: boolean): void {
    const wasHere = isUserHere();
    if (flag === "locked" && on) lockedAt = clock.monotonic();
    if (flag === "locked" && !on) system.screensAsleep = false; // unlocking implies that the displays are awake
    system[flag] = on;
    if (isUserHere() !== wasHere) for (const listener of listeners) attempt(listener);
  }
  function change(flag: keyof SystemRest, on: boolean): void {
    set(flag, on);
    refresh();
  }

  return {
    track(win) {
      win.on("show", () => push(win));
      win.on("hide", () => {
        seen.add(win);
        push(win);
      });
      win.webContents.on("did-finish-load", () => {
        sent.delete(win);
        push(win);
      });
      push(win);
    },
    refresh,
    arm({ power, subscribeWorkspace, readLocked: read }) {
      if (readLocked) return;
      readLocked = read;
      for (const [event, flag, on] of POWER_EVENTS)
        attempt(() => power.on(event, () => change(flag, on)));
      for (const [name, flag, on] of SCREEN_EVENTS)
        attempt(() => subscribeWorkspace(name, () => change(flag, on)));
      if (attempt(read) === true) change("locked", true);
    },
    isUserHere,
    onUserMoved: (listener) => void listeners.push(listener),
  };
}
