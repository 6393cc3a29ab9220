/**
 * NAME     planes: a decoded frame as its brightness and its colours, for the graphics card
 * PURPOSE  Without a card's help, a page takes ten times as long to upload the frame itself, and
 *          changes its colours slightly.
 * SCOPE    readPlanes, planeColours
 */
export interface Planes {
  /** The brightness of each pixel, then both colours at half the width and height. */
  data: Uint8Array;
  width: number;
  height: number;
  matrix: VideoMatrixCoefficients;
  fullRange: boolean;
}

/** The shares of red and blue in the brightness. */
const WEIGHTS: ReadonlyMap<VideoMatrixCoefficients, readonly [red: number, blue: number]> = new Map(
  [
    ["bt709", [0.2126, 0.0722]],
    ["smpte170m", [0.299, 0.114]],
    ["bt470bg", [0.299, 0.114]],
  ],
);

/** Returns null for a frame that a card holds, or whose colours take more than a matrix. */
export async function readPlanes(
  frame: VideoFrame,
  buffer: Uint8Array | null,
): Promise<Planes | null> {
  const { format, visibleRect, colorSpace } = frame;
  const { matrix, fullRange } = colorSpace;
  if (format !== "I420" || !visibleRect || !matrix || !WEIGHTS.has(matrix)) return null;
  const size = frame.allocationSize();
  const data = buffer?.length === size ? buffer : new Uint8Array(size);
  await frame.copyTo(data);
  const { width, height } = visibleRect;
  return { data, width, height, matrix, fullRange: fullRange === true };
}

/** Returns what turns the planes' values into red, green and blue: `matrix` × (value − `offset`). */
export function planeColours({ matrix, fullRange }: Planes): {
  matrix: number[];
  offset: number[];
} {
  const [red, blue] = WEIGHTS.get(matrix) ?? [0.2126, 0.0722];
  const green = 1 - red - blue;
  const light = fullRange ? 1 : 255 / 219;
  const colour = fullRange ? 1 : 255 / 224;
  const [toRed, toBlue] = [2 * (1 - red) * colour, 2 * (1 - blue) * colour];
  return {
    // column by column
    matrix: [
      [light, light, light],
      [0, (-toBlue * blue) / green, toBlue],
      [toRed, (-toRed * red) / green, 0],
    ].flat(),
    offset: [fullRange ? 0 : 16 / 255, 128 / 255, 128 / 255],
  };
}
