/**
 * NAME     spoken-walk: the walkthrough that an answer plays on the screen
 * PURPOSE  "stop" ends it and is nobody's question; whoever goes on with it knows how far the user came
 * SCOPE    createSpokenWalk: _walkSession, _walkLive, _walkStopTurn
 */
import { isStopRequest } from "#main/moxel/gates/after-stop/stop-words.ts";
import { attempt } from "#main/shared/errors.ts";
import type { Clock } from "#main/shared/clock.ts";

/** Pressing the keys to speak wipes its ink; the words that end it come a moment later. */
const WIPED_MS = 60_000;
const STOPPED_LINE = "I stopped. Want me to change anything?";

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
  /** Its steps are on the screen. */
  begin(goal: string, titles: readonly string[]): void;
  reached(index: number, at: number): void;
  /** The user saw it to its end, or something else was drawn in its place. */
  over(): void;
  _walkSession(): WalkSession | null;
  _walkLive(): boolean;
  /** True when these words were its stop: they go nowhere else. */
  _walkStopTurn(words: string): boolean;
}

interface Deps {
  clock: Pick<Clock, "now">;
  /** A step of it stands on the screen. */
  isShown: () => boolean;
  clear: () => void;
  say: (line: string) => unknown;
  /** The line of a run that was stopped. */
  stoppedLine: () => string | undefined;
}

export function createSpokenWalk(deps: Deps): SpokenWalk {
  const { clock } = deps;
  let walk: WalkSession | null = null;

  const _walkLive = (): boolean =>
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
    _walkSession: () => walk,
    _walkLive,
    _walkStopTurn(words) {
      if (!_walkLive() || attempt(() => isStopRequest(words)) !== true) return false;
      walk = null;
      attempt(deps.clear); // typed words have wiped nothing yet
      attempt(() => deps.say(deps.stoppedLine() || STOPPED_LINE));
      return true;
    },
  };
}
