/**
 * NAME     copy-offer: offers a rewrite for copying when it could not be typed, or only in part
 * PURPOSE  The user can't use a text that was only read aloud.
 * SCOPE    createCopyOffers, for the rewrite's wiring; COPY_REWRITE
 */
import type { ShowCard } from "#bridge/types/say.ts";
import type { TypePayload } from "#main/agents/cua/plans/payload-checks.ts";

export const COPY_REWRITE = { id: "rewrite-copy", label: "Copy new text" } as const;

const LINES = {
  untyped: {
    card: "I couldn’t type the new text in. Copy it, and paste it where it belongs.",
    copied: "I couldn’t type the new text in. It’s on your clipboard.",
  },
  partTyped: {
    card: "Only the first part of the new text is in place. Undo brings your own text back.",
    copied: "Only the first part of the new text is in place. All of it is on your clipboard.",
  },
  copied: "Copied the new text.",
  notCopied: "Couldn’t copy the new text. Try again.",
} as const;

export interface CopyOffers {
  /** Call before the rewrite is typed. */
  readonly begin: (rewrite: TypePayload) => void;
  /** Offers each rewrite once: a run that fails half-way reports the typed part first, and then its own end. */
  readonly offer: (rewrite: TypePayload, what: "untyped" | "partTyped") => void;
  /** Copies the text that was offered last. */
  readonly copy: () => void;
  /** The next user of this computer must not get the text, also not from a run that is still ending. */
  readonly forget: () => void;
}

interface Deps {
  /** Returns false if no card can be shown. */
  card: ShowCard;
  writeClipboard: (text: string) => Promise<void>;
  notice: (message: string) => void;
}

export function createCopyOffers({ card, writeClipboard, notice }: Deps): CopyOffers {
  let begun = new WeakSet<TypePayload>();
  let offered = "";

  const showCard = (text: string): boolean =>
    card({
      icon: "exclamationmark.triangle",
      kind: "warning",
      text,
      actions: [COPY_REWRITE],
      stays: true,
      afterReply: true,
    });

  function write(told: string): void {
    writeClipboard(offered).then(
      () => notice(told),
      () => showCard(LINES.notCopied) || notice(LINES.notCopied),
    );
  }

  return {
    begin: (rewrite) => void begun.add(rewrite),
    offer(rewrite, what) {
      if (!begun.delete(rewrite)) return;
      offered = rewrite.text;
      if (!showCard(LINES[what].card)) write(LINES[what].copied);
    },
    copy: () => write(LINES.copied),
    forget() {
      begun = new WeakSet();
      offered = "";
    },
  };
}
