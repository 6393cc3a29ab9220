/**
 * NAME     boxes: walks the boxes of a movie's index
 * PURPOSE  The file is outside input: no box reaches past what holds it, and no field past its box.
 * SCOPE    boxes, Fields
 */
export interface BoxRecord {
  type: string;
  /** The first byte of the body, and one past the last. */
  start: number;
  end: number;
}

/** Stops at a box that doesn't fit. The boxes before it stand. */
export function boxes(bytes: Uint8Array, from = 0, to = bytes.length): BoxRecord[] {
  const view = viewOf(bytes);
  const found: BoxRecord[] = [];
  for (let at = from; at + 8 <= to;) {
    let size = view.getUint32(at);
    let header = 8;
    if (size === 1) {
      if (at + 16 > to) break;
      size = Number(view.getBigUint64(at + 8));
      header = 16;
    } else if (size === 0) size = to - at;
    if (size < header || at + size > to) break;
    const type = String.fromCharCode(...bytes.subarray(at + 4, at + 8));
    found.push({ type, start: at + header, end: at + size });
    at += size;
  }
  return found;
}

export function viewOf(bytes: Uint8Array): DataView {
  return new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
}

/** Reads a box's fields by their offset in its body. A field outside the body reads as 0. */
export class Body {
  readonly start: number;
  readonly end: number;
  private readonly bytes: Uint8Array;
  private readonly view: DataView;

  constructor(bytes: Uint8Array, { start, end }: Pick<BoxRecord, "start" | "end">) {
    this.bytes = bytes;
    this.view = viewOf(bytes);
    this.start = start;
    this.end = end;
  }

  get length(): number {
    return this.end - this.start;
  }

  u8(at: number): number {
    return this.has(at, 1) ? this.view.getUint8(this.start + at) : 0;
  }

  u16(at: number): number {
    return this.has(at, 2) ? this.view.getUint16(this.start + at) : 0;
  }

  u32(at: number): number {
    return this.has(at, 4) ? this.view.getUint32(this.start + at) : 0;
  }

  i32(at: number): number {
    return this.u32(at) | 0;
  }

  u64(at: number): number {
    return this.has(at, 8) ? Number(this.view.getBigUint64(this.start + at)) : 0;
  }

  i64(at: number): number {
    return this.has(at, 8) ? Number(this.view.getBigInt64(this.start + at)) : 0;
  }

  f64(at: number): number {
    return this.has(at, 8) ? this.view.getFloat64(this.start + at) : 0;
  }

  /** A 16.16 number. */
  fixed(at: number): number {
    return this.i32(at) / 0x1_0000;
  }

  slice(from = 0, to = this.length): Uint8Array {
    return this.bytes.slice(this.start + from, Math.min(this.start + to, this.end));
  }

  /** The boxes inside the body. */
  children(from = 0): BoxRecord[] {
    return boxes(this.bytes, Math.min(this.start + from, this.end), this.end);
  }

  child(type: string, from = 0): Body | null {
    const found = this.children(from).find((it) => it.type === type);
    return found ? this.inner(found) : null;
  }

  inner(box: BoxRecord): Body {
    return new Body(this.bytes, box);
  }

  private has(at: number, size: number): boolean {
    return at >= 0 && at + size <= this.length;
  }
}
