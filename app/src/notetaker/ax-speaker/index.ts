/**
 * NAME     ax-speaker: names the speakers of a call by what the call app itself shows
 * PURPOSE  The names come with the recording, and no voice has to be recognised.
 * SCOPE    AxSpeakerWatch, for the wiring of the call watch
 * NOTES    The timeline lives in memory only. It is kept after a recording ends, because its last turns are still being
 *          transcribed, and cleared before the next one.
 */
import type { AxTarget } from "#main/screen/ax/reader/types.ts";
import type { Clock } from "#main/shared/clock.ts";
import type { MeetingTurn } from "#main/speech/engine/types.ts";
import { SpeakerLog } from "../stage/speaker-log.ts";
import { fromTeams } from "./teams.ts";

export const POLL_MS = 750;
/**
 * The app shows a speaker within half a second, and is read every `POLL_MS`. A wider window would reach into the words of
 * the next speaker, who often answers at once.
 */
const SEEN_AFTER = { leastMs: 600, mostMs: 1000 };

interface Deps {
  clock: Pick<Clock, "now" | "after">;
  /** Reads the call app's window. Resolves null if there is none, or it may not be read. */
  read: () => Promise<readonly AxTarget[] | null>;
}

export class AxSpeakerWatch {
  readonly #deps: Deps;
  readonly #log = new SpeakerLog<string>(SEEN_AFTER);
  /** Each start and halt aborts the reads before it. */
  #run = new AbortController();

  constructor(deps: Deps) {
    this.#deps = deps;
  }

  /** Forgets the previous recording, and follows this one. */
  start(): void {
    this.halt();
    this.#log.clear();
    this.#run = new AbortController();
    void this.#poll(this.#run.signal);
  }

  /** Stops reading, and keeps what is known for turns that are still on their way. */
  halt(): void {
    this.#run.abort();
    this.#log.close(this.#deps.clock.now());
  }

  /** Returns the turn under its speaker's name, or unchanged if that is not certain. */
  nameTurn(turn: MeetingTurn): MeetingTurn {
    if (turn.channel !== "them") return turn;
    const { startedAt, endedAt } = turn;
    const end = Math.max(startedAt, endedAt);
    const speaker = this.#log.resolve(startedAt, end, this.#deps.clock.now())?.cell;
    return speaker ? { ...turn, speaker } : turn;
  }

  async #poll(signal: AbortSignal): Promise<void> {
    const { clock, read } = this.#deps;
    const targets = await read().catch(() => null);
    if (signal.aborted) return;
    // An unreadable window closes the interval. It is never filled by a guess.
    this.#log.mark((targets && fromTeams(targets)?.name) ?? null, clock.now());
    clock.after(POLL_MS, () => void (signal.aborted || this.#poll(signal)));
  }
}
