/**
 * NAME     recording: what the live cues know about the recording under way
 * PURPOSE  Each recording has a record of its own, so a late reply can never reach the next one.
 * SCOPE    CueRecording, createRecording, CreateCueProvider, and createRetryWait for its model calls.
 */
import type { ProviderHandle } from "#main/providers/types.ts";
import type { Settings } from "#main/services/settings/types.ts";
import type { Clock } from "#main/shared/clock.ts";
import { MeetingBrain } from "../brain/index.ts";
import { CaptionReader } from "../captions.ts";
import { ProactiveEngine } from "../proactive/engine.ts";
import { createSpend, type Spend } from "./spend.ts";

export type CreateCueProvider = (
  settings: Settings,
) => Pick<ProviderHandle, "provider" | "keyless" | "ready" | "supportsImages" | "stream">;

export interface CueRecording {
  readonly engine: ProactiveEngine;
  readonly brain: MeetingBrain;
  readonly captions: CaptionReader;
  readonly spend: Spend;
  /** Cues written so far. */
  cueCount: number;
  /** After a failed cue. */
  readonly retry: RetryWait;
  /** Aborted when the cues stop. Every model call of the recording ends with it. */
  readonly ended: AbortSignal;
}

export function createRecording(clock: Clock, ended: AbortSignal): CueRecording {
  const now = () => clock.monotonic();
  return {
    engine: new ProactiveEngine({ now }),
    brain: new MeetingBrain({ now }),
    captions: new CaptionReader({ now }),
    spend: createSpend(),
    cueCount: 0,
    retry: createRetryWait(clock),
    ended,
  };
}

const FIRST_WAIT_MS = 8000;
const LONGEST_WAIT_MS = 60_000;

export interface RetryWait {
  /** True while the next attempt must wait. */
  isWaiting(): boolean;
  /** Doubles the wait. */
  failed(): void;
  succeeded(): void;
  /** Returns true once in a row of failures. */
  mayTell(): boolean;
}

export function createRetryWait(clock: Pick<Clock, "monotonic">): RetryWait {
  let [waitMs, until, told] = [FIRST_WAIT_MS, 0, false];
  return {
    isWaiting: () => clock.monotonic() < until,
    failed() {
      until = clock.monotonic() + waitMs;
      waitMs = Math.min(2 * waitMs, LONGEST_WAIT_MS);
    },
    succeeded() {
      [waitMs, until, told] = [FIRST_WAIT_MS, 0, false];
    },
    mayTell() {
      const isFirst = !told;
      told = true;
      return isFirst;
    },
  };
}
