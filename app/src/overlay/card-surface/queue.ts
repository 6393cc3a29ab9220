/**
 * NAME     queue: the cards that wait to be shown
 * PURPOSE  A notice never replaces a question, and is not lost behind one.
 * SCOPE    Exports createCardQueue, for the card surface.
 */
import type { Card } from "#main/notch/notch-helper/card-rules.ts";

const QUEUE_MAX = 8;

export interface Waiting {
  card: Card;
  /** How long to show the card, in ms. 0 means no limit. */
  wait: number;
  /** An offer expires even while it is queued. */
  deadline: number | null;
  /** How long it was on screen before another card took its place, in ms. */
  seenMs?: number;
}

export interface CardQueue {
  /** With `first`, the card was shown before and goes ahead of others of its kind. */
  add(entry: Waiting, first?: boolean): void;
  next(): Waiting | undefined;
  clear(how?: { only: "replies" }): void;
  readonly size: number;
}

export function createCardQueue(): CardQueue {
  let entries: Waiting[] = [];
  const isConsent = ({ card }: Waiting) => card.priority === "consent";
  const isNotice = ({ card }: Waiting) => card.actions.length === 0 || card.afterReply === true;
  const sameNotice = (a: Waiting) => (b: Waiting) =>
    isNotice(b) && a.card.text === b.card.text && a.card.kind === b.card.kind;

  return {
    add(entry, first = false) {
      if (isNotice(entry)) {
        const isSame = sameNotice(entry);
        entries = entries.filter((one) => !isSame(one));
      }
      const consents = entries.filter(isConsent);
      const others = entries.filter((one) => !isConsent(one));
      const line = isConsent(entry) ? consents : others;
      if (first) line.unshift(entry);
      else line.push(entry);
      entries = [...consents, ...others];
      while (entries.length > QUEUE_MAX) {
        const oldestPlain = entries.findIndex((one) => !isConsent(one));
        entries.splice(Math.max(0, oldestPlain), 1);
      }
    },
    next: () => entries.shift(),
    clear(how) {
      entries =
        how?.only === "replies"
          ? entries.filter(({ card }) => !card.reply || card.actions.length > 0)
          : [];
    },
    get size() {
      return entries.length;
    },
  };
}
