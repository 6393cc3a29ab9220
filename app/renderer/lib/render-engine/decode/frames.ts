/**
 * NAME     frames: reads pictures of recordings for the editing lane
 * PURPOSE  Each kind answers and writes the same as the lane's own script does on macOS.
 * SCOPE    writeFrames
 */
import { type Host, openOutput } from "../engine/host.ts";
import { type AskedTime, type Box, fitted, openRecording, type Size } from "./recording.ts";

interface FramesJob {
  kind: keyof typeof KINDS;
  req: never;
}

interface Reading {
  host: Host;
  /** Appends to the output, and returns the number of the part. */
  write: (bytes: Uint8Array) => number;
}

const RECORDING = "m0";
const KINDS = { signatures, quality, stills, skin, sheet };
const MAX_ERROR = 120;

export async function writeFrames(line: string, host: Host): Promise<Record<string, unknown>> {
  const { kind, req }: FramesJob = JSON.parse(line);
  const read = Object.hasOwn(KINDS, kind) ? KINDS[kind] : null;
  if (!read) throw new Error("unknown pictures");
  const file = await openOutput(host, 0);
  const parts: [offset: number, length: number][] = [];
  let written = 0;
  const answer = await read(req, {
    host,
    write(bytes) {
      file.write(bytes);
      parts.push([written, bytes.length]);
      written += bytes.length;
      return parts.length - 1;
    },
  });
  await file.finish(new Uint8Array());
  return { answer, parts };
}

/** A picture that can't be read costs only itself. */
async function each<T>(
  host: Host,
  list: readonly T[],
  read: (item: T, index: number) => Promise<object>,
): Promise<object[]> {
  const answers: object[] = [];
  for (const [index, item] of list.entries()) {
    if (host.cancelled()) throw Object.assign(new Error(), { code: "cancelled" });
    const answer = await read(item, index).catch((error: unknown) => ({
      error: (error instanceof Error ? error.message : "no picture").slice(0, MAX_ERROR),
    }));
    answers.push(answer);
  }
  return answers;
}

function createPage([width, height]: Size): OffscreenCanvasRenderingContext2D {
  const options = { willReadFrequently: true };
  const context = new OffscreenCanvas(width, height).getContext("2d", options);
  if (!context) throw new Error("no canvas to draw on");
  return context;
}

const whole = ([w, h]: Size): Box => ({ x: 0, y: 0, w, h });

function pixelsOf(page: OffscreenCanvasRenderingContext2D): Uint8Array {
  const { width, height } = page.canvas;
  return new Uint8Array(page.getImageData(0, 0, width, height).data.buffer);
}

interface SignaturesRequest {
  w: number;
  h: number;
  frames: AskedTime[];
}

/** Stretched to one size: bars beside a picture would count as black. */
async function signatures({ w, h, frames }: SignaturesRequest, { host, write }: Reading) {
  const recording = await openRecording(host, RECORDING);
  const page = createPage([w, h]);
  return each(host, frames, async (time) => {
    const { at, draw } = await recording.pictureAt(time);
    await draw(page, whole([w, h]));
    write(pixelsOf(page));
    return { at };
  });
}

interface QualityRequest {
  w: number;
  h: number;
  cw: number;
  ch: number;
  cropDecode: Size;
  /** A frame and the next one, the centre of a frame, or one frame. */
  items: { k: "p" | "c" | "e"; t: AskedTime; fd: [num: number, den: number] }[];
}

async function quality(request: QualityRequest, { host, write }: Reading) {
  const { w, h, cw, ch, cropDecode, items } = request;
  const recording = await openRecording(host, RECORDING);
  const [page, centre] = [createPage([w, h]), createPage([cw, ch])];
  return each(host, items, async ({ k, t, fd: [num, den] }) => {
    const { at, size, draw } = await recording.pictureAt(t);
    if (k === "c") {
      const [wide, high] = fitted(size, cropDecode);
      const scale = Math.max(1, cw / wide, ch / high);
      const [dw, dh] = [wide * scale, high * scale];
      await draw(centre, { x: (cw - dw) / 2, y: (ch - dh) / 2, w: dw, h: dh });
      write(greyOf(centre));
      return { at };
    }
    await draw(page, whole([w, h]));
    const first = greyOf(page);
    if (k === "p") {
      const middleOfNext = at[0] / at[1] + (1.5 * num) / den;
      const next = await recording.pictureAt([middleOfNext, 1]);
      await next.draw(page, whole([w, h]));
      write(first);
      write(greyOf(page));
    } else write(first);
    return { at };
  });
}

/** Rec. 709. */
const [RED, GREEN, BLUE] = [0.2126, 0.7152, 0.0722] as const;

function greyOf(page: OffscreenCanvasRenderingContext2D): Uint8Array {
  const pixels = pixelsOf(page);
  const grey = new Uint8Array(pixels.length / 4);
  for (let at = 0; at < grey.length; at++) {
    const from = at * 4;
    const light = RED * pixels[from]! + GREEN * pixels[from + 1]! + BLUE * pixels[from + 2]!;
    grey[at] = Math.round(light);
  }
  return grey;
}

interface JpegRequest {
  maxBytes: number;
  /** Tried in turn. */
  quality: number[];
}

interface StillsRequest extends JpegRequest {
  long: number;
  frames: AskedTime[];
}

async function stills({ long, frames, ...jpeg }: StillsRequest, { host, write }: Reading) {
  const recording = await openRecording(host, RECORDING);
  const answers = await each(host, frames, async (time) => {
    const { at, size, draw } = await recording.pictureAt(time);
    const shown = fitted(size, [long, long]);
    const page = createPage(shown);
    await draw(page, whole(shown));
    const { bytes } = await jpegOf(page.canvas, jpeg);
    return { at, part: write(bytes) };
  });
  return answers.map((answer, i) => ({ i, ...answer }));
}

/** When no quality is small enough, the last one stands. */
async function jpegOf(
  canvas: OffscreenCanvas,
  { maxBytes, quality: qualities }: JpegRequest,
): Promise<{ bytes: Uint8Array; quality: number }> {
  for (const [index, value] of qualities.entries()) {
    const blob = await canvas.convertToBlob({ type: "image/jpeg", quality: value });
    if (blob.size > maxBytes && index < qualities.length - 1) continue;
    return { bytes: new Uint8Array(await blob.arrayBuffer()), quality: value };
  }
  throw new Error("no quality to save the picture at");
}

interface SkinRequest {
  /** In seconds. */
  t: number;
  /** The longest side, or 0 for the recording's own. */
  max: number;
  /** Fractions of the picture. */
  crop: [left: number, top: number, right: number, bottom: number] | null;
}

async function skin(requests: SkinRequest[], { host, write }: Reading) {
  const recording = await openRecording(host, RECORDING);
  const answers = await each(host, requests, async ({ t, max, crop }) => {
    const { at, size, draw } = await recording.pictureAt([t, 1]);
    const full = max > 0 ? fitted(size, [max, max]) : size;
    const [left, top, right, bottom] = crop ?? [0, 0, 1, 1];
    const [x0, y0] = [Math.floor(left * full[0]), Math.floor(top * full[1])];
    const width = Math.max(1, Math.min(full[0], Math.ceil(right * full[0])) - x0);
    const height = Math.max(1, Math.min(full[1], Math.ceil(bottom * full[1])) - y0);
    const page = createPage([width, height]);
    await draw(page, { x: -x0, y: -y0, w: full[0], h: full[1] });
    return { part: write(pixelsOf(page)), width, height, full, x0, y0, at };
  });
  return answers.map((answer, i) => ({ i, ...answer }));
}

interface SheetRequest extends JpegRequest {
  size: Size;
  font: number;
  /** The grey around the pictures, from 0 to 1. */
  bg: number;
  tiles: {
    f: AskedTime;
    box: [x: number, y: number, w: number, h: number];
    label: string;
    media?: string;
  }[];
}

async function sheet({ size, font, bg, tiles, ...jpeg }: SheetRequest, { host, write }: Reading) {
  const page = createPage(size);
  const grey = Math.round(bg * 255);
  page.fillStyle = `rgb(${grey}, ${grey}, ${grey})`;
  page.fillRect(0, 0, ...size);
  const recordings = new Map<string, ReturnType<typeof openRecording>>();
  const drawn = await each(
    host,
    tiles,
    async ({ f, box: [x, y, w, h], label, media = RECORDING }) => {
      try {
        const opened = recordings.get(media) ?? openRecording(host, media);
        recordings.set(media, opened);
        const { at, size: shown, draw } = await (await opened).pictureAt(f);
        const scale = Math.min(w / shown[0], h / shown[1]);
        const [dw, dh] = [shown[0] * scale, shown[1] * scale];
        await draw(page, { x: x + (w - dw) / 2, y: y + (h - dh) / 2, w: dw, h: dh });
        return { at };
      } finally {
        drawLabel(page, label, font, { x, y, w, h });
      }
    },
  );
  const { bytes, quality: used } = await jpegOf(page.canvas, jpeg);
  write(bytes);
  return [{ tiles: drawn, quality: used }];
}

/** In the lower left corner, on a dark plate, so that it can be read on any picture. */
function drawLabel(
  page: OffscreenCanvasRenderingContext2D,
  label: string,
  font: number,
  { x, y, w, h }: Box,
): void {
  page.font = `bold ${font}px system-ui, sans-serif`;
  page.textBaseline = "middle";
  const [wide, high] = [Math.min(w, page.measureText(label).width + 8), Math.round(font * 1.3)];
  page.fillStyle = "rgba(0, 0, 0, 0.7)";
  page.fillRect(x, y + h - high, wide, high);
  page.fillStyle = "white";
  page.fillText(label, x + 4, y + h - high / 2, wide - 8);
}
