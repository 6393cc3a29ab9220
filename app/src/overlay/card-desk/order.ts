/**
 * NAME     order: decides which card is shown, and whether a covered one has been read
 * PURPOSE  The table in contract.ts, as functions.
 * SCOPE    Exports inOrder, hasBeenRead and followsSubtitle. Pure.
 */
import type { Card } from "#main/notch/notch-helper/card-rules.ts";
import type { CardRank } from "./contract.ts";

export interface Ranked {
  rank: CardRank;
  /** Counts up with each card that was handed in. */
  order: number;
  /** How long it stays on screen. 0: until it is answered or closed. */
  durationMs: number;
}

/** A notice that something covers sooner than this is shown again. */
const SEEN_MS = 2_500;
/** An answer has been read after this part of its time. */
const READ_PART = 2 / 3;

const WEIGHTS = { reminder: 6, question: 5, answer: 4, notice: 3, offer: 1, moment: 1 } as const;
const STAYING_NOTICE = 2;
/** A reminder waits for a question that is up. */
const OPEN_QUESTION = 7;

/** Sorts the cards by which of them should be on screen. `up`: the rank of the one that is. */
export function inOrder<T extends Ranked>(cards: readonly T[], up: CardRank | null): T[] {
  const weight = ({ rank, durationMs }: Ranked): number => {
    if (rank === "question" && up === "question") return OPEN_QUESTION;
    return rank === "notice" && durationMs === 0 ? STAYING_NOTICE : WEIGHTS[rank];
  };
  return [...cards].sort((a, b) => weight(b) - weight(a) || b.order - a.order);
}

/** `seenMs`: how long the user could see it, in all. */
export function hasBeenRead({ rank, durationMs }: Ranked, seenMs: number): boolean {
  switch (rank) {
    case "answer":
      return durationMs > 0 && seenMs >= durationMs * READ_PART;
    case "notice":
      return durationMs > 0 && seenMs >= SEEN_MS;
    case "reminder":
    case "question":
    case "offer":
    case "moment":
      return false;
  }
}

/**
 * True if a card is still worth showing after a subtitle gave its words: an answer, which can be long, a button, and a
 * warning of what goes on. A failed question is over by then.
 */
export function followsSubtitle({ rank, durationMs, card }: Ranked & { card: Card }): boolean {
  const isTrouble = card.kind === "warning" || card.kind === "error";
  if (rank === "offer") return true;
  return rank === "answer" ? !isTrouble : isTrouble || durationMs === 0;
}
