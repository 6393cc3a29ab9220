/**
 * NAME     director: decides what the resident character does when something real happens
 * PURPOSE  Turns a turn's phases, the voice and a job's signals into calls on the day, life and stage.
 * SCOPE    Exports MoxelDirector. No page access.
 * NOTES    No call on a director throws. The stage is its owner's to stop.
 */
import type { JobMessage, TurnMessage, UserLevelMessage } from "#bridge/types/resident.ts";
import { attempt } from "#page/lib/common/attempt.ts";
import type { ExpressionWire } from "../../expression.ts";
import type { Mode } from "../life/index.ts";
import { type DirectorOptions, Presence } from "./presence.ts";
import { KINDS, TIMING, WATCHDOG } from "./tables.ts";
import { type Turn, Turns } from "./turns.ts";

export interface DirectorState {
  /** The day state that Moxel would be handed back to. */
  back: string | null;
  mode: Mode;
  turn: Turn | null;
  social: boolean;
  speaking: boolean;
  away: boolean;
  stopped: boolean;
}

/** Each input returns whether it was taken. */
export interface Director {
  turn(message: TurnMessage): boolean;
  onEnvelope(message: unknown): boolean;
  /** The body language of the line that is spoken next. */
  onExpression(line: ExpressionWire): boolean;
  onUserLevel(message: UserLevelMessage): boolean;
  onJob(message: JobMessage): boolean;
  /** A lesson or the dock takes Moxel, or gives the character back. */
  away(on: boolean): void;
  /** A press, which may be half of a double click: cancels a click's pending wave. */
  grabbed(): void;
  clicked(): void;
  /** The hello when the app opens. Returns whether Moxel waves. */
  greet(): boolean;
  state(): DirectorState;
  /** For good. With `day` false the day is left alone. */
  stop(options?: { day?: boolean }): void;
}

export const MoxelDirector = Object.freeze({ create, TIMING, KINDS, WATCHDOG });

function create(options: DirectorOptions): Director {
  const presence = new Presence(options, () => {
    attempt(() => options.onFail?.("errors"));
    stop();
  });
  const turns = new Turns(presence);
  const take = (work: () => boolean) => presence.run(work) === true;

  function stop({ day = true }: { day?: boolean } = {}): void {
    if (presence.stopped) return;
    presence.stopped = true;
    presence.guard(() => presence.timers.cancelAll());
    turns.dropReply();
    turns.voice.forget();
    if (turns.current) turns.current.open = false;
    presence.releaseBody();
    if (day && !presence.away) presence.startDay();
  }

  function setAway(on: boolean): void {
    if (on === presence.away) return;
    if (on) {
      turns.dropReply();
      presence.goAway(turns.isOpen);
      return;
    }
    presence.comeBack();
    if (!presence.social && turns.voice.speaking) presence.talkOverDay();
  }

  return {
    turn: (message) => take(() => turns.take(message)),
    onEnvelope: (message) => take(() => turns.voice.take(message)),
    onExpression: (line) => take(() => (turns.voice.body.take(line), true)),
    onUserLevel: (message) => take(() => turns.takeLevel(message)),
    onJob: (message) =>
      take(() => {
        if (!presence.social) presence.noteBack();
        return presence.stage((stage) => stage.update(message)) === true;
      }),
    away: (on) => presence.run(() => setAway(on)),
    grabbed: () => presence.timers.cancel("click"),
    clicked() {
      if (!presence.away) presence.after("click", TIMING.clickMs, () => turns.wave());
    },
    greet: () =>
      take(() => {
        if (!turns.wave()) return false;
        presence.life((life) => life.expr("happy", 1));
        return true;
      }),
    state() {
      const { back, mode, social, away, stopped } = presence;
      const turn = turns.current && { ...turns.current };
      return { back, mode, turn, social, speaking: turns.voice.speaking, away, stopped };
    },
    stop,
  };
}
