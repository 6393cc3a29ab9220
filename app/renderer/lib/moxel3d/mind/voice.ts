/**
 * NAME     voice: follows the loudness of the line that is being spoken
 * PURPOSE  Moxel's face moves with the sound, and with a made-up voice where no levels come.
 * SCOPE    Exports VoiceTrack. Times are milliseconds on the mind's clock.
 * NOTES    Levels arrive in batches, ahead of the sound. The line keeps them all, by their stamps.
 */
import { clamp } from "../../common/geometry.ts";
import { isLane } from "../../moxel/audio/voice-envelope/messages.ts";
import { finite } from "../../moxel/character/life/gesture-run.ts";
import type { EnvelopeLibrary } from "../../moxel/character/life/voice-levels.ts";
import { VoiceLine } from "../../moxel/character/life/voice-line.ts";
import type { VoiceLevel } from "../rig/target.ts";

/** A `clock` that moves the line further is taken for a mistake. */
const MAX_CLOCK_MOVE_MS = 2000;
/** How strongly a rise in loudness shows as a beat, and the interval it is measured over. */
const BEAT = { gain: 2.6, overMs: 50 };

interface Header {
  gen: number | null;
  at: number | undefined;
}

export class VoiceTrack {
  readonly #envelope: EnvelopeLibrary | null;
  readonly #seed: number;
  #line: VoiceLine | null = null;
  #last: { e: number; t: number } | null = null;

  constructor(envelope: EnvelopeLibrary | null, seed: number) {
    this.#envelope = envelope;
    this.#seed = seed;
  }

  get isSounding(): boolean {
    return this.#line !== null;
  }

  /** Returns false if the message is refused, which changes nothing. */
  take(message: unknown, now: number): boolean {
    if (typeof message !== "object" || message === null) return false;
    const { v = 1, kind, gen, lane, at, hopMs, env }: Partial<Record<string, unknown>> = message;
    if (v !== 1) return false;
    const header = { gen: finite(gen) ?? null, at: finite(at) };
    const isOurs = this.#isLineOf(header.gen);
    switch (kind) {
      case "start":
        if (this.#line && isOurs) this.#line.t0 = header.at ?? now;
        else this.#open(header, lane, now);
        if (this.#line?.isStarted === false) this.#line.start(now);
        return true;
      case "env":
        if (!(env instanceof Uint8Array || Array.isArray(env))) return false;
        if (this.#line && !isOurs) return false;
        (this.#line ?? this.#open(header, lane, now)).addLevels(env, now, header.at, finite(hopMs));
        return true;
      case "clock": {
        if (!this.#line || this.#line.gen !== header.gen || header.at === undefined) return false;
        if (Math.abs(header.at - this.#line.t0) > MAX_CLOCK_MOVE_MS) return false;
        this.#line.t0 = header.at;
        return true;
      }
      case "end":
        return this.end(header.gen);
      default:
        return false;
    }
  }

  /** Ends the line if the generations are equal, or either is missing. */
  end(gen: number | null): boolean {
    if (!this.#line || !this.#isLineOf(gen)) return false;
    this.#line = this.#last = null;
    return true;
  }

  /** Loudness and beat now. Null without a line. A line whose end was lost ends here by itself. */
  level(t: number): VoiceLevel | null {
    const line = this.#line;
    if (!line) return null;
    if (!line.advance(t, this.#seed, this.#envelope)) {
      this.end(null);
      return null;
    }
    const e = clamp(line.levelAt(t - line.t0) || 0, 0, 1);
    const last = this.#last;
    const share = last ? Math.min(1, BEAT.overMs / Math.max(1, t - last.t)) : 0;
    const beat = last && t > last.t ? clamp((e - last.e) * BEAT.gain * share, 0, 1) : 0;
    this.#last = { e, t };
    return { e, beat };
  }

  #open({ gen, at }: Header, lane: unknown, now: number): VoiceLine {
    const stamp = at ?? now;
    this.#last = null;
    this.#line = new VoiceLine({ gen, lane: isLane(lane) ? lane : null, stamp, t0: stamp });
    return this.#line;
  }

  #isLineOf(gen: number | null): boolean {
    const own = this.#line?.gen ?? null;
    return gen === null || own === null || own === gen;
  }
}
