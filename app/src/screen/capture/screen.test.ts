/*
 * Feeds hand-made pictures through screen capture in place of the system's own, then decodes the
 * returned data URLs to check size, colour and metadata. `capture` builds the subject around two
 * fixed displays and whichever thumbnails a test supplies, so choosing a display, refusing and
 * falling back run without a real screen. The later tests call the size calculation, the
 * downscaler and the blank check directly. Pictures come from `picture`, whose halves differ
 * enough to reveal swapped channels or a lost resize.
 */
import { decode } from "jpeg-js";
import { describe, expect, test, vi } from "vitest";
import { images, DevImage } from "#dev/shell/electron-api/images.ts";
import type { Display, ShellImage } from "#main/shell/contract.ts";
import { computeTargetSize, downscale, type DownscaleOptions } from "./downscale.ts";
import { bgraToRgbaInPlace, type CaptureMeta, createScreenCapture, isBlank } from "./screen.ts";

/**
 * At a scale factor of 2 the native frame is 302 × 196, the size of the pictures used for this
 * display below.
 */
const laptop = display(1, 151, 98, 2);
const desk = display(7, 200, 100, 1);

function display(id: number, width: number, height: number, scaleFactor: number): Display {
  const bounds = { x: 0, y: 0, width, height };
  return { id, label: "", bounds, workArea: bounds, size: bounds, scaleFactor };
}

/** Red on the left half, a blue to green slope on the right. */
function picture(width: number, height: number): DevImage {
  const data = new Uint8Array(width * height * 4);
  for (let i = 0; i < width * height; i++) {
    const x = i % width;
    // Green rises as blue falls, and the two add up to 255. In a picture 302 wide, column 151 gets
    // green 128 and blue 127, and column 301 gets 254 and 1.
    const slope = Math.round((255 * x) / width);
    data.set(x < width / 2 ? [200, 0, 0, 255] : [0, slope, 255 - slope, 255], i * 4);
  }
  return new DevImage({ width, height, data });
}

/**
 * Each key of `thumbnails` becomes a source's `display_id`, so an empty object means that the
 * system offers no source. Pass `image` to replace the downscale step, for instance with one that
 * fails.
 */
function capture(thumbnails: Record<string, ShellImage>, image?: typeof downscale) {
  // Integer-like keys are listed in ascending order, whatever order a test writes them in.
  const getSources = vi.fn(async () =>
    Object.entries(thumbnails).map(([display_id, thumbnail]) => ({
      id: `screen:${display_id}`,
      name: "",
      display_id,
      thumbnail,
    })),
  );
  const screen = { getAllDisplays: () => [laptop, desk], getPrimaryDisplay: () => laptop };
  // An object rather than a plain boolean, so that a test can revoke the permission after the
  // capture has been created. `captureGranted` reads it again on each call.
  const permission = { isGranted: true };
  const captureGranted = () => permission.isGranted;
  const deps = { screen, desktopCapturer: { getSources }, nativeImage: images, captureGranted };
  const screenCapture = createScreenCapture(image ? { ...deps, downscale: image } : deps);
  return { getSources, permission, ...screenCapture };
}

/**
 * A null capture turns into an empty head and fails at the prefix check, before anything is
 * decoded.
 */
function jpegOf(dataUrl: string | null) {
  const [head, body = ""] = (dataUrl ?? "").split(",");
  expect(head).toBe("data:image/jpeg;base64");
  return decode(Buffer.from(body, "base64"), { useTArray: true });
}

describe("which display is captured", () => {
  const own = picture(302, 196);
  test.each([
    {
      said: "the asked one, by its id as a number",
      id: 7,
      from: { "1": own, "7": picture(200, 100) },
      got: 7,
    },
    { said: "the asked one, by its id as text", id: "7", from: { "7": picture(200, 100) }, got: 7 },
    {
      said: "the main one when none is asked",
      id: null,
      from: { "7": picture(9, 9), "1": own },
      got: 1,
    },
    { said: "any source for the main one without its own", id: "", from: { "": own }, got: 1 },
    { said: "no other one for an asked display", id: 7, from: { "1": own }, got: undefined },
  ])("$said", async ({ id, from, got }) => {
    // A null frame gives undefined, as the last case expects: display 7 is plugged in, but the
    // only source belongs to display 1. An empty id counts as none asked, which is why that case
    // may take a source without a matching id.
    const frame = await capture(from).grabDisplayFrame(id);
    expect(frame?.display.id).toBe(got);
  });

  test("does not capture for an unplugged display", async () => {
    const { captureScreenshot, getSources } = capture({ "1": own });
    // Neither display has the id 99. The lookup comes before the permission check and the request
    // for sources, so the result is null, not a rejection.
    await expect(captureScreenshot({ displayId: 99 })).resolves.toBeNull();
    expect(getSources).not.toHaveBeenCalled();
  });

  test("asks the system for nothing without the permission", async () => {
    const { captureScreenshot, permission, getSources } = capture({ "1": own });
    permission.isGranted = false;
    await expect(captureScreenshot()).rejects.toThrow("not permitted");
    expect(getSources).not.toHaveBeenCalled();
  });

  test("only a denied screen rejects", async () => {
    const denied = capture({ "1": images.createEmpty() });
    // The empty thumbnail is refused while the frame is grabbed, outside the `try` around the
    // downscale, so the PNG fallback can't hide it.
    await expect(denied.captureScreenshot({ downscale: true })).rejects.toThrow("empty frame");
    await expect(capture({}).captureScreenshot()).rejects.toThrow("No screen source");
  });
});

test("a downscaled picture keeps its colours and reports its scale", async () => {
  const meta: Partial<CaptureMeta> = {};
  const { captureScreenshot } = capture({ "1": picture(302, 196) });
  // 302 / 157 is about 1.924, and 196 divided by that is 101.9, hence the height of 102. The scale
  // in `meta` stays the exact ratio of the widths.
  const shot = jpegOf(await captureScreenshot({ downscale: true, longestEdge: 157, meta }));
  expect([shot.width, shot.height]).toEqual([157, 102]);
  expect(meta).toEqual({
    resizeScale: 302 / 157,
    imageWidth: 157,
    imageHeight: 102,
    sourceWidth: 302,
    sourceHeight: 196,
  });
  // The pixel at column 20 of row 50, four bytes each. It lies well inside the red half, which
  // ends near column 78. The limits are loose because JPEG is lossy, yet swapped channels would
  // put the 200 in blue and fail both.
  const [red = 0, green = 0, blue = 0] = shot.data.subarray((50 * 157 + 20) * 4);
  expect(red).toBeGreaterThan(180);
  expect(Math.max(green, blue)).toBeLessThan(20);
});

test("still returns an image within the limit, with matching metadata, when an image step fails", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  // The rejection sends `captureScreenshot` to its fallback, the shell's own resize to a PNG. An
  // edge of 151 halves 302 × 196 exactly.
  const broken = () => Promise.reject(new Error("no encoder"));
  const meta: Partial<CaptureMeta> = {};
  const options = { downscale: true, longestEdge: 151, meta };

  const shot = await capture({ "1": picture(302, 196) }, broken).captureScreenshot(options);
  expect(images.createFromDataURL(shot ?? "").getSize()).toEqual({ width: 151, height: 98 });
  expect(meta).toMatchObject({ resizeScale: 2, imageWidth: 151, imageHeight: 98 });

  const stiff = picture(302, 196);
  // Now the fallback fails as well, so the native frame comes back. `meta` is the same object as
  // before, so its scale of 2 has to be overwritten with 1.
  stiff.resize = () => {
    throw new Error("no memory");
  };
  const whole = await capture({ "1": stiff }, broken).captureScreenshot(options);
  expect(images.createFromDataURL(whole ?? "").getSize()).toEqual({ width: 302, height: 196 });
  expect(meta).toMatchObject({ resizeScale: 1, imageWidth: 302, sourceHeight: 196 });
});

// The longest side decides, be it the width or the height: 1920 / 1280 is 1.5, and 1200 / 1.5 is
// 800. A picture already at the limit keeps its size. In the last case the height would come to
// 0.256, and it is held at 1 so that the picture keeps a row.
test.each([
  { width: 3024, height: 1964, edge: 1568, to: [1568, 1018], scale: 3024 / 1568 },
  { width: 1200, height: 1920, edge: 1280, to: [800, 1280], scale: 1.5 },
  { width: 1280, height: 720, edge: 1280, to: [1280, 720], scale: 1 },
  { width: 5000, height: 1, edge: 1280, to: [1280, 1], scale: 3.90625 },
])("$width × $height within $edge is $to", ({ width, height, edge, to, scale }) => {
  const { targetWidth, targetHeight, resizeScale } = computeTargetSize(width, height, edge);
  expect([targetWidth, targetHeight]).toEqual(to);
  expect(resizeScale).toBe(scale);
});

describe("downscale", () => {
  const rgba = (width: number, height: number): DownscaleOptions => ({
    rawBuffer: bgraToRgbaInPlace(picture(width, height).toBitmap()),
    sourceWidth: width,
    sourceHeight: height,
  });
  // A resizer that yields null makes `downscale` use its JavaScript one.
  const plain = { resizer: async () => null, encoder: () => import("jpeg-js") };

  test("the JavaScript resizer matches the native one", async () => {
    const options = { ...rgba(600, 300), longestEdge: 200 };
    const [fast, slow] = await Promise.all([downscale(options), downscale(options, plain)]);
    const pixels = (jpeg: Uint8Array) => Uint8Array.from(decode(jpeg, { useTArray: true }).data);
    const [a, b] = [pixels(fast.jpegBuffer), pixels(slow.jpegBuffer)];
    // The mean difference per byte, on a scale of 0 to 255. The two resizers may round
    // differently, so their JPEGs are compared as decoded pixels, and the `jpegBuffer` fields are
    // blanked out before the remaining results are compared.
    const difference = a.reduce((sum, value, i) => sum + Math.abs(value - (b[i] ?? 0)), 0);
    expect(difference / a.length).toBeLessThan(2);
    expect({ ...fast, jpegBuffer: 0 }).toEqual({ ...slow, jpegBuffer: 0 });
  });

  test.each([
    { name: "the native resizer", codecs: undefined },
    { name: "the JavaScript one", codecs: plain },
  ])("$name gives the shell's bitmaps their colours, resized or not", async ({ codecs }) => {
    // 200 forces a resize and 600 is the picture's own width, so the change from BGRA is checked
    // on both paths.
    for (const longestEdge of [200, 600]) {
      const sized = { ...rgba(600, 300), longestEdge };
      const bitmap = { ...sized, rawBuffer: picture(600, 300).toBitmap(), isBgra: true };
      const [expected, actual] = await Promise.all([
        downscale(sized, codecs),
        downscale(bitmap, codecs),
      ]);
      expect(Buffer.compare(actual.jpegBuffer, expected.jpegBuffer)).toBe(0);
    }
  });

  test("clamps the quality, and defaults the longest edge", async () => {
    // The length of the JPEG stands in for the quality used: equal lengths for 0 and 0.01 show
    // where the clamp ends, and NaN falls back to 0.8.
    const size = async (jpegQuality: number) =>
      (await downscale({ ...rgba(300, 200), jpegQuality })).jpegBuffer.length;
    expect(await size(0)).toBe(await size(0.01));
    expect(await size(2)).toBe(await size(1));
    expect(await size(NaN)).toBe(await size(0.8));
    // The source must be wider than 1280, or the default limit would leave no trace in the result.
    await expect(downscale({ ...rgba(1600, 10), longestEdge: 0 })).resolves.toMatchObject({
      targetWidth: 1280,
    });
  });

  // 10 × 10 pixels of four bytes need 400, so 399 is one short.
  test.each([
    {
      said: "too few bytes",
      change: { rawBuffer: new Uint8Array(399) },
      error: /399 bytes, expected at least 400 .* 10×10/,
    },
    { said: "no side", change: { sourceWidth: 0 }, error: /must be positive numbers/ },
  ])("$said is refused", async ({ change, error }) => {
    await expect(downscale({ ...rgba(10, 10), ...change })).rejects.toThrow(error);
  });

  test("without any encoder it says what is missing", async () => {
    const none = { resizer: async () => null, encoder: async () => null };
    await expect(downscale(rgba(4, 4), none)).rejects.toThrow("no JPEG backend available.");
  });
});

test("a single-colour frame is blank; an unreadable one is not", () => {
  // 90 × 60 × 4 is 21600 bytes. With one value everywhere the variance is 0, below the threshold
  // of 1.
  const grey = new DevImage({ width: 90, height: 60, data: new Uint8Array(21600).fill(90) });
  expect([isBlank(null), isBlank(images.createEmpty()), isBlank(grey)]).toEqual([true, true, true]);
  const stiff = picture(90, 60);
  expect(isBlank(stiff)).toBe(false);
  // `isBlank` samples a resized copy. When that can't be made it answers false, so a failed check
  // is not taken for a blank screen.
  stiff.resize = () => {
    throw new Error("no memory");
  };
  expect(isBlank(stiff)).toBe(false);
});

// The picture is 20 × 10. From x 15 only 5 columns remain, so a width of 99 becomes 5. An x of 50
// is clamped to column 19, which leaves a width of 1.
test.each([
  { said: "a box in the middle", box: { x: 2.4, y: 1, w: 3, h: 2 }, size: { width: 3, height: 2 } },
  {
    said: "one past the right edge ends there",
    box: { x: 15, y: 0, w: 99, h: 4 },
    size: { width: 5, height: 4 },
  },
  {
    said: "one beyond it is the last column",
    box: { x: 50, y: 0, w: 4, h: 4 },
    size: { width: 1, height: 4 },
  },
])("crop: $said", ({ box, size }) => {
  const { cropDataUrl } = capture({});
  const cut = cropDataUrl(picture(20, 10).toDataURL(), box);
  expect(images.createFromDataURL(cut ?? "").getSize()).toEqual(size);
});

test("crop: returns null for an invalid picture", () => {
  const { cropDataUrl } = capture({});
  const box = { x: 0, y: 0, w: 1, h: 1 };
  expect(cropDataUrl("data:image/png;base64,AAAA", box)).toBeNull();
  expect(cropDataUrl(null, box)).toBeNull();
});
