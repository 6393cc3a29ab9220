/**
 * NAME     contract: how a feature tells or asks the user something
 * PURPOSE  Features hand their cards to one desk, and know nothing of each other's.
 * SCOPE    Types only. `core.cards.ask` is the desk's.
 */
import type { PayloadOf } from "#bridge/channels.ts";
import type { CardContent } from "#main/notch/notch-helper/card-rules.ts";

/**
 * What a card is decides when it is shown, and whether it comes back after another one:
 *
 *   rank     | gives way to                                | comes back
 *   ---------|---------------------------------------------|------------------------------------------------------
 *   reminder | nothing; waits for a question that is up    | with its full time
 *   question | newer questions; waits for the reminder     | as long as it is wanted
 *   answer   | questions, the next answer                  | until there was time to read it
 *   notice   | all above, newer notices                    | until it was up for a moment; one that stays, until closed
 *   offer    | everything                                  | until it is used or closed, or its time is up
 *   moment   | everything                                  | never
 */
export type CardRank = "reminder" | "question" | "answer" | "notice" | "offer" | "moment";

/** "told": in another way than on a card. "unwanted": also if its feature closed it. */
export type CardEnd = "read" | "told" | "answered" | "closed" | "unwanted";

/** The owner of answers, and of what became of a question. The next question ends them. */
export const ANSWERS = "answers";

export interface CardAsk {
  /** The feature. Its next offer replaces the one before. */
  owner: string;
  rank: CardRank;
  /** A function is asked anew each time the card comes up. */
  card: CardContent | (() => CardContent);
  /** False ends the card. "later" keeps it off the screen for now. Call `lookAgain` when the answer changes. */
  isWanted?: () => boolean | "later";
  /** What the main window's row shows in place of the card's words. */
  notice?: PayloadOf<"notice">;
  /** The user hears the words or knows them already, so no subtitle has to give them while the card waits. */
  isTold?: boolean;
  /** For a question: told at once if it has to wait. */
  whileWaiting?: string | undefined;
  /** If the card has to wait, this voice says the words, if it can be heard. "system" needs no gateway. */
  voice?: "own" | "system" | undefined;
}

export interface CardAnswer {
  id: string;
  /** "tap", "keyboard", "voiceover", "assistive". */
  source: string;
  /** The state of the card's checkboxes. */
  toggles: Record<string, boolean>;
}

/** A card that was handed to the desk. A listener that comes too late is called at once. */
export interface ShownCard {
  /** Runs each time the card has come up. From then on it can be read and answered. */
  onShown(listener: () => void): ShownCard;
  /** Runs each time the card has left the screen, or could not be painted, and will come back. */
  onCovered(listener: () => void): ShownCard;
  onAnswered(listener: (answer: CardAnswer) => void): ShownCard;
  /** Runs once, when the card has ended in whichever way. */
  onGone(listener: (how: CardEnd) => void): ShownCard;
  /** Ends the card. */
  readonly close: () => void;
}

/** What the screen reports about the card that is on it. */
export type CardEvent =
  /** It can be seen. A card with answers has been painted, too, and can be answered. */
  | { event: "cardPainted"; ids: string[] }
  /** The user has opened its full words, or closed them. */
  | { event: "cardOpened"; isOpen: boolean }
  | { event: "cardAction"; id: string; source?: string; toggles?: Record<string, boolean> }
  | { event: "cardDismiss"; ids?: string[] }
  /** It has left the screen, or could not be painted. */
  | { event: "cardLost"; ids?: string[] };
