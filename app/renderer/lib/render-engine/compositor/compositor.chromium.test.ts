import { expect, test } from "vitest";
import { type Compositor, createCompositor, type FrameRecord, type Picture } from "./index.ts";

const [WIDTH, HEIGHT] = [16, 8];
const [RED, GREEN, BLUE, BLACK] = [
  [255, 0, 0],
  [0, 255, 0],
  [0, 0, 255],
  [0, 0, 0],
];

/** Columns of these colours, then rows of them below. */
function picture(width: number, height: number, ...columns: string[]): Picture {
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext("2d")!;
  const wide = width / columns.length;
  columns.forEach((colour, at) => {
    context.fillStyle = colour;
    context.fillRect(at * wide, 0, wide, height);
  });
  return { img: canvas, sw: width, sh: height, turn: 0, mirrored: false };
}

const layer = { weight: 1, scale: 1, panX: 0, panY: 0 };
const clip = (shown: Picture, more: Partial<FrameRecord["spine"][number]> = {}) => ({
  ...shown,
  layout: null,
  layer,
  ...more,
});
const frame = (more: Partial<FrameRecord>): FrameRecord => ({
  spine: [clip(picture(WIDTH, HEIGHT, "red"))],
  overlays: [],
  graphics: null,
  level: 1,
  ...more,
});

function drawn(record: FrameRecord, prepare?: (it: Compositor) => void) {
  const compositor = createCompositor({ width: WIDTH, height: HEIGHT });
  prepare?.(compositor);
  const pixels = compositor.draw(record, new Uint8Array(WIDTH * HEIGHT * 4));
  compositor.draw(record);
  expect(compositor.readPixels()).toEqual(pixels);
  return (x: number, y: number) => [...pixels.subarray((y * WIDTH + x) * 4).subarray(0, 3)];
}

test("a picture stands upright, whichever way its camera was held", () => {
  const stored = picture(8, 16, "blue");
  const context = (stored.img as OffscreenCanvas).getContext("2d")!;
  context.fillStyle = "red";
  context.fillRect(0, 0, 8, 8); // the top half
  const upright = drawn(frame({ spine: [clip({ ...stored, sw: 8, sh: 16 })] }));
  expect([upright(8, 1), upright(8, 6)]).toEqual([RED, BLUE]);
  // Turned clockwise, what was on top is on the right.
  const turned = { ...stored, sw: 16, sh: 8 };
  const right = drawn(frame({ spine: [clip({ ...turned, turn: 90 })] }));
  expect([right(1, 4), right(14, 4)]).toEqual([BLUE, RED]);
  const left = drawn(frame({ spine: [clip({ ...turned, turn: -90 })] }));
  expect([left(1, 4), left(14, 4)]).toEqual([RED, BLUE]);
});

test("a dissolve mixes both sides, with the black around them", () => {
  const square = picture(8, 8, "blue");
  const layout = { crop: { x: 0, y: 0, w: 1, h: 1 }, fit: "fit" } as const;
  const incoming = clip(square, { layout, layer: { ...layer, weight: 0.25 } });
  const at = drawn(frame({ spine: [clip(picture(WIDTH, HEIGHT, "red")), incoming] }));
  expect([at(8, 4), at(1, 4)]).toEqual([
    [191, 0, 64],
    [191, 0, 0],
  ]);
});

test("cutaways cover the picture, or show it small", () => {
  const green = picture(WIDTH, HEIGHT, "lime");
  const full = drawn(frame({ overlays: [{ ...green, place: { kind: "full" } }] }));
  expect(full(8, 4)).toEqual(GREEN);
  const place = { kind: "pip", x: 0.5, y: 0.5, scale: 0.25 } as const;
  const small = drawn(frame({ overlays: [{ ...green, place }] }));
  expect([small(7, 4), small(8, 4), small(11, 5), small(12, 5)]).toEqual([GREEN, RED, RED, GREEN]);
});

test("the colour table changes the picture, but not the graphics over it", () => {
  // Red becomes blue and blue red. Its size is not one that a card pads.
  const size = 3;
  const rgb = Float32Array.from({ length: 3 * size ** 3 }, (_, at) => {
    const point = Math.floor(at / 3);
    return (Math.floor(point / size ** (2 - (at % 3))) % size) / (size - 1);
  });
  const over = picture(WIDTH, HEIGHT, "red", "transparent", "rgba(0, 255, 0, 0.5)", "transparent");
  const record = frame({ graphics: over.img as OffscreenCanvas });
  const graded = drawn(record, (it) => it.setLut({ size, rgb }, 1));
  expect([graded(1, 4), graded(5, 4), graded(9, 4)]).toEqual([RED, BLUE, [0, 128, 127]]);
  const half = drawn(record, (it) => it.setLut({ size, rgb }, 0.5));
  expect(half(5, 4)).toEqual([128, 0, 128]);
  const darker = drawn({ ...record, level: 0.4 });
  expect([darker(1, 4), darker(5, 4)]).toEqual([
    [102, 0, 0],
    [102, 0, 0],
  ]);
  expect(drawn({ ...record, level: -0.2 })(1, 4)).toEqual(BLACK);
});

test("a frame that a reset card can't have drawn is told apart, and so is a size it can't draw", () => {
  const compositor = createCompositor({ width: WIDTH, height: HEIGHT });
  compositor.drawPlanes(frame({}));
  expect(compositor.isLost()).toBe(false);
  compositor.canvas.getContext("webgl2")?.getExtension("WEBGL_lose_context")?.loseContext();
  compositor.drawPlanes(frame({}));
  expect(compositor.isLost()).toBe(true);
  expect(() => createCompositor({ width: 70_000, height: 16 })).toThrow("can't draw that size");
});

test("a card that is reset while it is set up counts as missing, and so is tried again", () => {
  const canvas = new OffscreenCanvas(WIDTH, HEIGHT);
  canvas.getContext("webgl2")?.getExtension("WEBGL_lose_context")?.loseContext();
  expect(() => createCompositor({ width: WIDTH, height: HEIGHT, canvas })).toThrow(
    expect.objectContaining({ code: "codec_unsupported" }),
  );
});
