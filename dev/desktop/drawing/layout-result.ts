/**
 * NAME     layout-result: the output of layout: paint commands, elements and words
 * PURPOSE  The picture and the accessibility reads come from the same boxes, so they cannot disagree.
 * SCOPE    LayoutResult and its parts, the theme colours, addElement and writeText.
 */
import type { BoxRole, Point, Rect, Tone, ToneName } from "../scene.ts";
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
  | {
      is: "text";
      at: Point;
      width: number;
      text: string;
      type: TextStyleName;
      ink: string;
      /** Parts in other colours, in order. */
      inks?: readonly PaintedInk[] | undefined;
    }
  | { is: "svg"; at: Rect; svg: string; radius?: number | undefined }
  | { is: "clip"; at: Rect; radius?: number | undefined; paint: Paint[] };

export interface PaintedInk {
  start: number;
  end: number;
  ink: string;
}

export type ElementKind =
  | BoxRole
  | "window"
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
  | "terminal"
  | "menu-bar"
  | "menu-title"
  | "menu"
  | "menu-item";

const usable = new Set<ElementKind>([
  "tab",
  "link",
  "button",
  "check",
  "radio",
  "switch",
  "pick",
  "field",
  "document",
  "terminal",
  "row",
  "menu-title",
  "menu-item",
]);

/** True for an element that a person can click or type in. */
export const isUsable = ({ kind }: Pick<Element, "kind">) => usable.has(kind);

/** A platform-neutral element. The helpers convert it to their system's format. */
export interface Element {
  /** The node's id, or a menu item's path. */
  id: string;
  kind: ElementKind;
  name: string;
  value: string;
  help: string;
  at: Rect;
  /** The parent's index in the list, or -1. */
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
  /** The bounds of the glyphs, without line spacing. */
  at: Rect;
  window: string;
}

export interface LayoutResult {
  paint: Paint[];
  elements: Element[];
  words: Word[];
  /** The scrollable boxes, and how far each can scroll. */
  scrolls: { id: string; at: Rect; most: number }[];
  carets: Rect[];
}

/** Adds an element that can be used and has no special state, unless `more` says otherwise. Returns its index. */
export function addElement(
  layout: LayoutResult,
  {
    id,
    kind,
    name,
    at,
    parent,
    window,
  }: Pick<Element, "id" | "kind" | "name" | "at" | "parent" | "window">,
  more: Partial<Element>,
): number {
  const element: Element = {
    id,
    kind,
    name,
    value: "",
    help: "",
    at,
    parent,
    window,
    enabled: true,
    focused: false,
    selected: false,
    secure: false,
    search: false,
    keys: "",
  };
  // Spreading into a new object takes ten times as long, and each redraw adds hundreds of elements.
  return layout.elements.push(Object.assign(element, more)) - 1;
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

export function intersect(a: Rect, b: Rect): Rect | null {
  const x = Math.max(a.x, b.x);
  const y = Math.max(a.y, b.y);
  const width = Math.min(a.x + a.width, b.x + b.width) - x;
  const height = Math.min(a.y + a.height, b.y + b.height) - y;
  return width > 0 && height > 0 ? { x, y, width, height } : null;
}

/** Adds one line of text and a box for each word. Words outside `clip` are not recorded. */
export function writeText(
  layout: LayoutResult,
  line: {
    text: string;
    type: TextStyleName;
    ink: string;
    inks?: readonly PaintedInk[];
    at: Point;
    window: string;
    clip: Rect;
  },
): void {
  const { text, type, at } = line;
  if (!text.trim()) return;
  const x = stops(text, type);
  const { ink, inks } = line;
  layout.paint.push({ is: "text", at, width: x.at(-1) ?? 0, text, type, ink, inks });
  const room = textStyles[type].size * 0.03; // the side bearing of a letter
  for (const match of text.matchAll(/\S+/g)) {
    const from = at.x + (x[match.index] ?? 0) + room;
    const to = at.x + (x[match.index + match[0].length] ?? 0) - room;
    const { top, bottom } = inkSpan(match[0], type);
    const box = { x: from, y: at.y + top, width: to - from, height: bottom - top };
    const seen = intersect(box, line.clip);
    if (seen && seen.height > box.height / 2)
      layout.words.push({ text: match[0], at: box, window: line.window });
  }
}
