/**
 * NAME     card-rules: validates a requested card and applies the size limits
 * PURPOSE  A question is shown in full or not at all. Everything else is truncated to fit.
 * SCOPE    Exports cardPayload for the notch client, cleanExtras for running jobs, and the limits shared with the
 *          pages.
 */
import type { CardAction, CardKind, CardRow, CardToggle } from "#bridge/types/say.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import {
  CARD_APP_ICON_MAX,
  CARD_DETAIL_MAX,
  CARD_TEXT_MAX,
} from "#page/lib/moxel/say-card/limits.ts";
import {
  sanitizeActions,
  sanitizeRows,
  sanitizeToggles,
} from "#page/lib/moxel/say-card/sanitize.ts";

export { CARD_STEPS_MAX, SAY_RECT_MAX } from "#page/lib/moxel/say-card/limits.ts";

/** A card with answers is a decision, and one without is a notice. */
export interface Card {
  /** An SF Symbol's name. */
  icon: string;
  /** Lines that begin with "• " are rows. */
  text: string;
  actions: CardAction[];
  kind?: CardKind;
  /** 0 means until cleared. If omitted, a notice gets the default time and a decision waits for its answer. */
  timeoutMs?: number;
  /** Marks an unowned card with answers that has no timeout. */
  stays?: true;
  /** Marks a notice that is shown now or never: it is not queued and not shown again. */
  once?: true;
  /** Tells what became of a question. It goes when the next one is asked. */
  reply?: true;
  /** Marks an answer, or a notice that is sent once in a run: any card that replaces it too early is followed by it. */
  mustRead?: true;
  /** Marks a card with answers that waits until what became of a question has been read, also of the next one. */
  afterReply?: true;
  /** Other cards must wait for this one. */
  priority?: "consent";
  rows?: CardRow[];
  appIcon?: string;
  detail?: string;
  toggles?: CardToggle[];
}

/** A card as callers request it, before validation. */
export interface CardWish {
  icon?: string | undefined;
  text?: string | null | undefined;
  actions?: readonly { id: string; label: string; tone?: string }[] | undefined;
  kind?: string | undefined;
  timeoutMs?: number | undefined;
  stays?: boolean | undefined;
  once?: boolean | undefined;
  reply?: boolean | undefined;
  mustRead?: boolean | undefined;
  afterReply?: boolean | undefined;
  priority?: string | undefined;
  rows?: readonly CardRow[] | undefined;
  appIcon?: string | undefined;
  detail?: string | undefined;
  toggles?: readonly { id: string; label: string; on?: boolean }[] | undefined;
  /** The feature that asks. It is notified if the card goes away unanswered. */
  owner?: string | undefined;
}

const KINDS = ["info", "warning", "error", "done", "ask", "progress"] as const;
const DEFAULT_ICON = "info.circle";

/** Returns null for an owned question that is too long to show in full. */
export function cardPayload(wish: CardWish): { cmd: "card"; card: Card } | null {
  const { text = "", timeoutMs, owner } = wish;
  const actions = sanitizeActions(wish.actions);
  const isDecision = actions.length > 0;
  const words = text ?? "";
  if (isDecision && owner && words.length > CARD_TEXT_MAX) return null;

  const kind = KINDS.find((known) => known === wish.kind);
  const mayPreempt = wish.priority === "consent" && (!isDecision || !!owner);
  const toggles = isDecision && owner ? sanitizeToggles(wish.toggles, actions) : null;
  const card: Card = {
    icon: wish.icon || DEFAULT_ICON,
    text: cutText(words, CARD_TEXT_MAX),
    actions,
    ...(Number.isFinite(timeoutMs) && timeoutMs !== undefined && { timeoutMs }),
    ...(kind && { kind }),
    ...(wish.stays === true && { stays: true }),
    ...(wish.once === true && !isDecision && { once: true }),
    ...(wish.reply === true && { reply: true }),
    ...(wish.mustRead === true && !isDecision && { mustRead: true }),
    ...(wish.afterReply === true && isDecision && { afterReply: true }),
    ...(mayPreempt && { priority: "consent" }),
    ...cleanExtras(wish),
    ...(toggles && { toggles }),
  };
  return { cmd: "card", card };
}

/** Validates the fields that cards and running jobs share. An invalid field is omitted. */
export function cleanExtras(
  wish: Pick<CardWish, "rows" | "appIcon" | "detail">,
): Pick<Card, "rows" | "appIcon" | "detail"> {
  const rows = sanitizeRows(wish.rows);
  const appIcon = cardAppIcon(wish.appIcon);
  const detail = cardDetail(wish.detail);
  return { ...(rows && { rows }), ...(appIcon && { appIcon }), ...(detail && { detail }) };
}

function cardAppIcon(address = ""): string | null {
  const fits = address.startsWith("data:image/png") && address.length <= CARD_APP_ICON_MAX;
  return fits ? address : null;
}

function cardDetail(words = ""): string | null {
  return words.trim() !== "" && words.length <= CARD_DETAIL_MAX ? words : null;
}
