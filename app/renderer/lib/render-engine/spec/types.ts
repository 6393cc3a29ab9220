/**
 * NAME     types: a render spec as the export engine holds it
 * PURPOSE  The reader fills every default, so that no later module tests for an absent field.
 * NOTES    Frames count from 0 at the movie's rate, and an `end` is exclusive.
 */
import type { Point } from "#page/lib/common/geometry.ts";

export interface Span {
  start: number;
  end: number;
}

/** Fractions from 0 to 1. */
export interface Colour {
  r: number;
  g: number;
  b: number;
  a: number;
}

export interface Stroke {
  color: Colour;
  pct: number;
}

export interface RenderSpec {
  version: number;
  output: Output;
  rate: { num: number; den: number };
  duration: number;
  media: Media[];
  /** The spine: gapless, from frame 0 to `duration`. */
  video: SpineClip[];
  transitions: Transition[];
  overlays: Cutaway[];
  audio: SoundClip[];
  music: Music | null;
  fades: { inFrames: number; outFrames: number } | null;
  captions: { cues: Cue[]; look: CaptionLook } | null;
  titles: Title[];
  logo: Logo | null;
  lut: { media: string; strength: number } | null;
  chapters: { start: number; name: string }[];
  loudness: { lufs: number; truePeakDB: number } | null;
}

export interface Output {
  file: string;
  container: "mp4" | "mov";
  codec: "h264" | "hevc";
  width: number;
  height: number;
  /** Bits a second, or null for the automatic rate. */
  bitrate: number | null;
  audio: { sampleRate: number; channels: number; kbps: number };
  captions: "burned" | "sidecar" | "none";
}

export interface Media {
  id: string;
  kind: "video" | "audio" | "image" | "lut" | "loop";
}

export interface SpineClip {
  media: string;
  seq: Span;
  src: Span;
  zoom: Zoom | null;
  layout: Layout | null;
}

export interface ZoomKey {
  frame: number;
  scale: number;
  linear: boolean;
  anchor: Point | null;
}

export interface Zoom {
  keys: ZoomKey[];
  anchor: Point | null;
  constant: number | null;
}

export interface Layout {
  crop: { x: number; y: number; w: number; h: number };
  fit: "fill" | "fit";
}

export interface Transition {
  at: number;
  /** Any kind but a dissolve dips through black. */
  kind: "dissolve" | "black";
  frames: number;
}

export type Place = { kind: "full" } | { kind: "pip"; x: number; y: number; scale: number };

export interface Cutaway {
  media: string;
  seq: Span;
  src: Span;
  place: Place;
}

export interface SoundClip {
  media: string;
  seq: Span;
  src: Span;
  gainDB: number;
  fadeInSamples: number;
  fadeOutSamples: number;
}

export interface Music {
  /** Empty for silence. */
  media: string;
  seq: Span;
  gainDB: number;
  fadeInFrames: number;
  fadeOutFrames: number;
  duck: { seq: Span; rampFrames: number; db: number }[];
}

export interface Cue {
  seq: Span;
  text: string;
  words: { seq: Span; text: string }[];
}

export type Motion = "pop" | "bounce" | "rise" | "fade";

export interface CaptionLook {
  font: string;
  face: string;
  sizePct: number;
  color: Colour;
  place: { edge: "bottom" | "top" | "middle"; pct: number };
  stroke: Stroke | null;
  box: Colour | null;
  shadow: Colour | null;
  glow: Colour | null;
  uppercase: boolean;
  safeSide: number;
  highlight: Colour | null;
  animate: "highlight" | "fill" | "scale" | "fade" | null;
  motion: Motion | null;
  lines: number;
  typed: boolean;
  hotBox: boolean;
  lineHeight: number;
}

export interface Title {
  seq: Span;
  text: string;
  sub: string | null;
  style: TitleStyle;
}

export interface TitleStyle {
  font: string;
  face: string;
  sizePct: number;
  color: Colour;
  place: Point;
  plate: Colour | null;
  align: "center" | "left";
  stroke: Stroke | null;
  shadow: Colour | null;
  motion: Motion | null;
  /** Null for 0.72 of `sizePct`. */
  subSizePct: number | null;
  lineHeight: number;
}

export interface Logo {
  media: string;
  corner: "top-left" | "top-right" | "bottom-left" | "bottom-right";
  widthPct: number;
  opacity: number;
}
