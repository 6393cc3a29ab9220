/**
 * NAME     events: an answer reaches the part that asked, and no spoken yes outlives the page it was asked on
 * PURPOSE  each part says which answers are its own; nobody keeps one list of them all
 * SCOPE    createCardEvents, for the wiring of cards
 */
import type { CardEvent } from "#main/notch/notch-helper/card-owner.ts";

export interface CardAnswer {
  id: string;
  /** "tap", "keyboard", "voiceover", "assistive". */
  source: string;
  /** How the card's boxes were ticked. */
  toggles: Record<string, boolean>;
}

/** Whoever lets a question be answered aloud. */
export interface VoiceConsent {
  pending(): ConsentPrompt | null;
  /** Without a kind, whatever waits. */
  clear(kind?: "agent-card"): void;
  /** A question is sent, and not painted yet. */
  waitsForPaint(): boolean;
  /** From its painting on, a spoken answer counts. */
  armOnPaint(actionIds: readonly string[], card: Pick<ConsentPrompt, "labels" | "verb">): void;
}
export interface ConsentPrompt {
  kind: string;
  actionIds: readonly string[];
  labels?: { approve: string; deny: string };
  verb?: string;
}

export interface CardEvents {
  /** These answers are this part's; the last to say so has them. */
  onCardAnswer(ids: readonly string[], hear: (answer: CardAnswer) => void): void;
  /** A question is on the screen, and may be answered from now. */
  onCardPainted(hear: (ids: readonly string[]) => void): void;
  _onSurfaceCardEvent(event: CardEvent): void;
  /** After a question went up again on a new page. */
  _voiceWaitsForRepaint(): void;
}

export function createCardEvents(deps: {
  voice: () => VoiceConsent | null;
  cardUp: () => { decision: boolean; ids: readonly string[] } | null;
}): CardEvents {
  const routes = new Map<string, (answer: CardAnswer) => void>();
  const painted: ((ids: readonly string[]) => void)[] = [];
  return {
    onCardAnswer(ids, hear) {
      for (const id of ids) routes.set(id, hear);
    },
    onCardPainted: (hear) => void painted.push(hear),
    _onSurfaceCardEvent(event) {
      if (event.event === "cardPainted") for (const hear of painted) hear(event.ids);
      if (event.event !== "cardAction") return;
      const { id, source = "tap", toggles = {} } = event;
      routes.get(id)?.({ id, source, toggles });
    },
    _voiceWaitsForRepaint() {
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
