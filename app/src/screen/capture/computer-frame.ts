/**
 * NAME     computer-frame: screenshots for a screen-control run
 * PURPOSE  The model sees one display and only the app it controls, in the same pixel space as its
 *          clicks.
 * SCOPE    createComputerCapture, made by screen/wire.ts; cuImageSize, zoomRect, zoomOutputSize, displayFingerprint
 * NOTES    Models accept a limited number of image tiles and do not downscale, so the image is
 *          sized here, once. A capture never rejects; its `error` is one sentence for the model.
 */
import type { Platform } from "#main/platform/types.ts";
import { attempt } from "#main/shared/errors.ts";
import type { Display, Shell, ShellImage } from "#main/shell/contract.ts";
import type { Box, Size } from "#page/lib/common/geometry.ts";
import { CAPTURE_LINES } from "./capture-lines.ts";
import { type CaptureFrame, makeFrame } from "./coord-transform.ts";
import { maskRects, paintRects, pixelsOf, type ScreenMask, toImageRects } from "./cu-mask.ts";
import { downscale } from "./downscale.ts";
import { bgraToRgbaInPlace, type DisplayFrame, type ScreenCapture } from "./screen.ts";

/**
 * These limits apply to screenshots and zooms alike. The long edge is cut first, then the pixel
 * count, then the tile count.
 */
const MAX_LONG_EDGE = 2576;
const MAX_PIXELS = 3_750_000;
const TILE_PX = 28;
/**
 * Tiles are counted with both sides rounded up: 2576 by 1449 takes 92 by 52, which is 4784 and
 * just fits.
 */
const MAX_TILES = 4784;
/** Pixels of the screenshot. */
const MIN_ZOOM_SIDE = 8;
/**
 * Used when the caller gives no long edge or one that is not a positive number.
 */
const DEFAULT_LONG_EDGE = 1920;
const DEFAULT_MAX_BYTES = 450_000;
/**
 * Tried from best to worst at each size, before any pixels are given up.
 */
const JPEG_QUALITIES = [80, 70, 60, 50];
const SHRINK = 0.85;
/**
 * A long edge is not shrunk below this to meet the byte limit, so a picture can be returned that
 * is over the limit.
 */
const MIN_LONG_EDGE = 480;
const FALLBACK_QUALITY = 0.7;

// ---- sizes ----------------------------------------------------------------------------------------------------------

/** The largest size of the same shape that the model's limits allow. */
function fitPixels(w: number, h: number): Size {
  let size = { w, h };
  if (w * h > MAX_PIXELS) {
    // The area shrinks by k squared, so the root scales both sides alike: 2048 by 2048 becomes
    // 1936 by 1936.
    const k = Math.sqrt(MAX_PIXELS / (w * h));
    size = { w: Math.round(w * k), h: Math.round(h * k) };
    // Rounding both sides up can pass the limit again. 1826 by 2054 is 3,750,604 pixels, so the
    // longer side loses one.
    while (size.w * size.h > MAX_PIXELS)
      if (size.w >= size.h) size.w--;
      else size.h--;
  }
  const tiles = () => Math.ceil(size.w / TILE_PX) * Math.ceil(size.h / TILE_PX);
  // Taken once, before the loop, so that the rounding of the shorter side does not add up from
  // step to step.
  const shape = size.w / size.h;
  const isWide = size.w >= size.h;
  // The longer side loses one pixel at a time and the shorter one follows from the shape. 1936 by
  // 1936 needs 70 by 70 tiles, so it steps down to 1932, where 69 by 69 fits. The test for more
  // than 1 pixel makes sure that the loop ends.
  while (tiles() > MAX_TILES && (isWide ? size.w : size.h) > 1)
    size = isWide
      ? { w: size.w - 1, h: side((size.w - 1) / shape) }
      : { w: side((size.h - 1) * shape), h: size.h - 1 };
  return size;
}

/**
 * A very thin picture could round to 0 on its short side, and neither an image nor a scale can be
 * made from that.
 */
function side(length: number): number {
  return Math.max(1, Math.round(length));
}

/** Never finer than the display's points. Null for a display or a still without a size. */
export function cuImageSize(options: {
  boundsX?: number;
  boundsY?: number;
  boundsW: number;
  boundsH: number;
  /** The still's native size. */
  thumbW: number;
  thumbH: number;
  longEdge?: number | undefined;
}): { width: number; height: number; frame: CaptureFrame } | null {
  const { boundsX = 0, boundsY = 0, boundsW, boundsH, thumbW, thumbH, longEdge = 0 } = options;
  // Zero, negative or non-finite lengths would turn the divisions below into a useless scale.
  if (![boundsW, boundsH, thumbW, thumbH].every((length) => Number.isFinite(length) && length > 0))
    return null;
  const asked = Number.isFinite(longEdge) && longEdge > 0 ? longEdge : DEFAULT_LONG_EDGE;
  // The smallest of three long edges wins. A display of 1512 points with a still of 3024 pixels,
  // asked at 1920, gets 1512 / 3024 = 0.5.
  const scale =
    Math.min(asked, MAX_LONG_EDGE, Math.max(boundsW, boundsH)) / Math.max(thumbW, thumbH);
  const { w, h } = fitPixels(side(thumbW * scale), side(thumbH * scale));
  const display = { x: boundsX, y: boundsY, w: boundsW, h: boundsH };
  // Uses the width after fitting, because the limits may have made it smaller than the asked scale
  // gives.
  const frame = frameOf(w, { w: thumbW, h: thumbH }, display);
  return frame && { width: w, height: h, frame };
}

/** Derives the scale from the captured image, not from the display's reported scale. */
function frameOf(imageW: number, still: Size, display: Box): CaptureFrame | null {
  // Both scales come from widths. A still 3024 wide, shown at 1512 on a display of 1512 points,
  // gives 2 and 2, so one image pixel is one point.
  return makeFrame({
    resizeScale: still.w / imageW,
    scaleFactor: still.w / display.w,
    displayBounds: display,
  });
}

/** At its native size, or as near as the limits allow. */
export function zoomOutputSize(cropW: number, cropH: number): Size {
  // Capped at 1, so a small crop is not enlarged: 300 by 200 stays as it is, while 5120 by 2880
  // becomes 2576 by 1449.
  const scale = Math.min(1, MAX_LONG_EDGE / Math.max(cropW, cropH));
  return fitPixels(side(cropW * scale), side(cropH * scale));
}

/** `region` is in the last screenshot's pixels; the result is in the still's. */
export function zoomRect(
  region: unknown,
  frame: CaptureFrame | null | undefined,
  still: Size | null | undefined,
): { ok: true; rect: Box } | { ok: false; error: string } {
  const no = (error: string) => ({ ok: false, error }) as const;
  if (!isRegion(region)) return no(CAPTURE_LINES.regionGive);
  // Without the frame of an earlier screenshot the region's pixels have no known place on the
  // still.
  if (!frame || !still || !(still.w > 0 && still.h > 0)) return no(CAPTURE_LINES.noShot);
  const [x0, y0, x1, y1] = region;
  // Equal edges are refused as well, since they enclose nothing.
  if (!(x0 < x1 && y0 < y1)) return no(CAPTURE_LINES.regionOrder);
  const by = frame.resizeScale;
  // The still's size divided by the scale is the screenshot's size. An edge beyond it moves to the
  // border, so -50 to 100 becomes 0 to 100.
  const within = (at: number, most: number) => Math.min(most, Math.max(0, at));
  const [left, right] = [within(x0, still.w / by), within(x1, still.w / by)];
  const [top, bottom] = [within(y0, still.h / by), within(y1, still.h / by)];
  // Measured after the edges are moved in, so a large region that lies mostly outside the
  // screenshot is refused too.
  if (right - left < MIN_ZOOM_SIDE || bottom - top < MIN_ZOOM_SIDE)
    return no(
      `The zoom region must be at least ${MIN_ZOOM_SIDE} px on each side, inside the screenshot.`,
    );
  const [x, y] = [Math.round(left * by), Math.round(top * by)];
  // Position and size are rounded separately and could together reach one pixel past the still, so
  // the size is held to what is left.
  const w = Math.min(still.w - x, Math.round((right - left) * by));
  const h = Math.min(still.h - y, Math.round((bottom - top) * by));
  return { ok: true, rect: { x, y, w, h } };
}

/**
 * Number.isFinite does not convert its argument, so a digit in quotes, such as "4", fails here and
 * does not slip into the arithmetic.
 */
function isRegion(region: unknown): region is [x0: number, y0: number, x1: number, y1: number] {
  return Array.isArray(region) && region.length === 4 && region.every(Number.isFinite);
}

/**
 * A changed fingerprint means that earlier screenshots of this display are stale. `epoch` counts
 * display changes.
 */
export function displayFingerprint(
  display: Pick<Display, "id" | "bounds" | "scaleFactor">,
  epoch = 0,
): string {
  // For example 4:-300:0:300:200:2:3, where the last part is the epoch. The epoch makes a change
  // visible even when the display has the same id, bounds and scale again afterwards.
  const { x, y, width, height } = display.bounds;
  return [display.id, x, y, width, height, display.scaleFactor, epoch].join(":");
}

// ---- captures -------------------------------------------------------------------------------------------------------

/** The capture fills in its display. */
export type CaptureMask = Omit<ScreenMask, "displayBounds">;

interface Picture {
  base64: string;
  mime: "image/jpeg";
  width: number;
  height: number;
  /**
   * Length of the JPEG itself, which is what maxBytes is compared with; the base64 text is about a
   * third longer.
   */
  bytes: number;
  /**
   * Handed back with a zoom request, to prove that the display is still the same.
   */
  fingerprint: string;
}
export interface ComputerShot extends Picture {
  /** The coordinate frame of this screenshot. */
  frame: CaptureFrame;
  /**
   * In screen points, unlike width and height.
   */
  displayBounds: Box;
  /** The display's native size. */
  thumb: Size;
}
type Failed = { error: string };

interface ShotOptions {
  displayId: number | string | null;
  maxBytes?: number | undefined;
  /**
   * Without a mask the whole display is shown.
   */
  mask?: CaptureMask | null | undefined;
  /**
   * A screenshot and the zooms into it must be given the same count, or the zoom is refused as
   * stale.
   */
  epoch?: number | undefined;
}

export interface TargetDisplay {
  id: number;
  bounds: Box;
  scaleFactor: number;
  label: string;
  /** The strip that a masked picture keeps. */
  menuBarHeight: number;
}

export interface ComputerCapture {
  captureComputerFrame: (
    options: ShotOptions & { longEdge?: number | undefined },
  ) => Promise<ComputerShot | Failed>;
  /**
   * Captures the current screen. `frame`, `thumb` and `fingerprint` come from the last screenshot.
   */
  captureComputerZoom: (
    options: ShotOptions & {
      /**
       * Unchecked input; zoomRect tests its shape, order and size.
       */
      region: unknown;
      frame: CaptureFrame | null;
      /**
       * The check for a changed display skips whichever of thumb and fingerprint is left out.
       */
      thumb?: Size | null | undefined;
      fingerprint?: string | null | undefined;
    },
  ) => Promise<Picture | Failed>;
  /** Returns the display that holds most of the window. */
  displayForWindow: (bounds: Box) => TargetDisplay | null;
  /**
   * The platform's answer for the screen, or "unknown" when it has none.
   */
  screenCaptureStatus: () => string;
  captureFailedText: () => string;
}

/**
 * Only the few calls that a capture needs, so that a test can pass small fakes. The platform is a
 * function and is asked anew at each use.
 */
export interface ComputerCaptureDeps {
  grabDisplayFrame: ScreenCapture["grabDisplayFrame"];
  screen: Pick<Shell["screen"], "getDisplayMatching">;
  nativeImage: Pick<Shell["nativeImage"], "createFromBitmap">;
  platform: () => Pick<Platform, "id"> & {
    permissions: Pick<Platform["permissions"], "mediaStatus">;
  };
}

export function createComputerCapture(deps: ComputerCaptureDeps): ComputerCapture {
  const { grabDisplayFrame, screen, nativeImage, platform } = deps;

  function captureFailedText(): string {
    // Only "windows" gets the shorter line; the other one also names screen recording as a
    // possible cause.
    const isWindows = attempt(() => platform().id) === "windows";
    return isWindows ? CAPTURE_LINES.failedWin : CAPTURE_LINES.failed;
  }

  // Turns both ways of failing into a value: null means that the display is gone, a rejection
  // means that the capture failed. Callers tell the result apart by its error key.
  async function grab(displayId: ShotOptions["displayId"]): Promise<DisplayFrame | Failed> {
    try {
      const frame = await grabDisplayFrame(displayId);
      return frame ?? { error: CAPTURE_LINES.displayGone };
    } catch {
      return { error: captureFailedText() };
    }
  }

  /** A new picture with the mask on it; `crop` is the part of the still that the picture shows. */
  function maskImage(
    image: ShellImage,
    mask: ScreenMask | null,
    still: Size,
    crop: Box,
  ): ShellImage {
    if (!mask) return image;
    const { width, height } = image.getSize();
    // The masked areas go from screen points to the still's pixels, and from there through the
    // crop to this picture's pixels. Both steps are needed because the picture may be cut out and
    // resized.
    const rects = toImageRects(maskRects(mask), mask.displayBounds, still.w, still.h).flatMap(
      (rect) => pixelsOf(rect, crop, width, height),
    );
    if (rects.length === 0) return image;
    const bitmap = paintRects(image.toBitmap(), width, height, rects);
    return nativeImage.createFromBitmap(bitmap, { width, height });
  }

  async function captureComputerFrame(
    options: ShotOptions & { longEdge?: number | undefined },
  ): Promise<ComputerShot | Failed> {
    const { displayId, longEdge, maxBytes = DEFAULT_MAX_BYTES, epoch } = options;
    const grabbed = await grab(displayId);
    if ("error" in grabbed) return grabbed;
    const { display, thumbnail } = grabbed;
    const displayBounds = boundsOf(display);
    const still = sizeOf(thumbnail);
    // The bounds come from the display that was just captured, so mask and picture share one
    // origin.
    const mask = options.mask ? { ...options.mask, displayBounds } : null;
    const size = cuImageSize({
      boundsX: displayBounds.x,
      boundsY: displayBounds.y,
      boundsW: displayBounds.w,
      boundsH: displayBounds.h,
      thumbW: still.w,
      thumbH: still.h,
      longEdge,
    });
    if (!size) return { error: CAPTURE_LINES.shotFailed };

    const start = { w: size.width, h: size.height };
    // A screenshot shows the full still, so its crop starts at 0, 0 and has the still's size.
    const whole = { x: 0, y: 0, ...still };
    // Any throw from resizing, masking or encoding lands in the catch, which starts again from the
    // untouched thumbnail with the same mask and first size.
    const jpeg = await encode(
      ({ w, h }) => maskImage(resized(thumbnail, w, h), mask, still, whole),
      start,
      maxBytes,
    ).catch(() => encodeWithoutShell(thumbnail, mask, start));
    // Built from the final width and not taken from cuImageSize, because encode may have shrunk
    // the picture. If 1512 went down to 1285, the scale of a 3024 wide still is about 2.35 and no
    // longer 2, and clicks would miss with the old one.
    const frame = jpeg && frameOf(jpeg.w, still, displayBounds);
    if (!frame) return { error: CAPTURE_LINES.shotFailed };
    const fingerprint = displayFingerprint(display, epoch);
    return { ...pictureOf(jpeg), frame, displayBounds, thumb: still, fingerprint };
  }

  const captureComputerZoom: ComputerCapture["captureComputerZoom"] = async (options) => {
    const { displayId, region, frame, thumb, maxBytes = DEFAULT_MAX_BYTES, epoch } = options;
    const grabbed = await grab(displayId);
    if ("error" in grabbed) return grabbed;
    const { display, thumbnail } = grabbed;
    const still = sizeOf(thumbnail);
    const fingerprint = displayFingerprint(display, epoch);
    // Compared after the grab, against the very still that will be cropped. On a changed display
    // the region's pixels would point at something else.
    const isOther =
      (options.fingerprint && options.fingerprint !== fingerprint) ||
      (thumb && (thumb.w !== still.w || thumb.h !== still.h));
    if (isOther) return { error: CAPTURE_LINES.displayChanged };
    const zoom = zoomRect(region, frame, still);
    if (!zoom.ok) return { error: zoom.error };
    const { x, y, w, h } = zoom.rect;
    const mask = options.mask ? { ...options.mask, displayBounds: boundsOf(display) } : null;
    try {
      // Cut from the native still and not from the screenshot, which is why a zoom shows finer
      // detail.
      const cut = thumbnail.crop({ x, y, width: w, height: h });
      // Called again for each smaller size. Every resize starts from the same cut, so losses do
      // not build up, and at the native size the cut is used without resizing.
      const render = (size: Size) =>
        maskImage(
          size.w === w && size.h === h ? cut : resized(cut, size.w, size.h),
          mask,
          still,
          zoom.rect,
        );
      const jpeg = await encode(render, zoomOutputSize(w, h), maxBytes);
      return { ...pictureOf(jpeg), fingerprint };
    } catch {
      return { error: CAPTURE_LINES.zoomFailed };
    }
  };

  return {
    captureComputerFrame,
    captureComputerZoom,
    captureFailedText,
    screenCaptureStatus: () => platform().permissions.mediaStatus("screen") ?? "unknown",
    displayForWindow({ x, y, w, h }) {
      // Rounding would keep NaN, so bad numbers stop here.
      if (![x, y, w, h].every(Number.isFinite)) return null;
      try {
        // Whole numbers are passed, with each side at least 1, so a window of no width still has a
        // place.
        const display = screen.getDisplayMatching({
          x: Math.round(x),
          y: Math.round(y),
          width: side(w),
          height: side(h),
        });
        const { id, scaleFactor, label, workArea } = display;
        const bounds = boundsOf(display);
        // The work area starts below a bar at the top: 24 - 0 gives 24. Without such a bar the
        // result is 0.
        const menuBarHeight = Math.max(0, workArea.y - bounds.y);
        return { id, bounds, scaleFactor, label: label ?? "", menuBarHeight };
      } catch {
        return null;
      }
    },
  };
}

/**
 * The size is the one these bytes were drawn at, which may be smaller than the one asked for.
 */
interface Jpeg extends Size {
  bytes: Uint8Array;
}

/**
 * The best quality that fits, else a smaller picture; redrawn at each size, so that the mask stays
 * sharp.
 */
async function encode(
  render: (size: Size) => ShellImage,
  start: Size,
  maxBytes: number,
): Promise<Jpeg> {
  for (let size = start; ;) {
    const image = render(size);
    let bytes: Uint8Array = new Uint8Array();
    for (const quality of JPEG_QUALITIES) {
      // After the last quality this still holds the smallest attempt, which is returned if the
      // size may not shrink further.
      bytes = image.toJPEG(quality);
      if (bytes.length <= maxBytes) return { ...size, bytes };
    }
    // Tests the next size and not the present one: 600 may go to 510, but 510 would go to 433.5
    // and is returned as it is, even over maxBytes.
    if (Math.max(size.w, size.h) * SHRINK < MIN_LONG_EDGE) return { ...size, bytes };
    size = { w: side(size.w * SHRINK), h: side(size.h * SHRINK) };
    await new Promise<void>((done) => setImmediate(done)); // yield to user input before trying the next size
  }
}

/** For a shell whose own resize or encoder failed. */
async function encodeWithoutShell(
  thumbnail: ShellImage,
  mask: ScreenMask | null,
  size: Size,
): Promise<Jpeg | null> {
  try {
    const { w, h } = sizeOf(thumbnail);
    const bitmap = thumbnail.toBitmap();
    // Painted before the resize, in the still's own pixels. The grey has the same value in each
    // colour channel, so it does not matter that the bytes are reordered only afterwards.
    if (mask) paintRects(bitmap, w, h, toImageRects(maskRects(mask), mask.displayBounds, w, h));
    // The size that comes back is the one used for the frame, since it may differ from the
    // requested size by rounding.
    const { jpegBuffer, targetWidth, targetHeight } = await downscale({
      rawBuffer: bgraToRgbaInPlace(bitmap),
      sourceWidth: w,
      sourceHeight: h,
      longestEdge: Math.max(size.w, size.h),
      jpegQuality: FALLBACK_QUALITY,
    });
    return { w: targetWidth, h: targetHeight, bytes: jpegBuffer };
  } catch {
    return null;
  }
}

function pictureOf({ w, h, bytes }: Jpeg): Omit<Picture, "fingerprint"> {
  const base64 = Buffer.from(bytes).toString("base64");
  return { base64, mime: "image/jpeg", width: w, height: h, bytes: bytes.length };
}

function resized(image: ShellImage, width: number, height: number): ShellImage {
  return image.resize({ width, height, quality: "best" });
}

function sizeOf(image: ShellImage): Size {
  const { width: w, height: h } = image.getSize();
  return { w, h };
}

function boundsOf({ bounds: { x, y, width, height } }: Display): Box {
  return { x, y, w: width, h: height };
}
