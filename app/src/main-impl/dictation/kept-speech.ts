/**
 * NAME     kept-speech: holds dictated speech that could not be transcribed
 * PURPOSE  The user can have it typed once the gateway responds again, without repeating it.
 * SCOPE    createKeptSpeech, for dictation/untyped.ts.
 * NOTES    In memory only, and only for the account that spoke it. It is forgotten some time after the user has closed
 *          the card that offers it, and never unanswered.
 */
import { durationMs } from "#main/audio/pcm.ts";
import { scrubBuffer } from "#main/services/security/scrub-buffer.ts";
import type { Clock } from "#main/shared/clock.ts";

const KEPT_FOR_MS = 600_000;
const KEPT_MAX_MS = 300_000;

interface Origin {
  /** Changes with every sign-in. */
  owner: unknown;
  /** The dictation run in which it was spoken. */
  run: unknown;
  /** It may have been an instruction. It is forgotten when a later run has something to keep, or carries one out. */
  isDoubtful?: boolean;
  /** It was kept before, so there is room for it. */
  isSaved?: boolean;
}

interface Deps {
  clock: Pick<Clock, "after">;
  /** A card offers to type the speech. It can wait for hours, as on a locked screen. */
  isOffered: () => boolean;
}

export function createKeptSpeech({ clock, isOffered }: Deps) {
  let kept: { pcm: Buffer; origin: Origin; isDismissed?: boolean }[] = [];
  let keptFor: unknown = null;
  let cancelExpiry = () => {};

  function forget(isOver: (one: (typeof kept)[number]) => boolean | undefined): void {
    for (const { pcm } of kept.filter(isOver)) scrubBuffer(pcm);
    kept = kept.filter((one) => !isOver(one));
  }

  function drop(): void {
    cancelExpiry();
    forget(() => true);
  }

  function expireLater(): void {
    cancelExpiry();
    cancelExpiry = clock.after(KEPT_FOR_MS, () => {
      if (isOffered()) return expireLater();
      drop();
    });
  }

  /** Forgets what may have been an instruction, except that of this run. */
  const dropDoubtful = (run: unknown) =>
    forget(({ origin }) => origin.isDoubtful && origin.run !== run);

  /** Returns the utterances of this owner in the order they were spoken, and forgets them. The caller wipes them. */
  function take(owner: unknown): Buffer[] {
    if (owner !== keptFor) drop();
    cancelExpiry();
    const taken = kept.map(({ pcm }) => pcm);
    kept = [];
    return taken;
  }

  return {
    drop,
    dropDoubtful,
    /** Marks what is kept as not worth asking about again. It can still be typed for a while, but not after a restart. */
    dismiss() {
      for (const one of kept) one.isDismissed = true;
    },
    /** Copies one utterance. Returns false if there is no room. */
    keep(pcm: Uint8Array, origin: Origin): boolean {
      const { owner, run, isSaved } = origin;
      if (owner !== keptFor) drop();
      dropDoubtful(run);
      const lengthMs = kept.reduce((sum, one) => sum + durationMs(one.pcm), durationMs(pcm));
      if (lengthMs > KEPT_MAX_MS && !isSaved) return false;
      keptFor = owner;
      kept.push({ pcm: Buffer.from(pcm), origin });
      expireLater();
      return true;
    },
    /** Speech is kept, maybe of somebody who is signed out at the moment. */
    isSomething: () => kept.length > 0,
    has: (owner: unknown) => owner === keptFor && kept.length > 0,
    take,
    /** Takes it for a quit or a sign-out, which has ended the owner's session, but wipes what was dismissed. */
    takeToSave(): Buffer[] {
      forget(({ isDismissed }) => isDismissed);
      return take(keptFor);
    },
  };
}
