/**
 * NAME     card-desk: decides what Moxel shows, and when
 * PURPOSE  Every card is read, answered or closed by the user, told in another way, or no longer wanted. None is lost.
 * SCOPE    Exports CardDesk. Features use `core.cards.ask`.
 * NOTES    The desk looks for the card to show whenever something has changed. It never polls.
 */
import type { PayloadOf } from "#bridge/channels.ts";
import type { Card } from "#main/notch/notch-helper/card-rules.ts";
import type { Clock } from "#main/shared/clock.ts";
import { attempt } from "#main/shared/errors.ts";
import {
  ANSWERS,
  type CardAsk,
  type CardEnd,
  type CardEvent,
  type CardRank,
  type ShownCard,
} from "./contract.ts";
import { Entry } from "./entry.ts";
import { followsSubtitle, hasBeenRead, inOrder } from "./order.ts";

export interface CardDeskDeps {
  clock: Pick<Clock, "monotonic" | "after">;
  /** The card beside Moxel. */
  screen: CardScreen;
  /** The notch's or the taskbar panel's own notice. It can be seen while the overlays are hidden. */
  notch: {
    /** Returns false if its process doesn't run. */
    show: (card: Card) => boolean;
    clear: () => void;
  };
  /** The notice row of the main window. It clears itself. */
  row: (notice: PayloadOf<"notice">) => void;
  /** A button was pressed that a feature may handle for all cards. */
  pressed: (id: string) => void;
  /** Says the line, or shows it at the bottom of the screen for a moment. */
  tell: (text: string, voice: CardAsk["voice"]) => void;
  /** The overlays keep out of the way of a system dialog, or of System Settings on a Mac. */
  isHidden: () => boolean;
  /** The user works in the main window. */
  isInWindow: () => boolean;
  /** False while the screen is locked, asleep or another user's. */
  isUserHere: () => boolean;
}

export interface CardLook {
  owner: string;
  /** The user may close it without an answer. */
  isOffer: boolean;
}
export interface CardScreen {
  /** Replaces the card on screen. "lost": this one can't be shown, and the one before it has gone from the page. */
  show: (
    card: Card,
    look: CardLook,
    report: (event: CardEvent) => void,
  ) => "shown" | "refused" | "lost";
  clear: () => void;
}
/** The next question may have been typed while the answer came. */
const TYPED_OVER_MS = 1_500;

type Place = "card" | "notch" | "row";
interface Up {
  entry: Entry;
  canBeSeen: boolean;
  /** The user reads its full words, for as long as they like. */
  isOpen: boolean;
}

export class CardDesk {
  readonly #deps: CardDeskDeps;
  readonly #up = new Map<Place, Up>();
  #cards: Entry[] = [];
  /** The cards that no look has considered yet. */
  #fresh: { entry: Entry; ask: CardAsk }[] = [];
  #asked = 0;
  #isLooking = false;
  #mustLookAgain = false;
  #willLook = false;

  constructor(deps: CardDeskDeps) {
    this.#deps = deps;
  }

  /** A question is on screen. */
  readonly isAsking = (): boolean => {
    const up = this.#up.get("card")?.entry;
    return up !== undefined && isQuestion(up);
  };
  /** The number of cards that wait. */
  get waiting(): number {
    return this.#cards.length - this.#up.size;
  }
  readonly isUp = (shown: ShownCard): boolean =>
    [...this.#up.values()].some(({ entry }) => entry === shown);

  /** Shows the card as soon as its rank allows. A question that is too long to be shown in full is never shown. */
  readonly ask = (ask: CardAsk): ShownCard => {
    const entry = new Entry(ask, {
      order: ++this.#asked,
      clock: this.#deps.clock,
      close: (one) => this.#end(one, "unwanted"),
    });
    if (isQuestion(entry) && entry.isCut) {
      entry.ended("unwanted");
      return entry;
    }
    const same = this.#cards.filter((old) => isSame(old, entry));
    const outdated = this.#cards.filter(
      ({ rank, owner }) =>
        rank === "offer" && owner === ask.owner && (ask.rank === "offer" || owner === ANSWERS),
    );
    this.#cards.push(entry);
    this.#fresh.push({ entry, ask });
    this.lookAgain();
    for (const one of same) this.#end(one, "told");
    for (const one of outdated) this.#end(one, "unwanted");
    return entry;
  };

  /**
   * The user has asked something. What became of the last question would look like the outcome of this one, and goes,
   * unless it came up only a moment ago. With `mayAnswer`, the words may be for the open question instead, and what waits
   * behind that stays.
   */
  readonly questionAsked = ({ mayAnswer } = { mayAnswer: false }): void => {
    const mayStay = mayAnswer && this.isAsking();
    this.withdraw(
      ({ owner, isUp, seenMs }) => owner === ANSWERS && (isUp ? seenMs >= TYPED_OVER_MS : !mayStay),
    );
  };

  /** Ends the cards that `isMeant` names, and returns how many they were. */
  withdraw(
    isMeant: (card: Pick<Entry, "owner" | "rank" | "seenMs"> & { isUp: boolean }) => boolean,
  ): number {
    const ended = this.#cards.filter((entry) => {
      const { owner, rank, seenMs } = entry;
      return isMeant({ owner, rank, seenMs, isUp: this.isUp(entry) });
    });
    for (const entry of ended) this.#end(entry, "unwanted");
    return ended.length;
  }

  /** Call when something has changed that decides what can be shown, or that an `isWanted` reads. */
  readonly lookAgain = (): void => {
    if (this.#isLooking) {
      this.#mustLookAgain = true;
      return;
    }
    this.#isLooking = true;
    try {
      do {
        this.#mustLookAgain = false;
        const fresh = this.#fresh.splice(0);
        this.#look();
        for (const { entry, ask } of fresh) this.#tellBeside(entry, ask);
      } while (this.#mustLookAgain);
    } finally {
      this.#isLooking = false;
    }
    this.#keepTime();
  };

  /** The notch's own notice has gone. "lost": with the notch's process. */
  notchGone(how: "closed" | "lost"): void {
    const entry = this.#up.get("notch")?.entry;
    if (!entry) return;
    if (how === "closed") return this.#end(entry, "closed");
    this.#up.delete("notch");
    this.#cover(entry);
    this.#lookSoon();
  }
  /** The page that shows the card was replaced, and has to paint it again. */
  repainted(): void {
    const up = this.#up.get("card");
    if (!up) return;
    up.canBeSeen = false;
    up.entry.wasCovered();
  }

  #report(entry: Entry, event: CardEvent): void {
    const up = this.#up.get("card");
    if (up?.entry !== entry) return;
    switch (event.event) {
      case "cardPainted":
        up.canBeSeen = true;
        this.#keepTime();
        entry.cameUp();
        break;
      case "cardOpened":
        up.isOpen = event.isOpen;
        this.#keepTime();
        break;
      case "cardAction": {
        const { id, source = "tap", toggles = {} } = event;
        this.#drop(entry);
        entry.wasAnswered({ id, source, toggles });
        entry.ended("answered");
        attempt(() => this.#deps.pressed(id));
        break;
      }
      case "cardDismiss":
        this.#end(entry, "closed");
        break;
      case "cardLost":
        this.#up.delete("card");
        this.#cover(entry);
        this.#lookSoon();
        break;
    }
  }

  // ---- choosing the cards ------------------------------------------------------------------------------------------------

  #look(): void {
    const wanted = new Map(this.#cards.map((entry) => [entry, attempt(entry.isWanted) ?? false]));
    for (const [entry, isWanted] of wanted) if (!isWanted) this.#end(entry, "unwanted");
    const free = this.#cards.filter((entry) => wanted.get(entry) === true);
    const places = new Map(free.map((entry) => [entry, this.#placeOf(entry)]));
    for (const [place, { entry }] of this.#up)
      if (places.get(entry) !== place) this.#takeDown(place, entry);
    for (const place of ["card", "notch", "row"] as const)
      this.#showFirst(
        place,
        free.filter((entry) => places.get(entry) === place),
      );
  }

  /** Returns null for a card that can't be shown at the moment. */
  #placeOf(entry: Entry): Place | null {
    const { isHidden, isInWindow } = this.#deps;
    const isNews = entry.rank === "notice" || entry.rank === "moment";
    if (isNews && isInWindow()) return "row";
    if (!isHidden()) return "card";
    return isNews || entry.rank === "answer" ? "notch" : null;
  }

  #showFirst(place: Place, cards: Entry[]): void {
    const up = this.#up.get(place)?.entry;
    for (const entry of inOrder(cards, up?.rank ?? null))
      if (entry === this.#up.get(place)?.entry || this.#show(place, entry)) return;
  }

  #show(place: Place, entry: Entry): boolean {
    const before = this.#up.get(place);
    this.#up.set(place, { entry, canBeSeen: place !== "card", isOpen: false }); // the card may be seen before `show` returns
    const outcome = attempt(() => this.#paint(place, entry)) ?? "refused";
    if (outcome !== "shown") this.#up.delete(place);
    if (outcome === "refused" && before) this.#up.set(place, before);
    else if (before) this.#cover(before.entry);
    if (outcome === "shown" && place !== "card") entry.cameUp();
    return outcome === "shown";
  }

  #paint(place: Place, entry: Entry): ReturnType<CardScreen["show"]> {
    entry.renew();
    const { card, owner, rank, notice } = entry;
    const { screen, notch, row } = this.#deps;
    if (place === "notch") return notch.show({ ...card, timeoutMs: 0 }) ? "shown" : "refused";
    const look = { owner, isOffer: rank === "offer" };
    if (place === "card") return screen.show(card, look, (event) => this.#report(entry, event));
    row(notice);
    return "shown";
  }

  /** Takes the card off its place. It may come back. */
  #takeDown(place: Place, entry: Entry): void {
    this.#up.delete(place);
    this.#clear(place);
    this.#cover(entry);
  }
  #clear(place: Place): void {
    if (place !== "row") attempt(() => this.#deps[place === "card" ? "screen" : "notch"].clear());
  }

  #cover(entry: Entry): void {
    entry.stopTime();
    if (entry.rank === "moment") this.#end(entry, entry.seenMs > 0 ? "read" : "unwanted");
    else if (hasBeenRead(entry, entry.seenMs)) this.#end(entry, "read");
    else entry.wasCovered();
  }

  /** What can't be shown at once is told in another way. */
  #tellBeside(entry: Entry, { isTold = false, voice, whileWaiting }: CardAsk): void {
    const { tell, isHidden, isUserHere } = this.#deps;
    if (entry.isOver || this.isUp(entry)) return;
    if (isQuestion(entry)) {
      if (whileWaiting) attempt(() => tell(whileWaiting, voice));
      return;
    }
    const isMoment = entry.rank === "moment";
    const canTell = isUserHere() && !isHidden();
    if (canTell && !isTold) attempt(() => tell(entry.card.text, voice));
    if (isMoment) this.#end(entry, canTell ? "told" : "unwanted");
    else if (canTell && !isTold && !followsSubtitle(entry)) this.#end(entry, "told");
  }

  // ---- time and ends -----------------------------------------------------------------------------------------------------

  /** Time on screen counts only while somebody can see it. */
  #keepTime(): void {
    const { isUserHere, isHidden } = this.#deps;
    for (const [place, { entry, canBeSeen, isOpen }] of this.#up) {
      const isSeen = canBeSeen && isUserHere() && !(place === "card" && isHidden());
      if (isSeen && !isOpen) entry.startTime(() => this.#end(entry, "read"));
      else entry.stopTime();
    }
  }

  #end(entry: Entry, how: CardEnd): void {
    if (entry.isOver) return;
    const place = this.#drop(entry);
    if (place) this.#clear(place);
    entry.ended(how);
  }

  /** Returns where the card was up. */
  #drop(entry: Entry): Place | null {
    this.#cards = this.#cards.filter((one) => one !== entry);
    const [place = null] = [...this.#up].find(([, up]) => up.entry === entry) ?? [];
    if (!place) return null;
    this.#up.delete(place);
    this.#lookSoon();
    return place;
  }

  /** On the next tick: the feature whose card has just gone may show its next one. */
  #lookSoon(): void {
    if (this.#willLook) return;
    this.#willLook = true;
    this.#deps.clock.after(0, () => {
      this.#willLook = false;
      this.lookAgain();
    });
  }
}

export const isQuestion = ({ rank }: { rank: CardRank }): boolean =>
  rank === "question" || rank === "reminder";

/** The same line again tells the user nothing new. */
function isSame(old: Entry, next: Entry): boolean {
  const isTold = !isQuestion(next) && next.rank !== "offer" && old.rank === next.rank;
  return isTold && old.card.text === next.card.text && old.card.kind === next.card.kind;
}
