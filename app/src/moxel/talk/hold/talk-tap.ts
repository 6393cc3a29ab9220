/**
 * NAME     talk-tap: turns the talk chord's keys into a hold or a tap
 * PURPOSE  On the taskbar panel a tap opens the typing box, so the microphone waits until the press is no tap.
 * SCOPE    createTalkChord, for the input tap.
 */
import { talkHoldPlan, talkReleaseKind } from "#main/app/gates/talk-tap.ts";
import type { Clock } from "#main/shared/clock.ts";
import type { HoldMic } from "#main/speech/ipc/hold-mic.ts";
import type { TurnState } from "../turn-state.ts";
import type { TalkHold } from "./chord-hold.ts";

export interface TalkChord {
  hold(): void;
  /** `ms`: how long the keys were down, as the input helper measured it. */
  release(ms: number): void;
  /** The system ended the hold, and no release will come. */
  cancel(): void;
}

interface Deps {
  clock: Pick<Clock, "now" | "after">;
  turn: Pick<TurnState, "talkKeysAt">;
  surface: () => unknown;
  holdMic: Pick<HoldMic, "warm" | "cool">;
  hold: Pick<TalkHold, "onTalkChordHold" | "onTalkChordRelease" | "closeTalkHold">;
  /** Ends a hold or a dictation that runs without keys. Returns true if there was one. */
  stopOwnListening: () => boolean;
  openTypingFromTap: (pressedAt: number) => void;
}

export function createTalkChord(deps: Deps): TalkChord {
  const { clock, turn, holdMic, hold } = deps;
  let cancelWait: (() => void) | null = null;

  function waitOutTalkTap(ms: number): void {
    cancelWait?.();
    holdMic.warm();
    cancelWait = clock.after(ms, () => {
      cancelWait = null;
      hold.onTalkChordHold();
      holdMic.cool();
    });
  }

  /** Returns whether a wait was pending. */
  function cancelTalkTapWait(): boolean {
    if (!cancelWait) return false;
    cancelWait();
    cancelWait = null;
    holdMic.cool();
    return true;
  }

  return {
    hold() {
      turn.talkKeysAt = clock.now();
      const { wait, waitMs } = talkHoldPlan(deps.surface());
      if (wait) waitOutTalkTap(waitMs);
      else hold.onTalkChordHold();
    },
    release(ms) {
      if (!cancelTalkTapWait()) return hold.onTalkChordRelease(ms);
      // The helper's measure decides: its lines can arrive late and close together.
      if (talkReleaseKind(ms) === "tap" && !deps.stopOwnListening())
        deps.openTypingFromTap(turn.talkKeysAt);
    },
    cancel() {
      if (!cancelTalkTapWait()) hold.closeTalkHold();
    },
  };
}
