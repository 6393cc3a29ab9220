/**
 * NAME     contract: the main window
 * PURPOSE  Features can open Settings, or send the user back to the notch or panel.
 * SCOPE    Types only; `core.window`. The shell's window object is `core.state.win`.
 */
import type { Emitter } from "../core/events.ts";
import type { Parts } from "../core/parts.ts";

export type WentHome = { ok: true } | { ok: false; reason: string };

export interface WindowSurface {
  /** Opens Settings. During setup it brings setup to the front instead. */
  present(page?: string): void;
  /** Shows the window as Settings. If Settings is open already, brings it to the front. */
  presentSettingsOnly(page?: string): void;
  /** `place`: moves it to where the user last left it, once for each opening. */
  applySettingsWindow(how?: { place?: boolean }): void;
  /** Asks the page to save its edits and close, then goes home even if the page never responds. */
  closeSettings(): void;
  /** Call when the page has closed Settings. */
  settingsClosed(): void;
  /** Hides the window at once and goes home. */
  dismissWindowSurface(): void;
  /** Starts the notch or panel and hides the window once it is up. If it fails, the window stays. */
  enterNotchHome(): Promise<WentHome>;
  /** Makes it an ordinary window again, for a user whose notch does not work. */
  restoreNormalWindowPosture(): void;
}

export interface MainWindow extends WindowSurface {
  /** The setup window has been shown, or will not be. */
  readonly firstRunShown: () => boolean;
  /** Setup has ended and the user has arrived at home. */
  readonly setupFinished: Emitter;
  /** Settings has opened, or has closed again. */
  readonly settingsShown: Emitter<[isShown: boolean]>;
  /** The page was loaded again after a crash. It has forgotten what it was told, such as to open the microphone. */
  readonly pageRestored: Emitter;
  readonly parts: Parts<WindowParts>;
}

export interface WindowParts {
  /** Starts the notch or panel. Resolves to true once it is up. Without it, Settings is home. */
  enterHome?: () => Promise<boolean>;
  /** Hides the notch or panel while Settings is open. */
  leaveHome: () => void;
  /** The notch or panel has failed too often to be restarted. */
  homeGaveUp: () => boolean;
}
