/**
 * NAME     echo-hold: holds the microphone's turns until the far side's copy of them could have arrived
 * PURPOSE  Without headphones the microphone hears the call, and its copy is often transcribed first.
 * SCOPE    EchoHold, one per recording.
 * NOTES    Far-side turns are never delayed: they are what the held ones are compared with.
 */
import type { Clock } from "#main/shared/clock.ts";
import { EchoFilter } from "#main/speech/echo.ts";
import type { Channel, MeetingTurn } from "#main/speech/engine/types.ts";

/** How often a held turn is reconsidered. */
const CHECK_MS = 1000;
/** The two channels of a call are heard this far apart at most. */
const SLACK_MS = 1500;
/** Far-side speech that has brought no text after this long was no speech, or its text is lost. */
const FAR_TEXT_MS = 30_000;
/** In a far side that never pauses, the user's words appear after this long. */
const MAX_HOLD_MS = 90_000;

interface Pending {
  turn: MeetingTurn;
  heldUntil: number;
  cancel: () => void;
}

interface Speech {
  from: number;
  /** Infinity while the far side speaks. */
  to: number;
}

export class EchoHold {
  readonly #clock: Pick<Clock, "now" | "after">;
  readonly #deliver: (turn: MeetingTurn) => void;
  readonly #farWaiting: () => readonly Pick<MeetingTurn, "startedAt" | "endedAt">[];
  readonly #filter = new EchoFilter();
  #pendingMic: Pending[] = [];
  /** Far-side speech whose text has not arrived. */
  #unheard: Speech[] = [];

  /** `farWaiting` returns when the far side's utterances were said that are still being transcribed. */
  constructor(
    clock: Pick<Clock, "now" | "after">,
    deliver: (turn: MeetingTurn) => void,
    farWaiting: () => readonly Pick<MeetingTurn, "startedAt" | "endedAt">[],
  ) {
    this.#clock = clock;
    this.#deliver = deliver;
    this.#farWaiting = farWaiting;
  }

  noteSpeech(channel: Channel, isSpeaking: boolean): void {
    if (channel !== "them") return;
    const now = this.#clock.now();
    const last = this.#unheard.at(-1);
    if (isSpeaking) this.#unheard.push({ from: now, to: Infinity });
    else if (last) last.to = Math.min(last.to, now);
  }

  take(turn: MeetingTurn): void {
    if (turn.channel === "you") return this.#hold(turn);
    this.#unheard = this.#unheard.filter(({ from }) => from > turn.endedAt);
    if (!this.#filter.keep(turn)) return;
    this.#deliver(turn);
    // A long copy proves that there are loudspeakers, also for a short one that is held before it.
    for (const entry of this.#pendingMic) if (this.#filter.isEcho(entry.turn)) this.#remove(entry);
  }

  /** Ends every hold. Call it once the far side has been transcribed. */
  flush(): void {
    for (const entry of this.#pendingMic) this.#flushPendingMic(entry);
  }

  drop(): void {
    for (const entry of this.#pendingMic) this.#remove(entry);
  }

  #hold(turn: MeetingTurn): void {
    const entry: Pending = {
      turn,
      heldUntil: this.#clock.now() + MAX_HOLD_MS,
      cancel: () => {},
    };
    this.#pendingMic.push(entry);
    this.#wait(entry);
  }

  #wait(entry: Pending): void {
    entry.cancel = this.#clock.after(CHECK_MS, () => {
      if (this.#clock.now() < entry.heldUntil && this.#mayBeCopied(entry.turn)) this.#wait(entry);
      else this.#flushPendingMic(entry);
    });
  }

  /** True while the far side's text of the same moment is still to come. */
  #mayBeCopied({ startedAt, endedAt }: MeetingTurn): boolean {
    const now = this.#clock.now();
    this.#unheard = this.#unheard.filter(({ to }) => now - to < FAR_TEXT_MS);
    // After an outage, each side catches up at its own pace.
    const late = this.#farWaiting().map((one) => ({ from: one.startedAt, to: one.endedAt }));
    return [...this.#unheard, ...late].some(
      ({ from, to }) => from <= endedAt + SLACK_MS && to >= startedAt - SLACK_MS,
    );
  }

  #flushPendingMic(entry: Pending): void {
    this.#remove(entry);
    if (this.#filter.keep(entry.turn)) this.#deliver(entry.turn);
  }

  #remove(entry: Pending): void {
    entry.cancel();
    this.#pendingMic = this.#pendingMic.filter((other) => other !== entry);
  }
}
