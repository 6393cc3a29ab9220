/*
 * Bakes small lattices with bakeCube and checks the text and the lattice against each other. One
 * test has ffmpeg apply the file and compares its pixels with sampleCube; another parses the text
 * again and compares the numbers. The last feeds malformed text to parseCubeLattice and expects
 * the exact reason.
 */
import { writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { ffmpeg } from "#dev/test-kit/video/ffmpeg.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { bakeCube, parseCubeLattice, sampleCube } from "./cube.ts";
import { IDENTITY } from "./matrix.ts";
import type { ColourTransfer } from "./transfer.ts";

const warmer: ColourTransfer = {
  A: [1.1, 0, 0, 0, 0.9, 0.1, 0, 0.1, 1.2],
  from: [50, 0, 0],
  to: [54, 2, 8],
  strength: 1,
  capped: false,
  gains: [1, 1, 1],
};

const folder = testFolder();

test("an editor that applies the file shows the colours that we predict", () => {
  const { text, lut } = bakeCube(warmer, { size: 17 });
  writeFileSync(folder("grade.cube"), text);
  // 89 is odd, so each run of 256 bytes holds every value once, and the pixels spread over the
  // whole cube.
  const pixels = Uint8Array.from({ length: 32 * 32 * 3 }, (_, i) => (i * 89) % 256);
  writeFileSync(folder("in.rgb"), pixels);
  const raw = "-f rawvideo -pix_fmt rgb24";
  // ffmpeg interpolates tetrahedrally by default; sampleCube is trilinear, so the mode must be
  // named.
  const lut3d = `lut3d=file=${folder("grade.cube")}:interp=trilinear`;
  const shown = ffmpeg(`${raw} -s 32x32 -i FILE -vf ${lut3d} ${raw} pipe:1`, folder("in.rgb"));
  let largest = 0;
  for (let i = 0; i < pixels.length; i += 3) {
    const [r = 0, g = 0, b = 0] = pixels.subarray(i, i + 3);
    // Output that is too short gives NaN, which Math.max keeps, so the expectation below fails.
    for (const [channel, value] of sampleCube(lut, r / 255, g / 255, b / 255).entries())
      largest = Math.max(largest, Math.abs(value * 255 - Number(shown[i + channel])));
  }
  expect(largest).toBeLessThanOrEqual(1);
});

test("a file reads back as the lattice that was baked, whatever its title and line ends", () => {
  const same: ColourTransfer = { ...warmer, A: IDENTITY, to: warmer.from };
  const { text, lut } = bakeCube(same, { size: 5, title: `A "quoted"\nname ${"x".repeat(70)}` });
  const lines = text.split("\n");
  // "A quotedname " takes 13 of the 60 characters, which leaves 47 for the x's.
  expect(lines[0]).toBe(`TITLE "A quotedname ${"x".repeat(47)}"`);
  // Five header lines come first, so index 5 is black; the closing line feed leaves an empty last
  // item, so white is at -2.
  expect([lines[5], lines.at(-2)]).toEqual([
    "0.000000 0.000000 0.000000",
    "1.000000 1.000000 1.000000",
  ]);
  const read = parseCubeLattice(`# a comment\r\n\r\n${text.replaceAll("\n", "\r\n")}`);
  expect(read.size).toBe(5);
  expect(
    Math.max(...read.data.map((value, i) => Math.abs(value - Number(lut.data[i])))),
  ).toBeLessThan(1e-6);
  // 0.4 falls at 1.6 of 4 steps: 0.25 * 0.4 + 0.5 * 0.6 = 0.4. The 2 and the -1 are clamped to the
  // edges.
  expect(sampleCube(read, 0.4, 2, -1).map((value) => value.toFixed(3))).toEqual([
    "0.400",
    "1.000",
    "0.000",
  ]);
});

const row = "0 0 0\n";
test.each([
  { text: `LUT_3D_SIZE 2\n${row}TITLE "late"\n`, reason: "a keyword after the table" },
  { text: `LUT_1D_SIZE 2\n${row}${row}`, reason: "a 1D LUT is not a colour transform here" },
  { text: `LUT_3D_SIZE 1\n${row}`, reason: "no LUT_3D_SIZE" },
  { text: `LUT_3D_SIZE 300\n${row}`, reason: "no LUT_3D_SIZE" },
  { text: "", reason: "no LUT_3D_SIZE" },
  { text: `LUT_3D_SIZE 2\n${row.repeat(7)}`, reason: "expected 8 rows, found 7" },
  { text: "LUT_3D_SIZE 2\n0 0 zero\n", reason: "a row is not three numbers" },
  { text: "LUT_3D_SIZE 2\n0 0 0 0\n", reason: "a row is not three numbers" },
])("refuses a file: $reason", ({ text, reason }) => {
  expect(() => parseCubeLattice(text)).toThrow(new RangeError(reason));
});
