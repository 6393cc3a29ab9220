/**
 * NAME     frame-decoder: decodes single pictures with ffmpeg, in place of the system's media framework
 * PURPOSE  What is measured in pictures is tested on real clips.
 */
import { join } from "node:path";
import type { Platform } from "#main/platform/types.ts";
import { ffmpeg, ffprobe } from "./ffmpeg.ts";

/**
 * One wanted picture: `t` is in seconds, `max` limits the longer side in pixels, and `crop` gives
 * edges as fractions of the picture, with null for all of it.
 */
interface Asked {
  t: number;
  max: number;
  crop: [left: number, top: number, right: number, bottom: number] | null;
}

export const ffmpegFrames: { video: Pick<Platform["video"], "decode"> } = {
  video: {
    async decode(_kind, { file, outFile = "", req }) {
      const asked: Asked[] = JSON.parse(JSON.stringify(req));
      const picture = ffprobe(file).streams.find((stream) => stream.codec_type === "video");
      const [width, height] = [Number(picture?.["width"]), Number(picture?.["height"])];
      const answer = asked.map(({ t, max, crop }, i) => {
        // Only shrinks: 1920 × 1080 with a `max` of 960 gives 0.5, while a smaller picture, or a
        // `max` of 0, keeps its size.
        const scale = max > 0 ? Math.min(1, max / Math.max(width, height)) : 1;
        const full = [Math.round(width * scale), Math.round(height * scale)] as const;
        const [left, top, right, bottom] = crop ?? [0, 0, 1, 1];
        // Rounds the start down and the end up, so that partly covered pixels are kept. At a width
        // of 101, edges 0.25 and 0.75 give x0 = 25 and w = 76 - 25 = 51.
        const [x0, y0] = [Math.floor(left * full[0]), Math.floor(top * full[1])];
        const [w, h] = [Math.ceil(right * full[0]) - x0, Math.ceil(bottom * full[1]) - y0];
        const path = join(outFile, `frame-${i}.rgba`);
        // Scaling has to come first, because the crop is counted in pixels of the scaled picture.
        const filter = `scale=${full.join(":")},crop=${w}:${h}:${x0}:${y0}`;
        const raw = "-frames:v 1 -f rawvideo -pix_fmt rgba FILE";
        ffmpeg(`-ss ${t} -i FILE -vf ${filter} ${raw}`, file, path);
        return { file: path, width: w, height: h, full, x0, y0, at: [t * 1000, 1000] };
      });
      return { ok: true, stdout: JSON.stringify(answer) };
    },
  },
};
