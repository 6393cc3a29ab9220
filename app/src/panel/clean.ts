/**
 * NAME     clean: validates the steps, pills and card in a command to the panel
 * PURPOSE  The page receives only what it can show.
 * SCOPE    Exports cleanSteps, cleanPills, cleanCard and cut, for the transport.
 */
import type { PanelNotice, Pill, TapeStep } from "#bridge/types/panel.ts";
import { STEP_STATUSES } from "#main/notch/notch-helper/protocol.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";
import { CARD_DETAIL_MAX, CARD_ROWS_MAX, CARD_TEXT_MAX } from "#page/lib/moxel/say-card/limits.ts";
import { ID_FORM, LABEL_MAX, PILLS_MAX, STEPS_MAX, TEXT_LINE_MAX } from "./limits.ts";

const CARD_DEFAULT_MS = 12_000;
const SHORT_MAX = 16;

export function cleanSteps(list: unknown): TapeStep[] {
  return records(list, STEPS_MAX).map(({ label, status }) => ({
    label: cut(label, TEXT_LINE_MAX),
    status: STEP_STATUSES.find((known) => known === status) ?? "pending",
  }));
}

/** Malformed pills are dropped and do not count towards the limit. */
export function cleanPills(list: unknown): Pill[] {
  const pills = records(list).flatMap(({ id, label, symbol }) =>
    typeof id === "string" && ID_FORM.test(id) && typeof label === "string"
      ? [{ id, label: cut(label, LABEL_MAX), symbol: cut(symbol, LABEL_MAX) }]
      : [],
  );
  return pills.slice(0, PILLS_MAX);
}

/** Returns null for a card that asks a question, which the panel never shows. */
export function cleanCard(card: unknown): PanelNotice | null {
  if (!isRecord(card)) return null;
  const { text, kind, detail, timeoutMs } = card;
  if (records(card["actions"]).some(({ id, label }) => cut(id, 1) && cut(label, 1))) return null;
  const rows = records(card["rows"], CARD_ROWS_MAX).flatMap((row) =>
    typeof row["text"] === "string"
      ? [{ icon: cut(row["icon"], SHORT_MAX), text: cut(row["text"], TEXT_LINE_MAX) }]
      : [],
  );
  const hasTime = typeof timeoutMs === "number" && Number.isFinite(timeoutMs) && timeoutMs >= 0;
  const fullWords = cut(detail, CARD_DETAIL_MAX);
  return {
    text: cut(text, CARD_TEXT_MAX),
    actions: [],
    kind: cut(kind, SHORT_MAX) || "info",
    ...(rows.length > 0 && { rows }),
    ...(fullWords.trim() && { detail: fullWords }),
    timeoutMs: card["stays"] === true ? 0 : hasTime ? timeoutMs : CARD_DEFAULT_MS,
  };
}

function records(list: unknown, max = Infinity): UnknownRecord[] {
  return Array.isArray(list) ? list.slice(0, max).map((it) => (isRecord(it) ? it : {})) : [];
}

/** Returns "" for anything but a string. */
export function cut(value: unknown, max: number): string {
  return typeof value === "string" ? cutText(value, max) : "";
}
