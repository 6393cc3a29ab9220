/**
 * NAME     card-rules: validates a requested card and applies the size limits
 * PURPOSE  Whatever a feature hands in fits on a card.
 * SCOPE    Exports cleanCard, cleanExtras for running jobs, and the limits shared with the pages.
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

/** A card with answers asks something, and one without only tells it. */
export interface Card {
  /** An SF Symbol's name. */
  icon: string;
  /** Lines that begin with "• " are rows. */
  text: string;
  actions: CardAction[];
  kind?: CardKind;
  /** How long it stays on screen. 0 means until it is answered or closed. */
  timeoutMs?: number;
  rows?: CardRow[];
  appIcon?: string;
  detail?: string;
  toggles?: CardToggle[];
}

/** A card as features describe it, before validation. */
export interface CardContent {
  icon?: string | undefined;
  text?: string | null | undefined;
  actions?: readonly { id: string; label: string; tone?: string }[] | undefined;
  kind?: string | undefined;
  timeoutMs?: number | undefined;
  rows?: readonly CardRow[] | undefined;
  appIcon?: string | undefined;
  detail?: string | undefined;
  toggles?: readonly { id: string; label: string; on?: boolean }[] | undefined;
}

const KINDS = ["info", "warning", "error", "done", "ask", "progress"] as const;
const DEFAULT_ICON = "info.circle";

/** Applies the size limits. A notice that is too long is truncated. */
export function cleanCard(content: CardContent): Card {
  const { icon, text, kind: wanted, timeoutMs } = content;
  const actions = sanitizeActions(content.actions);
  const kind = KINDS.find((known) => known === wanted);
  const toggles = actions.length > 0 ? sanitizeToggles(content.toggles, actions) : null;
  return {
    icon: icon || DEFAULT_ICON,
    text: cutText(text ?? "", CARD_TEXT_MAX),
    actions,
    ...(timeoutMs !== undefined && Number.isFinite(timeoutMs) && { timeoutMs }),
    ...(kind && { kind }),
    ...cleanExtras(content),
    ...(toggles && { toggles }),
  };
}

/** Validates the fields that cards and running jobs share. An invalid field is omitted. */
export function cleanExtras(
  wish: Pick<CardContent, "rows" | "appIcon" | "detail">,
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
