/**
 * NAME     plist: reads Apple's property lists
 * PURPOSE  The parser is strict and bounded, since editors, plug-ins and users write these files.
 * SCOPE    parsePlistXml; readPlist and its tolerant forms tryPlist and lprojPlist
 * NOTES    Binary and old text lists go through plutil. A repeated key takes its last value.
 */
import { constants, open } from "node:fs/promises";
import { join } from "node:path";
import type { ToolDeps } from "#main/jobs/editor-app.ts";
import { platform } from "#main/platform/index.ts";
import { decodeXmlText } from "./xml-text.ts";

export type PlistValue = string | number | boolean | PlistValue[] | PlistDict;
/** Has no prototype, so that "__proto__" is a key like any other. */
export interface PlistDict {
  [key: string]: PlistValue;
}
/** Without tools, only XML lists can be read. */
export type PlistIo = ToolDeps | null;

const MAX_PLIST_BYTES = 32 * 1024 * 1024;
const MAX_OPEN = 256;
export const TOOL_MS = 20_000;
export const MAX_OUTPUT = 64 * 1024 * 1024;

/** A tag, or the beginning of what ENDS skips. */
export const MARKUP = /<!--|<\?|<!DOCTYPE|<(\/?)([A-Za-z]+)(?:\s[^<>]*?)?(\/?)>/g;
export const ENDS: ReadonlyMap<string, string> = new Map([
  ["<!--", "-->"],
  ["<?", "?>"],
  ["<!DOCTYPE", ">"],
]);
const ELEMENTS = new Set("dict array string key integer real date data".split(" "));

interface Open {
  name: string;
  /** Where its text begins. */
  from: number;
  value: PlistDict | PlistValue[] | null;
  /** Of a dictionary: waits for its value. */
  key: string | null;
}

/** Throws for a text that is not a property list. Returns null for an empty one. */
export function parsePlistXml(text: string): PlistValue | null {
  const stack: Open[] = [];
  let root: PlistValue | null = null;
  let isClosed = false;

  const addValue = (value: PlistValue) => {
    const parent = stack.at(-1);
    if (!parent) fail("a value outside the property list");
    if (parent.name === "plist") {
      if (root !== null) fail("two root values");
      root = value;
    } else if (Array.isArray(parent.value)) {
      parent.value.push(value);
    } else if (parent.value) {
      if (parent.key === null) fail("a dict value with no key");
      parent.value[parent.key] = value;
      parent.key = null;
    } else fail(`a value inside <${parent.name}>`);
  };
  const addKey = (key: string) => {
    const parent = stack.at(-1);
    if (parent?.name !== "dict") fail("a key outside a dict");
    parent.key = key;
  };

  const markup = new RegExp(MARKUP);
  for (let tag = markup.exec(text); tag; tag = markup.exec(text)) {
    const [all, slash, name, selfClosing] = tag;
    const end = ENDS.get(all);
    if (end) {
      const at = text.indexOf(end, markup.lastIndex);
      if (at < 0) fail("an unclosed comment or declaration in the property list");
      markup.lastIndex = at + end.length;
      continue;
    }
    if (name === undefined) continue;
    if (isClosed) fail("text after the property list");
    if (stack.length > MAX_OPEN) throw new RangeError("the property list nests too deeply");

    if (selfClosing && !slash) {
      if (name === "key") addKey("");
      else addValue(emptyValue(name));
    } else if (!slash) {
      if (name === "plist" && stack.length > 0) fail("a nested <plist>");
      if (name !== "plist" && !ELEMENTS.has(name)) fail(`<${name}> is not a property list value`);
      const value = name === "dict" ? emptyDict() : name === "array" ? [] : null;
      stack.push({ name, from: markup.lastIndex, value, key: null });
    } else {
      const open = stack.at(-1);
      if (open?.name !== name) fail(`</${name}> closes <${open?.name ?? "nothing"}>`);
      stack.pop();
      if (name === "plist") {
        isClosed = true;
      } else if (open.value) {
        if (open.key !== null) fail("a dict key with no value");
        addValue(open.value);
      } else {
        const raw = text.slice(open.from, tag.index);
        if (raw.includes("<")) fail(`markup inside <${name}>`);
        const content = decodeXmlText(raw);
        if (name === "key") addKey(content);
        else addValue(leafValue(name, content));
      }
    }
  }
  if (!isClosed) fail("the property list is not closed");
  return root;
}

function emptyValue(name: string): PlistValue {
  if (name === "true" || name === "false") return name === "true";
  if (name === "dict") return emptyDict();
  if (name === "array") return [];
  if (name === "string" || name === "data" || name === "date") return "";
  return fail(`<${name}/> is not a property list value`);
}

function leafValue(name: string, text: string): PlistValue {
  if (name === "data") return text.replace(/\s+/g, "");
  if (name === "integer") {
    if (!/^[+-]?\d+$/.test(text.trim())) fail("a bad integer");
    return Number(text);
  }
  if (name !== "real") return text;
  const number = Number(text);
  return Number.isFinite(number) ? number : fail("a bad real");
}

function emptyDict(): PlistDict {
  const dict: PlistDict = Object.create(null);
  return dict;
}

function fail(message: string): never {
  throw new SyntaxError(message);
}

export async function readPlist(file: string, io: PlistIo): Promise<PlistValue | null> {
  const bytes = await readBounded(file, MAX_PLIST_BYTES);
  const head = bytes
    .subarray(0, 64)
    .toString("utf8")
    .replace(/^\ufeff/, "")
    .trimStart();
  if (/^(?:<\?xml|<!DOCTYPE plist|<plist)/.test(head)) return parsePlistXml(bytes.toString("utf8"));
  if (!io) throw new Error("this property list needs plutil");
  return parsePlistXml(await convertedToXml(file, io));
}

export async function convertedToXml(
  file: string,
  { apps = platform().apps }: ToolDeps,
): Promise<string> {
  const args = ["-convert", "xml1", "-o", "-", file];
  const options = { timeout: TOOL_MS, maxBuffer: MAX_OUTPUT };
  return (await apps.tool("plutil", args, options)).stdout;
}

/** Returns null for a file that is missing or can't be read. */
export function tryPlist(file: string, io: PlistIo): Promise<PlistValue | null> {
  return readPlist(file, io).catch(() => null);
}

/** A resource in the given language, else in English, else nothing. */
export async function lprojPlist(
  folder: string,
  language: string,
  name: string,
  io: PlistIo,
): Promise<PlistDict> {
  for (const one of new Set([language, "en", "English"])) {
    const found = await tryPlist(join(folder, `${one}.lproj`, name), io);
    if (isDict(found)) return found;
  }
  return emptyDict();
}

export function isDict(value: PlistValue | null | undefined): value is PlistDict {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

export async function readBounded(file: string, max: number): Promise<Buffer> {
  // Without the flag, opening a named pipe waits for its writer.
  const handle = await open(file, constants.O_RDONLY | (constants.O_NONBLOCK ?? 0));
  try {
    const found = await handle.stat();
    if (!found.isFile()) throw new Error("not a file");
    if (found.size > max) throw new RangeError("too large to read");
    return await handle.readFile();
  } finally {
    await handle.close();
  }
}
