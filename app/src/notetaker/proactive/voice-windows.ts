/**
 * NAME     voice-windows: remembers when each channel was voiced
 * PURPOSE  A turn's text arrives a second or more after its speech, so names are joined to these windows instead.
 * SCOPE    Exports VoiceWindows, for the live cue engine.
 */
import { type Channel, HANGOVER_MS } from "#main/speech/engine/types.ts";

/** An older window cannot belong to a turn that has just been transcribed. */
const SPAN_LOOKBACK_MS = 8000;

export interface Span {
  from: number;
  to: number;
}

export class VoiceWindows {
  /** The start of each channel's voiced stretch that has not ended. */
  readonly openEdge = new Map<Channel, number>();
  /** Only a channel's newest closed window is ever offered. */
  readonly #closed = new Map<Channel, Span>();

  /** Returns whether the channel's state changed. */
  note(channel: Channel, isSpeaking: boolean, now: number): boolean {
    const from = this.openEdge.get(channel);
    if (isSpeaking === (from !== undefined)) return false;
    if (from === undefined) {
      this.openEdge.set(channel, now);
    } else {
      this.openEdge.delete(channel);
      // The detector reports the end only after its hangover.
      this.#closed.set(channel, { from, to: Math.max(from, now - HANGOVER_MS[channel]) });
    }
    return true;
  }

  spanFor(channel: Channel, now: number): Span | null {
    const closed = this.#closed.get(channel);
    if (closed && now - closed.to <= SPAN_LOOKBACK_MS) return { ...closed };
    const from = this.openEdge.get(channel);
    return from === undefined ? null : { from, to: now };
  }
}
