/**
 * NAME     song.bench: measuring a minute of a song
 * PURPOSE  The user waits for it before a film is cut to the song.
 * SCOPE    npm run bench -- song
 */
import { bench, describe } from "vitest";
import { musicFeaturesFromPcm } from "#main/editing/analysis/song/measure.ts";
import { measured } from "./measured.ts";

const song = Float32Array.from(
  { length: 60 * 22_050 },
  (_, i) => Math.sin(i / 9) * Math.sin(i / 7000),
);

describe("a minute of a song, 50 times faster than it plays", () => {
  measured("limit: 1.2 seconds", async () => 1200);
  bench("onsets, harmony and levels", () => void musicFeaturesFromPcm(song), {
    iterations: 3,
    warmupIterations: 1,
  });
});
