/**
 * NAME     render-spec-wire: the JSON form of a render spec
 * PURPOSE  The gateway's video engine writes it, both exporters and the Edit Studio read it.
 * SCOPE    Types only, and the versions. The export engine's reader checks every field.
 * NOTES    Readers refuse unknown keys, so a new field needs a new version. Frames count from 0 at
 *          the movie's own rate, and an `end` is exclusive.
 */

/** 1: the base form. 2: music from a bed of loops. 3: a loudness target. */
export type RenderSpecVersion = 1 | 2 | 3;

export interface RenderSpecWire {
  v: RenderSpecVersion;
  output: OutputWire;
  rate: RateWire;
  /** In frames. */
  duration: number;
  media: MediaWire[];
  /** The spine: gapless, from frame 0 to `duration`. */
  video: SpineClipWire[];
  transitions?: TransitionWire[];
  /** The cutaways. */
  overlays?: CutawayWire[];
  audio?: SoundClipWire[];
  music?: SongWire | LoopBedWire;
  /** The movie's own fades from and to black, in frames. */
  fades?: { in: number; out: number };
  captions?: { cues: CueWire[]; look: CaptionLookWire };
  titles?: TitleWire[];
  logo?: LogoWire;
  /** `strength` is from 0 to 1; 1 when absent. */
  lut?: { media: string; strength?: number };
  chapters?: { start: number; name: string }[];
  /** Version 3 only. */
  loudness?: { lufs: number; true_peak_db: number };
}

/** Frames a second, as an exact fraction. */
export interface RateWire {
  num: number;
  den: number;
}

export interface SpanWire {
  start: number;
  end: number;
}

/** Fractions of the frame, from its top-left corner. */
export interface PointWire {
  x: number;
  y: number;
}

export interface OutputWire {
  /** The full path of the movie. */
  file: string;
  container: "mp4" | "mov";
  codec: "h264" | "hevc";
  width: number;
  height: number;
  /** Bits a second. */
  bitrate?: number | "auto" | null;
  colour?: "rec709";
  audio?: { codec?: "aac"; rate?: number; channels?: number; kbps?: number } | null;
  captions?: "burned" | "sidecar" | "none";
}

export interface MediaWire {
  id: string;
  /** A full path. */
  file: string;
  kind: "video" | "audio" | "image" | "lut" | "loop";
}

export interface SpineClipWire {
  media: string;
  seq: SpanWire;
  /** Frames of the recording, counted at the movie's rate. */
  src: SpanWire;
  zoom?: ZoomWire | null;
  layout?: LayoutWire | null;
}

export interface ZoomWire {
  /** `frame` is a source frame of the clip, and each is later than the one before. */
  keys?: { frame: number; scale: number; interp?: "linear" | "ease"; anchor?: PointWire }[] | null;
  anchor?: PointWire | null;
  constant?: number | null;
}

export interface LayoutWire {
  /** Fractions of the upright source frame. */
  crop: { x: number; y: number; w: number; h: number };
  fit?: "fill" | "fit";
}

export interface TransitionWire {
  /** The frame of the cut. */
  at: number;
  kind: "dissolve" | "black";
  frames: number;
}

export interface CutawayWire {
  media: string;
  seq: SpanWire;
  src: SpanWire;
  /** With `pip`, the cutaway fills the frame and the speaker plays small at that place. */
  place: "full" | { pip: { x: number; y: number; scale: number } };
}

export interface SoundClipWire {
  media: string;
  seq: SpanWire;
  src: SpanWire;
  gain_db?: number;
  /** In samples at 48 kHz. */
  fade_in?: number;
  fade_out?: number;
}

export interface SongWire {
  /** Absent for silence. */
  media?: string;
  seq: SpanWire;
  gain_db?: number;
  /** In frames. */
  fade_in?: number;
  fade_out?: number;
  duck?: { seq: SpanWire; ramp: number; db: number }[];
}

/** Version 2: loops in place of a song. */
export interface LoopBedWire {
  pieces: { media: string; seq: SpanWire; gain_db?: number }[];
  duck?: SongWire["duck"];
}

export interface CueWire {
  seq: SpanWire;
  /** With its own line breaks. */
  text: string;
  words?: { seq: SpanWire; text: string }[];
}

export interface StrokeWire {
  color: string;
  /** The outline is a tenth of this share of the text's size wide. */
  pct: number;
}

/** Colours are #RRGGBB or #RRGGBBAA. */
export interface CaptionLookWire {
  font: string;
  face: string;
  /** Per cent of the frame's height. */
  size_pct: number;
  color: string;
  place: { edge: "bottom" | "top" | "middle"; pct: number };
  stroke?: StrokeWire | null;
  box?: string | null;
  shadow?: string | null;
  glow?: string | null;
  uppercase?: boolean;
  safe?: { side?: number } | null;
  highlight?: string | null;
  animate?: "highlight" | "fill" | "scale" | "fade" | null;
  motion?: "pop" | "bounce" | "rise" | "fade" | null;
  lines?: number;
  typed?: boolean;
  hot_box?: boolean;
  line_height?: number | null;
}

export interface TitleWire {
  seq: SpanWire;
  kind?: "headline" | "overlay" | "lower-third";
  text: string;
  sub?: string;
  style: TitleStyleWire;
}

export interface TitleStyleWire {
  font: string;
  face: string;
  size_pct: number;
  color: string;
  place: PointWire;
  plate?: string | null;
  align?: "center" | "left";
  stroke?: StrokeWire | null;
  shadow?: string | null;
  motion?: CaptionLookWire["motion"];
  sub_size_pct?: number | null;
  line_height?: number | null;
}

export interface LogoWire {
  media: string;
  corner: "top-left" | "top-right" | "bottom-left" | "bottom-right";
  /** Per cent of the frame's shorter side. */
  width_pct: number;
  opacity: number;
}
