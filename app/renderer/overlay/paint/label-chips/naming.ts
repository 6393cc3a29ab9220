/**
 * NAME     naming: whether a label reads as naming its own line
 * PURPOSE  In a list, a label that is nearer another line than its own names the wrong one.
 * SCOPE    Exports pillOf and namesOwnLine. Pure; native pixels.
 */
import { type Box, boxCenter, growBox } from "#page/lib/common/geometry.ts";
import { apartOf } from "#page/lib/moxel/ink/ink-fit/index.ts";

export interface LineMetrics {
  k: number;
  lineH: number;
  /** The page's horizontal surface edges; null until they are read. */
  edges: readonly Box[] | null;
}

/** Returns the face that a word sits on, such as its button. */
export function pillOf(word: Box, { k, lineH, edges }: LineMetrics): Box {
  if (!edges) return word.h <= 1.3 * lineH ? growBox(word, 0, lineH / 2) : word;
  const bottom = word.y + word.h;
  const across = edges.filter((edge) => sharesColumn(edge, word));
  const over = across.filter(({ y, h }) => y + h <= word.y + k && y >= word.y - lineH);
  const under = across.filter(({ y }) => y >= bottom - k && y <= bottom + lineH);
  if (over.length === 0 || under.length === 0) return word;
  const top = Math.min(word.y, ...over.map(({ y }) => y));
  return { ...word, y: top, h: Math.max(bottom, ...under.map(({ y, h }) => y + h)) - top };
}

export interface Lines {
  lineH: number;
  /** What the label names. */
  own: readonly Box[];
  /** The other lines nearby, each with its pill. */
  rivals: readonly { line: Box; face: Box }[];
}

export function namesOwnLine(chip: Box, { lineH, own, rivals }: Lines): boolean {
  const half = lineH / 2;
  const ownGap = Math.min(...own.map((line) => apartOf(chip, line)));
  const isClear = (gap: number) => ownGap < gap && gap >= half;
  const isOnOwnRow = own.some((line) => isLevel(chip, line));
  return rivals.every(({ line, face }) => {
    if (isLevel(chip, line)) return isClear(apartOf(chip, line));
    if (!sharesColumn(chip, line)) return true;
    return isOnOwnRow ? apartOf(chip, face) >= half : isClear(apartOf(chip, face));
  });
}

/** True if the middle of either lies within the height of the other. */
export function isLevel(a: Box, b: Box): boolean {
  return Math.abs(boxCenter(a).y - boxCenter(b).y) < Math.max(a.h, b.h) / 2;
}

function sharesColumn(a: Box, b: Box): boolean {
  return a.x < b.x + b.w && b.x < a.x + a.w;
}
