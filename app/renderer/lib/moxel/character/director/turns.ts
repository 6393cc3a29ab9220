/**
 * NAME     turns: Moxel's reactions to the phases of a turn, and to the spoken reply
 * PURPOSE  Real signals start a reaction. Timers only end one.
 * SCOPE    Exports Turns, for this folder only.
 */
import type {
  TurnMessage,
  TurnPhase,
  TurnSource,
  UserLevelMessage,
} from "#bridge/types/resident.ts";
import { clamp } from "#page/lib/common/geometry.ts";
import { GESTURES } from "../life/gestures.ts";
import type { GestureId } from "../life/index.ts";
import type { Presence } from "./presence.ts";
import { KINDS, type Reaction, TIMING } from "./tables.ts";
import { VoiceWatch } from "./voice-watch.ts";

export interface Turn {
  seq: number;
  src: TurnSource | null;
  phase: TurnPhase | null;
  open: boolean;
  /** Small talk, or nothing was heard. */
  small: boolean;
}

/**
 * The heard variant of the union, so that #heard can read kind and lead without testing the phase
 * again.
 */
type Heard = Extract<TurnMessage, { phase: "heard" }>;

/**
 * Checked at run time, because the declared type does not prove what a message really holds.
 */
const PHASES: readonly TurnPhase[] = ["listen", "release", "heard", "composing", "done", "error"];

export class Turns {
  current: Turn | null = null;
  readonly voice: VoiceWatch;
  readonly #presence: Presence;
  /** A reply to small talk that waits for the voice. */
  #reply: GestureId | null = null;

  constructor(presence: Presence) {
    this.#presence = presence;
    this.voice = new VoiceWatch(presence, {
      started: () => this.#voiceStarted(),
      ended: () => this.#voiceEnded(),
    });
  }

  get isOpen(): boolean {
    return this.current?.open === true;
  }

  /**
   * Returns whether the message was accepted. With turn 7 open, a message for 7 continues it and
   * one for 6 is refused. A "listen" or "heard" for 8 opens a new turn, but a "done" for 8 is
   * refused, since a turn cannot begin with its end.
   */
  take(message: TurnMessage | null | undefined): boolean {
    if (message?.v !== 1 || !PHASES.includes(message.phase)) return false;
    if (!Number.isSafeInteger(message.seq)) return false;
    const isFresh = !this.current || message.seq > this.current.seq;
    if (isFresh && message.phase !== "listen" && message.phase !== "heard") return false;
    if (isFresh) this.#open(message);
    const turn = this.current;
    if (!turn?.open || turn.seq !== message.seq) return false;
    turn.phase = message.phase;
    this.#react(turn, message, isFresh);
    return true;
  }

  takeLevel(message: UserLevelMessage | null | undefined): boolean {
    const turn = this.current;
    if (!turn?.open || turn.phase !== "listen" || message?.v !== 1) return false;
    // A level without an integer seq counts as the current turn's. Only an integer that differs is
    // refused.
    if (Number.isSafeInteger(message.seq) && message.seq !== turn.seq) return false;
    if (!Number.isFinite(message.level)) return false;
    this.#presence.life((life) => life.user(clamp(message.level, 0, 1), message.speaking === true));
    return true;
  }

  /** Outside a turn, a wave is a moment of its own. */
  wave(): boolean {
    const presence = this.#presence;
    if (presence.away) return false;
    if (!this.isOpen) {
      presence.turnToUser();
      presence.enter(this.voice.speaking ? "speak" : "attend");
      // While a line plays no close timer is set here, because that is left to #voiceEnded. A
      // silent wave without a length of its own closes after 2000 + 900 = 2900 ms.
      if (!this.voice.speaking)
        this.#closeAfter((GESTURES.wave.dur || TIMING.waveMs) + TIMING.momentMs);
    }
    presence.play("wave");
    return true;
  }

  dropReply(): void {
    this.#reply = null;
    this.#presence.timers.cancel("reply");
  }

  #open(message: TurnMessage): void {
    const presence = this.#presence;
    // Must be read before voice.forget(), which sets speaking to false.
    const isBargeIn = this.voice.speaking;
    presence.timers.cancel("close", "mode");
    this.dropReply();
    // forget does not call #voiceEnded, so cutting a line off starts no linger and no close timer
    // that would end the new turn.
    this.voice.forget();
    if (isBargeIn) presence.life((life) => life.speaking(false));
    this.current = {
      seq: message.seq,
      src: message.src ?? null,
      phase: null,
      open: true,
      small: false,
    };
    presence.turnToUser();
    presence.enter("attend");
    presence.life((life) => life.expr("neutral"));
    const hasOwnReaction =
      message.phase === "heard" && (message.empty || message.lead || KINDS.has(message.kind ?? ""));
    if (!hasOwnReaction) presence.play(isBargeIn ? "startle" : "perk");
  }

  #react(turn: Turn, message: TurnMessage, isFresh: boolean): void {
    const presence = this.#presence;
    // Read after #open, which forgets the voice. It is therefore true only for a line that started
    // after this turn opened.
    const { speaking } = this.voice;
    switch (message.phase) {
      case "listen":
        presence.life((life) => life.user(0, false));
        // The checks run when the timer fires. If the release comes after 150 ms, the phase is no
        // longer "listen" at 220 ms and the pose stays as it is.
        presence.after("mode", TIMING.listenAfterMs, () => {
          if (turn.open && turn.phase === "listen" && !this.voice.speaking)
            presence.enter("listen");
        });
        return this.#watch(TIMING.listenMaxMs);
      case "release":
        presence.life((life) => life.user(0, false));
        if (!speaking) {
          presence.enter("attend");
          presence.play("nod");
          this.#thinkAfter(TIMING.nodMs);
        }
        return this.#watch(TIMING.replyWaitMs);
      case "heard":
        return message.empty ? this.#heardNothing(turn) : this.#heard(turn, message, isFresh);
      case "composing":
        return this.#watch(TIMING.replyWaitMs);
      case "done":
        // From here a close timer ends the turn: the one set below, or the one #voiceEnded sets
        // when the playing line is over.
        presence.timers.cancel("watch");
        if (speaking) return;
        // A pending step to "think" would otherwise replace the linger pose.
        presence.timers.cancel("mode");
        presence.enter("linger");
        // A reply that starts within these 8 seconds cancels the close in #voiceStarted, and its
        // end sets a shorter one.
        return this.#closeAfter(TIMING.doneWaitMs);
      case "error":
        presence.timers.cancel("watch");
        // A greeting's wave that still waits for the voice must not follow the shrug.
        this.dropReply();
        this.#attend();
        presence.play("shrug");
        if (!speaking) this.#closeAfter(TIMING.errorWaitMs);
    }
  }

  #heardNothing(turn: Turn): void {
    const presence = this.#presence;
    turn.small = true;
    presence.timers.cancel("mode", "watch");
    presence.enter("attend");
    presence.life((life) => life.gesture("tilt", { noFeel: true }));
    // The face is held for 1600 ms and the turn closes at 2200 ms, so the confusion is over before
    // Moxel leaves.
    presence.life((life) => life.expr("confused", 1, { holdMs: TIMING.confusedMs }));
    this.#closeAfter(TIMING.emptyWaitMs);
  }

  /**
   * Small talk takes precedence over a lead, and a lead over the plain path to thinking.
   */
  #heard(turn: Turn, { kind, lead }: Heard, isFresh: boolean): void {
    const reaction = KINDS.get(kind ?? "");
    if (reaction) {
      turn.small = true;
      this.#answerSmallTalk(reaction);
    } else if (lead) {
      this.#attend();
      this.#presence.play("wave-small");
      this.#thinkAfter(GESTURES["wave-small"].dur || TIMING.leadWaveMs);
    } else if (isFresh) {
      // No release came before this message, so #open has just played a perk, which gets 220 ms
      // before the thinking pose.
      this.#thinkAfter(TIMING.listenAfterMs);
    } else if (!this.#presence.timers.has("mode")) {
      // After a release the nod's timer is normally still pending and leads to thinking by itself.
      // For a release at 0 ms and this message at 300 ms, that happens at 520 ms.
      this.#think();
    }
    this.#watch(TIMING.replyWaitMs);
  }

  #answerSmallTalk({ gesture, feel, onVoice }: Reaction): void {
    this.#attend();
    if (feel) this.#presence.life((life) => life.expr(feel, 1));
    if (!onVoice || this.voice.speaking) return this.#presence.play(gesture);
    // Whichever comes first plays the gesture: the voice, say after 1200 ms, or the deadline at
    // 2500 ms.
    this.#reply = gesture;
    this.#presence.after("reply", TIMING.replyVoiceMs, () => this.#playReply());
  }

  #playReply(): void {
    // Read before dropReply clears it. Clearing first also makes sure that a waiting gesture plays
    // at most once.
    const gesture = this.#reply;
    this.dropReply();
    if (gesture) this.#presence.play(gesture);
  }

  #voiceStarted(): void {
    const presence = this.#presence;
    // A close set while waiting for the voice must not end the turn in the middle of the line.
    presence.timers.cancel("close", "mode");
    if (presence.social) presence.enter("speak");
    else if (!presence.away) presence.talkOverDay();
    this.#playReply();
  }

  #voiceEnded(): void {
    const presence = this.#presence;
    presence.endTalkOverDay();
    if (!presence.social) return;
    const phase = this.current?.phase;
    // More lines may follow while the turn is still being answered, so the gap allowed is 12
    // seconds. After "done" or "error", or outside an open turn, it is 2.2 seconds.
    const goesOn = this.isOpen && phase !== "done" && phase !== "error";
    presence.enter("linger");
    this.#closeAfter(goesOn ? TIMING.gapMs : TIMING.lingerMs);
  }

  #attend(): void {
    this.#presence.timers.cancel("mode");
    if (!this.voice.speaking) this.#presence.enter("attend");
  }

  #thinkAfter(ms: number): void {
    this.#presence.after("mode", ms, () => this.#think());
  }

  #think(): void {
    // Tested when the timer fires, as the turn may have closed or the voice begun since it was
    // set.
    if (this.isOpen && !this.voice.speaking) this.#presence.enter("think");
  }

  #watch(ms: number): void {
    this.#presence.after("watch", ms, () => this.#close());
  }

  #closeAfter(ms: number): void {
    this.#presence.after("close", ms, () => this.#close());
  }

  #close(): void {
    // The closed turn stays in current, so that its seq still turns away late messages of the same
    // turn.
    if (this.current) this.current.open = false;
    this.dropReply();
    this.#presence.leaveUser();
    if (!this.voice.speaking) return;
    // The deadline ran out in the middle of a line, whose end must still be noticed.
    if (!this.#presence.away) this.#presence.talkOverDay();
    this.voice.poll();
  }
}
