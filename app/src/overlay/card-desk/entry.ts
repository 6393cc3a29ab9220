/**
 * NAME     entry: one card that was handed to the desk
 * PURPOSE  Knows how long the user could see the card, and tells its feature what becomes of it.
 * SCOPE    Exports Entry, used only by the desk.
 */
import type { PayloadOf } from "#bridge/channels.ts";
import { type Card, type CardContent, cleanCard } from "#main/notch/notch-helper/card-rules.ts";
import type { Clock } from "#main/shared/clock.ts";
import { createLog } from "#main/shared/log.ts";
import type { CardAnswer, CardAsk, CardEnd, CardRank, ShownCard } from "./contract.ts";

const log = createLog("card-desk");

const NOTICE_MS = 12_000;

export class Entry implements ShownCard {
  card: Card;
  readonly owner: string;
  readonly rank: CardRank;
  readonly order: number;
  readonly durationMs: number;
  readonly isWanted: () => boolean | "later";
  readonly notice: PayloadOf<"notice">;
  readonly #clock: Pick<Clock, "monotonic" | "after">;
  readonly close: () => void;
  readonly #content: () => CardContent;
  readonly #shown: (() => void)[] = [];
  readonly #covered: (() => void)[] = [];
  readonly #answered: ((answer: CardAnswer) => void)[] = [];
  readonly #gone: ((how: CardEnd) => void)[] = [];
  #isShown = false;
  #answer: CardAnswer | null = null;
  #end: CardEnd | null = null;
  /** Set while its time on screen runs. */
  #time: { from: number; cancel: () => void } | null = null;
  #seenMs = 0;
  /** Of its time on screen. A card that comes back gets all of it again, and an offer what is left. */
  #usedMs = 0;

  constructor(
    { owner, rank, isWanted = () => true, notice, card }: CardAsk,
    how: {
      order: number;
      clock: Pick<Clock, "monotonic" | "after">;
      close: (entry: Entry) => void;
    },
  ) {
    this.owner = owner;
    this.rank = rank;
    this.isWanted = isWanted;
    this.#content = typeof card === "function" ? card : () => card;
    this.card = cleanCard(this.#content());
    const { text: message, kind = "info" } = this.card;
    this.notice = notice ?? { message, kind };
    this.order = how.order;
    this.durationMs = durationOf(rank, this.card);
    this.#clock = how.clock;
    this.close = () => how.close(this);
  }

  get isOver(): boolean {
    return this.#end !== null;
  }
  /** Too long to be shown in full. */
  get isCut(): boolean {
    return (this.#content().text ?? "").length > this.card.text.length;
  }
  /** How long the user could see it, in all. */
  get seenMs(): number {
    return this.#seenMs + this.#runningMs();
  }

  onShown(listener: () => void): this {
    this.#shown.push(listener);
    if (this.#isShown) tell(listener);
    return this;
  }
  onCovered(listener: () => void): this {
    this.#covered.push(listener);
    return this;
  }
  onAnswered(listener: (answer: CardAnswer) => void): this {
    this.#answered.push(listener);
    const answer = this.#answer;
    if (answer) tell(() => listener(answer));
    return this;
  }
  onGone(listener: (how: CardEnd) => void): this {
    this.#gone.push(listener);
    const end = this.#end;
    if (end) tell(() => listener(end));
    return this;
  }

  /** Call before the card is shown. */
  renew(): void {
    this.card = cleanCard(this.#content());
  }

  /** Starts or goes on counting the time on screen. `timeIsUp` runs at its end. */
  startTime(timeIsUp: () => void): void {
    if (this.#time) return;
    const left = Math.max(0, this.durationMs - this.#usedMs);
    const cancel = this.durationMs > 0 ? this.#clock.after(left, timeIsUp) : () => {};
    this.#time = { from: this.#clock.monotonic(), cancel };
  }
  /** Nobody can see the card. */
  stopTime(): void {
    const ms = this.#runningMs();
    this.#time?.cancel();
    this.#time = null;
    this.#seenMs += ms;
    this.#usedMs += ms;
  }
  #runningMs(): number {
    return this.#time ? this.#clock.monotonic() - this.#time.from : 0;
  }

  cameUp(): void {
    if (this.#isShown) return;
    this.#isShown = true;
    for (const listener of this.#shown) tell(listener);
  }
  wasCovered(): void {
    this.stopTime();
    if (this.rank !== "offer") this.#usedMs = 0;
    this.#isShown = false;
    for (const listener of this.#covered) tell(listener);
  }
  wasAnswered(answer: CardAnswer): void {
    this.#answer = answer;
    for (const listener of this.#answered) tell(() => listener(answer));
  }
  ended(how: CardEnd): void {
    this.stopTime();
    this.#isShown = false;
    this.#end = how;
    for (const listener of this.#gone) tell(() => listener(how));
  }
}

function durationOf(rank: CardRank, { timeoutMs }: Card): number {
  const isTimed = rank !== "question" && rank !== "offer" && rank !== "reminder";
  return Math.max(0, timeoutMs ?? (isTimed ? NOTICE_MS : 0));
}

/** A feature that fails must not keep the others from being shown. */
function tell(listener: () => void): void {
  try {
    listener();
  } catch (error) {
    log.error("a card's listener threw:", error);
  }
}
