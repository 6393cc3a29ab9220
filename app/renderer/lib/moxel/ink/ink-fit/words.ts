/**
 * NAME     words: which of the page's words read together
 * PURPOSE  A mark is about a line or a paragraph, never about half of one and half of the next.
 * SCOPE    the line height, groups of words, and the words around a box
 */
import { growBox, okBox, overlapArea, type Box } from "#page/lib/common/geometry.ts";
import { median } from "#page/lib/common/numbers.ts";

export function usableWords(words: readonly Box[]): Box[] {
  return words.filter((word) => okBox(word));
}

/** The tallest a line of words can be, in points: a taller box is a figure. */
export const LINE_MAX_PT = 60;

export function lineHeight(words: readonly Box[], k: number): number {
  const heights = words.filter(({ h }) => h <= LINE_MAX_PT * k).map(({ h }) => h);
  return Math.max(6 * k, median(heights));
}

/** Not a block of several lines. */
export function isOneLine({ h }: Box, lineH: number): boolean {
  return h <= 1.8 * lineH;
}

function sharesColumn(a: Box, b: Box): boolean {
  return a.x < b.x + b.w && b.x < a.x + a.w;
}

/** The middle of the one lies within the height of the other. */
export function sharesLine(a: Box, b: Box): boolean {
  const middle = a.y + a.h / 2;
  return middle > b.y && middle < b.y + b.h;
}

/** Neighbours on one line, or one line and the next. */
export function together(a: Box, b: Box, lineH: number): boolean {
  const down = Math.max(a.y, b.y) - Math.min(a.y + a.h, b.y + b.h);
  const across = Math.max(a.x, b.x) - Math.min(a.x + a.w, b.x + b.w);
  return down < 0 ? across <= 2 * lineH : down <= 0.9 * lineH && across < 0;
}

/** Each group as its members' places in the list. */
function groupsOf(boxes: readonly Box[], lineH: number): number[][] {
  const free = new Set(boxes.keys());
  const groups: number[][] = [];
  for (const start of boxes.keys()) {
    if (!free.delete(start)) continue;
    const group = [start];
    for (const member of group) {
      const box = boxes[member];
      for (const other of free) {
        const candidate = boxes[other];
        if (!box || !candidate || !together(box, candidate, lineH)) continue;
        free.delete(other);
        group.push(other);
      }
    }
    groups.push(group.toSorted((a, b) => a - b));
  }
  return groups;
}

/** The group of most weight, the first on a tie. */
export function heaviestGroup(
  boxes: readonly Box[],
  lineH: number,
  weight: (box: Box) => number,
): Box[] {
  let [heaviest, most]: [Box[], number] = [[], -1];
  for (const group of groupsOf(boxes, lineH)) {
    const members = group.flatMap((i) => boxes[i] ?? []);
    const total = members.reduce((sum, box) => sum + weight(box), 0);
    if (total > most) [heaviest, most] = [members, total];
  }
  return heaviest;
}

/** The words that lie at least half inside the box grown by `by`. */
export function wordsIn(words: readonly Box[], box: Box, by: number): Set<Box> {
  const around = growBox(box, by);
  return new Set(words.filter((word) => isInside(word, around)));
}

function isInside(word: Box, box: Box): boolean {
  const area = word.w * word.h;
  return area > 0 && overlapArea(word, box) >= 0.5 * area;
}

/** How far the lines above and below leave the box free: the foot of the one, the head of the other. */
export function linesRound(box: Box, words: readonly Box[]): { top: number; bot: number } {
  let [top, bot] = [-Infinity, Infinity];
  for (const word of words) {
    if (!sharesColumn(word, box)) continue;
    const foot = word.y + word.h;
    if (foot <= box.y + 1) top = Math.max(top, foot);
    else if (word.y >= box.y + box.h - 1) bot = Math.min(bot, word.y);
  }
  return { top, bot };
}
