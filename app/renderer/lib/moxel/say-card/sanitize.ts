/**
 * NAME     sanitize: the answers, rows and tick boxes a card may carry
 * PURPOSE  A card never shows indistinguishable buttons or a partial list.
 * SCOPE    sanitizeActions drops bad entries; sanitizeRows and sanitizeToggles take all or nothing
 */
import type { CardAction, CardRow, CardToggle } from "#bridge/types/say.ts";
import {
  ACTION_ID_RE,
  CARD_ACTIONS_MAX,
  ACTION_ID_MAX,
  ACTION_LABEL_MAX,
  ROW_TEXT_MAX,
  CARD_ROWS_MAX,
  TOGGLE_LABEL_MAX,
  CARD_TOGGLES_MAX,
  ROW_ICON_RE,
  TOGGLE_ID_RE,
} from "./limits.ts";
import { collapse, cut } from "./words.ts";

export function sanitizeActions(list: unknown): CardAction[] {
  const actions: CardAction[] = [];
  for (const entry of listOf(list)) {
    if (actions.length === CARD_ACTIONS_MAX) break;
    const id = cut(field(entry, "id"), ACTION_ID_MAX).trim();
    const label = collapse(cut(field(entry, "label"), ACTION_LABEL_MAX));
    if (!ACTION_ID_RE.test(id) || !label || actions.some((action) => action.id === id)) continue;
    actions.push({ id, label, ...(field(entry, "tone") === "danger" ? { tone: "danger" } : {}) });
  }
  return actions;
}

export function sanitizeRows(list: unknown): CardRow[] | null {
  return allOf(list, CARD_ROWS_MAX, (entry) => {
    const [icon, text] = [field(entry, "icon"), field(entry, "text")];
    if (typeof icon !== "string" || !ROW_ICON_RE.test(icon)) return null;
    return typeof text === "string" && text.length <= ROW_TEXT_MAX ? { icon, text } : null;
  });
}

/** `actions`: the card's answers, whose ids a tick box may not share. */
export function sanitizeToggles(
  list: unknown,
  actions: readonly CardAction[],
): CardToggle[] | null {
  const taken = new Set(actions.map(({ id }) => id));
  return allOf(list, CARD_TOGGLES_MAX, (entry) => {
    const [id, raw, on = false] = [field(entry, "id"), field(entry, "label"), field(entry, "on")];
    if (typeof id !== "string" || !TOGGLE_ID_RE.test(id) || taken.has(id)) return null;
    if (typeof raw !== "string" || raw.length > TOGGLE_LABEL_MAX) return null;
    const label = collapse(raw);
    if (!label || typeof on !== "boolean") return null;
    taken.add(id);
    return { id, label, on };
  });
}

/** Rejects the whole list if any entry is invalid or there are too many. */
function allOf<It>(list: unknown, max: number, read: (entry: unknown) => It | null): It[] | null {
  const entries = listOf(list);
  if (entries.length === 0 || entries.length > max) return null;
  const read_ = entries.map(read).filter((entry) => entry !== null);
  return read_.length === entries.length ? read_ : null;
}

export function listOf(value: unknown): readonly unknown[] {
  return Array.isArray(value) ? value : [];
}
export function field(record: unknown, name: string): unknown {
  if (typeof record !== "object" || record === null) return undefined;
  return Object.hasOwn(record, name) ? Reflect.get(record, name) : undefined;
}
