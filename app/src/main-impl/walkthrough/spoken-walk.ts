/**
 * NAME     spoken-walk: tracks the walkthrough that an answer plays on the screen
 * PURPOSE  "Stop" ends it instead of becoming a question, and a follow-up knows how far the user got.
 * SCOPE    Exports createSpokenWalk.
 */
import { STOPPED_LINE } from "#main/agents/cua/screen-control/computer-cards.ts";
import { isStopRequest } from "#main/moxel/gates/after-stop/stop-words.ts";
import { attempt } from "#main/shared/errors.ts";
import type { Clock } from "#main/shared/clock.ts";

/** Pressing the talk chord clears the ink, so a walkthrough stays stoppable for this long without it. */
const WIPED_MS = 60_000;

export interface WalkSession {
  /** The user's words. */
  goal: string;
  titles: readonly string[];
  /** The furthest step that was shown, from 0. */
  reached: number;
  /** When it last moved on, ms since 1970. */
  ts: number;
}

export interface SpokenWalk {
  /** Call when its steps are on the screen. */
  begin(goal: string, titles: readonly string[]): void;
  reached(index: number, at: number): void;
  /** Call when the user has reached its end, or another scene has replaced it. */
  over(): void;
  walkSession(): WalkSession | null;
  walkLive(): boolean;
  /** Stops the walkthrough if the words ask for that. Returns true if it did. */
  walkStopTurn(words: string): boolean;
}

interface Deps {
  clock: Pick<Clock, "now">;
  /** True while one of its steps is on the screen. */
  isShown: () => boolean;
  clear: () => void;
  say: (line: string) => unknown;
}

export function createSpokenWalk(deps: Deps): SpokenWalk {
  const { clock } = deps;
  let walk: WalkSession | null = null;

  const walkLive = (): boolean =>
    walk !== null && (deps.isShown() || clock.now() - walk.ts < WIPED_MS);

  return {
    begin(goal, titles) {
      walk = { goal, titles, reached: 0, ts: clock.now() };
    },
    reached(index, at) {
      if (walk) walk = { ...walk, reached: Math.max(walk.reached, index), ts: at };
    },
    over() {
      walk = null;
    },
    walkSession: () => walk,
    walkLive,
    walkStopTurn(words) {
      if (!walkLive() || attempt(() => isStopRequest(words)) !== true) return false;
      walk = null;
      attempt(deps.clear); // a typed stop has not cleared the ink yet
      attempt(() => deps.say(STOPPED_LINE));
      return true;
    },
  };
}
