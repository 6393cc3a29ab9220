/**
 * NAME     klv-tree: reads key-length-value telemetry into a tree
 * PURPOSE  Action cameras write their settings and their sensors in this format.
 * SCOPE    parseKlv, and the walk and the look-ups that its readers share. Never throws.
 * NOTES    A list that is cut off keeps the entries before the cut. Depth, entries and values are capped.
 */

export type KlvScalar = number | string | null;

/** One structure of an entry: a single value, or a row of them. */
export type KlvValue = KlvScalar | KlvScalar[];

export interface KlvNest {
  key: string;
  type: "nest";
  children: KlvNode[];
}

export interface KlvLeaf {
  key: string;
  /** One of the codes in TYPE_SIZE, or "?" for structures that a TYPE entry describes. */
  type: string;
  size: number;
  repeat: number;
  values: KlvValue[];
}

export type KlvNode = KlvNest | KlvLeaf;

/** Bytes of one value, by type code. */
export const TYPE_SIZE: ReadonlyMap<string, number> = new Map([
  ["b", 1],
  ["B", 1],
  ["c", 1],
  ["d", 8],
  ["f", 4],
  ["F", 4],
  ["G", 16],
  ["j", 8],
  ["J", 8],
  ["l", 4],
  ["L", 4],
  ["q", 4],
  ["Q", 8],
  ["s", 2],
  ["S", 2],
  ["U", 16],
]);

const HEADER_BYTES = 8;
const MAX_DEPTH = 8;
const MAX_NODES = 20_000;
const MAX_VALUES = 4096;

/** Returns an empty list for what is not telemetry. */
export function parseKlv(bytes: unknown): KlvNode[] {
  if (!(bytes instanceof Uint8Array)) return [];
  const data = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  return readList(data, 0, { nodes: 0 });
}

function readList(data: Buffer, depth: number, read: { nodes: number }): KlvNode[] {
  const list: KlvNode[] = [];
  if (depth > MAX_DEPTH) return list;
  let description = "";
  let at = 0;
  while (at + HEADER_BYTES <= data.length && read.nodes < MAX_NODES) {
    const key = data.toString("latin1", at, at + 4);
    if (!/^[A-Za-z0-9 ]{4}$/.test(key)) break;
    const [code, size, repeat] = [
      data.readUInt8(at + 4),
      data.readUInt8(at + 5),
      data.readUInt16BE(at + 6),
    ];
    const [start, length] = [at + HEADER_BYTES, size * repeat];
    if (start + length > data.length) break;
    read.nodes++;

    const body = data.subarray(start, start + length);
    if (code === 0) {
      list.push({ key, type: "nest", children: readList(body, depth + 1, read) });
    } else {
      const type = String.fromCharCode(code);
      const values = readValues(body, type, size, description);
      list.push({ key, type, size, repeat, values });
      if (key === "TYPE") description = values.join("");
    }
    at = start + Math.ceil(length / 4) * 4;
  }
  return list;
}

function readValues(body: Buffer, type: string, size: number, description: string): KlvValue[] {
  if (body.length === 0 || (type !== "?" && !TYPE_SIZE.has(type))) return [];
  if (type === "c" && size === 1) return [textOf(body.subarray(0, MAX_VALUES))];
  const values: KlvValue[] = [];
  for (let at = 0; at < body.length && values.length < MAX_VALUES; at += size) {
    values.push(readStructure(body.subarray(at, at + size), type, description));
  }
  return values;
}

function readStructure(structure: Buffer, type: string, description: string): KlvValue {
  if (type === "c" || type === "F" || type === "U") return textOf(structure);
  if (type === "?") return readRow(structure, description);
  const row = readRow(structure, type.repeat(structure.length));
  const [only = null] = row;
  return row.length === 1 ? only : row;
}

/** Reads one value for each type code, as far as they fit. */
function readRow(structure: Buffer, codes: string): KlvScalar[] {
  const row: KlvScalar[] = [];
  let at = 0;
  for (const code of codes) {
    const width = TYPE_SIZE.get(code);
    if (!width || at + width > structure.length) break;
    row.push(readScalar(structure, code, at));
    at += width;
  }
  return row;
}

/** Returns null for a type that is not decoded. */
function readScalar(data: Buffer, code: string, at: number): KlvScalar {
  switch (code) {
    case "b":
      return data.readInt8(at);
    case "B":
      return data.readUInt8(at);
    case "c":
      return String.fromCharCode(data.readUInt8(at));
    case "d":
      return data.readDoubleBE(at);
    case "f":
      return data.readFloatBE(at);
    case "j":
      return Number(data.readBigInt64BE(at));
    case "J":
      return Number(data.readBigUInt64BE(at));
    case "l":
      return data.readInt32BE(at);
    case "L":
      return data.readUInt32BE(at);
    case "q":
      return data.readInt32BE(at) / 2 ** 16;
    case "Q":
      return Number(data.readBigInt64BE(at)) / 2 ** 32;
    case "s":
      return data.readInt16BE(at);
    case "S":
      return data.readUInt16BE(at);
    default:
      return null;
  }
}

function textOf(bytes: Buffer): string {
  let end = bytes.length;
  while (end > 0 && bytes[end - 1] === 0) end--;
  return bytes.toString("latin1", 0, end).trim();
}

export function isNest(node: KlvNode): node is KlvNest {
  return "children" in node;
}

/** Every node, each before its children. */
export function* walk(nodes: readonly KlvNode[]): Generator<KlvNode> {
  for (const node of nodes) {
    yield node;
    if (isNest(node)) yield* walk(node.children);
  }
}

/** The values of all structures in one list. */
export function flatValues(leaf: KlvLeaf | undefined): KlvScalar[] {
  return leaf?.values.flat() ?? [];
}
