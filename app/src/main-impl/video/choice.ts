/**
 * NAME     choice: asks on a card which recording or sound is meant
 * PURPOSE  On a Mac, a message box without a parent window would stop the whole app until it closes.
 * SCOPE    choose, for the editing lane
 */
import type { CardDesk } from "#main/overlay/card-desk/index.ts";
import { ACTION_LABEL_MAX, CARD_ACTIONS_MAX } from "#page/lib/moxel/say-card/limits.ts";

interface Choice {
  text: string;
  options: readonly { id: string; label: string }[];
}

const OTHERS = "others";

/** Returns null if the card was closed without an answer. */
export async function choose(
  cards: Pick<CardDesk, "ask">,
  { text, options }: Choice,
): Promise<{ id: string } | null> {
  const isAll = options.length <= CARD_ACTIONS_MAX;
  const shown = isAll ? options : options.slice(0, CARD_ACTIONS_MAX - 1);
  // A file's name is too long for a button.
  const isNumbered = options.some(({ label }) => label.length > ACTION_LABEL_MAX);
  const lines = isNumbered ? shown.map(({ label }, index) => `• ${index + 1}: ${label}`) : [];
  const actions = shown.map(({ id, label }, index) => ({
    id,
    label: isNumbered ? String(index + 1) : label,
  }));
  if (!isAll) actions.push({ id: OTHERS, label: "Others…" });
  const card = { text: [text, ...lines].join("\n"), icon: "questionmark.circle", actions };
  const id = await new Promise<string | null>((answer) => {
    cards
      .ask({ owner: "video-choice", rank: "question", card })
      .onAnswered((pressed) => answer(pressed.id))
      .onGone(() => answer(null));
  });
  if (id === OTHERS) return choose(cards, { text, options: options.slice(shown.length) });
  return id === null ? null : { id };
}
