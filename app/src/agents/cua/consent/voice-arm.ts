/**
 * NAME     voice-arm: lets a card be answered by voice once it is on screen
 * PURPOSE  A yes that is spoken before the card has been painted answers nothing.
 * SCOPE    createVoiceArm, for every card of the agent
 */
import { attempt } from "#main/shared/errors.ts";
import type { ConsentPromptRegistry, PromptWords } from "./consent-prompts.ts";

const KIND = "agent-card";

export interface VoiceArm {
  /** `onPainted` runs when a card with exactly these answers is painted. */
  readonly armVoiceOnPaint: (
    actionIds: readonly string[],
    words?: PromptWords | null,
    onPainted?: () => void,
  ) => void;
  /** The card is no longer on screen. */
  readonly disarm: () => void;
  /** Returns true if the painted card can be answered by voice from now on. */
  readonly onCardPainted: (actionIds: readonly string[]) => boolean;
  /** A card has been sent but not painted yet. */
  readonly waitsForPaint: () => boolean;
}

export function createVoiceArm(prompts: ConsentPromptRegistry): VoiceArm {
  let waiting: {
    actionIds: readonly string[];
    words: PromptWords;
    onPainted: (() => void) | undefined;
  } | null = null;
  return {
    armVoiceOnPaint(actionIds, words, onPainted) {
      prompts.clear(KIND); // the card that it belonged to has been replaced
      waiting = { actionIds: [...actionIds], words: words ?? {}, onPainted };
    },
    disarm() {
      waiting = null;
      prompts.clear(KIND);
    },
    onCardPainted(actionIds) {
      const armed = waiting;
      const isSame =
        armed?.actionIds.length === actionIds.length &&
        armed.actionIds.every((id, at) => id === actionIds[at]);
      if (!armed || !isSame) return false;
      waiting = null;
      prompts.arm(KIND, { ...armed.words, actionIds });
      attempt(() => armed.onPainted?.());
      return true;
    },
    waitsForPaint: () => waiting !== null,
  };
}
