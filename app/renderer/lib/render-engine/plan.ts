/**
 * NAME     plan: what each frame of a movie shows
 * PURPOSE  Every exporter follows the same rules, so one render spec makes one movie.
 * SCOPE    createPicturePlan for the movie run and the compositor; `ease` also for motion and ducking.
 * NOTES    Pure. Frames can be planned in any order.
 */
import { clamp, type Point } from "#page/lib/common/geometry.ts";
import type { Cutaway, RenderSpec, Span, Transition, Zoom } from "./spec/types.ts";

export interface SpineLayer {
  clip: number;
  track: number;
  /** On a dissolve's borrowed frames, this lies outside the clip's own range. */
  srcFrame: number;
  weight: number;
  scale: number;
  panX: number;
  panY: number;
}

export interface FramePlan {
  /** Two inside a dissolve: the outgoing clip, then the incoming one. */
  spine: SpineLayer[];
  overlays: { overlay: number; track: number; srcFrame: number }[];
  /** From 0 (black) to 1. */
  level: number;
}

export interface PicturePlan {
  frame(n: number): FramePlan;
  clipIndex(n: number): number;
  /** How many frames clip `i` shows before and after its own span. */
  handles(i: number): { before: number; after: number };
  overlayTracks: readonly number[];
  overlayTrackCount: number;
}

type Planned = Pick<RenderSpec, "video" | "transitions" | "overlays" | "fades" | "duration">;

export function createPicturePlan(spec: Planned): PicturePlan {
  const { video, overlays, fades, duration } = spec;
  const transitionAt = new Map(spec.transitions.map((it) => [it.at, it]));
  const overlayTracks = tracksOf(overlays);

  const cutBefore = (i: number) =>
    i > 0 ? transitionAt.get(video[i]?.seq.start ?? -1) : undefined;
  const cutAfter = (i: number) =>
    i < video.length - 1 ? transitionAt.get(video[i]?.seq.end ?? -1) : undefined;

  return {
    frame,
    clipIndex,
    handles(i) {
      const [before, after] = [cutBefore(i), cutAfter(i)].map((it) =>
        it?.kind === "dissolve" ? it.frames : 0,
      );
      return { before: Math.floor((before ?? 0) / 2), after: Math.ceil((after ?? 0) / 2) };
    },
    overlayTracks,
    overlayTrackCount: Math.max(0, ...overlayTracks.map((track) => track + 1)),
  };

  /** Returns the last clip that starts at or before the frame. */
  function clipIndex(n: number): number {
    let [low, high] = [0, video.length - 1];
    while (low < high) {
      const middle = Math.ceil((low + high) / 2);
      if ((video[middle]?.seq.start ?? Infinity) <= n) low = middle;
      else high = middle - 1;
    }
    return low;
  }

  function frame(n: number): FramePlan {
    const owner = clipIndex(n);
    let spine = [layer(owner, n, 1)];
    let level = 1;
    const sides = [
      { cut: cutBefore(owner), outgoing: owner - 1 },
      { cut: cutAfter(owner), outgoing: owner },
    ];
    for (const { cut, outgoing } of sides) {
      if (!cut || !holds(windowOf(cut), n)) continue;
      const window = windowOf(cut);
      if (cut.kind === "dissolve") {
        const weight = (n - window.start + 0.5) / cut.frames;
        spine = [layer(outgoing, n, 1), layer(outgoing + 1, n, weight)];
        level = 1;
      } else {
        spine = [layer(owner, n, 1)];
        level =
          n < cut.at
            ? 1 - (n - window.start + 1) / (cut.at - window.start)
            : (n - cut.at) / (window.end - cut.at);
      }
    }
    return { spine, overlays: cutawaysAt(n), level: clamp(Math.min(level, fadeAt(n)), 0, 1) };
  }

  function layer(clip: number, n: number, weight: number): SpineLayer {
    const { seq, src, zoom } = video[clip] ?? { seq: EMPTY, src: EMPTY, zoom: null };
    const srcFrame = src.start + n - seq.start;
    const { scale, anchor } = zoomAt(zoom, clamp(srcFrame, src.start, src.end - 1));
    const pan = panFor(anchor, scale);
    return { clip, track: spineTrackSlot(clip), srcFrame, weight, scale, panX: pan.x, panY: pan.y };
  }

  function fadeAt(n: number): number {
    const { inFrames = 0, outFrames = 0 } = fades ?? {};
    const last = duration - 1;
    return Math.min(
      inFrames > 0 && n < inFrames ? n / inFrames : 1,
      outFrames > 0 && n > last - outFrames ? (last - n) / outFrames : 1,
    );
  }

  function cutawaysAt(n: number): FramePlan["overlays"] {
    return overlays.flatMap(({ seq, src }, overlay) =>
      holds(seq, n)
        ? [{ overlay, track: overlayTracks[overlay] ?? 0, srcFrame: src.start + n - seq.start }]
        : [],
    );
  }
}

const EMPTY: Span = { start: 0, end: 1 };

const holds = ({ start, end }: Span, n: number): boolean => start <= n && n < end;

/** Overlapping cutaways never share a track. */
function tracksOf(overlays: readonly Cutaway[]): number[] {
  const ends: number[] = [];
  return overlays.map(({ seq }) => {
    const free = ends.findIndex((end) => end <= seq.start);
    const track = free === -1 ? ends.length : free;
    ends[track] = seq.end;
    return track;
  });
}

/** Neighbours alternate, so both sides of a dissolve can be decoded at once. */
export function spineTrackSlot(clip: number): number {
  return clip % 2;
}

export function windowOf({ at, frames }: Pick<Transition, "at" | "frames">): Span {
  return { start: at - Math.floor(frames / 2), end: at + Math.ceil(frames / 2) };
}

export function zoomAt(zoom: Zoom | null, frame: number): { scale: number; anchor: Point | null } {
  const keys = zoom?.keys ?? [];
  const next = keys.findIndex((key) => key.frame > frame);
  const from = keys[next === -1 ? keys.length - 1 : Math.max(0, next - 1)];
  if (!zoom || !from) return { scale: zoom?.constant ?? 1, anchor: zoom?.anchor ?? null };
  const to = keys[next];
  if (!to || frame <= (keys[0]?.frame ?? 0))
    return { scale: from.scale, anchor: from.anchor ?? zoom.anchor };
  const share = (frame - from.frame) / (to.frame - from.frame);
  const eased = from.linear || to.linear ? share : ease(share);
  return {
    scale: from.scale + (to.scale - from.scale) * eased,
    anchor: from.anchor ?? to.anchor ?? zoom.anchor,
  };
}

/** In shares of the frame. The zoomed picture never uncovers the frame's edge. */
export function panFor(anchor: Point | null, scale: number): Point {
  if (!anchor || !(scale > 1)) return { x: 0, y: 0 };
  const most = (scale - 1) / 2;
  const toCentre = (at: number) => clamp((0.5 - at) * scale, -most, most);
  return { x: toCentre(anchor.x), y: toCentre(anchor.y) };
}

/** Eases in and out. */
export function ease(share: number): number {
  return bezier(share, 0.42, 0, 0.58, 1);
}

/** Reads the timing curve through (0, 0), (x1, y1), (x2, y2) and (1, 1) at `x`. */
export function bezier(x: number, x1: number, y1: number, x2: number, y2: number): number {
  if (x <= 0) return 0;
  if (x >= 1) return 1;
  const curve = (u: number, a: number, b: number) =>
    3 * (1 - u) ** 2 * u * a + 3 * (1 - u) * u ** 2 * b + u ** 3;
  let [low, high, u] = [0, 1, x];
  for (let step = 0; step < 60; step++) {
    const at = curve(u, x1, x2);
    if (Math.abs(at - x) < 1e-9) break;
    if (at < x) low = u;
    else high = u;
    u = (low + high) / 2;
  }
  return curve(u, y1, y2);
}
