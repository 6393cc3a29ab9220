/**
 * NAME     copy-offer: offers a rewrite for copying when it could not be typed, or only in part
 * PURPOSE  The user can't use a text that was only read aloud.
 * SCOPE    createCopyOffers, for the rewrite's wiring
 */
import type { CardDesk } from "#main/overlay/card-desk/index.ts";
import type { TypePayload } from "#main/agents/cua/plans/payload-checks.ts";

const COPY_REWRITE = { id: "rewrite-copy", label: "Copy new text" } as const;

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
  /** The next user of this computer must not get the text, also not from a run that is still ending. */
  readonly forget: () => void;
}

interface Deps {
  ask: CardDesk["ask"];
  /** Without the permission that typing needs, no card can be answered either. */
  canAnswer: () => boolean;
  writeClipboard: (text: string) => Promise<void>;
  notice: (message: string) => void;
}

export function createCopyOffers({ ask, canAnswer, writeClipboard, notice }: Deps): CopyOffers {
  let begun = new WeakSet<TypePayload>();
  let offered = "";

  function offerCopy(text: string): void {
    const card = {
      icon: "exclamationmark.triangle",
      kind: "warning",
      text,
      actions: [COPY_REWRITE],
    };
    const rewrite = offered;
    const isWanted = () => offered === rewrite;
    ask({ owner: "rewrite", rank: "offer", card, isWanted }).onAnswered(() => write(LINES.copied));
  }

  function write(told: string): void {
    writeClipboard(offered).then(
      () => notice(told),
      () => offerCopy(LINES.notCopied),
    );
  }

  return {
    begin: (rewrite) => void begun.add(rewrite),
    offer(rewrite, what) {
      if (!begun.delete(rewrite)) return;
      offered = rewrite.text;
      if (canAnswer()) offerCopy(LINES[what].card);
      else write(LINES[what].copied);
    },
    forget() {
      begun = new WeakSet();
      offered = "";
    },
  };
}
