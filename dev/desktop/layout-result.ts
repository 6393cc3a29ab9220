/**
 * NAME     layout-result: what a layout leaves behind: things to paint, elements to read, words to check against
 * PURPOSE  the picture and the reads come from one list of boxes, so they cannot disagree
 * SCOPE    LayoutResult and its parts, the themes' colours, writeText
 */
import type { Point, Rect, Tone, ToneName } from "./scene.ts";
import { inkSpan, stops, textStyles, type TextStyleName } from "./text-metrics.ts";

export type Paint =
  | {
      is: "box";
      at: Rect;
      fill?: string | undefined;
      edge?: string | undefined;
      radius?: number | undefined;
      shadow?: string | undefined;
    }
  | { is: "text"; at: Point; width: number; text: string; type: TextStyleName; ink: string }
  | { is: "svg"; at: Rect; svg: string; radius?: number | undefined }
  | { is: "clip"; at: Rect; radius?: number | undefined; paint: Paint[] };

export type ElementKind =
  | "window"
  | "group"
  | "toolbar"
  | "list"
  | "row"
  | "table"
  | "table-row"
  | "cell"
  | "page"
  | "tabs"
  | "tab"
  | "text"
  | "heading"
  | "link"
  | "image"
  | "button"
  | "check"
  | "radio"
  | "switch"
  | "pick"
  | "field"
  | "document"
  | "menu-bar"
  | "menu-title"
  | "menu"
  | "menu-item";

/** One element as any reader may tell it; the helpers turn it into their system's words. */
export interface Element {
  /** The node's id, or a menu's place. */
  id: string;
  kind: ElementKind;
  name: string;
  value: string;
  help: string;
  at: Rect;
  /** Its place in the list; -1 for none. */
  parent: number;
  window: string;
  enabled: boolean;
  focused: boolean;
  selected: boolean;
  secure: boolean;
  search: boolean;
  keys: string;
}

export interface Word {
  text: string;
  /** The ink itself, without the line's air. */
  at: Rect;
  window: string;
}

export interface LayoutResult {
  paint: Paint[];
  elements: Element[];
  words: Word[];
  /** The boxes whose content can be moved, and by how much at most. */
  scrolls: { id: string; at: Rect; most: number }[];
  carets: Rect[];
}
export const emptyLayout = (): LayoutResult => ({
  paint: [],
  elements: [],
  words: [],
  scrolls: [],
  carets: [],
});

const light: Record<ToneName, string> = {
  ground: "#FFFFFF",
  side: "#F3F4F6",
  control: "#E9EBEE",
  button: "#E9EBEE",
  line: "#E4E6EA",
  edge: "#C9CDD3",
  words: "#2A2D32",
  quiet: "#666C75",
  faint: "#868C95",
  accent: "#4C6780",
  "on-accent": "#FFFFFF",
  select: "#CBDCEB",
};
const dark: Record<ToneName, string> = {
  ground: "#232529",
  side: "#2B2D31",
  control: "#3A3D43",
  button: "#565B64",
  line: "#1B1D20",
  edge: "#4B4F57",
  words: "#E3E5E9",
  quiet: "#B0B5BD",
  faint: "#8F959E",
  accent: "#66809A",
  "on-accent": "#FFFFFF",
  select: "#34434F",
};

export function colour(tone: Tone, isDark: boolean): string {
  return isTone(tone) ? (isDark ? dark : light)[tone] : tone;
}
function isTone(tone: Tone): tone is ToneName {
  return !tone.startsWith("#");
}

export function within(at: Rect, point: Point): boolean {
  return (
    point.x >= at.x && point.y >= at.y && point.x < at.x + at.width && point.y < at.y + at.height
  );
}

export function meet(a: Rect, b: Rect): Rect | null {
  const x = Math.max(a.x, b.x);
  const y = Math.max(a.y, b.y);
  const width = Math.min(a.x + a.width, b.x + b.width) - x;
  const height = Math.min(a.y + a.height, b.y + b.height) - y;
  return width > 0 && height > 0 ? { x, y, width, height } : null;
}

/** One line of text, with a box for each of its words; words outside `clip` are nobody's to see. */
export function writeText(
  layout: LayoutResult,
  line: {
    text: string;
    type: TextStyleName;
    ink: string;
    at: Point;
    window: string;
    clip: Rect;
  },
): void {
  const { text, type, at } = line;
  if (!text.trim()) return;
  const x = stops(text, type);
  layout.paint.push({ is: "text", at, width: x.at(-1) ?? 0, text, type, ink: line.ink });
  const room = textStyles[type].size * 0.03; // the air on each side of a letter
  for (const match of text.matchAll(/\S+/g)) {
    const from = at.x + (x[match.index] ?? 0) + room;
    const to = at.x + (x[match.index + match[0].length] ?? 0) - room;
    const ink = inkSpan(match[0], type);
    const box = { x: from, y: at.y + ink.top, width: to - from, height: ink.bottom - ink.top };
    const seen = meet(box, line.clip);
    if (seen && seen.height > box.height / 2)
      layout.words.push({ text: match[0], at: box, window: line.window });
  }
}
