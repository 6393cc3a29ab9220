/**
 * NAME     recording: single pictures of a recording, upright and at any size
 * SCOPE    openRecording, for the frame reads
 */
import type { Host } from "../engine/host.ts";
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
  draw: (context: OffscreenCanvasRenderingContext2D, box: Box) => void;
}

export interface Recording {
  /** The picture can be drawn until the next call. Throws when none is shown then. */
  pictureAt(time: AskedTime): Promise<Shown>;
}

const MICROSECONDS = 1e6;

export async function openRecording(host: Host, id: string): Promise<Recording> {
  const media = await openMedia(host, { id, kind: "video" }, { num: 1, den: 1 });
  const source = media.openPicture?.();
  if (!source) throw new Error("the recording has no picture");
  const { width, height, rotation, end_s } = source;
  const isOnSide = rotation % 180 !== 0;
  const size: Size = isOnSide ? [height, width] : [width, height];
  return {
    async pictureAt([value, timescale, tolerance = 0]) {
      const [seconds, around] = [value / timescale, tolerance / timescale];
      if (seconds - around >= end_s) throw new Error("no picture");
      const frame = await source.frameAt(seconds, around);
      return {
        size,
        at: [frame.timestamp, MICROSECONDS],
        draw(context, { x, y, w, h }) {
          const [wide, high] = isOnSide ? [h, w] : [w, h];
          context.save();
          context.imageSmoothingQuality = "medium"; // by default, a small picture has moiré
          context.translate(x + w / 2, y + h / 2);
          context.rotate((rotation * Math.PI) / 180);
          context.drawImage(frame, -wide / 2, -high / 2, wide, high);
          context.restore();
        },
      };
    },
  };
}

/** Keeps the shape, and never enlarges. */
export function fitted([width, height]: Size, [maxWidth, maxHeight]: Size): Size {
  const scale = Math.min(1, maxWidth / width, maxHeight / height);
  return [Math.max(1, Math.round(width * scale)), Math.max(1, Math.round(height * scale))];
}
