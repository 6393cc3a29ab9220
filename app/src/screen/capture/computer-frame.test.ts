/*
 * Runs the screenshot and zoom code against a fake shell whose screen is a small picture built in
 * memory. The first tests check the pure size, region and coordinate sums; the later ones take a
 * capture, decode the JPEG that comes back and sample its pixels for the app, the mask and the red
 * square. Because the display starts at x -300 and has two pixels to a point, an offset or a scale
 * left out of the sums shows up as a wrong pixel or point.
 */
import { decode } from "jpeg-js";
import { describe, expect, test } from "vitest";
import { images, DevImage } from "#dev/shell/electron-api/images.ts";
import type { Display, ShellImage } from "#main/shell/contract.ts";
import {
  type CaptureMask,
  createComputerCapture,
  cuImageSize,
  zoomOutputSize,
  zoomRect,
} from "./computer-frame.ts";
import { dipToImagePx, imagePxToDip, makeFrame } from "./coord-transform.ts";
import { MASK_GREY } from "./cu-mask.ts";

// The square case meets two limits. 2048 by 2048 is over the pixel limit and drops to 1936, but
// that still needs 70 by 70 tiles, so it goes on down to 1932, which is exactly 69 tiles a side.
// The 3840 by 2160 case ends at 92 by 52 tiles, just on the limit. A long edge of -5 counts as not
// given and falls back to 1920.
test.each([
  { points: [1512, 982], scale: 2, longEdge: 1920, is: [1512, 982] },
  { points: [3840, 2160], scale: 1, longEdge: 2576, is: [2576, 1449] },
  { points: [2560, 1440], scale: 2, longEdge: 2576, is: [2560, 1440] },
  { points: [2048, 2048], scale: 2, longEdge: 2576, is: [1932, 1932] },
  { points: [2560, 2880], scale: 1, longEdge: 2576, is: [1818, 2044] },
  { points: [2560, 1600], scale: 1, longEdge: -5, is: [1920, 1200] },
])("$points points at scale $scale, asked at $longEdge: $is", ({ points, scale, longEdge, is }) => {
  const [boundsW = 0, boundsH = 0] = points;
  const still = { thumbW: boundsW * scale, thumbH: boundsH * scale };
  const size = cuImageSize({ boundsW, boundsH, ...still, longEdge });
  expect([size?.width, size?.height]).toEqual(is);
  expect(size?.frame.resizeScale).toBe(still.thumbW / (is[0] ?? 1));
  expect(size?.frame.scaleFactor).toBe(scale);
});

// A small crop is not enlarged. 5120 by 2880 is scaled by 2576 / 5120, which gives 1449 for the
// height.
test("a zoom is sent as it is, or within the limits", () => {
  expect(zoomOutputSize(300, 200)).toEqual({ w: 300, h: 200 });
  expect(zoomOutputSize(5120, 2880)).toEqual({ w: 2576, h: 1449 });
});

describe("a picture's points on the screen", () => {
  test("there and back, on a display to the left", () => {
    const frame = makeFrame({ resizeScale: 2, displayScale: 2, displayBounds: { x: -1512, y: 0 } });
    // With both scales at 2 an image pixel is one point, so only the display's origin moves the
    // result: -1512 + 100 = -1412.
    const point = imagePxToDip({ x: 100, y: 50 }, frame);
    expect(point).toEqual({ x: -1412, y: 50 });
    expect(dipToImagePx(point, frame)).toEqual({ x: 100, y: 50 });
  });

  test("no scale is guessed", () => {
    expect(makeFrame({ resizeScale: 2 })).toBeNull();
    expect(makeFrame({ resizeScale: 0, scaleFactor: 2 })).toBeNull();
    // Both names are given here, and scaleFactor wins over displayScale.
    expect(makeFrame({ resizeScale: 2, scaleFactor: 1, displayScale: 2 })?.scaleFactor).toBe(1);
    expect(imagePxToDip({ x: 1, y: 1 }, null)).toBeNull();
  });
});

test.each([
  { region: [10, 10, 60, 40], is: { ok: true, rect: { x: 20, y: 20, w: 100, h: 60 } } },
  { region: [-50, 0, 100, 100], is: { ok: true, rect: { x: 0, y: 0, w: 200, h: 200 } } },
  { region: [10, 10, 15, 40], is: { error: expect.stringContaining("at least 8 px") } },
  { region: [100, 0, 50, 50], is: { error: "The zoom region needs x0 < x1 and y0 < y1." } },
  { region: [5, 5, 5, 20], is: { error: "The zoom region needs x0 < x1 and y0 < y1." } },
  { region: [1, 2, 3], is: { error: expect.stringContaining("[x0, y0, x1, y1]") } },
  { region: [1, 2, 3, "4"], is: { error: expect.stringContaining("[x0, y0, x1, y1]") } },
])("zoom into $region", ({ region, is }) => {
  // The still of 400 by 300 makes a screenshot of 200 by 150, and each region edge is doubled on
  // its way to the still. The edge at -50 is first moved to 0, so that region is 100 wide and not
  // 150. The region from 10 to 15 is only 5 wide and is refused.
  const frame = makeFrame({ resizeScale: 2, scaleFactor: 2 });
  expect(zoomRect(region, frame, { w: 400, h: 300 })).toMatchObject(is);
});

// a display of 300 by 200 points at scale 2, white, with a red square at 100,100 in points
const screenBounds = { x: -300, y: 0, width: 300, height: 200 };
const shown: Display = {
  id: 4,
  label: "Desk",
  bounds: screenBounds,
  workArea: { ...screenBounds, y: 24, height: 176 },
  size: screenBounds,
  scaleFactor: 2,
};
/**
 * The square covers native pixels 200 to 239, which are points 100 to 119 from the display's
 * corner. Noise fills the colour bytes with values that JPEG compresses badly, while each fourth
 * byte stays 255 so that the picture is opaque.
 */
function still(noise = false): DevImage {
  const data = new Uint8Array(600 * 400 * 4).fill(255);
  if (noise) for (let i = 0; i < data.length; i++) data[i] = i % 4 === 3 ? 255 : (i * 7919) % 251;
  for (let y = 200; y < 240; y++)
    for (let x = 200; x < 240; x++) data.set([255, 0, 0], (y * 600 + x) * 4);
  return new DevImage({ width: 600, height: 400, data });
}

/**
 * Passing null stands for a display that is not found; leaving the argument out gives the plain
 * still.
 */
function capture(thumbnail: ShellImage | null = still(), id: "mac" | "windows" = "mac") {
  return createComputerCapture({
    grabDisplayFrame: async () => thumbnail && { display: shown, thumbnail },
    screen: { getDisplayMatching: () => shown },
    nativeImage: images,
    platform: () => ({ id, permissions: { mediaStatus: () => null } }),
  });
}

/**
 * Throws on a failed capture, so that a test reports the capture's own sentence and not a decoding
 * error.
 */
function pixelsOf(shot: { error: string } | { base64: string }) {
  if ("error" in shot) throw new Error(shot.error);
  const { width, height, data } = decode(Buffer.from(shot.base64, "base64"), { useTArray: true });
  return {
    width,
    height,
    at: (x: number, y: number) => [...data.subarray((y * width + x) * 4)].slice(0, 3),
  };
}
/**
 * JPEG is lossy, so each channel may be off by up to 15.
 */
const close = (colour: number[], to: number[]) =>
  colour.forEach((value, i) => expect(Math.abs(value - (to[i] ?? 0))).toBeLessThan(16));

/**
 * In the 300 by 200 screenshot this window covers x 80 to 180 and y 80 to 140, since the display
 * starts at -300.
 */
const app = { x: -220, y: 80, w: 100, h: 60 };
const mask: CaptureMask = { windows: [{ pid: 7, bounds: app }], targetPid: 7, menuBarHeight: 24 };
const GREY = [MASK_GREY, MASK_GREY, MASK_GREY];

test("a screenshot shows only the app and the menu bar, and its pixels map back to the screen", async () => {
  const shot = await capture().captureComputerFrame({ displayId: 4, mask, epoch: 3 });
  if ("error" in shot) throw new Error(shot.error);
  // The long edge is held to the display's 300 points, so the 600 by 400 still is halved and one
  // image pixel is one point.
  expect(shot).toMatchObject({ width: 300, height: 200, thumb: { w: 600, h: 400 } });
  expect(shot.fingerprint).toBe("4:-300:0:300:200:2:3");
  const picture = pixelsOf(shot);
  // The samples are, in order, the red square inside the app, the app beside the square, the menu
  // bar strip of 24 points, and the desktop left of the app.
  close(picture.at(110, 110), [255, 0, 0]);
  close(picture.at(150, 100), [255, 255, 255]);
  close(picture.at(10, 10), [255, 255, 255]);
  close(picture.at(40, 100), GREY);
  expect(imagePxToDip({ x: 110, y: 110 }, shot.frame)).toEqual({ x: -190, y: 110 });
});

test("a shell that cannot resize still sends a masked picture", async () => {
  const stiff = still();
  // The throw makes the shell's encoding path reject, which sends the capture through the fallback
  // that resizes without the shell. The mask has to survive that path too.
  stiff.resize = () => {
    throw new Error("no memory");
  };
  const shot = await capture(stiff).captureComputerFrame({ displayId: 4, mask });
  close(pixelsOf(shot).at(40, 100), GREY);
  close(pixelsOf(shot).at(110, 110), [255, 0, 0]);
  expect(shot).toMatchObject({ frame: { resizeScale: 2 } });
});

test("a picture over the cap shrinks, but no further than can be read", async () => {
  const { captureComputerFrame, captureComputerZoom } = capture(still(true));
  // No JPEG fits in one byte, so both captures go down to their smallest size and return that
  // picture all the same.
  const options = { displayId: 4, maxBytes: 1 };
  // The next step from 300 would be 255, below the floor of 480, so the screenshot is not shrunk
  // at all.
  expect(await captureComputerFrame(options)).toMatchObject({
    width: 300,
    frame: { resizeScale: 2 },
  });
  const frame = makeFrame({ resizeScale: 2, scaleFactor: 2 });
  const zoom = await captureComputerZoom({ ...options, region: [0, 0, 300, 200], frame });
  // The zoom starts at its native 600 by 400 and shrinks once to 510 by 340; another step would
  // make the long edge 433.5, below 480.
  expect(zoom).toMatchObject({ width: 510, height: 340 });
});

test("a zoom is finer, masked as well, and only of a display that has not changed", async () => {
  const { captureComputerFrame, captureComputerZoom } = capture();
  const shot = await captureComputerFrame({ displayId: 4, mask });
  if ("error" in shot) throw new Error(shot.error);
  const { frame, thumb, fingerprint } = shot;
  // The region starts at native pixel 120, 180 and is 200 by 100 there, so the zoom shows two
  // pixels for each one of the screenshot.
  const options = { displayId: 4, region: [60, 90, 160, 140], frame, thumb, fingerprint, mask };
  const picture = pixelsOf(await captureComputerZoom(options));
  expect([picture.width, picture.height]).toEqual([200, 100]);
  close(picture.at(100, 40), [255, 0, 0]);
  // The app's left edge is at native pixel 160, which is x 40 in the zoom. So x 10 is masked and x
  // 45 is just inside the window.
  close(picture.at(10, 40), GREY);
  close(picture.at(45, 40), [255, 255, 255]);
  const changed = { error: "The display changed; take a screenshot first." };
  // The screenshot was taken without an epoch, which counts as 0, so epoch 1 gives another
  // fingerprint.
  expect(await captureComputerZoom({ ...options, epoch: 1 })).toEqual(changed);
  expect(await captureComputerZoom({ ...options, thumb: { w: 9, h: 9 } })).toEqual(changed);
});

test("describes a failed capture in a sentence for the model", async () => {
  const gone = { error: "That display is not connected any more." };
  expect(await capture(null).captureComputerFrame({ displayId: 4 })).toEqual(gone);
  // The grab rejects instead of resolving to null, which must give the failure sentence and not
  // the one for a missing display.
  const broken = (id: "mac" | "windows") =>
    createComputerCapture({
      grabDisplayFrame: () => Promise.reject(new Error("denied")),
      screen: { getDisplayMatching: () => shown },
      nativeImage: images,
      platform: () => ({ id, permissions: { mediaStatus: () => "denied" } }),
    });
  expect(await broken("mac").captureComputerFrame({ displayId: 4 })).toEqual({
    error: "Screen recording is off or the capture failed.",
  });
  expect(broken("windows").captureFailedText()).toBe("The capture failed.");
  expect(broken("mac").screenCaptureStatus()).toBe("denied");
  expect(capture().screenCaptureStatus()).toBe("unknown");
});

test("a window's display comes with its menu bar; no window has none", () => {
  const { displayForWindow } = capture();
  expect(displayForWindow(app)).toMatchObject({
    id: 4,
    menuBarHeight: 24,
    bounds: { x: -300, w: 300 },
  });
  // A size that is not a number is turned down before the shell is asked.
  expect(displayForWindow({ ...app, w: NaN })).toBeNull();
});
