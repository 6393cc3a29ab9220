/**
 * NAME     clicked-note: names the element that a click landed on
 * PURPOSE  The model learns at once that a click hit the wrong control.
 * SCOPE    clickedNote; the roles and the size limit that the scene evidence also uses; pure
 */
import type { AxElement } from "#main/agents/gates/cu-action-tier/index.ts";
import { type Box, boxArea, okBox } from "#page/lib/common/geometry.ts";
import { cutText } from "#page/lib/common/cut-text.ts";

const CLICK_MEMBERS: ReadonlySet<string> = new Set([
  "left_click",
  "right_click",
  "middle_click",
  "double_click",
  "triple_click",
]);

/** Windows, pages and panes, whose names say nothing about the point that was clicked. */
export const CONTAINER_ROLES: ReadonlySet<string> = new Set([
  "AXApplication",
  "AXWindow",
  "AXSheet",
  "AXDrawer",
  "AXWebArea",
  "AXScrollArea",
  "AXSplitGroup",
  "AXLayoutArea",
]);

/** Share of the display. A larger element is an area, not a control. */
export const CLICK_NOTE_MAX_AREA = 0.25;

const LABEL_MAX = 60;

/** Returns an empty text if there is nothing worth naming. */
export function clickedNote(
  member: string,
  element?: AxElement | null,
  display?: Box | null,
): string {
  if (!CLICK_MEMBERS.has(member) || !element || CONTAINER_ROLES.has(element.role ?? "")) return "";
  const label = cleanLabel(element.label ?? "");
  if (label === "" || isArea(element.bounds, display)) return "";
  return `It was on "${label}".`;
}

/** True if the element covers too much of the display to be one control. */
export function isArea(bounds: Box | null | undefined, display: Box | null | undefined): boolean {
  if (!okBox(bounds) || !okBox(display) || boxArea(display) === 0) return false;
  return boxArea(bounds) > CLICK_NOTE_MAX_AREA * boxArea(display);
}

function cleanLabel(label: string): string {
  const line = label
    .replace(/[\p{Cc}\p{Cf}]/gu, "")
    .replace(/[\s"\u201C\u201D]+/gu, " ")
    .trim();
  return cutText(line, LABEL_MAX).trim();
}
