import { afterAll, beforeAll, expect, test } from "vitest";
import { acceptSoftwareGpu } from "#dev/test-kit/page/software-gpu.ts";
import type { PropKind } from "../props/index.ts";
import { createLayer } from "../props/layer.ts";
import { type Clip, MoxelRig3D as rig, type ShownSymbol } from "../rig/index.ts";
import * as T from "../three.module.ts";
import { type Body, Moxel3DBody } from "./index.ts";

const PPU = 100;
const banner: Pick<PropKind, "build"> = {
  build: (kit) => kit.box(0.6, 0.1, 0.1, kit.COLORS.coral, { at: [0.6, 0, 0], r: 0 }),
};
const clip = (id: string, props: Clip["props"]): Clip => {
  const common = { name: "", category: "", duration: 1, loop: false, layers: {}, keys: {} };
  return { ...common, id, ...(props && { props }) };
};
const holding = clip("holding", [{ kind: "banner", hand: "r" }]);
const empty = clip("empty", []);

let canvas: HTMLCanvasElement;
let body: Body;

// One body for all tests: a software GPU takes seconds to compile the shaders.
beforeAll(() => {
  acceptSoftwareGpu({ plainRoom: true });
  canvas = document.createElement("canvas");
  const kinds = new Map([["banner", banner]]);
  const props = {
    createLayer: (...[lib, options]: Parameters<typeof createLayer>) =>
      createLayer(lib, { ...options, kinds }),
  };
  body = Moxel3DBody.create(T, canvas, { ppu: PPU, props });
});
afterAll(() => {
  body.dispose();
  body.context.getExtension("WEBGL_lose_context")?.loseContext();
});

function draw(
  changes: Partial<ReturnType<typeof rig.restPose>> = {},
  symbols: ShownSymbol[] = [],
  originX = 0,
) {
  body.draw({ ...rig.restPose(), ...changes }, symbols, [], originX);
}

/** The painted pixels' box, read from the canvas. */
function pixels() {
  body.render(0);
  const copy = document.createElement("canvas");
  copy.width = canvas.width;
  copy.height = canvas.height;
  const paint = copy.getContext("2d");
  if (!paint) throw new Error("no 2D canvas");
  paint.drawImage(canvas, 0, 0);
  const { data, width, height } = paint.getImageData(0, 0, copy.width, copy.height);
  let [x0, y0, x1, y1] = [width, height, 0, 0];
  for (let i = 0; i < width * height; i++) {
    // The shadow on the floor is fainter than this.
    if ((data[4 * i + 3] ?? 0) < 200) continue;
    const [x, y] = [i % width, Math.floor(i / width)];
    [x0, y0, x1, y1] = [Math.min(x0, x), Math.min(y0, y), Math.max(x1, x + 1), Math.max(y1, y + 1)];
  }
  return { x: x0, y: y0, w: x1 - x0, h: y1 - y0 };
}

test("draws the figure to its measurements, with its feet where `feet` says", () => {
  draw();
  const painted = pixels();
  const feet = body.feet();
  expect(painted.h).toBeCloseTo(rig.DIM.carrier.hangY * PPU, -0.5);
  expect(painted.y + painted.h).toBeCloseTo(feet.y, -0.5);
  expect(painted.x + painted.w / 2).toBeCloseTo(feet.x, -0.5);
  const bounds = body.bounds();
  expect(bounds?.x).toBeCloseTo(painted.x, -1);
  expect(bounds?.h).toBeCloseTo(painted.h, -1);

  expect(body.hit(feet.x, feet.y - 80)).toBe(true);
  expect(body.hit(painted.x + 3, feet.y - 10)).toBe(false);
});

test("a host that moves its canvas keeps the figure in place", () => {
  draw();
  const before = pixels();
  draw({ "root.x": 0.7 }, [], 0.7);
  expect(pixels()).toEqual(before);
});

test("symbols widen the painted box, and only a few show at once", () => {
  draw();
  const alone = body.bounds();
  const heart: ShownSymbol = { sym: "heart", at: "above", u: 0.5, dur: 1, side: 0, n: 1 };
  draw(
    {},
    Array.from({ length: 20 }, () => heart),
  );
  expect(body.bounds()?.y).toBeLessThan((alone?.y ?? 0) - 20);
  draw({}, [{ ...heart, u: 1 }]);
  expect(body.bounds()).toEqual(alone);
});

test("each draw key has props of its own", () => {
  const pose = { ...rig.restPose(), "propR.show": 1 };
  const drawAs = (key: string, played: Clip) => {
    body.draw(pose, [], [], 0, { clip: played, tau: 0, fx: [] }, key);
    body.render(0);
    return body.bounds()?.w ?? 0;
  };
  const withBanner = drawAs("a", holding);
  const without = drawAs("b", empty);
  expect(withBanner).toBeGreaterThan(without + 20);
  const second = pixels().w;
  expect(drawAs("a", holding)).toBe(withBanner);
  expect(pixels().w).toBeGreaterThan(second + 20);
});

test("only the figure takes the pointer, not what it holds or what stands beside it", () => {
  body.draw({ ...rig.restPose(), "propR.show": 1 }, [], [], 0, { clip: holding, tau: 0, fx: [] });
  body.render(0);
  const { x, y } = body.feet();
  const box = body.bounds() ?? expect.fail("Nothing is drawn.");
  const solid = (from: number, to: number) => {
    for (let px = from; px < to; px += 2)
      for (let py = box.y; py < box.y + box.h; py += 2) if (body.hit(px, py)) return true;
    return false;
  };
  expect(body.hit(x, y - 0.8 * PPU)).toBe(true); // the face
  expect(solid(box.x + box.w - 20, box.x + box.w)).toBe(false); // the banner's end
});

test("lids close the eyes", () => {
  const brightEyes = () => {
    const { x, y } = body.feet();
    const copy = document.createElement("canvas");
    copy.width = copy.height = 60;
    const paint = copy.getContext("2d");
    body.render(0);
    paint?.drawImage(canvas, x - 30, y - 106, 60, 60, 0, 0, 60, 60);
    const { data } = paint?.getImageData(0, 0, 60, 60) ?? { data: [] };
    return data.filter((value, i) => i % 4 === 0 && value > 200).length;
  };
  draw();
  const open = brightEyes();
  draw({ "eyes.lidT": 0.5 });
  const half = brightEyes();
  draw({ "eyes.lidT": 1 });
  expect(open).toBeGreaterThan(300);
  expect(half / open).toBeGreaterThan(0.35);
  expect(half / open).toBeLessThan(0.65);
  expect(brightEyes()).toBe(0);
});
