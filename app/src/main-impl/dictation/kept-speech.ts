/**
 * NAME     kept-speech: holds dictated speech that could not be transcribed
 * PURPOSE  The user can have it typed once the gateway responds again, without repeating it.
 * SCOPE    createKeptSpeech, for dictation/session.ts.
 * NOTES    In memory only, for a limited time, and only for the account that spoke it.
 */
import { durationMs } from "#main/audio/pcm.ts";
import { scrubBuffer } from "#main/services/security/scrub-buffer.ts";
import type { Clock } from "#main/shared/clock.ts";

const KEPT_FOR_MS = 600_000;
const KEPT_MAX_MS = 300_000;

export interface KeptSpeech {
  /** Copies one utterance. `owner` changes with every sign-in. Returns false if there is no room. */
  keep(pcm: Uint8Array, owner: unknown): boolean;
  has(owner: unknown): boolean;
  /** Returns the utterances of this owner in the order they were spoken, and forgets them. The caller wipes them. */
  take(owner: unknown): Buffer[];
  drop(): void;
}

export function createKeptSpeech(clock: Pick<Clock, "after">): KeptSpeech {
  let kept: Buffer[] = [];
  let keptFor: unknown = null;
  let cancelExpiry = () => {};

  function drop(): void {
    cancelExpiry();
    kept.forEach(scrubBuffer);
    kept = [];
  }

  return {
    drop,
    keep(pcm, owner) {
      if (owner !== keptFor) drop();
      const lengthMs = kept.reduce((sum, one) => sum + durationMs(one), durationMs(pcm));
      if (lengthMs > KEPT_MAX_MS) return false;
      keptFor = owner;
      kept.push(Buffer.from(pcm));
      cancelExpiry();
      cancelExpiry = clock.after(KEPT_FOR_MS, drop);
      return true;
    },
    has: (owner) => owner === keptFor && kept.length > 0,
    take(owner) {
      if (owner !== keptFor) drop();
      cancelExpiry();
      const taken = kept;
      kept = [];
      return taken;
    },
  };
}
