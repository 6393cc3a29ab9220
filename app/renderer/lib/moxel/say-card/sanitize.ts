/**
 * NAME     sanitize: the answers, rows and tick boxes a card may carry
 * PURPOSE  a card never shows a button that nobody could tell apart, nor half of a list
 * SCOPE    sanitizeActions drops bad entries; sanitizeRows and sanitizeToggles take all or nothing
 */
import type { CardAction, CardRow, CardToggle } from "#bridge/types/say.ts";
import { ACTION_ID_RE, LIMITS, ROW_ICON_RE, TOGGLE_ID_RE } from "./limits.ts";
import { collapse, cut } from "./words.ts";

export function sanitizeActions(list: unknown): CardAction[] {
  const actions: CardAction[] = [];
  for (const entry of listOf(list)) {
    if (actions.length === LIMITS.actions) break;
    const id = cut(field(entry, "id"), LIMITS.idLen).trim();
    const label = collapse(cut(field(entry, "label"), LIMITS.labelLen));
    if (!ACTION_ID_RE.test(id) || !label || actions.some((action) => action.id === id)) continue;
    actions.push({ id, label, ...(field(entry, "tone") === "danger" ? { tone: "danger" } : {}) });
  }
  return actions;
}

export function sanitizeRows(list: unknown): CardRow[] | null {
  return allOf(list, LIMITS.rows, (entry) => {
    const [icon, text] = [field(entry, "icon"), field(entry, "text")];
    if (typeof icon !== "string" || !ROW_ICON_RE.test(icon)) return null;
    return typeof text === "string" && text.length <= LIMITS.rowText ? { icon, text } : null;
  });
}

/** `actions`: the card's answers, whose ids a tick box may not share. */
export function sanitizeToggles(
  list: unknown,
  actions: readonly CardAction[],
): CardToggle[] | null {
  const taken = new Set(actions.map(({ id }) => id));
  return allOf(list, LIMITS.toggles, (entry) => {
    const [id, raw, on = false] = [field(entry, "id"), field(entry, "label"), field(entry, "on")];
    if (typeof id !== "string" || !TOGGLE_ID_RE.test(id) || taken.has(id)) return null;
    if (typeof raw !== "string" || raw.length > LIMITS.toggleLabel) return null;
    const label = collapse(raw);
    if (!label || typeof on !== "boolean") return null;
    taken.add(id);
    return { id, label, on };
  });
}

/** One bad entry, or one too many, and there is no list. */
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
