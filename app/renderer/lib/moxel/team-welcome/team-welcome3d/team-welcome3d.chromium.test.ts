/*
 * Plays the welcome in 3D from one second in, reads the first figure's pixels, then takes the GPU
 * context away and expects one hand-over with no figure canvas left. The 3D module is loaded once
 * beforehand, and `start` supplies options that a call can override.
 */
import { beforeAll, expect, test, vi } from "vitest";
import "../team-welcome.css";
import { elapse, useFakePageTime } from "#dev/test-kit/page/page-time.ts";
import { acceptSoftwareGpu } from "#dev/test-kit/page/software-gpu.ts";
import { loadMoxel3d, type Moxel3d } from "#page/lib/moxel3d/load.ts";
import { play, type PlayOptions3d } from "./index.ts";

let moxel3d: Moxel3d;
beforeAll(async () => {
  acceptSoftwareGpu({ plainRoom: true });
  moxel3d = await loadMoxel3d();
});
useFakePageTime();

const onEnd = vi.fn<PlayOptions3d["onEnd"]>();
const onFallback = vi.fn<PlayOptions3d["onFallback"]>();
const start = (more: Partial<PlayOptions3d> = {}) =>
  play({
    moxel3d,
    reduceMotion: false,
    viewW: 320,
    viewH: 200,
    skin: "coral",
    resident: { cx: 300, feetY: 190, w: 26 },
    voice: false,
    isReplay: false,
    audioBase: "",
    onEnd,
    onFallback,
    ...more,
  });
const canvases = () => [
  ...document.querySelectorAll<HTMLCanvasElement>(".moxel-team-welcome canvas"),
];

/** The rows between the highest and the lowest painted pixel, as shares of the canvas. */
function painted(canvas: HTMLCanvasElement): [top: number, bottom: number] {
  const { width, height } = canvas;
  const { data } = canvas.getContext("2d")?.getImageData(0, 0, width, height) ?? expect.fail();
  // A row is `width * 4` bytes and starts on a whole pixel, so `i % 4 === 3` picks the alpha
  // bytes. Fainter pixels, at 200 or less, do not count.
  const rows = Array.from({ length: height }, (_, y) => y).filter((y) =>
    data.subarray(y * width * 4, (y + 1) * width * 4).some((byte, i) => i % 4 === 3 && byte > 200),
  );
  // An empty canvas gives [0, 0], which passes the check of the top but fails that of the bottom.
  return [(rows[0] ?? 0) / height, (rows.at(-1) ?? 0) / height];
}

test("draws the figures whole, and hands over to 2D when the GPU context is lost", async () => {
  // The spy must be in place before `start`, which creates the GPU context. It still calls the
  // real method, so its results hold the real contexts.
  const getContext = vi.spyOn(HTMLCanvasElement.prototype, "getContext");
  start({ startAt: 1000 });
  await elapse(100);
  const [moxel] = canvases().map(painted);
  expect(moxel?.[0]).toBeLessThan(0.45);
  expect(moxel?.[1]).toBeGreaterThan(0.85);

  const contexts = getContext.mock.results.map(({ value }) => value as unknown);
  const gpu = contexts.filter((it) => it instanceof WebGL2RenderingContext);
  expect(gpu).toHaveLength(1);
  gpu[0]?.getExtension("WEBGL_lose_context")?.loseContext();
  await vi.waitFor(() => expect(onFallback).toHaveBeenCalled(), { interval: 50 });
  // The scene began at 1000 and ran for about 100 ms. A precision of -2 accepts less than 50 ms
  // either way.
  expect(onFallback.mock.calls).toEqual([
    [{ at: expect.closeTo(1100, -2), reason: "context-lost" }],
  ]);
  expect(onEnd).not.toHaveBeenCalled();
  expect(canvases()).toEqual([]);
});
