/**
 * NAME     typing-only: recognises steps that only enter text, and the suggestion lists that appear meanwhile
 * PURPOSE  In the window list a suggestion list looks like a sheet. Letters bypass it, but Return would pick from it.
 * SCOPE    Exports typingOnly and suggestionList.
 */
import { gateSpec } from "#main/agents/cua/key-parser.ts";
import { boxArea, boxesOverlap, type Box, type Point } from "#page/lib/common/geometry.ts";
import type { AxSheetRead } from "./ax-sheets.ts";
import { isFiniteRect, isInside, isNear } from "../rects.ts";

/** The step about to run. */
export interface SurfaceAct {
  /** the verb, or the model's own name for the action */
  readonly member?: string | undefined;
  readonly text?: string | undefined;
  readonly keys?: string | undefined;
  /** where it clicks */
  readonly dip?: Point | null | undefined;
}

export function typingOnly(act: SurfaceAct | null | undefined): boolean {
  if (act?.member === "key") return typingKey(act.keys);
  // Excludes Return, Tab and similar control characters.
  return act?.member === "type" && /^[^\p{Cc}\u2028\u2029]+$/u.test(act.text ?? "");
}

const TYPING_KEY_RE =
  /^(?:shift\+)?(?:[a-z0-9]|space|comma|period|slash|minus|plus|equal|semicolon|apostrophe|bracketleft|bracketright|backslash|grave|numbersign|hash|exclam)$|^(?:alt\+)?(?:delete|forwarddelete|backspace)$/u;

function typingKey(keys: unknown): boolean {
  return TYPING_KEY_RE.test(gateSpec(keys) ?? "");
}

const LIST_MAX_H = 520;
/** In points: how far the list may overlap the field, and how far from it the list may start. */
const LIST_INTO = 10;
const LIST_GAP = 14;
const LIST_EDGE = 28;

/** Is the window a list that the target shows beside the plain field being typed in? */
export function suggestionList(
  window: { readonly bounds: Box },
  ax: AxSheetRead | null | undefined,
): boolean {
  const list = window.bounds;
  const field = ax?.ok ? ax.field : undefined;
  if (!ax?.ok || !isFiniteRect(field) || !isFiniteRect(list)) return false;
  if (list.w <= 0 || list.h <= 0 || list.h > LIST_MAX_H) return false;

  const below = list.y - (field.y + field.h);
  const above = field.y - (list.y + list.h);
  const isBeside = [below, above].some((gap) => gap >= -LIST_INTO && gap <= LIST_GAP);
  const isAligned =
    isNear(list.x, field.x, LIST_EDGE) || isNear(list.x + list.w, field.x + field.w, LIST_EDGE);
  if (!isBeside || !isAligned) return false;
  const isKept =
    ax.keptWin?.some((kept) => boxesOverlap(kept, list) && boxArea(kept) <= 2 * boxArea(list)) ||
    ax.keptAt?.some((kept) => isInside(kept, list));
  return !isKept;
}
