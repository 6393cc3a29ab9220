/**
 * NAME     events: routes card answers to the feature that asked, and resets spoken consent when the page is replaced
 * PURPOSE  Each feature registers its own answer ids, so there is no central list.
 * SCOPE    Exports createCardEvents, for the wiring of cards.
 */
import type { CardEvent } from "#main/notch/notch-helper/card-owner.ts";

export interface CardAnswer {
  id: string;
  /** "tap", "keyboard", "voiceover", "assistive". */
  source: string;
  /** The state of the card's checkboxes. */
  toggles: Record<string, boolean>;
}

/** Lets a question be answered by voice. */
export interface VoiceConsent {
  pending(): ConsentPrompt | null;
  /** Without `kind`, clears any pending question. */
  clear(kind?: "agent-card"): void;
  /** True if a question has been sent but not painted yet. */
  waitsForPaint(): boolean;
  /** Accepts a spoken answer from the moment the card is painted. */
  armOnPaint(actionIds: readonly string[], card: Pick<ConsentPrompt, "labels" | "verb">): void;
}
export interface ConsentPrompt {
  kind: string;
  actionIds: readonly string[];
  labels?: { approve: string; deny: string };
  verb?: string;
}

export interface CardEvents {
  /** Registers a listener for these answer ids. A later registration replaces an earlier one. */
  onCardAnswer(ids: readonly string[], hear: (answer: CardAnswer) => void): void;
  /** Registers a listener for when a question is on screen and can be answered. */
  onCardPainted(hear: (ids: readonly string[]) => void): void;
  /** Registers a listener for when a question is taken off the screen without the user, as by a lock screen. */
  onCardLost(hear: (ids: readonly string[]) => void): void;
  /** Registers a listener for when the user closes a card without an answer, or its time runs out. */
  onCardDismissed(hear: (ids: readonly string[]) => void): void;
  onSurfaceCardEvent(event: CardEvent): void;
  /** Called after a question has been sent again to a new page. */
  voiceWaitsForRepaint(): void;
}

export function createCardEvents(deps: {
  voice: () => VoiceConsent | null;
  cardUp: () => { decision: boolean; ids: readonly string[] } | null;
}): CardEvents {
  const routes = new Map<string, (answer: CardAnswer) => void>();
  const painted: ((ids: readonly string[]) => void)[] = [];
  const lost: ((ids: readonly string[]) => void)[] = [];
  const dismissed: ((ids: readonly string[]) => void)[] = [];
  return {
    onCardAnswer(ids, hear) {
      for (const id of ids) routes.set(id, hear);
    },
    onCardPainted: (hear) => void painted.push(hear),
    onCardLost: (hear) => void lost.push(hear),
    onCardDismissed: (hear) => void dismissed.push(hear),
    onSurfaceCardEvent(event) {
      if (event.event === "cardPainted") for (const hear of painted) hear(event.ids);
      if (event.event === "cardLost") for (const hear of lost) hear(event.ids ?? []);
      if (event.event === "cardDismiss") for (const hear of dismissed) hear(event.ids ?? []);
      if (event.event !== "cardAction") return;
      const { id, source = "tap", toggles = {} } = event;
      routes.get(id)?.({ id, source, toggles });
    },
    voiceWaitsForRepaint() {
      const voice = deps.voice();
      const prompt = voice?.pending();
      voice?.clear("agent-card");
      if (!voice || voice.waitsForPaint() || prompt?.kind !== "agent-card") return;
      const card = deps.cardUp();
      const { actionIds, labels, verb } = prompt;
      const isSame =
        card?.decision === true &&
        card.ids.length === actionIds.length &&
        card.ids.every((id, at) => id === actionIds[at]);
      if (isSame) voice.armOnPaint(actionIds, { ...(labels && { labels }), ...(verb && { verb }) });
    },
  };
}
