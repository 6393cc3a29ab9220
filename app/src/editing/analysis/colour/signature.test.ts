import { expect, test } from "vitest";
import type { FrameRecord } from "./pool.ts";
import { frameSignature } from "./signature.ts";

/** Stripes of equal width, each a little lighter from top to bottom. */
function stripes(...colours: [number, number, number][]): FrameRecord {
  const [width, height] = [colours.length * 10, 20];
  const data = new Uint8Array(width * height * 4);
  for (let i = 0; i < width * height; i++) {
    const colour = colours[Math.floor((i % width) / 10)] ?? [0, 0, 0];
    data.set(
      colour.map((value) => value + Math.floor(i / width)),
      i * 4,
    );
  }
  return { width, height, data };
}

const GREY: [number, number, number] = [110, 110, 110];
const SKIN: [number, number, number] = [180, 130, 105];
const BLUE: [number, number, number] = [60, 80, 170];

test("tells skin, hues and neutrals apart, and keeps them apart under a cast", () => {
  const plain = frameSignature([stripes(GREY, GREY, SKIN, BLUE)]);
  const warm = ([r, g, b]: [number, number, number]): [number, number, number] => [
    r * 1.06,
    g,
    b * 0.92,
  ];
  const cast = frameSignature([stripes(warm(GREY), warm(GREY), warm(SKIN), warm(BLUE))]);
  for (const signature of [plain, cast]) {
    expect(signature?.skin?.[0]).toBe(0.25);
    expect(signature?.hues.map(([share]) => share).filter(Boolean)).toEqual([0.25, 0.25]);
    expect(signature?.bands).toHaveLength(8);
  }
  const [, r = 0, , b = 0] = cast?.neutral ?? [];
  expect(r / b).toBeCloseTo(1.06 / 0.92, 1);
});

test("a picture that is clipped throughout still has its mean", () => {
  const data = Uint8Array.of(255, 0, 0, 255, 0, 255, 0, 255);
  expect(frameSignature([{ width: 2, height: 1, data }])).toMatchObject({
    clipped: 1,
    bands: [],
    neutral: null,
    skin: null,
    mean: [0.5, 0.5, 0],
  });
});
