/**
 * NAME     tap-actions: maps each action line of the input tap to its handler
 * PURPOSE  A key does the same whether it came from the helper, a global shortcut or a test driver.
 * SCOPE    createTapActions; HeldChord and ShortcutAction, for the features that handle keys.
 */
import { computeTalkChordAction } from "#main/overlay/gates/talk-chord.ts";
import type { Chord, TapEvent } from "#main/platform/types.ts";
import { createLog } from "#main/shared/log.ts";
import type { Point } from "#main/shell/contract.ts";

const log = createLog("input-tap");

/** What happens while a chord is held. */
export interface HeldChord {
  hold(): void;
  /** `ms`: how long the keys were down, as the helper measured it. */
  release(ms: number): void;
  /** The system ended the hold, and its release will never come. Without this it counts as a release after 0 ms. */
  cancel?(why: CancelWhy): void;
}
export type CancelWhy = Extract<TapEvent, { phase: "cancel" }>["why"];

const SHORTCUT_ACTIONS = [
  "quit",
  /** Opens Settings, or closes it. */
  "toggleVisibility",
  /** Mutes live cues for ten minutes. */
  "cueMute",
  "toggleClickThrough",
  /** Leaves the notch for the drawer, or goes back to it. */
  "toggleBar",
  "dictation",
  "draw",
  "voice",
  "notetaker",
] as const;
export type ShortcutAction = (typeof SHORTCUT_ACTIONS)[number];

interface Deps {
  chord: (chord: Chord) => HeldChord | undefined;
  /** Called when a chord goes down. */
  pressed: (chord: Chord) => void;
  shortcut: (action: ShortcutAction) => (() => unknown) | undefined;
  click: (at: Point) => void;
}

/** Lines are "talk:hold", "talk:release:250", a shortcut's name, or "click:10,20". Returns whether the line is known. */
export function createTapActions(deps: Deps): (line: string) => boolean {
  return function handleInputTapAction(line) {
    const task = taskOf(line);
    if (task) void carryOut(line, task);
    return task !== null;
  };

  function taskOf(line: string): (() => unknown) | null {
    const talk = computeTalkChordAction(line);
    if (talk.kind === "talk-hold") return hold("talk");
    if (talk.kind === "talk-release") return () => deps.chord("talk")?.release(talk.durationMs);
    const [, name, ms] = /^(dictation|mark):(?:hold|release:(\d+))$/.exec(line) ?? [];
    if (name === "dictation" || name === "mark") {
      return ms === undefined ? hold(name) : () => deps.chord(name)?.release(Number(ms));
    }
    const [, x, y] = /^click:(-?\d+),(-?\d+)$/.exec(line) ?? [];
    if (x !== undefined) return () => deps.click({ x: Number(x), y: Number(y) });
    const action = SHORTCUT_ACTIONS.find((one) => one === line);
    return action ? () => deps.shortcut(action)?.() : null;
  }

  function hold(name: Chord): () => void {
    return () => {
      deps.pressed(name);
      deps.chord(name)?.hold();
    };
  }
}

/** Nothing further up would catch a handler's error. */
async function carryOut(line: string, task: () => unknown): Promise<void> {
  try {
    await task();
  } catch (error) {
    log.error(`${line} failed:`, error);
  }
}
