/**
 * NAME     node: reads one value of a render spec, with its place in the JSON
 * PURPOSE  A refused spec names the value at fault, as in "$.output.width: must be from 16 to 8192".
 * SCOPE    Node, RenderError, pathParts
 */
import type { Point } from "#page/lib/common/geometry.ts";
import type { Colour, Span } from "./types.ts";

/** The largest magnitude of a whole number in a spec. */
export const MAX_FRAME = 2 ** 31 - 1;

const MAX_PATH = 4096;
const COLOUR = /^#([0-9a-f]{2})([0-9a-f]{2})([0-9a-f]{2})([0-9a-f]{2})?$/i;
const DRIVE = /^[a-z]:[\\/]/i;
/** Not the device and long-path prefixes `\\.\` and `\\?\`. */
const NETWORK = /^\\\\(?![?.][\\/])[^\\/]+[\\/][^\\/]+/;

export interface RenderErrorExtra {
  /** The id of the media at fault. */
  media?: string;
  /** Bytes, with `disk_full`. */
  needed?: number;
}

export class RenderError extends Error {
  readonly code: string;
  readonly media?: string;
  readonly needed?: number;

  constructor(code: string, message: string, { media, needed }: RenderErrorExtra = {}) {
    super(message);
    this.name = "RenderError";
    this.code = code;
    if (media !== undefined) this.media = media;
    if (needed !== undefined) this.needed = needed;
  }
}

/** Returns the parts after the root, or null when the text is not a full path. */
export function pathParts(text: string): string[] | null {
  if (text.startsWith("/")) return text.split("/").filter(Boolean);
  const [root] = DRIVE.exec(text) ?? (NETWORK.test(text) ? ["\\\\"] : []);
  return root ? text.slice(root.length).split(/[\\/]/).filter(Boolean) : null;
}

/** The fields of an object whose keys were checked. */
export interface Fields<Required extends string, Optional extends string> {
  at: (key: Required) => Node;
  /** Null when the key is absent. A null value is present, and mostly refused. */
  given: (key: Optional) => Node | null;
  /** Null when the key is absent or holds null. */
  maybe: (key: Optional) => Node | null;
}

export class Node {
  readonly value: unknown;
  readonly path: string;

  constructor(value: unknown, path = "$") {
    this.value = value;
    this.path = path;
  }

  fail(why: string): never {
    throw new RenderError("spec_invalid", `${this.path}: ${why}`);
  }

  object<Required extends string, Optional extends string = never>(
    required: readonly Required[],
    optional: readonly Optional[] = [],
  ): Fields<Required, Optional> {
    const { value } = this;
    if (typeof value !== "object" || value === null || Array.isArray(value)) {
      return this.fail("must be an object");
    }
    const fields = new Map<string, unknown>(Object.entries(value));
    const known = new Set<string>([...required, ...optional]);
    const stray = [...fields.keys()].find((key) => !known.has(key));
    if (stray !== undefined) this.fail(`v1 has no field ${stray}`);
    const missing = required.find((key) => (fields.get(key) ?? null) === null);
    if (missing !== undefined) this.fail(`${missing} is missing`);

    const node = (key: string) => new Node(fields.get(key), `${this.path}.${key}`);
    return {
      at: node,
      given: (key) => (fields.has(key) ? node(key) : null),
      maybe: (key) => ((fields.get(key) ?? null) === null ? null : node(key)),
    };
  }

  array(max: number): Node[] {
    const { value } = this;
    if (!Array.isArray(value)) return this.fail("must be a list");
    if (value.length > max) this.fail(`over ${max} items`);
    return value.map((item, index) => new Node(item, `${this.path}[${index}]`));
  }

  int(min: number, max: number): number {
    const { value } = this;
    if (typeof value !== "number" || !Number.isInteger(value) || Math.abs(value) > MAX_FRAME) {
      return this.fail("must be a whole number");
    }
    return this.within(value, min, max);
  }

  number(min: number, max: number): number {
    const { value } = this;
    if (typeof value !== "number" || !Number.isFinite(value)) return this.fail("must be a number");
    return this.within(value, min, max);
  }

  private within(value: number, min: number, max: number): number {
    return value >= min && value <= max ? value : this.fail(`must be from ${min} to ${max}`);
  }

  bool(): boolean {
    return typeof this.value === "boolean" ? this.value : this.fail("must be true or false");
  }

  string(max: number): string {
    const { value } = this;
    if (typeof value !== "string") return this.fail("must be text");
    // A text has at most as many characters as UTF-16 units, so a short one needs no count.
    if (value.length > max && Array.from(value).length > max) this.fail(`over ${max} characters`);
    return value;
  }

  enumeration<Value extends string>(values: readonly Value[]): Value {
    const text = this.string(32);
    return values.find((value) => value === text) ?? this.fail(`v1 does not know ${text}`);
  }

  filePath(): string {
    const text = this.string(MAX_PATH);
    const parts = pathParts(text);
    if (!parts || text.includes("\0")) return this.fail("must be an absolute path");
    if (parts.some((part) => part === "." || part === "..")) {
      this.fail("must not step through . or ..");
    }
    return text;
  }

  colour(): Colour {
    const [, r, g, b, a = "ff"] = COLOUR.exec(this.string(9)) ?? [];
    if (!r || !g || !b) return this.fail("must be #RRGGBB or #RRGGBBAA");
    const share = (hex: string) => Number.parseInt(hex, 16) / 255;
    return { r: share(r), g: share(g), b: share(b), a: share(a) };
  }

  /** A point in fractions of the frame. */
  frac(): Point {
    const { at } = this.object(["x", "y"]);
    return { x: at("x").number(0, 1), y: at("y").number(0, 1) };
  }

  /** With the movie's length, the span must lie inside the movie. */
  span(duration = MAX_FRAME): Span {
    const { at } = this.object(["start", "end"]);
    const span = { start: at("start").int(0, MAX_FRAME), end: at("end").int(1, MAX_FRAME) };
    if (span.start >= span.end) this.fail("start must come before end");
    if (span.end > duration) this.fail(`ends after the movie (${duration})`);
    return span;
  }
}
