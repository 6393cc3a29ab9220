/**
 * NAME     voice-watch: knows whether a line of Moxel's voice is playing
 * PURPOSE  A lost end message must not leave the character talking for ever.
 * SCOPE    Exports VoiceWatch, for this folder only.
 */
import { isVoiceMsg } from "../../audio/voice-envelope/messages.ts";
import { BodyLanguage } from "./body-language.ts";
import type { Presence } from "./presence.ts";
import { TIMING } from "./tables.ts";

interface VoiceListener {
  started(): void;
  ended(): void;
}

export class VoiceWatch {
  speaking = false;
  readonly body: BodyLanguage;
  readonly #presence: Presence;
  readonly #listener: VoiceListener;
  #gen: number | null = null;
  #lastMessageAt = 0;

  constructor(presence: Presence, listener: VoiceListener) {
    this.#presence = presence;
    this.body = new BodyLanguage(presence);
    this.#listener = listener;
  }

  take(message: unknown): boolean {
    if (!isVoiceMsg(message)) return false;
    this.#presence.life((life) => life.voice(message));
    // Any valid message counts as a sign of life, and #hasEnded measures the silence from here.
    this.#lastMessageAt = this.#presence.clock.monotonic();
    // A repeated start of the same gen is ignored, while a start with another gen begins a new
    // line even without an end before it. A late end of an older line does not stop the current
    // one.
    const isPlaying = this.speaking && message.gen === this.#gen;
    if (message.kind === "start" && !isPlaying) {
      this.speaking = true;
      this.#gen = message.gen;
      this.#listener.started();
      this.poll();
    } else if (message.kind === "end" && (isPlaying || (this.speaking && this.#gen === null))) {
      this.#end();
    }
    this.body.hear(message);
    return true;
  }

  /** Ends the line without telling the listener. */
  forget(): void {
    this.speaking = false;
    this.#gen = null;
    this.#presence.timers.cancel("poll");
    this.body.stop();
  }

  /**
   * Sets itself again each second until the line has ended or forget cancels it.
   */
  poll(): void {
    this.#presence.after("poll", TIMING.voicePollMs, () => {
      if (this.#hasEnded()) this.#end();
      else this.poll();
    });
  }

  #hasEnded(): boolean {
    const quietMs = this.#presence.clock.monotonic() - this.#lastMessageAt;
    if (quietMs >= TIMING.speakMaxMs) return true;
    // While away, or within a second of the last message, life's state is not asked. A line that
    // falls silent while away therefore counts as playing until 125 seconds have passed.
    if (this.#presence.away || quietMs < TIMING.voicePollMs) return false;
    const state = this.#presence.life((life) => life.state());
    // A missing or inert state proves nothing about the voice, so the line goes on.
    return state !== undefined && !state.inert && !state.voice;
  }

  #end(): void {
    // Comes first, so that the listener already finds speaking false.
    this.forget();
    this.#listener.ended();
  }
}
