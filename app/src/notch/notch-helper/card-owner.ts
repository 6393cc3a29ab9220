/**
 * NAME     card-owner: tracks who owns the card on screen
 * PURPOSE  An owner that waits for an answer is notified when none can arrive any more.
 * SCOPE    Exports createCardDesk, through which every feature shows and clears its cards.
 * NOTES    Card text is never logged, because it may be the user's.
 */
import { createLog } from "#main/shared/log.ts";
import { type Card, cardPayload, type CardWish } from "./card-rules.ts";

const log = createLog("notch-helper");

export type CardGone = "replaced" | "cleared" | "dismissed" | "surface-lost" | "helper-exited";
/** What takes a card off the screen without an answer. A card that the user closed stays closed. */
export const COVERED: ReadonlySet<CardGone> = new Set([
  "replaced",
  "surface-lost",
  "helper-exited",
]);

export type CardEvent =
  | { event: "cardAction"; id: string; source?: string; toggles?: Record<string, boolean> }
  | { event: "cardPainted"; ids: string[] }
  | { event: "cardDismiss"; ids?: string[] }
  | { event: "cardLost"; ids?: string[] };

/** A surface that can show cards. */
export interface CardTaker {
  /** Returns "queued" if the card waits behind the current one, and false if it will not be shown. */
  show(card: Card, by: { owner: string | null }): "shown" | "queued" | false;
  /** Returns "kept" if another owner's question stays up. */
  clear(by: { by: string | null }): "kept" | boolean;
}

export interface CardDesk {
  /** Returns false if the card cannot be shown, in which case its owner gets no answer. */
  card(wish: CardWish): boolean;
  cardClear(owner?: string): boolean;
  cardOwner(): string | null;
  /** Removes the open question, regardless of owner, and notifies the owner. */
  withdrawQuestion(): void;
  onCardGone(heard: (owner: string, why: CardGone) => void): void;
  /** Updates the ownership record, then forwards the event. */
  surfaceEvent(event: CardEvent): void;
  setCardEventSink(sink: ((event: CardEvent) => void) | null): void;
  /** Called when the surface has exited, taking its card with it. */
  surfaceGone(): void;
}

export function createCardDesk(surface: () => CardTaker | null): CardDesk {
  const listeners: ((owner: string, why: CardGone) => void)[] = [];
  let sink: ((event: CardEvent) => void) | null = null;
  let up: { owner: string | null; ids: string[] } = { owner: null, ids: [] };

  function hold(next: typeof up, why: CardGone): void {
    const { owner, ids } = up;
    up = next;
    if (owner === null) {
      const isTaken = why === "replaced" || why === "cleared";
      // Nobody waits for its answer, but its feature may offer the same again.
      if (isTaken && ids.some((id) => !next.ids.includes(id))) tell({ event: "cardLost", ids });
    } else if (owner !== next.owner) {
      for (const heard of listeners) guarded("card-gone listener", () => heard(owner, why));
    }
  }
  const tell = (event: CardEvent) => guarded("card event sink", () => sink?.(event));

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
      // An offer that waited behind another card
      if (event.event === "cardPainted" && up.owner === null) up = { owner: null, ids: event.ids };
      if (event.event === "cardDismiss") hold({ owner: null, ids: [] }, "dismissed");
      if (event.event === "cardLost") hold({ owner: null, ids: [] }, "surface-lost");
      if (event.event === "cardAction" && up.ids.includes(event.id)) up = { owner: null, ids: [] };
      tell(event);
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
