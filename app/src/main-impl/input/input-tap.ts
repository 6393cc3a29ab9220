/**
 * NAME     input-tap: runs the helper that reports global keys and clicks
 * PURPOSE  Restarts a helper that dies. If it keeps dying, falls back to global shortcuts and tells the user.
 * SCOPE    createInputTap, for input/wire.ts.
 * NOTES    Only the helper reports held chords and clicks. Shortcuts also work without it.
 */
import { inputTapPlan } from "#main/app/gates/ax-prompt.ts";
import type { Shortcut } from "#main/app/gates/tap-lines.ts";
import type { Chord, Platform, Tap, TapEvent } from "#main/platform/types.ts";
import { attempt } from "#main/shared/errors.ts";
import type { Clock } from "#main/shared/clock.ts";
import { createLog } from "#main/shared/log.ts";
import type { PromptAccessibility } from "./accessibility-prompt.ts";
import type { GlobalShortcuts } from "./global-shortcuts.ts";
import type { KeyTrouble } from "./key-words.ts";
import type { CancelWhy, HeldChord } from "./tap-actions.ts";

const log = createLog("input-tap");

const INPUT_TAP_MAX_RESTARTS = 3;
/** A helper that ran this long resets the restart count. */
const INPUT_TAP_STEADY_MS = 60_000;
const RESTART_STEP_MS = 250;
/** How soon the keys work after the user has allowed them. */
const GRANT_POLL_MS = 1_000;
/** How soon the app notices that they are no longer allowed. Longer, because this runs all day. */
const GRANT_KEPT_POLL_MS = 5_000;

export interface InputTap {
  /** Registers the user's keys again: with the helper if it starts, otherwise as global shortcuts. */
  registerShortcuts(): void;
  stopInputTap(): void;
  /** The running helper; null while global shortcuts are used instead. */
  open(): Readonly<Tap> | null;
}

interface Deps {
  clock: Pick<Clock, "monotonic" | "after" | "every">;
  platform: () => Pick<Platform, "hotkeys" | "permissions">;
  packaged: () => boolean;
  firstRunPending: () => boolean;
  shortcuts: () => readonly Shortcut[];
  globalShortcuts: GlobalShortcuts;
  promptAccessibility: PromptAccessibility;
  /** The helper runs again, and reports clicks. */
  opened: () => void;
  /** Shows the notice for this problem. Returns false if this system has none. */
  tell: (trouble: KeyTrouble, kind: "error" | "warning") => boolean;
  panic: (line: string) => void;
  /** Runs one action line; see `createTapActions`. */
  act: (line: string) => unknown;
  chord: (chord: Chord) => HeldChord | undefined;
  /** A step of typing into the notch. */
  compose: (line: string) => void;
  /** The run that holds the pointer. */
  pointerHold: { noteUserInput(): void; noteWatchLost(): void };
}

export function createInputTap(deps: Deps): InputTap {
  let inputTap: Readonly<Tap> | null = null;
  let inputTapRestarts = 0;
  let inputTapUpAt: number | null = null;
  let cancelRestart = () => {};
  let stopGrantWatch = () => {};
  const held = new Set<Chord>();
  /** A hold was cancelled in this very tick. The Windows adapter does that before it reports a death. */
  let wasHoldJustCut = false;
  /** Problems already reported, so that restarts do not repeat them. */
  const told = new Set<KeyTrouble>();

  function registerShortcuts(): void {
    stopInputTap();
    deps.globalShortcuts.releaseAll();
    told.clear();
    inputTapRestarts = 0;
    inputTapUpAt = deps.clock.monotonic();
    if (!startInputTap()) deps.globalShortcuts.registerGlobalShortcuts();
  }

  function startInputTap(): boolean {
    try {
      return openTap();
    } catch (error) {
      log.warn("could not start:", error);
      return false;
    }
  }

  function openTap(): boolean {
    const { hotkeys, permissions } = deps.platform();
    const trusted = attempt(() => permissions.axTrusted()) ?? null;
    const firstRunPending = deps.firstRunPending();
    if (!inputTapPlan({ firstRunPending, trusted }).start) return false;
    const ready = hotkeys.tapReady();
    if (!ready?.ok) {
      if (ready?.reason === "integrity") {
        deps.panic("native helper integrity check failed — hotkeys disabled");
        tellOnce("notice.keys-not-working-all");
      }
      return false;
    }
    const shortcuts = deps.shortcuts();
    if (shortcuts.length === 0) return false;
    let tap: Readonly<Tap> | null = null;
    const opened = hotkeys.openTap({ shortcuts, onEvent: (event) => _onTapEvent(tap, event) });
    if (!opened?.ok) return false;
    ({ tap } = opened);
    inputTap = tap;
    attempt(deps.opened);
    if (trusted && permissions.settingsAddress("accessibility")) watchGrant(true);
    return true;
  }

  function stopInputTap(): void {
    cancelRestart();
    stopGrantWatch();
    endHolds();
    const tap = inputTap;
    inputTap = null;
    tap?.stop();
  }

  // ---- events from the helper -----------------------------------------------------------------------------------------

  function _onTapEvent(tap: Readonly<Tap> | null, event: TapEvent): void {
    if (!deps.packaged() && event.type !== "diagnostic")
      log.debug(event.type === "compose" ? "compose" : JSON.stringify(event));
    switch (event.type) {
      case "chord":
        return onChord(event);
      case "shortcut":
        return void deps.act(event.action);
      case "click":
        return void deps.act(`click:${Math.round(event.x)},${Math.round(event.y)}`);
      case "compose":
        return deps.compose(event.line);
      case "user-input":
        if (tap && tap === inputTap) deps.pointerHold.noteUserInput();
        return;
      case "watch-lost":
        return deps.pointerHold.noteWatchLost();
      case "diagnostic":
        return event.text === "READY" ? log.debug(event.text) : log.warn(event.text);
      case "error":
        return onError(event.reason);
      case "gone":
        if (tap) onInputTapGone(tap);
        return;
      case "unavailable":
        return; // temporary; the helper recovers by itself
    }
  }

  function onChord(event: Extract<TapEvent, { type: "chord" }>): void {
    const { chord, phase } = event;
    if (phase === "cancel") return _onTapChordCancel(chord, event.why);
    if (phase === "hold") {
      held.add(chord);
      deps.act(`${chord}:hold`);
      return;
    }
    held.delete(chord);
    deps.act(`${chord}:release:${Math.max(0, Math.round(event.ms)) || 0}`);
  }

  function _onTapChordCancel(chord: Chord, why: CancelWhy): void {
    log.debug(`${chord} cancelled: ${why}`);
    held.delete(chord);
    wasHoldJustCut = true;
    queueMicrotask(() => (wasHoldJustCut = false));
    const owner = deps.chord(chord);
    if (owner?.cancel) attempt(() => owner.cancel?.(why));
    else deps.act(`${chord}:release:0`);
  }

  /** Cancels held chords whose release will never be reported, so that no microphone or selection stays open. */
  function endHolds(): void {
    for (const chord of held) _onTapChordCancel(chord, "missed-up");
  }

  function onError(reason: "not-permitted" | "failed"): void {
    const isRefused = reason === "not-permitted";
    if (!isRefused || !tellOnce("notice.keys-need-accessibility"))
      tellOnce("notice.keys-not-working");
    if (!isRefused) return;
    deps.promptAccessibility();
    if (isTrusted() === false) watchGrant(false); // else refused for a reason that no grant ends
  }

  const isTrusted = () => attempt(() => deps.platform().permissions.axTrusted());

  /**
   * Starts the helper again when the grant changes. The keys then work as soon as the user allows them. A helper whose
   * grant was taken away would hear nothing more, even after the next one.
   */
  function watchGrant(was: boolean): void {
    stopGrantWatch();
    stopGrantWatch = deps.clock.every(was ? GRANT_KEPT_POLL_MS : GRANT_POLL_MS, () => {
      if (isTrusted() === !was) registerShortcuts();
    });
  }

  function tellOnce(trouble: KeyTrouble): boolean {
    if (told.has(trouble)) return true;
    const isSaid = deps.tell(trouble, "error");
    if (isSaid) told.add(trouble);
    return isSaid;
  }

  // ---- restarts -------------------------------------------------------------------------------------------------------

  function onInputTapGone(tap: Readonly<Tap>): void {
    if (inputTap && inputTap !== tap) return; // it has already been replaced
    inputTap = null;
    endHolds();
    const upFor = inputTapUpAt === null ? 0 : deps.clock.monotonic() - inputTapUpAt;
    if (upFor >= INPUT_TAP_STEADY_MS) inputTapRestarts = 0;
    inputTapUpAt = null;
    if (inputTapRestarts >= INPUT_TAP_MAX_RESTARTS) return fallBackToGlobalShortcuts();
    if (wasHoldJustCut) deps.tell("notice.keys-lost", "warning");
    inputTapRestarts += 1;
    cancelRestart = deps.clock.after(RESTART_STEP_MS * inputTapRestarts, () => {
      if (startInputTap()) inputTapUpAt = deps.clock.monotonic();
      else fallBackToGlobalShortcuts();
    });
  }

  function fallBackToGlobalShortcuts(): void {
    deps.globalShortcuts.releaseAll();
    deps.globalShortcuts.registerGlobalShortcuts();
    if (deps.packaged()) deps.tell("notice.keys-stopped", "warning");
    deps.promptAccessibility();
  }

  return { registerShortcuts, stopInputTap, open: () => inputTap };
}
