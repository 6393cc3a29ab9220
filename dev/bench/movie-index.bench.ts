/**
 * NAME     movie-index.bench: reading the index of a recording of two hours
 * PURPOSE  It is read before any picture of the recording is shown, and again for each export.
 * SCOPE    npm run bench -- movie-index
 */
import { closeSync, mkdtempSync, openSync, readSync, rmSync, statSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, bench, describe } from "vitest";
import { ffmpeg } from "#dev/test-kit/video/ffmpeg.ts";
import { type Read, readMovie } from "#page/lib/render-engine/mp4-read/index.ts";
import { measured } from "./measured.ts";

const folder = mkdtempSync(join(tmpdir(), "ottervale-bench-"));
const [minute, hours] = [join(folder, "minute.mp4"), join(folder, "hours.mp4")];
const picture = "-f lavfi -i testsrc=s=64x36:r=25:d=60 -c:v libx264 -preset ultrafast -bf 2";
ffmpeg(`-f lavfi -i sine=d=60 ${picture} -pix_fmt yuv420p -c:a aac`, minute);
ffmpeg("-stream_loop 119 -i FILE -c copy", minute, hours);
const { size } = statSync(hours);
const file = openSync(hours, "r");
afterAll(() => {
  closeSync(file);
  rmSync(folder, { recursive: true, force: true });
});

const read: Read = async (offset, length) => {
  const bytes = new Uint8Array(Math.min(length, size - offset));
  readSync(file, bytes, 0, bytes.length, offset);
  return bytes;
};

describe("the index of a recording of two hours, within a second", () => {
  measured("limit: one second", async () => 1000);
  bench(
    "reading the index",
    async () => {
      await readMovie(read, size);
    },
    { iterations: 5, warmupIterations: 1 },
  );
});
