/**
 * NAME     values: serialises IPC messages as JSON
 * PURPOSE  Preserves maps, dates, bytes and other values that plain JSON would lose. Throws for functions.
 * SCOPE    Exports pack and unpack, used at both ends of the bridge, and pageKinds.
 * NOTES    Plain objects stay readable JSON. Every other type is wrapped in an object with the single key "$".
 */
interface Kinds {
  toBase64(bytes: Uint8Array): string;
  /**
   * The result must fill its whole buffer. unpack passes on bytes.buffer, so an array that was a
   * slice of a larger buffer would bring foreign bytes along.
   */
  fromBase64(text: string): Uint8Array;
}

/** For use in a page. */
export const pageKinds: Kinds = {
  toBase64(bytes) {
    let text = "";
    // Spreading makes one call argument per byte, and engines limit how many a call may have.
    // 70000 bytes take three rounds: 32768, 32768 and 4464.
    for (let i = 0; i < bytes.length; i += 0x8000)
      text += String.fromCharCode(...bytes.subarray(i, i + 0x8000));
    return btoa(text);
  },
  fromBase64(text) {
    // atob gives one character per byte, with codes from 0 to 255, so charCodeAt restores the
    // bytes exactly.
    const binary = atob(text);
    const bytes = new Uint8Array(binary.length);
    for (let i = 0; i < bytes.length; i++) bytes[i] = binary.charCodeAt(i); // a sound has millions
    return bytes;
  },
};

/**
 * Keyed by the names that inside reads from a view. Uint8Array needs no entry because unpack
 * returns its decoded bytes directly. A name that is not here unpacks to undefined.
 */
const VIEWS = new Map<string, (buffer: ArrayBufferLike) => unknown>([
  ["Int8Array", (buffer) => new Int8Array(buffer)],
  ["Uint8ClampedArray", (buffer) => new Uint8ClampedArray(buffer)],
  ["Int16Array", (buffer) => new Int16Array(buffer)],
  ["Uint16Array", (buffer) => new Uint16Array(buffer)],
  ["Int32Array", (buffer) => new Int32Array(buffer)],
  ["Uint32Array", (buffer) => new Uint32Array(buffer)],
  ["Float32Array", (buffer) => new Float32Array(buffer)],
  ["Float64Array", (buffer) => new Float64Array(buffer)],
  ["BigInt64Array", (buffer) => new BigInt64Array(buffer)],
  ["BigUint64Array", (buffer) => new BigUint64Array(buffer)],
  ["DataView", (buffer) => new DataView(buffer)],
]);

export function pack(value: unknown, kinds: Kinds): string {
  // Holds the objects on the path from the root down to the current value, not everything seen so
  // far.
  const open = new Set<object>();
  return JSON.stringify(tree(value));

  function tree(one: unknown): unknown {
    switch (typeof one) {
      case "string":
      case "boolean":
        return one;
      case "undefined":
        return { $: "undefined" };
      case "number":
        // JSON would write NaN and the infinities as null, and -0 as 0. String(-0) is "0" too, so
        // the sign is spelled out.
        return Number.isFinite(one) && !Object.is(one, -0)
          ? one
          : { $: "number", v: Object.is(one, -0) ? "-0" : String(one) };
      case "bigint":
        return { $: "bigint", v: String(one) };
      case "function":
      case "symbol":
        throw new Error("An object could not be cloned.");
      case "object":
        return one === null ? null : object(one);
    }
  }

  function object(one: object): unknown {
    if (open.has(one)) throw new Error("A message must not hold itself.");
    open.add(one);
    const packed = inside(one);
    // Once an object is packed it may appear again beside itself: { a: x, b: x } is no cycle. It
    // is packed twice and arrives as two separate copies.
    open.delete(one);
    return packed;
  }

  function inside(one: object): unknown {
    // Unlike map, Array.from also visits holes, so they arrive as undefined and not as null.
    if (Array.isArray(one)) return Array.from(one, tree);
    if (one instanceof Date) return { $: "date", v: one.getTime() };
    if (one instanceof Map) return { $: "map", v: Array.from(one, ([k, v]) => [tree(k), tree(v)]) };
    if (one instanceof Set) return { $: "set", v: Array.from(one, tree) };
    // Only the name and message cross. The stack, the cause and any added fields are dropped, and
    // a TypeError arrives as a plain Error with that name.
    if (one instanceof Error) return { $: "error", name: one.name, v: one.message };
    if (one instanceof ArrayBuffer)
      return { $: "ArrayBuffer", v: kinds.toBase64(new Uint8Array(one)) };
    if (ArrayBuffer.isView(one)) {
      // A view may cover only part of its buffer. Two Int16 elements at offset 4 of a 16-byte
      // buffer send just their 4 bytes.
      const bytes = new Uint8Array(one.buffer, one.byteOffset, one.byteLength);
      // "[object Int16Array]" becomes "Int16Array". A Node Buffer reports itself as Uint8Array and
      // arrives as one.
      const name = Object.prototype.toString.call(one).slice(8, -1);
      return { $: name, v: kinds.toBase64(bytes) };
    }
    // A Blob has no own enumerable properties, so without this check it would silently arrive as
    // an empty object.
    if (typeof Blob !== "undefined" && one instanceof Blob)
      throw new Error("An object could not be cloned.");
    const record = Object.fromEntries(Object.entries(one).map(([k, v]) => [k, tree(v)]));
    // A caller's own "$" key would read as a wrapper at the other end. { $: "date" } therefore
    // travels as { $: "record", v: { $: "date" } }.
    return "$" in record ? { $: "record", v: record } : record;
  }
}

export function unpack(text: string, kinds: Kinds): unknown {
  return grown(JSON.parse(text));

  function grown(one: unknown): unknown {
    if (typeof one !== "object" || one === null) return one;
    if (Array.isArray(one)) return one.map(grown);
    if (!("$" in one)) return record(one);
    const kind = one.$;
    const v: unknown = "v" in one ? one.v : undefined;
    // Calls record and not grown, which would take the "$" inside for a wrapper again.
    if (kind === "record" && typeof v === "object" && v) return record(v);
    if (kind === "map" && Array.isArray(v))
      return new Map(v.map((pair) => [grown(pair[0]), grown(pair[1])]));
    if (kind === "set" && Array.isArray(v)) return new Set(v.map(grown));
    if (kind === "date") return new Date(Number(v));
    if (kind === "number") return Number(v);
    if (kind === "bigint") return BigInt(String(v));
    if (kind === "error") {
      const error = new Error(String(v));
      if ("name" in one) error.name = String(one.name);
      return error;
    }
    // The kinds left below carry base64 text, so anything without a string ends here.
    if (kind === "undefined" || typeof v !== "string") return undefined;
    const bytes = kinds.fromBase64(v);
    if (kind === "ArrayBuffer") return bytes.buffer;
    return kind === "Uint8Array" ? bytes : VIEWS.get(String(kind))?.(bytes.buffer);
  }

  function record(one: object): object {
    return Object.fromEntries(Object.entries(one).map(([k, v]) => [k, grown(v)]));
  }
}
