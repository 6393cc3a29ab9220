/**
 * NAME     clean-answer: rebuilds the input helper's answers field by field
 * PURPOSE  Callers compare window numbers and names without checking them again.
 * SCOPE    normalizeProbe, listWindows, TITLE_MAX; pure
 */
import { isPositiveCount, isRecord, type UnknownRecord } from "#main/shared/values.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { okBox, type Box } from "#page/lib/common/geometry.ts";
import type { ListedWindow, WindowUnderPoint } from "./types.ts";

const OWNER_MAX = 80;
const ROLE_MAX = 40;
/** A longer title is cut. */
export const TITLE_MAX = 80;

export function normalizeProbe(answer: UnknownRecord): WindowUnderPoint {
  const { role, subrole, menu, windowId } = answer;
  // A menu without a positive pid is dropped whole.
  const item = isRecord(menu) && isPositiveCount(menu["pid"]) ? menu : null;
  return {
    pid: wholeOr(answer["pid"], 0),
    owner: textOf(answer["owner"], OWNER_MAX),
    layer: wholeOr(answer["layer"], -1),
    windowId: isWhole(windowId) ? windowId : null,
    bounds: readBox(answer["bounds"]),
    ...(typeof role === "string" && { role: textOf(role, ROLE_MAX) }),
    ...(typeof subrole === "string" && { subrole: textOf(subrole, ROLE_MAX) }),
    ...(item && {
      menu: {
        pid: wholeOr(item["pid"], 0),
        role: textOf(item["role"], ROLE_MAX),
        title: textOf(item["title"], TITLE_MAX),
      },
    }),
  };
}

/** Keeps the order, which is front to back. */
export function listWindows(windows: readonly unknown[]): ListedWindow[] {
  // An entry without a whole id or a usable box is dropped, as nothing could be compared with it.
  // One that lacks only a pid or layer stays, with 0 or -1.
  return windows.filter(isRecord).flatMap((window) => {
    const { id } = window;
    const bounds = readBox(window["bounds"]);
    if (!isWhole(id) || !bounds) return [];
    const pid = wholeOr(window["pid"], 0);
    const layer = wholeOr(window["layer"], -1);
    return { id, pid, layer, bounds, owner: textOf(window["owner"], OWNER_MAX) };
  });
}

/**
 * Nothing is converted: "7", 1.5 and NaN fail, while 0 and negative numbers pass.
 */
export const isWhole = (value: unknown): value is number => Number.isSafeInteger(value);

const wholeOr = (value: unknown, otherwise: number) => (isWhole(value) ? value : otherwise);

const textOf = (value: unknown, max: number) =>
  typeof value === "string" ? cutText(value, max) : "";

/**
 * Copies just the four numbers, so other fields of the helper's box go no further.
 */
function readBox(value: unknown): Box | null {
  if (!isRecord(value) || !okBox(value)) return null;
  const { x, y, w, h } = value;
  return { x, y, w, h };
}
