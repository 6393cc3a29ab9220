/**
 * NAME     recording: single pictures of a recording, upright and at any size
 * PURPOSE  The movie's own compositor draws them, so that they look as they will in the movie.
 * SCOPE    openRecording, for the frame reads
 */
import { type Compositor, createCompositor, uprightPicture } from "../compositor/index.ts";
import type { Host } from "../engine/host.ts";
import { withSecondTry } from "../engine/second-try.ts";
import { openMedia } from "../media/index.ts";

export type Size = readonly [width: number, height: number];
/** `value / timescale` seconds, and how far from there the picture may lie. */
export type AskedTime = readonly [value: number, timescale: number, tolerance?: number];
export interface Box {
  x: number;
  y: number;
  w: number;
  h: number;
}

export interface Shown {
  /** Upright. */
  size: Size;
  /** The picture's own time, as value and timescale. */
  at: [number, number];
  draw: (context: OffscreenCanvasRenderingContext2D, box: Box) => Promise<void>;
}

export interface Recording {
  /** The picture can be drawn until the next call for any recording. Throws when none is shown then. */
  pictureAt(time: AskedTime): Promise<Shown>;
}

const MICROSECONDS = 1e6;
/** Not every graphics card draws a larger picture. */
const MAX_SIDE = 8192;
const WHOLE = { layout: null, layer: { weight: 1, scale: 1, panX: 0, panY: 0 } };
/** By the size that they draw, the least recently used first. A page can have few of them. */
const compositors = new Map<string, Compositor>();
const MAX_COMPOSITORS = 4;

export async function openRecording(host: Host, id: string): Promise<Recording> {
  const media = await openMedia(host, { id, kind: "video" }, { num: 1, den: 1 });
  const source = media.openPicture?.();
  if (!source) throw new Error("the recording has no picture");
  return {
    async pictureAt([value, timescale, tolerance = 0]) {
      const [seconds, around] = [value / timescale, tolerance / timescale];
      if (seconds - around >= source.end_s) throw new Error("no picture");
      const frame = await source.frameAt(seconds, around);
      const picture = await uprightPicture(frame, source);
      const size: Size = [picture.sw, picture.sh];
      const spine = [{ ...picture, ...WHOLE }];
      return {
        size,
        at: [frame.timestamp, MICROSECONDS],
        async draw(context, { x, y, w, h }) {
          // Half the size costs a quarter, and loses nothing that a small picture shows.
          const share = Math.max(w / size[0], h / size[1]) <= 0.5 ? 0.5 : 1;
          const most = (side: number) => Math.min(MAX_SIDE, side * share);
          const canvas = await drawn(fitted(size, [most(size[0]), most(size[1])]), (compositor) =>
            compositor.draw({ spine, overlays: [], graphics: null, level: 1 }),
          );
          context.imageSmoothingQuality = "medium"; // by default, a small picture has moiré
          context.drawImage(canvas, x, y, w, h);
        },
      };
    },
  };
}

/** Draws once more with a new compositor if the graphics card was reset. */
async function drawn(
  [width, height]: Size,
  draw: (compositor: Compositor) => OffscreenCanvas,
): Promise<OffscreenCanvas> {
  const key = `${width} × ${height}`;
  const open = () => withSecondTry(() => createCompositor({ width, height }));
  let compositor = compositors.get(key) ?? (await open());
  let canvas = draw(compositor);
  if (compositor.isLost()) {
    compositor = await open();
    canvas = draw(compositor);
  }
  compositors.delete(key);
  compositors.set(key, compositor);
  const [oldest] = compositors.keys();
  if (oldest && compositors.size > MAX_COMPOSITORS) compositors.delete(oldest);
  return canvas;
}

/** Keeps the shape, and never enlarges. */
export function fitted([width, height]: Size, [maxWidth, maxHeight]: Size): Size {
  const scale = Math.min(1, maxWidth / width, maxHeight / height);
  return [Math.max(1, Math.round(width * scale)), Math.max(1, Math.round(height * scale))];
}
