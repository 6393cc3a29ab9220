/**
 * NAME     at-frame: what plays, shows and is zoomed at a frame of the made edit
 * PURPOSE  The player asks for every frame that it paints.
 */
import type { Point } from "#page/lib/common/geometry.ts";
import type { EditLayout, VideoItem, ZoomKey } from "./types.ts";

export interface PlayingClip {
  /** Of the video track. */
  index: number;
  media: string;
  /** The second of its recording. */
  source_s: number;
  /** The next clip's first frame. */
  next: number | null;
}

/** Past the movie's end, its last frame counts. */
export function clipAt(layout: EditLayout, frame: number): PlayingClip | null {
  if (!layout.ok) return null;
  const { video } = layout.tracks;
  const at = Math.min(Math.max(0, wholeFrame(frame)), layout.frames - 1);
  const index = video.findIndex(holding(at));
  const clip = video[index];
  if (!clip) return null;
  return {
    index,
    media: clip.media,
    source_s: (clip.src?.start_s ?? 0) + (at - clip.start) / layout.fps.exact,
    next: video[index + 1]?.start ?? null,
  };
}

export function zoomAt(layout: EditLayout, frame: number): { scale: number; anchor: Point } {
  const playing = clipAt(layout, frame);
  const clip: VideoItem | undefined = playing ? layout.tracks.video[playing.index] : undefined;
  if (!clip?.zoom?.keys.length) return { scale: 1, anchor: { x: 0.5, y: 0.5 } };
  const scale = scaleAt(clip.zoom.keys, wholeFrame(frame - clip.start));
  return { scale: Math.round(scale * 1000) / 1000, anchor: clip.zoom.anchor };
}

/** `keys` are in order. A key without an `interp` is a step. */
function scaleAt(keys: readonly ZoomKey[], frame: number): number {
  const next = keys.findIndex((key) => key.frame > frame);
  const from = keys.at(next === -1 ? -1 : Math.max(0, next - 1));
  const to = keys[next];
  if (!from) return 1;
  if (!to?.interp || to.frame <= from.frame || next === 0) return from.scale;
  const share = (frame - from.frame) / (to.frame - from.frame);
  const eased = to.interp === "ease" ? share * share * (3 - 2 * share) : share;
  return from.scale + (to.scale - from.scale) * eased;
}

export interface ShownCaption {
  text: string;
  /** `lit`: being said. */
  words: { text: string; lit: boolean }[];
}

export function captionAt(layout: EditLayout, frame: number): ShownCaption | null {
  if (!layout.ok) return null;
  const at = wholeFrame(frame);
  const cue = layout.tracks.captions.find(holding(at));
  if (!cue) return null;
  const words = cue.words.map((word) => ({ text: word.text, lit: holding(at)(word) }));
  return { text: cue.text, words: words.length > 0 ? words : [{ text: cue.text, lit: false }] };
}

/** Chapters mark the timeline only. */
export function titlesAt(layout: EditLayout, frame: number): { kind: string; text: string }[] {
  if (!layout.ok) return [];
  return layout.tracks.titles
    .filter(holding(wholeFrame(frame)))
    .filter(({ kind }) => kind !== "chapter")
    .map(({ kind, label }) => ({ kind, text: label }));
}

/** The frames where a clip starts. */
export function cutsOf(layout: EditLayout): number[] {
  return layout.ok ? layout.tracks.video.map(({ start }) => start) : [];
}

const wholeFrame = (frame: number): number => Math.floor(frame) || 0;

const holding =
  (frame: number) =>
  ({ start, end }: { start: number; end: number }): boolean =>
    start <= frame && frame < end;
