/**
 * NAME     ax-speaker: names the speakers of a call by what the call app itself shows
 * PURPOSE  The names come with the recording, and no voice has to be recognised.
 * SCOPE    createSpeakerWatch, for the wiring of the call watch
 * NOTES    The timeline lives in memory only. It is kept after a recording ends, because its last turns are still being
 *          transcribed, and cleared before the next one.
 */
import type { AxTarget } from "#main/screen/ax/reader/types.ts";
import type { Clock } from "#main/shared/clock.ts";
import type { MeetingTurn } from "#main/speech/engine/types.ts";
import { SpeakerLog } from "../stage/speaker-log.ts";
import { fromTeams } from "./teams.ts";

export const POLL_MS = 750;

interface Deps {
  clock: Pick<Clock, "now" | "after">;
  /** Reads the call app's window. Resolves null if there is none, or it may not be read. */
  read: () => Promise<readonly AxTarget[] | null>;
}

export interface SpeakerWatch {
  /** Forgets the previous recording, and follows this one. */
  readonly start: () => void;
  /** Stops reading, and keeps what is known for turns that are still on their way. */
  readonly halt: () => void;
  /** Returns the turn under its speaker's name, or unchanged if that is not certain. */
  readonly nameTurn: (turn: MeetingTurn) => MeetingTurn;
}

export function createSpeakerWatch({ clock, read }: Deps): SpeakerWatch {
  const log = new SpeakerLog<string>();
  /** Each start and halt aborts the reads before it. */
  let run = new AbortController();

  async function poll({ signal }: AbortController): Promise<void> {
    const targets = await read().catch(() => null);
    if (signal.aborted) return;
    // An unreadable window closes the interval. It is never filled by a guess.
    log.mark((targets && fromTeams(targets)?.name) ?? null, clock.now());
    clock.after(POLL_MS, () => void (signal.aborted || poll(run)));
  }

  function halt(): void {
    run.abort();
    log.close(clock.now());
  }

  return {
    halt,
    start() {
      halt();
      log.clear();
      run = new AbortController();
      void poll(run);
    },
    nameTurn(turn) {
      if (turn.channel !== "them") return turn;
      const { startedAt, endedAt } = turn;
      const speaker = log.resolve(startedAt, Math.max(startedAt, endedAt), clock.now())?.cell;
      return speaker ? { ...turn, speaker } : turn;
    },
  };
}
