/**
 * NAME     downscale: raw pixels in, a JPEG of a stated size out
 * PURPOSE  A model reads small text in a picture that costs it few tokens.
 * SCOPE    computeTargetSize, bilinearResizeRgba, downscale
 * NOTES    Falls back to a pure JavaScript resizer when the native one is not installed.
 */
import type * as JpegJs from "jpeg-js";
import type Sharp from "sharp";

export const DEFAULT_EDGE = 1280;
const DEFAULT_QUALITY = 0.8;

export interface TargetSize {
  targetWidth: number;
  targetHeight: number;
  /** Source pixels per target pixel. Exact, not derived from the rounded sizes. */
  resizeScale: number;
}

export interface DownscaleOptions {
  /** RGBA, row after row without gaps. */
  rawBuffer: Uint8Array;
  /** The pixels are BGRA, as the shell's bitmaps. They are swapped once there are fewer of them. */
  isBgra?: boolean | undefined;
  sourceWidth: number;
  sourceHeight: number;
  longestEdge?: number | undefined;
  /** 0 to 1. */
  jpegQuality?: number | undefined;
}
export interface Downscaled extends TargetSize {
  jpegBuffer: Uint8Array;
}

interface Codecs {
  resizer: () => Promise<typeof Sharp | null>;
  encoder: () => Promise<Pick<typeof JpegJs, "encode"> | null>;
}

/** Each codec is loaded once; a failed load is not retried. */
const installed: Codecs = {
  resizer: once(async () => (await import("sharp")).default),
  encoder: once(() => import("jpeg-js")),
};

export function computeTargetSize(
  sourceWidth: number,
  sourceHeight: number,
  longestEdge: number,
): TargetSize {
  const longer = Math.max(sourceWidth, sourceHeight);
  if (longer <= longestEdge)
    return { targetWidth: sourceWidth, targetHeight: sourceHeight, resizeScale: 1 };
  const side = (length: number) => Math.max(1, Math.round((length * longestEdge) / longer));
  return {
    targetWidth: side(sourceWidth),
    targetHeight: side(sourceHeight),
    resizeScale: longer / longestEdge,
  };
}

export async function downscale(
  options: DownscaleOptions,
  { resizer, encoder }: Codecs = installed,
): Promise<Downscaled> {
  const { rawBuffer, isBgra = false } = options;
  const { width, height } = checkedSource(options);
  const { longestEdge = DEFAULT_EDGE, jpegQuality = DEFAULT_QUALITY } = options;
  const edge = Number.isFinite(longestEdge) && longestEdge > 0 ? Math.round(longestEdge) : 0;
  const target = computeTargetSize(width, height, edge || DEFAULT_EDGE);
  const { targetWidth, targetHeight, resizeScale } = target;
  const share = Number.isFinite(jpegQuality) ? jpegQuality : DEFAULT_QUALITY;
  const quality = Math.min(100, Math.max(1, Math.round(share * 100)));

  if (isBgra && resizeScale === 1) swapRedAndBlue(rawBuffer, 4);
  const isSwapDue = isBgra && resizeScale !== 1;

  const sharp = await resizer();
  if (sharp) {
    let picture = sharp(rawBuffer, {
      raw: { width, height, channels: 4 },
      limitInputPixels: false,
    });
    // A screen has no transparency, and a JPEG keeps none: resizing is much cheaper without the alpha channel.
    if (resizeScale !== 1)
      picture.flatten().resize(targetWidth, targetHeight, { fit: "fill", kernel: "lanczos3" });
    if (isSwapDue) {
      const small = swapRedAndBlue(await picture.raw().toBuffer(), 3);
      picture = sharp(small, { raw: { width: targetWidth, height: targetHeight, channels: 3 } });
    }
    const jpegBuffer = await picture.jpeg({ quality, chromaSubsampling: "4:2:0" }).toBuffer();
    return { jpegBuffer, ...target };
  }
  const jpeg = await encoder();
  if (jpeg) {
    const data =
      resizeScale === 1
        ? rawBuffer
        : bilinearResizeRgba(rawBuffer, width, height, targetWidth, targetHeight);
    if (isSwapDue) swapRedAndBlue(data, 4);
    const { data: jpegBuffer } = jpeg.encode(
      { data, width: targetWidth, height: targetHeight },
      quality,
    );
    return { jpegBuffer, ...target };
  }
  throw new Error("downscale: no JPEG backend available. Install sharp or jpeg-js.");
}

/** In place. Returns the same buffer. */
export function swapRedAndBlue<Bytes extends Uint8Array>(pixels: Bytes, channels: 3 | 4): Bytes {
  for (let i = 0; i + channels <= pixels.length; i += channels) {
    const first = pixels[i] ?? 0;
    pixels[i] = pixels[i + 2] ?? 0;
    pixels[i + 2] = first;
  }
  return pixels;
}

function checkedSource(options: DownscaleOptions): { width: number; height: number } {
  const { rawBuffer, sourceWidth, sourceHeight } = options;
  if (!(rawBuffer instanceof Uint8Array))
    throw new TypeError("downscale: rawBuffer must hold RGBA pixels");
  if (!(sourceWidth >= 1 && sourceHeight >= 1 && Number.isFinite(sourceWidth * sourceHeight)))
    throw new TypeError("downscale: sourceWidth and sourceHeight must be positive numbers");
  const width = Math.round(sourceWidth);
  const height = Math.round(sourceHeight);
  const needed = width * height * 4;
  if (rawBuffer.length < needed)
    throw new RangeError(
      `downscale: rawBuffer has ${rawBuffer.length} bytes, expected at least ${needed} for a ${width}×${height} RGBA image`,
    );
  return { width, height };
}

/** Interpolates each pixel from its four neighbours, so that small text stays legible. */
export function bilinearResizeRgba(
  raw: Uint8Array,
  srcW: number,
  srcH: number,
  dstW: number,
  dstH: number,
): Uint8Array {
  const out = new Uint8Array(dstW * dstH * 4);
  const columns = neighbours(srcW, dstW);
  const rows = neighbours(srcH, dstH);
  let to = 0;
  for (let y = 0; y < dstH; y++) {
    const upper = (rows.first[y] ?? 0) * srcW;
    const lower = (rows.second[y] ?? 0) * srcW;
    const fy = rows.share[y] ?? 0;
    for (let x = 0; x < dstW; x++) {
      const left = columns.first[x] ?? 0;
      const right = columns.second[x] ?? 0;
      const fx = columns.share[x] ?? 0;
      const a = (upper + left) * 4;
      const b = (upper + right) * 4;
      const c = (lower + left) * 4;
      const d = (lower + right) * 4;
      for (let channel = 0; channel < 4; channel++)
        out[to++] =
          (raw[a + channel] ?? 0) * (1 - fx) * (1 - fy) +
          (raw[b + channel] ?? 0) * fx * (1 - fy) +
          (raw[c + channel] ?? 0) * (1 - fx) * fy +
          (raw[d + channel] ?? 0) * fx * fy;
    }
  }
  return out;
}

/**
 * For each target position along an axis: the two source positions around it, and the second one's
 * weight.
 */
function neighbours(srcSide: number, dstSide: number) {
  const first = new Uint32Array(dstSide);
  const second = new Uint32Array(dstSide);
  const share = new Float64Array(dstSide);
  for (let at = 0; at < dstSide; at++) {
    const place = ((at + 0.5) * srcSide) / dstSide - 0.5;
    const before = Math.max(0, Math.floor(place));
    first[at] = before;
    second[at] = Math.min(srcSide - 1, before + 1);
    share[at] = Math.min(1, Math.max(0, place - before));
  }
  return { first, second, share };
}

function once<T>(load: () => Promise<T>): () => Promise<T | null> {
  let found: Promise<T | null> | undefined;
  return () => (found ??= load().catch(() => null));
}
