/**
 * NAME     types: a made edit laid out for the Edit Studio's timeline and player
 * NOTES    Positions are frames of the movie at its own rate, counted from 0. An `end` is exclusive.
 */
import type { Box, Point, Size } from "#page/lib/common/geometry.ts";

export interface Fps {
  num: number;
  den: number;
  /** Frames a second. */
  exact: number;
  /** Frames a second of the timecode. */
  whole: number;
}

export interface Tick {
  label: string;
  /** Percent of the movie's length. */
  pct: number;
}

export interface Item {
  start: number;
  end: number;
  /** The same span in per cent of the movie. */
  from: number;
  to: number;
  /** Drawn on the item's bar. */
  label: string;
  /** "0:04 to 0:09" */
  at: string;
}

export interface ZoomKey {
  /** From the clip's first frame. */
  frame: number;
  scale: number;
  interp?: "linear" | "ease";
}

export interface VideoItem extends Item {
  media: string;
  /** `start` counts the recording's frames at the movie's rate. */
  src?: { start: number; start_s: number; end_s: number };
  /** The picture pushes in towards the anchor, in shares of the frame. */
  zoom?: { keys: ZoomKey[]; anchor: Point };
  /** The part of the recording that is shown, in shares of its picture. */
  crop?: Box;
  /** All of it is shown, with bars where its shape is another. */
  barred?: true;
  /** The picture pushes in. */
  punch: boolean;
}

export interface VoiceItem extends Item {
  media: string;
  /** The second of its file that is heard first. Null when the edit doesn't say. */
  start_s: number | null;
}

export interface CaptionItem extends Item {
  text: string;
  words: { text: string; start: number; end: number }[];
}

/** A chapter has the kind "chapter", and isn't drawn over the picture. */
export interface TitleItem extends Item {
  kind: string;
}

export interface MusicItem extends Item {
  /** Where the music is lowered under speech, in per cent of the movie. */
  dips?: { from: number; to: number }[];
}

export type LogoCorner = "top-left" | "top-right" | "bottom-left" | "bottom-right";

export interface Logo {
  corner: LogoCorner;
  /** Percent of the frame's shorter side. */
  width_pct: number;
  opacity: number;
  /** In per cent of the frame. */
  box: Box;
}

export interface Tracks {
  titles: TitleItem[];
  captions: CaptionItem[];
  broll: Item[];
  /** The spine's clips. Their joins are the cuts. */
  video: VideoItem[];
  voice: VoiceItem[];
  music: MusicItem[];
}

export interface EditLayout {
  /** False for a spec that can't be laid out. Nothing else is read then. */
  ok: boolean;
  frames: number;
  fps: Fps;
  seconds: number;
  shape: Size;
  ticks: Tick[];
  tracks: Tracks;
  cuts: number;
  punches: number;
  /** What the export leaves out of this movie. */
  held: readonly { what: string; why: string }[];
  logo: Logo | null;
}
