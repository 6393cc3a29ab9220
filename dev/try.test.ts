import { test } from "vitest";
import { ffmpeg } from "./test-kit/ffmpeg.ts";
import { startExporter } from "./test-kit/exporter.ts";
import { rmSync } from "node:fs";
const d = "/tmp/team/movie-run/t/";
test("try", async () => {
  const T = "-colorspace bt709 -color_primaries bt709 -color_trc bt709 -color_range tv";
  const ex = await startExporter();
  const span = (start: number, end: number) => ({ start, end });
  for (const [w, h] of [
    [640, 360],
    [1280, 720],
  ]) {
    ffmpeg(
      `-f lavfi -i smptehdbars=s=${w}x${h}:r=30:d=0.4,format=yuv420p ${T} -c:v libx264 -qp 4 -f mov`,
      d + `bars${h}.mov`,
    );
    rmSync(d + `barsout${h}.mp4`, { force: true });
    const r = await ex.render({
      v: 1,
      output: {
        file: d + `barsout${h}.mp4`,
        container: "mp4",
        codec: "h264",
        width: w!,
        height: h!,
      },
      rate: { num: 30, den: 1 },
      duration: 10,
      media: [{ id: "talk", file: d + `bars${h}.mov`, kind: "video" }],
      video: [{ media: "talk", seq: span(0, 10), src: span(0, 10) }],
    });
    console.log(r.code, JSON.stringify(r.lines.slice(-2)));
    const px = (f: string) => {
      const b = ffmpeg("-i FILE -frames:v 1 -vf format=yuv444p -f rawvideo pipe:1", f);
      const n = w! * h!;
      return [0.06, 0.2, 0.3, 0.42, 0.5, 0.6, 0.7, 0.8, 0.95].map((x) => {
        const at = Math.floor(h! * 0.3) * w! + Math.floor(x * w!);
        return [b[at], b[n + at], b[2 * n + at]].join(",");
      });
    };
    console.log(px(d + `bars${h}.mov`).join(" | "));
    console.log(px(d + `barsout${h}.mp4`).join(" | "));
  }
  await ex.stop();
});
