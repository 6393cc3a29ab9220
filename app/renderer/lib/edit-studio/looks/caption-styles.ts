/**
 * NAME     caption-styles: the caption looks, and what a user may change of one
 * PURPOSE  The gallery, the preview and the video engine draw a look from one table.
 * SCOPE    CAPTION_STYLES, resolveStyle, POSITIONS, REVEALS, SPEAKER_COLOURS, isColour
 * NOTES    Every look has every field, null for none: a change of a field that a look lacks is ignored.
 */
import { ANIMATIONS, MOTIONS } from "#page/lib/render-engine/spec/looks.ts";

export const POSITIONS = ["top", "middle", "lower", "bottom"] as const;
/** How many words a caption takes: whole lines, a few words or a single one. */
const PROFILES = ["lines", "phrase", "word"] as const;
/** "typed": each word stays hidden until it is said. */
export const REVEALS = ["typed"] as const;
/** In the order in which the voices are first heard. */
export const SPEAKER_COLOURS = ["#FFFFFF", "#FFD60A", "#63F0E1", "#FFA98F", "#C9B6FF"] as const;

export interface CaptionStyle {
  font: string;
  face: string;
  /** Per cent of the frame's height. */
  sizePct: number;
  color: string | null;
  stroke: string | null;
  /** The outline's width: a tenth of the type's size for each 1. The letters cover its inner half. */
  strokePct: number;
  /** Behind the whole block. */
  background: string | null;
  /** Colour of the word being said. */
  highlight: string | null;
  /** The word being said stands in a box of the `highlight` colour. */
  hotBox: boolean;
  shadow: string | null;
  /** Wins over the shadow. */
  glow: string | null;
  position: (typeof POSITIONS)[number];
  profile: (typeof PROFILES)[number];
  uppercase: boolean;
  /** Each speaker's captions take their own colour. */
  speakers: boolean;
  /** How a word is lit as it is said. */
  animate: (typeof ANIMATIONS)[number] | null;
  /** How a caption comes in. */
  motion: (typeof MOTIONS)[number] | null;
  reveal: (typeof REVEALS)[number] | null;
  /** Null for the look's own breaking. */
  lines: 1 | 2 | null;
}

const BASE: CaptionStyle = {
  font: "Avenir Next",
  face: "Demi Bold",
  sizePct: 5,
  color: "#FFFFFF",
  stroke: null,
  strokePct: 0,
  background: null,
  highlight: null,
  hotBox: false,
  shadow: null,
  glow: null,
  position: "bottom",
  profile: "lines",
  uppercase: false,
  speakers: false,
  animate: null,
  motion: null,
  reveal: null,
  lines: null,
};

/** A thin edge, so that white words can be read on white. */
const SOFT: Partial<CaptionStyle> = { stroke: "#000000CC", strokePct: 1, shadow: "#000000B3" };
/** Big words, a few at a time. */
const LOUD: Partial<CaptionStyle> = {
  face: "Heavy",
  sizePct: 6.5,
  stroke: "#000000",
  strokePct: 1.8,
  position: "lower",
  profile: "phrase",
};
const LIT: Partial<CaptionStyle> = { highlight: "#FFD60A", animate: "highlight" };

const LOOKS: Readonly<Record<string, Partial<CaptionStyle>>> = {
  clean: { ...SOFT, face: "Bold" },
  "bold-highlight": { ...LOUD, ...LIT },
  boxed: { face: "Medium", sizePct: 4.6, background: "#141413D9" },
  subtitle: { ...SOFT, font: "Helvetica Neue", face: "Medium", sizePct: 4.4 },
  "bold-pop": {
    ...LOUD,
    ...LIT,
    font: "Futura",
    face: "Bold",
    highlight: "#63F0E1",
    uppercase: true,
    motion: "pop",
  },
  karaoke: { ...LOUD, face: "Bold", sizePct: 6, highlight: "#63F0E1", animate: "fill" },
  minimal: { ...SOFT, sizePct: 4, strokePct: 0.8 },
  podcast: { face: "Bold", sizePct: 5.4, background: "#000000A6", speakers: true },
  news: { font: "Helvetica Neue", face: "Bold", sizePct: 4.4, background: "#12305CF2" },
  neon: { ...LOUD, face: "Bold", sizePct: 6, stroke: "#5A12C9", strokePct: 1, glow: "#8A2BFF" },
  outline: { ...LOUD, font: "Futura", face: "Bold", sizePct: 6, strokePct: 2.6 },
  "classic-yellow": {
    font: "Helvetica Neue",
    face: "Bold",
    color: "#FFE600",
    stroke: "#000000",
    strokePct: 1.2,
  },
  headline: {
    ...LOUD,
    font: "Futura",
    face: "Bold",
    sizePct: 8,
    strokePct: 1.2,
    position: "middle",
    uppercase: true,
  },
  "word-box": { ...LOUD, ...LIT, sizePct: 6, highlight: "#6B45C6", hotBox: true },
  bounce: { ...LOUD, motion: "bounce" },
  rise: { ...SOFT, face: "Bold", sizePct: 5.4, motion: "rise" },
  "soft-fade": { ...SOFT, sizePct: 5.2, motion: "fade" },
  "type-on": {
    font: "Helvetica Neue",
    face: "Medium",
    sizePct: 5,
    background: "#141413D9",
    reveal: "typed",
  },
  stacked: { ...LOUD, ...LIT, font: "Futura", face: "Bold", sizePct: 7, uppercase: true, lines: 2 },
};

const DEFAULT_LOOK = "clean";

/** By name, in the gallery's order. */
export const CAPTION_STYLES: ReadonlyMap<string, Readonly<CaptionStyle>> = new Map(
  Object.entries(LOOKS).map(([name, look]) => [name, Object.freeze({ ...BASE, ...look })]),
);

export interface ResolvedStyle extends CaptionStyle {
  name: string;
  /** The user chose the size. */
  userSize: boolean;
}

type Rule = (value: unknown) => boolean;

const isFlag: Rule = (value) => typeof value === "boolean";
const isName: Rule = (value) =>
  typeof value === "string" && value.trim() !== "" && value.length <= 64;
const isWithin =
  (min: number, max: number): Rule =>
  (value) =>
    typeof value === "number" && value >= min && value <= max;
const isOneOf =
  (...values: readonly unknown[]): Rule =>
  (value) =>
    values.includes(value);
const isColourOrNull: Rule = (value) => value === null || isColour(value);

const RULES: Readonly<Record<keyof CaptionStyle, Rule>> = {
  font: isName,
  face: isName,
  sizePct: isWithin(1, 15),
  color: isColourOrNull,
  stroke: isColourOrNull,
  strokePct: isWithin(0, 3),
  background: isColourOrNull,
  highlight: isColourOrNull,
  hotBox: isFlag,
  shadow: isColourOrNull,
  glow: isColourOrNull,
  position: isOneOf(...POSITIONS),
  profile: isOneOf(...PROFILES),
  uppercase: isFlag,
  speakers: isFlag,
  animate: isOneOf(...ANIMATIONS, null),
  motion: isOneOf(...MOTIONS, null),
  reveal: isOneOf(...REVEALS, null),
  lines: isOneOf(1, 2, null),
};
const FIELDS: ReadonlyMap<string, Rule> = new Map(Object.entries(RULES));

/** #RRGGBB or #RRGGBBAA */
export function isColour(value: unknown): value is string {
  return typeof value === "string" && /^#(?:[0-9a-f]{6}|[0-9a-f]{8})$/i.test(value);
}

/**
 * Lays the user's changes over a look; an unknown name gives the look "clean". A change that the look
 * can't take is named in `ignored`, and never mended.
 */
export function resolveStyle(
  name: string,
  overrides: object = {},
): { style: ResolvedStyle; ignored: string[] } {
  const known = CAPTION_STYLES.has(name) ? name : DEFAULT_LOOK;
  const style = { ...BASE, ...CAPTION_STYLES.get(known), name: known, userSize: false };
  const ignored: string[] = [];
  for (const [field, value] of Object.entries(overrides)) {
    if (FIELDS.get(field)?.(value)) Object.assign(style, { [field]: value });
    else ignored.push(field);
  }
  style.userSize = Object.hasOwn(overrides, "sizePct") && !ignored.includes("sizePct");
  return { style, ignored };
}
