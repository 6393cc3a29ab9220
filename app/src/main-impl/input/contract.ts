/**
 * NAME     contract: global keys and clicks, and the microphone of a held chord
 * PURPOSE  A feature handles a chord or a shortcut by contributing to `chords` or `shortcuts`.
 * SCOPE    Types only; the `input` feature.
 */
import type { EscapeOwner } from "#main/app/escape-owner.ts";
import type { Chord } from "#main/platform/types.ts";
import type { Point } from "#main/shell/contract.ts";
import type { HoldMic } from "#main/speech/ipc/hold-mic.ts";
import type { Subscribe } from "../core/events.ts";
import type { Parts } from "../core/parts.ts";
import type { PromptAccessibility } from "./accessibility-prompt.ts";
import type { InputTap } from "./input-tap.ts";
import type { HeldChord, ShortcutAction } from "./tap-actions.ts";

export interface Input {
  readonly tap: InputTap;
  /** Runs one action line, such as "talk:hold". Returns false for an unknown line. */
  readonly handleInputTapAction: (line: string) => boolean;
  readonly promptAccessibility: PromptAccessibility;
  /** Claims the Escape key while something of ours covers other apps. */
  readonly escape: EscapeOwner;
  /** The microphone that the talk hold and dictation share. */
  readonly holdMic: HoldMic;

  readonly onChordPressed: Subscribe<[chord: Chord]>;
  /** A left click anywhere on the desktop. */
  readonly onClick: Subscribe<[at: Point]>;
  readonly chords: Parts<Chords>;
  readonly shortcuts: Parts<Shortcuts>;
  readonly parts: Parts<InputParts>;
}

export type Chords = Partial<Record<Chord, HeldChord>>;
export type Shortcuts = Partial<Record<ShortcutAction, () => unknown>>;

export interface InputParts {
  /** Offers a compose line to the native bar first. Returns true if it took the line. */
  nativeComposeKey: (line: string) => boolean;
  /** The run that holds the pointer. It ends when the user takes over, or when that can no longer be detected. */
  pointerHold?: { noteUserInput(): void; noteWatchLost(): void };
}
