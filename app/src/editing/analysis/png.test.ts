/*
 * Encodes small pictures and has ffmpeg decode them, so that the check does not rest on this
 * program's own idea of the format, then tries sizes that must be refused.
 */
import { writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { ffmpeg } from "#dev/test-kit/video/ffmpeg.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { encodePng } from "./png.ts";

const folder = testFolder();

test.each([
  { channels: 3, format: "rgb24" },
  { channels: 4, format: "rgba" },
])("another program reads the same $format pixels", ({ channels, format }) => {
  // Byte 2 is 124 and byte 5 is 7, so the RGB filter stores -117 as 139, which the reader has to
  // wrap back.
  const data = Uint8Array.from({ length: 7 * 5 * channels }, (_, i) => (i * i * 31) % 256);
  writeFileSync(folder("still.png"), encodePng({ width: 7, height: 5, data, channels }));
  const read = ffmpeg(`-i FILE -f rawvideo -pix_fmt ${format} pipe:1`, folder("still.png"));
  expect([...read]).toEqual([...data]);
});

test.each([
  { width: 0, height: 1, reason: "the picture size is not valid" },
  { width: 16_385, height: 1, reason: "the picture size is not valid" },
  { width: 2.5, height: 1, reason: "the picture size is not valid" },
  { width: 2, height: 1, reason: "the pixel data does not match the size" },
])("refuses $width × $height: $reason", ({ width, height, reason }) => {
  // Without channels a pixel takes 4 bytes, so the data fits 1 × 1, while 2 × 1 needs 8.
  expect(() => encodePng({ width, height, data: new Uint8Array(4) })).toThrow(
    new RangeError(reason),
  );
});
