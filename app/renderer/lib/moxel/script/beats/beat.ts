/**
 * NAME     beat: the drawing script's records
 * PURPOSE  The reply parser, the talk engine and the overlays share these types.
 * SCOPE    Beat and its kinds, BeatScene, the colour words, shape kinds and intents a script may use
 * NOTES    Coordinates are pixels of the screenshot that the model saw, until the main process
 *          converts them to native pixels.
 */

export type Point = readonly [x: number, y: number];

/** What a SHAPE line may name. */
export const WRITTEN_SHAPES = [
  "circle",
  "ellipse",
  "rect",
  "polygon",
  "line",
  "path",
  "curve",
  "arrow",
] as const;

/** "sketch" comes from a SKETCH line; the last three are made by the mark kit alone. */
export type ShapeKind = (typeof WRITTEN_SHAPES)[number] | "sketch" | "dot" | "spot" | "group";

/** The names a beat's colour may have; the overlay gives each one of Moxel's inks. */
export const COLOR_WORDS = [
  "turquoise",
  "teal",
  "cyan",
  "green",
  "coral",
  "red",
  "orange",
  "pink",
  "yellow",
  "gold",
  "amber",
  "purple",
  "violet",
  "blue",
  "white",
  "cream",
  "grey",
  "gray",
  "ink",
  "black",
  "magenta",
  "rose",
  "salmon",
  "peach",
  "crimson",
  "maroon",
  "brown",
  "beige",
  "olive",
  "lime",
  "mint",
  "navy",
  "indigo",
  "lavender",
  "silver",
] as const;
export type ColorWord = (typeof COLOR_WORDS)[number];

export const EDGES = ["left", "right", "top", "bottom"] as const;
export type Edge = (typeof EDGES)[number];

/** Why an element is shown; the mark is chosen by it. */
export const INTENTS = ["find", "step", "read", "warn", "confirm", "focus"] as const;
export type Intent = (typeof INTENTS)[number];

export interface ShapeBeat {
  kind: "shape";
  shape: ShapeKind;
  /**
   * circle: centre, a point on the rim. ellipse: centre, [rx, ry]. rect, sketch: two opposite corners.
   * polygon: its corners. line: two ends. path: its points. curve: start, then two controls and an end a segment.
   * arrow: tail, tip. A constructed square: base start, the two far corners, base end.
   */
  coords: readonly Point[];
  label: string;
  color?: ColorWord;
  /** A square standing on a base, its first point to its last. */
  square?: true;
  /** A sketch's path data, on a square of 100 by 100 units. */
  d?: string;
  /** Turned away from the figure it stands on. */
  __outward?: true;
  /** Turned to the page's clear side. */
  __clearSide?: true;
}

export interface TextBeat {
  kind: "text";
  /** The left end of the first baseline. */
  x: number;
  y: number;
  text: string;
  color?: ColorWord;
}

export interface NarrateBeat {
  kind: "narrate";
  text: string;
  lang?: string;
}

export interface MsgBeat {
  kind: "msg";
  text: string;
}

export interface TargetBeat {
  kind: "target";
  token: string;
  label: string;
  /** The kind of mark asked for by name. */
  mark?: string;
  edge?: Edge;
  step?: number;
  intent?: Intent;
}

export interface StepBeat {
  kind: "step";
  /** The title of the scene it opens, or empty. */
  text: string;
}

export interface CopyBeat {
  kind: "copy";
  coords: readonly [Point, Point];
}

export interface LangBeat {
  kind: "lang";
  lang: string;
}

export type PointBeat =
  | { kind: "point"; x: number; y: number; label: string }
  /** Points at nothing. */
  | { kind: "point"; none: true }
  /** Points at whatever the step's target was grounded to. */
  | { kind: "point"; anchor: "target"; label: string };

export type Beat =
  | ShapeBeat
  | TextBeat
  | NarrateBeat
  | MsgBeat
  | TargetBeat
  | StepBeat
  | CopyBeat
  | LangBeat
  | PointBeat;

export interface BeatScene {
  title: string;
  beats: Exclude<Beat, StepBeat>[];
}
