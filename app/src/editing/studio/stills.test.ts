/*
 * Checks when the Studio's stills are taken, which pictures are kept, and which reason is given
 * when there are none.
 */
import { expect, test, vi } from "vitest";
import { images } from "#dev/shell/electron-api/images.ts";
import type { Still } from "#main/editing/frames/index.ts";
import { createStudioStills, stillTimes } from "./stills.ts";

/**
 * The 64 bytes are 4 × 4 pixels of 4 bytes each, which gives a real JPEG to cut short below.
 */
const jpeg = images.createFromBitmap(Buffer.alloc(64, 90), { width: 4, height: 4 }).toJPEG(80);
const shown = { frame: 1, at: 1, bytes: jpeg.length, width: 4, height: 4 };
const platform = { video: { decode: vi.fn() } };
const seed = { file: "/talk.mov", source: { duration_s: 10, fps: "25" } };

test.each([
  { length: 10, times: [2, 5, 8] },
  { length: 7.7777, times: [1.556, 3.889, 6.222] },
  { length: 0.3, times: [0.05, 0.05, 0.05] },
  { length: 0.1, times: [0, 0, 0] },
  { length: null, times: [] },
])("takes the stills of $length s at $times", ({ length, times }) => {
  expect(stillTimes(length)).toEqual(times);
});

test("keeps the whole pictures, each at the time that was asked", async () => {
  // These line up with the times 2, 5 and 8. The second has no picture and the third lacks its
  // last two bytes, a JPEG's end marker, so one is left, at 2 and not at its own 1.
  const stills: Still[] = [
    { ...shown, jpeg },
    { frame: 2, at: null, error: "no picture" },
    { ...shown, jpeg: jpeg.subarray(0, -2) },
  ];
  const read = async () => ({ ok: true as const, stills });
  expect(await createStudioStills({ platform, read }).forSeed(seed)).toEqual({
    ok: true,
    stills: [
      { url: expect.stringMatching(/^data:image\/jpeg;base64,/), at_s: 2, width: 4, height: 4 },
    ],
  });
});

test.each([
  { of: { ...seed, file: "talk.mov" }, why: "no-recording" },
  { of: { ...seed, source: { duration_s: 10, fps: null } }, why: "unknown-length" },
  { of: seed, why: "unread" },
])("answers $why", async ({ of, why }) => {
  // The first two cases are answered before read is called, so only the third meets this error.
  const read = () => Promise.reject(new Error("broken"));
  expect(await createStudioStills({ platform, read }).forSeed(of)).toEqual({ ok: false, why });
});
