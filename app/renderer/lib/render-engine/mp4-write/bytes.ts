/**
 * NAME     bytes: builds the big-endian boxes of a movie's index
 * SCOPE    Bytes, box, fullBox, runs
 */

/** An append-only list of byte pieces. */
export class Bytes {
  private readonly pieces: Uint8Array[] = [];
  length = 0;

  raw(bytes: Uint8Array): this {
    this.pieces.push(bytes);
    this.length += bytes.length;
    return this;
  }

  u8(...values: number[]): this {
    return this.raw(Uint8Array.from(values));
  }

  u16(...values: number[]): this {
    return this.write(2, values, (view, at, value) => view.setUint16(at, value));
  }

  u24(...values: number[]): this {
    for (const value of values) this.u8(value >>> 16, value >>> 8, value);
    return this;
  }

  u32(...values: number[]): this {
    return this.write(4, values, (view, at, value) => view.setUint32(at, value));
  }

  i16(...values: number[]): this {
    return this.write(2, values, (view, at, value) => view.setInt16(at, value));
  }

  i32(...values: number[]): this {
    return this.write(4, values, (view, at, value) => view.setInt32(at, value));
  }

  u64(...values: number[]): this {
    return this.write(8, values, (view, at, value) => view.setBigUint64(at, BigInt(value)));
  }

  zeros(count: number): this {
    return this.raw(new Uint8Array(count));
  }

  ascii(text: string): this {
    return this.raw(Uint8Array.from(text, (letter) => letter.charCodeAt(0)));
  }

  bytes(): Uint8Array {
    const joined = new Uint8Array(this.length);
    let at = 0;
    for (const piece of this.pieces) {
      joined.set(piece, at);
      at += piece.length;
    }
    return joined;
  }

  private write(
    size: number,
    values: readonly number[],
    set: (view: DataView, at: number, value: number) => void,
  ): this {
    const bytes = new Uint8Array(values.length * size);
    const view = new DataView(bytes.buffer);
    values.forEach((value, index) => set(view, index * size, value));
    return this.raw(bytes);
  }
}

type Part = Bytes | Uint8Array;

export function box(type: string, ...parts: Part[]): Bytes {
  const bodies = parts.map((part) => (part instanceof Bytes ? part.bytes() : part));
  const size = bodies.reduce((sum, body) => sum + body.length, 8);
  return bodies.reduce((made, body) => made.raw(body), new Bytes().u32(size).ascii(type));
}

/** A box of version 0. */
export function fullBox(type: string, flags: number, ...parts: Part[]): Bytes {
  return box(type, new Bytes().u32(flags), ...parts);
}

/** Returns [count, value] for each run of equal values. */
export function runs(values: readonly number[]): [count: number, value: number][] {
  const found: [number, number][] = [];
  for (const value of values) {
    const last = found.at(-1);
    if (last?.[1] === value) last[0]++;
    else found.push([1, value]);
  }
  return found;
}
