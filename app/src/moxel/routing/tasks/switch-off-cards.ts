/**
 * NAME     switch-off-cards: tells the user that a switch in Settings is in the way
 * PURPOSE  One short card with a button to the right page. No setting is ever changed here.
 * SCOPE    createSwitchOffCards, offLine
 */
import type { ClosedOffer } from "#main/moxel/gates/task-offer.ts";
import { lineFor } from "#main/moxel/talk/spoken-lines/index.ts";
import type { CardDesk } from "#main/overlay/card-desk/index.ts";

const CARD_MS = 20_000;
/** Ids that begin with "video-" belong to the editing lane's cards. */
export const VIDEO_SETTINGS_ACTION = { id: "settings-video", label: "Open Settings" } as const;

export interface SwitchOffCards {
  /** `lang` is null for a typed turn, which is not spoken. */
  readonly tellTasksOff: (offer: ClosedOffer, lang: string | null) => void;
  readonly tellVideoOff: (line: string) => boolean;
}

interface Deps {
  ask: CardDesk["ask"];
  speak: (line: string, lang: string) => void;
}

export const offLine = ({ card }: ClosedOffer): string => `${card.title}. ${card.sub}`;

export function createSwitchOffCards(deps: Deps): SwitchOffCards {
  function show(text: string, { id, label }: { id: string; label: string }): void {
    const actions = [{ id, label }];
    const card = { icon: "info.circle", kind: "info", text, actions, timeoutMs: CARD_MS };
    deps.ask({ owner: "switch-off", rank: "offer", card });
  }

  return {
    tellTasksOff(offer, lang) {
      const line = lineFor(offer.lineKey, lang);
      if (line && lang) deps.speak(line, lang);
      show(offer.card.text, offer.card.action);
    },
    tellVideoOff(line) {
      const text = line.trim();
      if (text) show(text, VIDEO_SETTINGS_ACTION);
      return text !== "";
    },
  };
}
