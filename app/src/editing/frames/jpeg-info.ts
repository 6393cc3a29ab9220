/**
 * NAME     jpeg-info: reads the size of a JPEG
 * PURPOSE  A picture that was cut short must not pass as a whole one.
 */
export interface JpegInfo {
  width: number;
  height: number;
  components: number;
}

const START = 0xd8;
const END = 0xd9;
const SCAN = 0xda;
/** They share the numbers of frame headers, but are none. */
const NO_FRAMES = new Set([0xc4, 0xc8, 0xcc]);

/** Returns null for anything but a whole baseline or progressive JPEG. */
export function jpegInfo(bytes: Uint8Array): JpegInfo | null {
  const data = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const isWhole =
    data.length >= 8 &&
    data.readUInt16BE(0) === 0xff00 + START &&
    data.readUInt16BE(data.length - 2) === 0xff00 + END;
  if (!isWhole) return null;

  let at = 2;
  while (at + 4 <= data.length) {
    if (data[at] !== 0xff) return null;
    const marker = data.readUInt8(at + 1);
    if (marker === 0xff) at += 1;
    else if (marker === 0x01 || (marker >= 0xd0 && marker <= 0xd7)) at += 2;
    else if (marker === START || marker === END || marker === SCAN) return null;
    else {
      const length = data.readUInt16BE(at + 2);
      if (length < 2 || at + 2 + length > data.length) return null;
      if (marker >= 0xc0 && marker <= 0xcf && !NO_FRAMES.has(marker)) {
        if (length < 8) return null;
        return {
          height: data.readUInt16BE(at + 5),
          width: data.readUInt16BE(at + 7),
          components: data.readUInt8(at + 9),
        };
      }
      at += 2 + length;
    }
  }
  return null;
}
