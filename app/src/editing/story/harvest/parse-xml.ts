/**
 * NAME     parse-xml: reads XML from other programs into a tree of elements
 * PURPOSE  Exports are checked and read back, and nothing in them is trusted.
 * SCOPE    parseXml. Throws at the first fault, with the offset where it stands.
 * NOTES    No entity is expanded, so the tree is never larger than the text. Size, count and depth are capped.
 */
import { cutText } from "#page/lib/common/cut-text.ts";

import { decodeReferences } from "#main/shared/xml-references.ts";

export interface XmlElement {
  /** As written, with its prefix. */
  name: string;
  attrs: ReadonlyMap<string, string>;
  children: XmlElement[];
  /** The element's own character data, without that of its children. */
  text: string;
}

interface Reading {
  text: string;
  at: number;
  open: XmlElement[];
  root: XmlElement | null;
  elements: number;
}

const MAX_CHARS = 32 * 1024 * 1024;
const MAX_ELEMENTS = 400_000;
const MAX_DEPTH = 256;
const MAX_NAME = 199;
const INVALID_REFERENCE = "\uFFFD";

const START_TAG = /<([A-Za-z_][\w.:-]*)/y;
const ATTRIBUTE = /\s*([A-Za-z_][\w.:-]*)\s*=\s*(["'])/y;
const TAG_END = /\s*(\/?)>/y;
const DOCTYPE = /<!DOCTYPE/iy;

export function parseXml(text: string | null | undefined): XmlElement {
  const reading: Reading = { text: text ?? "", at: 0, open: [], root: null, elements: 0 };
  if (reading.text.length > MAX_CHARS) throw new RangeError("that file is too large to read");

  for (;;) {
    const tag = reading.text.indexOf("<", reading.at);
    readText(reading, tag === -1 ? reading.text.length : tag);
    if (tag === -1) break;
    readMarkup(reading);
  }
  const unclosed = reading.open.at(-1);
  if (unclosed) throw fault(reading, `<${unclosed.name}> is not closed`);
  if (!reading.root) throw fault(reading, "no root element");
  return reading.root;
}

function fault({ at }: Reading, message: string): SyntaxError {
  return new SyntaxError(`${message} (at ${at})`);
}

function readText(reading: Reading, end: number): void {
  const piece = reading.text.slice(reading.at, end);
  const element = reading.open.at(-1);
  if (element) element.text += decodeReferences(piece, INVALID_REFERENCE);
  else if (piece.trim()) throw fault(reading, "text outside the root");
  reading.at = end;
}

function readMarkup(reading: Reading): void {
  const { text, at } = reading;
  if (text.startsWith("<!--", at)) skipPast(reading, 4, "-->", "unclosed comment");
  else if (text.startsWith("<![CDATA[", at)) readCharacterData(reading);
  else if (text.startsWith("<?", at)) skipPast(reading, 2, "?>", "unclosed section");
  else if (matchAt(reading, DOCTYPE)) skipDocumentType(reading);
  else if (text.startsWith("</", at)) readEndTag(reading);
  else readStartTag(reading);
}

/** Returns what stands between an opening mark of that length and `end`. */
function skipPast(reading: Reading, opening: number, end: string, message: string): string {
  const start = reading.at + opening;
  const found = reading.text.indexOf(end, start);
  if (found === -1) throw fault(reading, message);
  reading.at = found + end.length;
  return reading.text.slice(start, found);
}

function readCharacterData(reading: Reading): void {
  const element = reading.open.at(-1);
  if (!element) throw fault(reading, "bad CDATA");
  element.text += skipPast(reading, "<![CDATA[".length, "]]>", "bad CDATA");
}

/** The subset between square brackets may hold declarations, each with a ">" of its own. */
function skipDocumentType(reading: Reading): void {
  const marks = /[[\]>]/g;
  marks.lastIndex = reading.at;
  let depth = 0;
  for (let mark = marks.exec(reading.text); mark; mark = marks.exec(reading.text)) {
    if (mark[0] === "[") depth++;
    else if (mark[0] === "]") depth--;
    else if (depth <= 0) {
      reading.at = marks.lastIndex;
      return;
    }
  }
  throw fault(reading, "unclosed document type");
}

function readEndTag(reading: Reading): void {
  const { at } = reading;
  const name = skipPast(reading, 2, ">", "unclosed end tag").trim();
  if (reading.open.at(-1)?.name !== name) {
    throw fault({ ...reading, at }, `</${cutText(name, MAX_NAME)}> closes nothing open`);
  }
  reading.open.pop();
}

function readStartTag(reading: Reading): void {
  const name = matchAt(reading, START_TAG)?.[1];
  if (!name || name.length > MAX_NAME) throw fault(reading, "bad tag");
  if (++reading.elements > MAX_ELEMENTS) throw fault(reading, "too many elements");
  reading.at += 1 + name.length;

  const attrs = readAttributes(reading, name);
  const end = matchAt(reading, TAG_END);
  if (!end) throw fault(reading, `bad attribute in <${name}>`);

  const element: XmlElement = { name, attrs, children: [], text: "" };
  const parent = reading.open.at(-1);
  if (parent) parent.children.push(element);
  else if (reading.root) throw fault(reading, "two roots");
  else reading.root = element;

  if (!end[1]) reading.open.push(element);
  if (reading.open.length > MAX_DEPTH) throw fault(reading, "nested too deep");
  reading.at += end[0].length;
}

function readAttributes(reading: Reading, element: string): Map<string, string> {
  const attrs = new Map<string, string>();
  for (;;) {
    const [opening, name = "", quote = ""] = matchAt(reading, ATTRIBUTE) ?? [];
    if (!opening) return attrs;
    if (attrs.has(name)) throw fault(reading, `<${element}> repeats ${name}`);
    const value = skipPast(reading, opening.length, quote, `bad attribute in <${element}>`);
    attrs.set(name, decodeReferences(value, INVALID_REFERENCE));
  }
}

function matchAt({ text, at }: Reading, pattern: RegExp): RegExpExecArray | null {
  pattern.lastIndex = at;
  return pattern.exec(text);
}
