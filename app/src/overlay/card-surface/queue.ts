/**
 * NAME     queue: the cards that wait for their turn
 * PURPOSE  a question is never pushed aside by a notice, and no notice is lost behind a question
 * SCOPE    createCardQueue, for the card surface
 */
import type { Card } from "#main/notch/notch-helper/card-rules.ts";

export const QUEUE_MAX = 8;

export interface Waiting {
  card: Card;
  /** Its time once it is up; 0 for as long as it takes. */
  wait: number;
  /** An offer's time runs whether or not anyone sees it. */
  deadline: number | null;
}

export interface CardQueue {
  /** `first`: it has been up already, and goes before its like. */
  add(entry: Waiting, first?: boolean): void;
  next(): Waiting | undefined;
  readonly size: number;
}

export function createCardQueue(): CardQueue {
  let entries: Waiting[] = [];
  const isConsent = ({ card }: Waiting) => card.priority === "consent";
  const isNotice = ({ card }: Waiting) => card.actions.length === 0;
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
    get size() {
      return entries.length;
    },
  };
}
