/**
 * NAME     talk-tap: turns the talk chord's keys into a hold or a tap
 * PURPOSE  A tap may be part of another shortcut, and on the taskbar panel it opens the typing box.
 * SCOPE    createTalkChord, for the input tap.
 */
import { TALK_TAP_MAX_MS, talkReleaseKind, tapOpensBox } from "#main/app/gates/talk-tap.ts";
import type { Clock } from "#main/shared/clock.ts";
import type { HoldMic } from "#main/speech/ipc/hold-mic.ts";
import type { TurnState } from "../turn-state.ts";
import type { TalkHold } from "./chord-hold.ts";
import type { MicAhead } from "./talk-mic.ts";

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
  mic: MicAhead;
  hold: Pick<TalkHold, "onTalkChordHold" | "onTalkChordRelease" | "closeTalkHold">;
  /** Ends a hold or a dictation that runs without keys. Returns true if there was one. */
  stopOwnListening: () => boolean;
  openTypingFromTap: (pressedAt: number) => void;
}

export function createTalkChord(deps: Deps): TalkChord {
  const { clock, turn, holdMic, mic, hold } = deps;
  let cancelWait: (() => void) | null = null;

  function waitOutTalkTap(): void {
    cancelWait?.();
    // The system shows that the microphone is in use, which a tap for the typing box must not cause.
    if (tapOpensBox(deps.surface())) holdMic.warm();
    else mic.listenAhead();
    cancelWait = clock.after(TALK_TAP_MAX_MS, () => {
      // If the app was busy, the release has come, but is read only now.
      const confirming = setImmediate(() => {
        cancelWait = null;
        hold.onTalkChordHold();
        standDown();
      });
      cancelWait = () => clearImmediate(confirming);
    });
  }

  function standDown(): void {
    holdMic.cool();
    mic.forgetAhead();
  }

  /** Returns whether a wait was pending. */
  function cancelTalkTapWait(): boolean {
    if (!cancelWait) return false;
    cancelWait();
    cancelWait = null;
    standDown();
    return true;
  }

  return {
    hold() {
      turn.talkKeysAt = clock.now();
      waitOutTalkTap();
    },
    release(ms) {
      if (!cancelTalkTapWait()) return hold.onTalkChordRelease(ms);
      if (!tapOpensBox(deps.surface())) return;
      // The helper's measure decides: its lines can arrive late and close together.
      if (talkReleaseKind(ms) === "tap" && !deps.stopOwnListening())
        deps.openTypingFromTap(turn.talkKeysAt);
    },
    cancel() {
      if (!cancelTalkTapWait()) hold.closeTalkHold();
    },
  };
}
