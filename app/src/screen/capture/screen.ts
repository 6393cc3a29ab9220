/**
 * NAME     screen: a picture of one display, taken when a feature asks for it
 * PURPOSE  A model sees what the user sees, and every point it names can be found on the screen
 *          again.
 * SCOPE    createScreenCapture, made by screen/wire.ts; CaptureMeta, isBlank, bgraToRgbaInPlace
 * NOTES    Null means that the display is gone. A rejection means that screen recording is denied,
 *          and callers then show the permission prompt.
 */
import { errorMessage } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";
import type { CaptureSource, Display, Shell, ShellImage } from "#main/shell/contract.ts";
import { clamp, type Box } from "#page/lib/common/geometry.ts";
import {
  computeTargetSize,
  DEFAULT_EDGE,
  downscale as shrinkToJpeg,
  type Downscaled,
  type DownscaleOptions,
  swapRedAndBlue,
} from "./downscale.ts";

const log = createLog("capture");

/** Where a picture's pixels lie on the display it shows. */
export interface CaptureMeta {
  /** Native pixels per image pixel. */
  resizeScale: number;
  imageWidth: number;
  imageHeight: number;
  /** The native frame. */
  sourceWidth: number;
  sourceHeight: number;
}

export interface CaptureOptions {
  /** The main display when missing. */
  displayId?: number | string | null | undefined;
  downscale?: boolean | undefined;
  /** Pixels. */
  longestEdge?: number | undefined;
  /** Above 0, at most 1. */
  jpegQuality?: number | undefined;
  /** Output parameter, filled in whenever a downscale is requested. */
  meta?: Partial<CaptureMeta> | undefined;
}

export interface DisplayFrame {
  display: Display;
  /** At the display's native size. */
  thumbnail: ShellImage;
}

export interface ScreenCapture {
  grabDisplayFrame: (displayId?: number | string | null) => Promise<DisplayFrame | null>;
  /** A data URL: a JPEG when downscaled, else a PNG. */
  captureScreenshot: (options?: CaptureOptions) => Promise<string | null>;
  /** `box` is in the picture's pixels and is clamped to its edges. Returns a PNG. */
  cropDataUrl: (dataUrl: string | null | undefined, box: Box | null | undefined) => string | null;
}

export interface CaptureDeps {
  screen: Pick<Shell["screen"], "getAllDisplays" | "getPrimaryDisplay">;
  desktopCapturer: Shell["desktopCapturer"];
  nativeImage: Pick<Shell["nativeImage"], "createFromDataURL">;
  captureGranted: () => boolean;
  downscale?: (options: DownscaleOptions) => Promise<Downscaled>;
}

export function createScreenCapture(deps: CaptureDeps): ScreenCapture {
  const { screen, desktopCapturer, nativeImage, downscale = shrinkToJpeg } = deps;

  async function grabDisplayFrame(displayId?: number | string | null) {
    const asked = displayId === undefined || displayId === null ? "" : String(displayId);
    const display = asked
      ? screen.getAllDisplays().find(({ id }) => String(id) === asked)
      : screen.getPrimaryDisplay();
    if (!display) return null;
    // Without the permission, macOS would show its own dialog over the user's work.
    if (!deps.captureGranted()) throw new Error("Screen recording is not permitted.");
    const sources = await desktopCapturer.getSources({
      types: ["screen"],
      thumbnailSize: nativeSize(display),
    });
    const [anySource] = sources;
    if (!anySource) throw new Error("No screen source available.");
    const own = sources.find((source) => source.display_id === String(display.id));
    // another display's picture under this one's id would mislead every point read from it
    const source: CaptureSource | undefined = own ?? (asked ? undefined : anySource);
    if (!source) return null;
    if (source.thumbnail.isEmpty())
      throw new Error("Screen capture returned an empty frame — screen recording may be off.");
    return { display, thumbnail: source.thumbnail };
  }

  async function captureScreenshot(options: CaptureOptions = {}) {
    const frame = await grabDisplayFrame(options.displayId);
    if (!frame) return null;
    const { thumbnail } = frame;
    if (!options.downscale) return thumbnail.toDataURL();
    const { longestEdge, jpegQuality, meta = {} } = options;
    try {
      const { width, height } = thumbnail.getSize();
      const small = await downscale({
        rawBuffer: thumbnail.toBitmap(),
        isBgra: true,
        sourceWidth: width,
        sourceHeight: height,
        longestEdge,
        jpegQuality,
      });
      Object.assign(meta, {
        resizeScale: small.resizeScale,
        imageWidth: small.targetWidth,
        imageHeight: small.targetHeight,
        sourceWidth: width,
        sourceHeight: height,
      } satisfies CaptureMeta);
      return `data:image/jpeg;base64,${Buffer.from(small.jpegBuffer).toString("base64")}`;
    } catch (error) {
      log.error("downscale failed, falling back to PNG:", errorMessage(error));
      return resizedByShell(thumbnail, longestEdge || DEFAULT_EDGE, meta);
    }
  }

  function cropDataUrl(dataUrl: string | null | undefined, box: Box | null | undefined) {
    if (!dataUrl || !box) return null;
    try {
      const picture = nativeImage.createFromDataURL(dataUrl);
      if (picture.isEmpty()) return null;
      const { width: W, height: H } = picture.getSize();
      const x = clamp(Math.round(box.x), 0, W - 1);
      const y = clamp(Math.round(box.y), 0, H - 1);
      const width = clamp(Math.round(box.w), 1, W - x);
      const height = clamp(Math.round(box.h), 1, H - y);
      const cut = picture.crop({ x, y, width, height });
      return cut.isEmpty() ? null : cut.toDataURL();
    } catch {
      return null;
    }
  }

  return { grabDisplayFrame, captureScreenshot, cropDataUrl };
}

function nativeSize({ size, scaleFactor }: Display): { width: number; height: number } {
  const by = scaleFactor || 1;
  return { width: Math.round(size.width * by), height: Math.round(size.height * by) };
}

/** Returns a PNG within the edge limit, or the native frame if resizing fails. Never throws. */
function resizedByShell(thumbnail: ShellImage, edge: number, meta: Partial<CaptureMeta>): string {
  const { width, height } = thumbnail.getSize();
  try {
    const { targetWidth, targetHeight, resizeScale } = computeTargetSize(width, height, edge);
    const small = thumbnail.resize({ width: targetWidth, height: targetHeight, quality: "good" });
    const size = small.getSize();
    const picture = small.toDataURL();
    Object.assign(meta, {
      resizeScale,
      imageWidth: size.width,
      imageHeight: size.height,
      sourceWidth: width,
      sourceHeight: height,
    } satisfies CaptureMeta);
    return picture;
  } catch (error) {
    log.error("built-in resize also failed, PNG at native size:", errorMessage(error));
    const side = (length: number) => (Number.isFinite(length) ? length : 0);
    Object.assign(meta, {
      resizeScale: 1,
      imageWidth: side(width),
      imageHeight: side(height),
      sourceWidth: side(width),
      sourceHeight: side(height),
    } satisfies CaptureMeta);
    return thumbnail.toDataURL();
  }
}

const BLANK_SAMPLE_WIDTH = 64;
/** So small that only a solid fill stays below it. */
const BLANK_VARIANCE = 1;

/** Detects a single-colour frame, which some systems return instead of a permission error. */
export function isBlank(thumbnail: ShellImage | null | undefined): boolean {
  if (!thumbnail || thumbnail.isEmpty()) return true;
  let bitmap: Buffer;
  try {
    bitmap = thumbnail.resize({ width: BLANK_SAMPLE_WIDTH, quality: "good" }).toBitmap();
  } catch {
    return false;
  }
  const pixels = Math.floor(bitmap.length / 4);
  if (pixels === 0) return true;
  let sum = 0;
  let squares = 0;
  for (let i = 0; i < pixels * 4; i += 4) {
    const [blue = 0, green = 0, red = 0] = [bitmap[i], bitmap[i + 1], bitmap[i + 2]];
    const luminance = (299 * red + 587 * green + 114 * blue) / 1000;
    sum += luminance;
    squares += luminance * luminance;
  }
  const mean = sum / pixels;
  return squares / pixels - mean * mean < BLANK_VARIANCE;
}

/** Swaps red and blue of every pixel. */
export function bgraToRgbaInPlace<Bytes extends Uint8Array>(buffer: Bytes): Bytes {
  const { byteOffset, byteLength } = buffer;
  const whole = byteLength - (byteLength % 4);
  if (byteOffset % 4 !== 0) return swapRedAndBlue(buffer, 4);
  // one pixel at a time; all supported computers are little-endian
  const pixels = new Int32Array(buffer.buffer, byteOffset, whole / 4);
  for (let i = 0; i < pixels.length; i++) {
    const pixel = pixels[i] ?? 0;
    pixels[i] = (pixel & 0xff00ff00) | ((pixel & 0xff) << 16) | ((pixel >>> 16) & 0xff);
  }
  return buffer;
}
