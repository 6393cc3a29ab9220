/**
 * NAME     clip-facts.bench: reading a recording's facts from its own boxes
 * PURPOSE  A pile of clips is read before anything is priced. The size of a file must not matter.
 * SCOPE    npm run bench -- clip-facts
 */
import { execFileSync } from "node:child_process";
import { mkdtempSync, readFileSync, rmSync, truncateSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, bench, describe } from "vitest";
import { ffmpeg } from "#dev/test-kit/video/ffmpeg.ts";
import { u32 } from "#dev/test-kit/video/movie-boxes.ts";
import { measured } from "./measured.ts";
import { cappedReader, fileReader } from "#main/editing/media/boxes/index.ts";
import { composeFacts } from "#main/editing/media/probe-clip/index.ts";
import { readContainer } from "#main/editing/media/probe-clip/read-container.ts";

const GB = 1024 ** 3;
const folder = mkdtempSync(join(tmpdir(), "ottervale-bench-"));
const [small, large] = [join(folder, "small.mov"), join(folder, "large.mov")];
ffmpeg("-f lavfi -i testsrc2=s=640x360:d=60:r=25 -c:v mpeg4 -timecode 10:00:00:00 FILE", small);
/** An empty box of 8 GB follows the movie. */
const movie = readFileSync(small);
writeFileSync(large, Buffer.concat([movie, u32(1), Buffer.from("free"), u32(2, 0)]));
truncateSync(large, movie.length + 8 * GB);
afterAll(() => rmSync(folder, { recursive: true }));

describe("the facts of a recording, within 0.2 ×", () => {
  measured("peer: ffprobe", async () => {
    const start = performance.now();
    execFileSync("ffprobe", ["-v", "error", "-show_format", "-show_streams", small]);
    return performance.now() - start;
  });
  bench("a minute's recording", () => void factsOf(small));
  bench("a recording of 8 GB", () => void factsOf(large));
});

function factsOf(file: string) {
  const raw = fileReader(file);
  const container = readContainer(cappedReader(raw), []);
  raw.close();
  return composeFacts({ file, ...container, xml: null, maker: null });
}
