/**
 * NAME     jpeg-header: a JPEG without its picture, for tests
 */

/** As much of a JPEG as its size can be read from. */
export function jpeg([width, height]: readonly number[], bytes: number): Buffer {
  const frame = Buffer.from([0xff, 0xd8, 0xff, 0xc2, 0, 8, 8, 0, 0, 0, 0, 3]);
  frame.writeUInt16BE(height ?? 0, 7);
  frame.writeUInt16BE(width ?? 0, 9);
  return Buffer.concat([frame, Buffer.alloc(bytes - 14), Buffer.from([0xff, 0xd9])]);
}
