/**
 * NAME     card-owner: who asked for the card that is up
 * PURPOSE  whoever waits for an answer hears it when none can come any more
 * SCOPE    createCardDesk; every part shows and clears its cards through it
 * NOTES    nothing of a card's words is ever logged: they may be the user's
 */
import { createLog } from "#main/shared/log.ts";
import { type Card, cardPayload, type CardWish } from "./card-rules.ts";

const log = createLog("notch-helper");

export type CardGone = "replaced" | "cleared" | "dismissed" | "surface-lost" | "helper-exited";

export type CardEvent =
  | { event: "cardAction"; id: string; source?: string; toggles?: Record<string, boolean> }
  | { event: "cardPainted"; ids: string[] }
  | { event: "cardDismiss" }
  | { event: "cardLost" };

/** Where cards are shown. */
export interface CardTaker {
  /** "queued": it waits behind what is up. False: nobody will see it. */
  show(card: Card, by: { owner: string | null }): "shown" | "queued" | false;
  /** "kept": another owner's question stays up. */
  clear(by: { by: string | null }): "kept" | boolean;
}

export interface CardDesk {
  /** False when the card can't be shown: an owner has to do without its answer. */
  card(wish: CardWish): boolean;
  cardClear(owner?: string): boolean;
  cardOwner(): string | null;
  /** Takes a waiting question down, whosever it is; its owner hears that no answer will come. */
  withdrawQuestion(): void;
  onCardGone(heard: (owner: string, why: CardGone) => void): void;
  /** Keeps the books, then hands the event on. */
  surfaceEvent(event: CardEvent): void;
  setCardEventSink(sink: ((event: CardEvent) => void) | null): void;
  /** The surface went, and the card with it. */
  surfaceGone(): void;
}

export function createCardDesk(surface: () => CardTaker | null): CardDesk {
  const listeners: ((owner: string, why: CardGone) => void)[] = [];
  let sink: ((event: CardEvent) => void) | null = null;
  let up: { owner: string | null; ids: string[] } = { owner: null, ids: [] };

  function hold(next: typeof up, why: CardGone): void {
    const before = up.owner;
    up = next;
    if (!before || before === next.owner) return;
    for (const heard of listeners) guarded("card-gone listener", () => heard(before, why));
  }

  return {
    card(wish) {
      const payload = cardPayload(wish);
      if (!payload) return false;
      const { card } = payload;
      const owner = wish.owner || null;
      const shown = guarded("card surface", () => surface()?.show(card, { owner })) ?? false;
      if (shown === "shown") hold({ owner, ids: card.actions.map(({ id }) => id) }, "replaced");
      return shown !== false;
    },
    cardClear(owner) {
      const cleared =
        guarded("card surface", () => surface()?.clear({ by: owner || null })) ?? false;
      if (cleared === "kept") return false;
      if (owner && owner === up.owner) up = { owner: null, ids: [] };
      else hold({ owner: null, ids: [] }, "cleared");
      return cleared;
    },
    cardOwner: () => up.owner,
    withdrawQuestion() {
      const { owner, ids } = up;
      if (ids.length === 0) return;
      guarded("card surface", () => surface()?.clear({ by: owner }));
      hold({ owner: null, ids: [] }, "cleared");
    },
    onCardGone: (heard) => void listeners.push(heard),
    surfaceEvent(event) {
      if (event.event === "cardDismiss") hold({ owner: null, ids: [] }, "dismissed");
      if (event.event === "cardLost") hold({ owner: null, ids: [] }, "surface-lost");
      if (event.event === "cardAction" && up.ids.includes(event.id)) up = { owner: null, ids: [] };
      guarded("card event sink", () => sink?.(event));
    },
    setCardEventSink(next) {
      sink = next;
    },
    surfaceGone: () => hold({ owner: null, ids: [] }, "helper-exited"),
  };
}

function guarded<T>(what: string, call: () => T): T | undefined {
  try {
    return call();
  } catch (error) {
    log.error(`${what} threw ${error instanceof Error ? error.name : ""}`);
    return undefined;
  }
}
