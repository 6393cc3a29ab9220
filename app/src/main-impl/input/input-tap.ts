/**
 * NAME     input-tap: the keys and clicks that the app answers outside its own windows
 * PURPOSE  a helper that dies comes back, and one that can't leaves the user his shortcuts and a word on the rest
 * SCOPE    createInputTap; everybody else reaches it as `services.inputTap`
 * NOTES    held chords and clicks are heard by the helper alone; shortcuts also work without it
 */
import { inputTapPlan } from "#main/app/gates/ax-prompt.ts";
import type { Shortcut } from "#main/app/gates/tap-lines.ts";
import type { Chord, Platform, Tap, TapEvent } from "#main/platform/types.ts";
import { attempt } from "#main/shared/errors.ts";
import type { Clock } from "#main/shared/clock.ts";
import type { PromptAccessibility } from "./accessibility-prompt.ts";
import type { GlobalShortcuts } from "./global-shortcuts.ts";
import type { KeyTrouble } from "./key-words.ts";
import type { CancelWhy, HeldChord } from "./tap-actions.ts";

const INPUT_TAP_MAX_RESTARTS = 3;
/** Up for so long, it has earned all its restarts again. */
const INPUT_TAP_STEADY_MS = 60_000;
const RESTART_STEP_MS = 250;

export interface InputTap {
  /** Takes the user's keys anew, by the helper or else by global shortcuts. */
  registerShortcuts(): void;
  stopInputTap(): void;
  /** The running helper; null while global shortcuts stand in for it. */
  open(): Readonly<Tap> | null;
}

interface Deps {
  clock: Pick<Clock, "monotonic" | "after">;
  platform: () => Pick<Platform, "hotkeys" | "permissions">;
  packaged: () => boolean;
  firstRunPending: () => boolean;
  shortcuts: () => readonly Shortcut[];
  globalShortcuts: GlobalShortcuts;
  promptAccessibility: PromptAccessibility;
  /** Says it in this system's words; false when it has none for it. */
  tell: (trouble: KeyTrouble, kind: "error" | "warning") => boolean;
  panic: (line: string) => void;
  /** One line of `createTapActions`. */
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
  const held = new Set<Chord>();
  /** Each start of a helper that can't work would say it again. */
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
      console.warn("[input-tap] could not start:", error);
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
    return true;
  }

  function stopInputTap(): void {
    cancelRestart();
    endHolds();
    const tap = inputTap;
    inputTap = null;
    tap?.stop();
  }

  // ---- what it tells -------------------------------------------------------------------------------------------------

  function _onTapEvent(tap: Readonly<Tap> | null, event: TapEvent): void {
    if (!deps.packaged() && event.type !== "diagnostic")
      console.log("[input-tap]", event.type === "compose" ? "compose" : JSON.stringify(event));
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
        return console.warn("[input-tap]", event.text);
      case "error":
        return onError(event.reason);
      case "gone":
        if (tap) onInputTapGone(tap);
        return;
      case "unavailable":
        return; // the keys come back by themselves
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
    console.log(`[input-tap] ${chord} cancelled: ${why}`);
    held.delete(chord);
    const owner = deps.chord(chord);
    if (owner?.cancel) attempt(() => owner.cancel?.(why));
    else deps.act(`${chord}:release:0`);
  }

  /** Nobody will ever hear these keys come up: a microphone or a selection must not stay open for them. */
  function endHolds(): void {
    for (const chord of held) _onTapChordCancel(chord, "missed-up");
  }

  function onError(reason: "not-permitted" | "failed"): void {
    const isRefused = reason === "not-permitted";
    if (!isRefused || !tellOnce("notice.keys-need-accessibility"))
      tellOnce("notice.keys-not-working");
    if (isRefused) deps.promptAccessibility();
  }

  function tellOnce(trouble: KeyTrouble): boolean {
    if (told.has(trouble)) return true;
    const isSaid = deps.tell(trouble, "error");
    if (isSaid) told.add(trouble);
    return isSaid;
  }

  // ---- when it dies --------------------------------------------------------------------------------------------------

  function onInputTapGone(tap: Readonly<Tap>): void {
    if (inputTap && inputTap !== tap) return; // another serves already
    inputTap = null;
    endHolds();
    const upFor = inputTapUpAt === null ? 0 : deps.clock.monotonic() - inputTapUpAt;
    if (upFor >= INPUT_TAP_STEADY_MS) inputTapRestarts = 0;
    inputTapUpAt = null;
    if (inputTapRestarts >= INPUT_TAP_MAX_RESTARTS) return fallBackToGlobalShortcuts();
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
