/**
 * NAME     broll-lines: what is said around the card of proposed cutaways
 */
import { cleanName } from "./text.ts";

/**
 * Only a count of exactly 1 is singular: 0 gives "0 cutaways", and 1200 gives "1,200 cutaways"
 * whatever the machine's locale.
 */
const cutaways = (count: number): string =>
  `${count.toLocaleString("en-US")} ${count === 1 ? "cutaway" : "cutaways"}`;

export const BROLL_LINES = {
  // Offers two answers to say, beside the choice on screen. The name passes through cleanName with
  // a limit of 60.
  ask: (name: string, count: number) =>
    `I found ${cutaways(count)} from your own footage for “${cleanName(name, 60)}”. Say “yes, use them”, or “no B-roll”; or choose on screen.`,
  notice: (name: string, count: number) =>
    `${cutaways(count)} from your own footage for “${cleanName(name, 60)}” are on screen. Nothing is placed until you choose.`,
  // A count of 0 is the answer "no B-roll", and the edit goes on either way.
  using: (count: number) =>
    count > 0
      ? `Placing ${cutaways(count)}. The edit goes on.`
      : "No B-roll, then. The edit goes on.",
  /** No clip fits, or none could be read. */
  none: (isSeen: boolean) =>
    `There’s no B-roll for this edit. ${isSeen ? "No clip in your library matched what you say closely enough." : "None of your clips could be read."}`,
  changed: "Those cutaways changed. Have another look on screen.",
  parked: "The edit is waiting for your B-roll answer. Ask me to carry on any time.",
} as const;
