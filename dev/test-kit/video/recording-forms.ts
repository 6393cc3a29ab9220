/**
 * NAME     recording-forms: rewrites how a movie file describes itself, as devices do and ffmpeg doesn't
 * SCOPE    Changes the bytes in place, in Node and in a page.
 */
const text = new TextEncoder();

function placeOf(bytes: Uint8Array, wanted: Uint8Array | readonly number[]): number {
  const at = bytes.findIndex((_, from) => wanted.every((byte, i) => bytes[from + i] === byte));
  if (at < 0) throw new Error("the file has another form");
  return at;
}

/** Plain 24-bit sound, from QuickTime's description to that of ISO/IEC 23003-5. */
export function asCurrentCamera(bytes: Uint8Array): void {
  const at = placeOf(bytes, text.encode("in24"));
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const end = at - 4 + view.getUint32(at - 4);
  const box = (from: number, size: number, type: string) => {
    view.setUint32(from, size);
    bytes.set(text.encode(type), from + 4);
  };
  bytes.set(text.encode("ipcm"), at);
  view.setUint16(at + 4 + 8, 0); // the entry's version
  view.setUint16(at + 4 + 18, 24); // bits a sample
  const form = at + 4 + 28;
  bytes.fill(0, form, end);
  box(form, 14, "pcmC");
  bytes[form + 13] = 24; // big-endian, as no flag is set
  box(form + 14, end - form - 14, "free");
}

/** How an AAC decoder is set up: for 22,050 samples a second, and then also for twice as many (HE-AAC). */
const AAC_SETUP = [0x13, 0x90, 0x56, 0xe5, 0x00];
const DOUBLED_SETUP = [0x13, 0x90, 0x56, 0xe5, 0xa0];

export function asDoubledRate(bytes: Uint8Array): void {
  bytes.set(DOUBLED_SETUP, placeOf(bytes, AAC_SETUP));
}

/** Turns and mirrors the picture: a, b, c, d, x and y. The picture's track must come first. */
export function withMatrix(bytes: Uint8Array, [a, b, c, d, x, y]: readonly number[]): void {
  const matrix = placeOf(bytes, text.encode("tkhd")) + 4 + 40;
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  [a, b, 0, c, d, 0, x, y].forEach((value, at) =>
    view.setInt32(matrix + at * 4, (value ?? 0) * 0x1_0000),
  );
}
