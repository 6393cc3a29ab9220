/*
 * Checks the second and the loudness that songOf gives for chosen frames, and that it gives null
 * for an edit without a song of its own.
 */
import { expect, test } from "vitest";
import { songOf } from "./song.ts";

const MOVIE = { fps: { num: 25, den: 1, exact: 25, whole: 25 }, frames: 1000 };
const seq = (start: number, end: number) => ({ start, end });

test("a song starts at its place in the movie, and is lowered under speech", () => {
  const music = {
    media: "song",
    seq: seq(50, 900),
    gain_db: -6,
    duck: [{ seq: seq(200, 300), ramp: 10, db: -12 }],
  };
  const song = songOf({ music }, MOVIE);
  const at = (frame: number) => {
    const { at_s, volume } = song?.at(frame) ?? expect.fail("no song");
    return [at_s, Math.round(volume * 100)];
  };
  // Frame 250 is (250 - 50) / 25 = 8 seconds into the song, at -6 - 12 = -18 dB, a gain of 0.126.
  // Frames 0 and 950 lie outside 50 to 900, so they are silent.
  expect([0, 50, 250, 950].map(at)).toEqual([
    [-2, 0],
    [0, 50],
    [8, 13],
    [36, 0],
  ]);
});

test.each([
  { name: "an edit without music", spec: {} },
  { name: "a bed of loops", spec: { music: { seq: seq(0, 9), pieces: [] } } },
])("$name has no song", ({ spec }) => expect(songOf(spec, MOVIE)).toBeNull());
