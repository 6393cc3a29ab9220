/**
 * NAME     mic-wait: waits for the first sound of a recording's microphone
 * PURPOSE  A start that hears neither the microphone nor the call is undone, and the user is told why.
 * SCOPE    createMicWait, for listen-state.ts
 */
import type { MediaGrant } from "#main/platform/types.ts";
import type { Clock } from "#main/shared/clock.ts";
import type { WordPlatform } from "#page/lib/words/word-table.ts";
import { micOffLine, NOTES_LINES } from "../words.ts";

/** Opening a microphone takes a moment, and a Bluetooth one takes seconds. */
const FIRST_FRAME_MS = 10_000;
/** With the microphone blocked, the call's own sound may still come. */
const REFUSED_WAIT_MS = 2000;
/** How long the system's permission dialog may stay open. */
const ASK_WAIT_MS = 30_000;
const ASK_POLL_MS = 500;

export interface MicWait {
  /** A recording has started. */
  readonly begin: () => void;
  /** The microphone has delivered a frame. Cheap, since it is called for every frame. */
  readonly frame: () => void;
  /** The call's other side has delivered a frame. Cheap, too. */
  readonly farFrame: () => void;
  readonly cancel: () => void;
  readonly isWaiting: () => boolean;
}

export function createMicWait(deps: {
  clock: Pick<Clock, "monotonic" | "after">;
  grant: () => MediaGrant | null;
  platform: () => WordPlatform;
  /** Dictation or a talk hold has the microphone, and gives it back. */
  isLent: () => boolean;
  /** Stretches a wait where the microphone is a slow stand-in. */
  deadline: (ms: number) => number;
  /** The microphone works, so the recording has begun. */
  began: () => void;
  /** The microphone is silent, but the call is heard, so the recording goes on with that. */
  hearsOnlyCall: () => void;
  /** Undoes the start. */
  didNotStart: (line: string, kind: "warning" | "error") => void;
}): MicWait {
  const { clock } = deps;
  let cancelTimer: (() => void) | null = null;
  let isCallHeard = false;

  const later = (ms: number, task: () => void) => {
    cancelTimer = clock.after(ms, () => {
      cancelTimer = null;
      task();
    });
  };

  function _notesWaitForMic(askedAt: number): void {
    const grant = deps.grant();
    const refused = micOffLine(grant, deps.platform());
    if (refused) return later(deps.deadline(REFUSED_WAIT_MS), () => end(refused, "error"));
    if (grant !== "not-determined") return later(deps.deadline(FIRST_FRAME_MS), giveUp);
    if (clock.monotonic() - askedAt < ASK_WAIT_MS)
      return later(ASK_POLL_MS, () => _notesWaitForMic(askedAt));
    end(NOTES_LINES.lateAsk, "warning");
  }

  function giveUp(): void {
    if (deps.isLent()) later(deps.deadline(FIRST_FRAME_MS), giveUp);
    else end(NOTES_LINES.noMicrophone, "warning");
  }

  function end(line: string, kind: "warning" | "error"): void {
    if (isCallHeard) deps.hearsOnlyCall();
    else deps.didNotStart(line, kind);
  }

  function cancel(): void {
    cancelTimer?.();
    cancelTimer = null;
  }

  return {
    begin() {
      cancel();
      isCallHeard = false;
      _notesWaitForMic(clock.monotonic());
    },
    frame() {
      if (!cancelTimer) return;
      cancel();
      deps.began();
    },
    farFrame: () => void (isCallHeard = true),
    cancel,
    isWaiting: () => cancelTimer !== null,
  };
}
