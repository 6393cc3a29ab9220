import { expect, test } from "vitest";
import { toHalf } from "./half-float.ts";
import { layerMatrix } from "./placement.ts";

test.each([
  { value: 1, half: 0x3c00 },
  { value: 0.5, half: 0x3800 },
  { value: -2, half: 0xc000 },
  { value: 65504, half: 0x7bff },
  { value: 65520, half: 0x7c00 },
  { value: 1 + 2 ** -11, half: 0x3c01 },
  { value: 2 ** -24, half: 1 },
  { value: -1e-8, half: 0x8000 },
  { value: NaN, half: 0x7c00 },
])("$value is $half in 16 bits", ({ value, half }) => expect(toHalf(value)).toBe(half));

const middle = { x: 0.25, y: 0, w: 0.5, h: 1 };
const zoomed = { scale: 2, panX: 0.5, panY: 0 };
test.each([
  {
    name: "fills an upright frame",
    to: [1080, 1920],
    source: [960, 540],
    lands: [540, 960],
    k: 16 / 9,
  },
  {
    name: "fits into it",
    to: [1080, 1920],
    fit: "fit",
    source: [0, 0],
    lands: [0, 656.25],
    k: 0.5625,
  },
  { name: "is cropped", to: [1920, 1080], crop: middle, source: [480, 540], lands: [0, 540], k: 2 },
  {
    name: "is zoomed and moved",
    to: [1920, 1080],
    zoom: zoomed,
    source: [480, 540],
    lands: [960, 540],
    k: 2,
  },
] as const)("a recording $name", ({ to: [width, height], source: [x, y], lands, k, ...how }) => {
  const crop = "crop" in how ? how.crop : { x: 0, y: 0, w: 1, h: 1 };
  const layout = { crop, fit: "fit" in how ? how.fit : ("fill" as const) };
  const zoom = "zoom" in how ? how.zoom : undefined;
  const { placement } = layerMatrix(1920, 1080, width, height, layout, zoom);
  expect(placement.scale).toBeCloseTo(k);
  expect([x * placement.scale + placement.x, y * placement.scale + placement.y]).toEqual(
    lands.map((at) => expect.closeTo(at, 6)),
  );
});
