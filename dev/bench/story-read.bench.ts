/**
 * NAME     story-read.bench: reading the 200 clips of a story
 * PURPOSE  Moxel keeps moving while a pile is read, which can take an hour.
 * SCOPE    npm run bench -- story-read. The clips are real. A short script stands in for the measuring of each one, which
 *          happens on the read's own thread.
 */
import {
  appendFileSync,
  copyFileSync,
  mkdirSync,
  mkdtempSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, describe, expect } from "vitest";
import { ffmpeg } from "#dev/test-kit/video/ffmpeg.ts";
import { mediaFramework } from "#dev/test-kit/video/media-framework.ts";
import { u32 } from "#dev/test-kit/video/movie-boxes.ts";
import { buildChild } from "#dev/test-kit/run-child.ts";
import { probeClip } from "#main/editing/media/probe-clip/index.ts";
import { readerClips, startStoryRead } from "#main/editing/story/clip-read/index.ts";
import { ingestPile } from "#main/editing/story/ingest/index.ts";
import { longestStall, measured } from "./measured.ts";

const CLIPS = 200;
const root = mkdtempSync(join(tmpdir(), "ottervale-bench-"));
afterAll(() => rmSync(root, { recursive: true }));

const clips = join(root, "clips");
mkdirSync(clips);
const [movie, analyser] = [join(root, "one.mov"), join(root, "reader.mjs")];
ffmpeg("-f lavfi -i testsrc2=s=640x360:d=2:r=25 -c:v mpeg4 FILE", movie);
for (let i = 0; i < CLIPS; i++) {
  const clip = join(clips, `${i}.mov`);
  copyFileSync(movie, clip);
  appendFileSync(clip, Buffer.concat([u32(12), Buffer.from("free"), u32(i)])); // no exact copy
}
writeFileSync(
  analyser,
  `export async function analyseClip({ id }) {
    const end = performance.now() + 10;
    while (performance.now() < end);
    return { ok: true, source: null, summary: { v: 1, clip: id, bytes: 0 }, track: {} };
  }`,
);
const thread = await buildChild("app/src/editing/story/clip-read/worker.ts", root);

describe("the longest stall of the main thread, under 50 ms", () => {
  let round = 0;
  measured("while the headers of 200 clips are read", () => longestStall(() => headers(round++)));
  measured("while 200 clips are read", async () => {
    const pile = await headers(round++);
    return longestStall(async () => {
      const storyDir = join(root, pile.storyId);
      mkdirSync(storyDir);
      const read = startStoryRead({ storyDir, clips: readerClips(pile), analyser, thread });
      expect(await read.done).toMatchObject({ state: "done", read: CLIPS });
    });
  });
});

/** A pass of its own, from no cache. The media framework is another program, so it plays no part. */
async function headers(round: number) {
  const decode = async () => ({ ok: false as const, reason: "failed" as const });
  const platform = { ...mediaFramework, video: { ...mediaFramework.video, decode } };
  const request = { storyId: `story-${round}`, sources: [clips] };
  const pile = await ingestPile(request, {
    userData: join(root, "data"),
    probe: (file, { siblings }) => probeClip(file, { platform, siblings }),
  });
  expect(pile.clips).toHaveLength(CLIPS);
  return pile;
}
