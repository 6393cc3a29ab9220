/**
 * NAME     wire: the keys and clicks that the app hears everywhere
 * PURPOSE  chords, shortcuts and clicks reach whoever answers them, from the moment the user sees the app
 * SCOPE    services.inputTap, inputTapAlive, handleInputTapAction, promptAccessibility, onShortcut and escape
 * NOTES    a domain answers a chord by bringing its service (`talkChord` …), and a shortcut in its own `onReady`:
 *          `root.services.onShortcut?.("voice", () => conversation.toggle())`
 */
import { createEscapeOwner, type EscapeOwner } from "#main/app/escape-owner.ts";
import { tapShortcuts } from "#main/app/gates/tap-lines.ts";
import { platform } from "#main/platform/index.ts";
import type { Chord } from "#main/platform/types.ts";
import { isRetiredAction } from "#main/services/settings/migrations.ts";
import { isRealPackaged } from "#main/shared/build-policy.ts";
import { createAccessibilityPrompt, type PromptAccessibility } from "./accessibility-prompt.ts";
import { createGlobalShortcuts } from "./global-shortcuts.ts";
import { createInputTap, type InputTap } from "./input-tap.ts";
import { keyWord } from "./key-words.ts";
import { createTapActions, type HeldChord, type ShortcutAction } from "./tap-actions.ts";
import type { Root } from "../root.ts";
import type {} from "../home/wire.ts";
import type {} from "../overlay/wire.ts";
import type {} from "../settings/wire.ts";

declare module "../state.ts" {
  interface Services {
    inputTap: InputTap;
    /** One line of the tap, from wherever it comes; false when it means nothing. */
    handleInputTapAction: (line: string) => boolean;
    promptAccessibility: PromptAccessibility;
    /** Says what a shortcut does. */
    onShortcut: (action: ShortcutAction, press: () => unknown) => void;
    /** Escape, while something of his stands over other apps. */
    escape: EscapeOwner;

    talkChord: HeldChord;
    dictationChord: HeldChord;
    markChord: HeldChord;
    /** Hears each step of typing into the notch: "compose:start", "compose:char:a" … */
    composeKeys: (line: string) => void;
    /** The run that holds the pointer ends when the user takes it, or can no longer be seen to. */
    pointerHold: { noteUserInput(): void; noteWatchLost(): void };
    /** Setup shows that a chord works. */
    chordPressed: (chord: Chord) => void;
  }
}

export function onLoad(root: Root): void {
  const { services, shell, state, clock, send } = root;
  const pressed = new Map<ShortcutAction, () => unknown>();
  const chords = {
    talk: () => services.talkChord,
    dictation: () => services.dictationChord,
    mark: () => services.markChord,
  };
  const escape = createEscapeOwner({
    register: (onEscape) => shell.globalShortcut.register("Escape", onEscape),
    unregister: () => shell.globalShortcut.unregister("Escape"),
  });
  const firstRunPending = () => state.firstRunPending;
  const shortcuts = () =>
    tapShortcuts(services.settings?.getSettings().keybindings, isRetiredAction);
  const act = createTapActions({
    chord: (name) => chords[name](),
    pressed: (name) => services.chordPressed?.(name),
    shortcut: (action) => pressed.get(action),
    click(at) {
      services.home?.sawClick();
      services.handleGlobalClick?.(at);
    },
  });
  const promptAccessibility = createAccessibilityPrompt({
    permissions: () => platform().permissions,
    firstRunPending,
    openExternal: (address) => shell.shell.openExternal(address),
    warn: (message) => send("notice", { message, kind: "warning" }),
  });
  const inputTap = createInputTap({
    clock,
    platform,
    packaged: isRealPackaged,
    firstRunPending,
    shortcuts,
    globalShortcuts: createGlobalShortcuts({
      keys: shell.globalShortcut,
      shortcuts,
      press: act,
      escapeLost: () => escape.lost(),
    }),
    promptAccessibility,
    tell(trouble, kind) {
      const message = keyWord(trouble, platform().id);
      if (message) send("notice", { message, kind });
      return message !== undefined;
    },
    panic: (line) => services.panicLog?.(line),
    act,
    chord: (name) => chords[name](),
    compose: (line) => services.composeKeys?.(line),
    pointerHold: {
      noteUserInput: () => services.pointerHold?.noteUserInput(),
      noteWatchLost: () => services.pointerHold?.noteWatchLost(),
    },
  });
  services.escape = escape;
  services.inputTap = inputTap;
  services.inputTapAlive = () => inputTap.open()?.alive() ?? false;
  services.handleInputTapAction = act;
  services.promptAccessibility = promptAccessibility;
  services.onShortcut = (action, press) => void pressed.set(action, press);
  services.onShortcut("quit", () => shell.app.quit());
  root.onQuit("input-tap", () => inputTap.stopInputTap());
  root.onQuit("shortcuts", () => shell.globalShortcut.unregisterAll());
}

export function onReady({ services }: Root): void {
  services.overlays?.onBuilt((win) => {
    win.webContents.on("before-mouse-event", (_event, { type, button, x, y }) => {
      const isMissed = services.inputTap?.open()?.tellsClicks === false;
      if (!isMissed || type !== "mouseDown" || button !== "left") return;
      const bounds = win.getBounds();
      services.handleGlobalClick?.({ x: bounds.x + Math.round(x), y: bounds.y + Math.round(y) });
    });
  });
}

export function onHome({ services }: Root): void {
  services.inputTap?.registerShortcuts();
  services.liveSettings?.onSaved(({ keys }) => {
    if (keys.includes("keybindings")) services.inputTap?.registerShortcuts();
  });
}
