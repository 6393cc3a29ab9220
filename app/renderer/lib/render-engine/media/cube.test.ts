import { expect, test } from "vitest";
import { gpuCube, type Lattice, parseCube, sampleCube } from "./cube.ts";

/** A table of that size whose colours come from `colour`, or from the colour put in. */
function cubeText(size: number, colour = (r: number, g: number, b: number) => [r, g, b]): string {
  const steps = Array.from({ length: size }, (_, at) => at / (size - 1));
  const rows = steps.flatMap((b) => steps.flatMap((g) => steps.map((r) => colour(r, g, b))));
  return [`LUT_3D_SIZE ${size}`, ...rows.map((row) => row.join(" "))].join("\r\n");
}
const close = (colour: number[]) => colour.map((value) => expect.closeTo(value, 5));

test("looks colours up between the points", () => {
  const same = parseCube(`# a comment\nTITLE "as it is"\n${cubeText(2)}\nDOMAIN_MAX 1.0 1 1`);
  expect(sampleCube(same, 0.3, 0.6, 0.1)).toEqual(close([0.3, 0.6, 0.1]));
  expect(sampleCube(same, -0.5, 2, 0.5)).toEqual(close([0, 1, 0.5]));

  // Only one corner is lit, so each value is the weight of the tetrahedron's point there.
  const lit = parseCube(
    cubeText(2, (r, g, b) => [r * (1 - g) * (1 - b), r * g * (1 - b), r * g * b]),
  );
  expect(sampleCube(lit, 0.9, 0.5, 0.2)).toEqual(close([0.4, 0.3, 0.2]));
  expect(sampleCube(lit, 0.5, 0.9, 0.2)).toEqual(close([0, 0.3, 0.2]));
  expect(sampleCube(lit, 0.2, 0.5, 0.9)).toEqual(close([0, 0, 0.2]));
});

test.each([
  { name: "a size past the range", text: "LUT_3D_SIZE 257", fault: "size" },
  { name: "two sizes", text: "LUT_3D_SIZE 2 2", fault: "size" },
  { name: "a 1D table", text: "LUT_1D_SIZE 16", fault: "1D" },
  { name: "another domain", text: `${cubeText(2)}\nDOMAIN_MAX 100 100 100`, fault: "domain" },
  { name: "half a domain", text: "DOMAIN_MIN 0 0", fault: "domain" },
  { name: "a comment after a row", text: "LUT_3D_SIZE 2\n0 0 0 # black", fault: "row" },
  { name: "a hexadecimal value", text: "LUT_3D_SIZE 2\n0 0 0x1", fault: "row" },
  { name: "a cut exponent", text: "LUT_3D_SIZE 2\n0 0 1e", fault: "row" },
  { name: "a missing row", text: cubeText(3).replace(/\r\n[^\n]*$/, ""), fault: "count" },
])("refuses $name", ({ text, fault }) => {
  expect(() => parseCube(text)).toThrow(new Error(fault));
});

test("a graphics card gets at most 64 points a side", () => {
  const small = parseCube(cubeText(3));
  expect(gpuCube(small)).toBe(small);
  const side = 65;
  const rgb = Float32Array.from({ length: 3 * side ** 3 }, (_, at) => {
    const point = Math.floor(at / 3);
    return (Math.floor(point / side ** ((at + 2) % 3)) % side) / (side - 1); // blue, red, green
  });
  const large: Lattice = { size: side, rgb };
  const reduced = gpuCube(large);
  expect(reduced.size).toBe(64);
  expect(sampleCube(reduced, 0.1, 0.4, 0.8)).toEqual(close([0.8, 0.1, 0.4]));
});
