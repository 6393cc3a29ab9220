/**
 * NAME     export-sound.bench: mixing and mastering a minute of an export's sound
 * PURPOSE  A mix is measured up to three times before the movie is encoded.
 * SCOPE    npm run bench -- export-sound
 */
import { bench, describe } from "vitest";
import { measured } from "./measured.ts";
import { createAudioPlan, createMixer, RATE } from "#page/lib/render-engine/audio/index.ts";
import type { RenderSpec } from "#page/lib/render-engine/spec/types.ts";

const FRAMES = 60 * 25;
const span = { start: 0, end: FRAMES };
const clips = Array.from({ length: 200 }, (_, index) => ({
  media: "talk",
  seq: { start: index * 7, end: index * 7 + 7 },
  src: { start: index * 9, end: index * 9 + 7 },
  gainDB: 0,
  fadeInSamples: 96,
  fadeOutSamples: 96,
}));
const spec: Pick<RenderSpec, "rate" | "duration" | "audio" | "music"> = {
  rate: { num: 25, den: 1 },
  duration: FRAMES,
  audio: clips,
  music: {
    media: "song",
    seq: span,
    gainDB: -18,
    fadeInFrames: 25,
    fadeOutFrames: 25,
    duck: clips.map(({ seq }) => ({ seq, rampFrames: 5, db: -8 })),
  },
};
const sound = Float32Array.from(
  { length: RATE * 2 },
  (_, at) => Math.sin(at / 30) * Math.sin(at / 7000),
);
const master = { gainDB: 6, compressorThresholdDB: -14, makeupDB: 2, ceilingDB: -2 };

describe("a minute of mastered sound, 30 times faster than it plays", () => {
  measured("limit: two seconds", async () => 2000);
  bench(
    "mixing and mastering",
    async () => {
      const mixer = createMixer(
        createAudioPlan(spec),
        async (_lane, _from, count) => sound.slice(0, count * 2),
        { master },
      );
      while (await mixer.next());
    },
    { iterations: 2, warmupIterations: 1 },
  );
});
