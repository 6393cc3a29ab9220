/**
 * NAME     plist: reads the property lists of Premiere Pro and its plug-ins
 * SCOPE    readPlist, parsePlistXml. Both throw, with a message for the catalog's list of problems.
 * NOTES    Stricter than the reader for Final Cut Pro: a lone ampersand, or a key without its turn, fails.
 */
import { ENTITIES } from "#main/shared/xml-references.ts";
import {
  convertedToXml,
  ENDS,
  isDict,
  MARKUP,
  type PlistDict,
  type PlistIo,
  type PlistValue,
  readBounded,
} from "../plist.ts";

/**
 * Turns a property list on disk into plain values. The first bytes tell XML from binary; binary
 * goes through convertedToXml, and both end in one parser. That parser walks the tags with a stack
 * of open elements and hands each finished value to the element around it, so a container reaches
 * its parent only when it closes. Anything out of place throws at once, and no partial result is
 * returned.
 */
const MAX_PLIST_BYTES = 8 * 1024 * 1024;
/**
 * Counts <plist> as well, so 127 nested arrays pass and 128 fail.
 */
const MAX_OPEN = 128;

export async function readPlist(file: string, io: PlistIo = {}): Promise<PlistValue> {
  const bytes = await readBounded(file, MAX_PLIST_BYTES);
  const head = bytes
    .toString("utf8", 0, 64)
    .replace(/^\ufeff/, "")
    .trimStart();
  if (/^(?:<\?xml|<!DOCTYPE plist|<plist)/.test(head)) return parsePlistXml(bytes.toString("utf8"));
  if (!head.startsWith("bplist")) throw new SyntaxError("not a property list");
  // The default {} replaces only undefined. A null, for a place without a converter, arrives here.
  if (!io) throw new Error("a binary property list needs plutil");
  return parsePlistXml(await convertedToXml(file, io));
}

const LEAVES = new Set(["string", "key", "integer", "real", "date", "data"]);

interface Open {
  name: string;
  textFrom: number;
  /** Of a dict or an array. */
  value: PlistDict | PlistValue[] | null;
  /** Of a dict: waits for its value. */
  key: string | null;
}

/**
 * The three closures below share stack, root and isClosed; the loop at the end drives them tag by
 * tag.
 */
export function parsePlistXml(text: string): PlistValue {
  const stack: Open[] = [];
  let root: PlistValue | undefined;
  let isClosed = false;

  const put = (value: PlistValue): void => {
    const top = stack.at(-1);
    if (!top) fail("a value outside <plist>");
    if (top.name === "plist") {
      if (root !== undefined) fail("more than one root value");
      root = value;
    } else if (Array.isArray(top.value)) top.value.push(value);
    else if (!top.value) fail(`a value inside <${top.name}>`);
    else if (top.key === null) fail("a dict value without its key");
    else {
      // A repeated key overwrites the earlier value. Clearing the key lets the next one in.
      top.value[top.key] = value;
      top.key = null;
    }
  };
  const open = (name: string, textFrom: number): void => {
    if (name === "plist" && (stack.length > 0 || root !== undefined)) fail("a nested <plist>");
    const value = name === "dict" || name === "array" ? emptyValue(name) : null;
    // <true> and <false> fail here too: they are accepted only in their empty form, <true/>.
    if (name !== "plist" && !value && !LEAVES.has(name)) fail(`<${name}> is not a value`);
    stack.push({ name, textFrom, value: typeof value === "object" ? value : null, key: null });
  };
  const close = (name: string, textTo: number): void => {
    const top = stack.at(-1);
    if (top?.name !== name) fail(`</${name}> does not close <${top?.name ?? "nothing"}>`);
    stack.pop();
    if (name === "plist") isClosed = true;
    else if (top.value) {
      if (top.key !== null) fail("a dict key without a value");
      put(top.value);
    } else {
      // The raw text between the tags. A comment in it would still hold a "<", which unescaped
      // refuses.
      const content = unescaped(text.slice(top.textFrom, textTo), name);
      if (name !== "key") return put(leafValue(name, content));
      // The leaf is already popped, so this is the element around the key.
      const parent = stack.at(-1);
      if (!parent || !isDict(parent.value) || parent.key !== null) fail("a key out of place");
      parent.key = content;
    }
  };

  // A copy with its own lastIndex: a parse that throws midway would leave a shared one pointing
  // into the old text.
  const markup = new RegExp(MARKUP);
  for (let tag = markup.exec(text); tag; tag = markup.exec(text)) {
    const [all, slash, name = "", isEmpty] = tag;
    const end = ENDS.get(all);
    if (end) {
      const at = text.indexOf(end, markup.lastIndex);
      // An opening without its end leaves isClosed false, so the check after the loop reports an
      // incomplete list.
      if (at < 0) break;
      markup.lastIndex = at + end.length;
      continue;
    }
    if (isClosed) fail("content after </plist>");
    if (stack.length > MAX_OPEN) throw new RangeError("the property list nests too deeply");
    if (slash) close(name, tag.index);
    else if (isEmpty) put(emptyValue(name) ?? fail(`<${name}/> is not a value`));
    else open(name, markup.lastIndex);
  }
  if (!isClosed || root === undefined) fail("the property list is not complete");
  return root;
}

function emptyValue(name: string): PlistValue | null {
  if (name === "true" || name === "false") return name === "true";
  if (name === "array") return [];
  if (name === "string" || name === "date" || name === "data") return "";
  if (name !== "dict") return null;
  // Without a prototype, a key such as "__proto__" is stored like any other.
  const dict: PlistDict = Object.create(null);
  return dict;
}

function leafValue(name: string, text: string): PlistValue {
  if (name === "data") return text.replace(/\s+/g, "");
  if (name === "integer") {
    if (!/^\s*[+-]?\d+\s*$/.test(text)) fail("a bad integer");
    return Number(text);
  }
  if (name !== "real") return text;
  // Number("") is 0, so a blank text is turned into NaN to be refused.
  const number = text.trim() ? Number(text) : NaN;
  return Number.isFinite(number) ? number : fail("a bad real");
}

function unescaped(raw: string, element: string): string {
  if (raw.includes("<")) fail(`markup inside <${element}>`);
  // One pass, so decoded text is not decoded again: "&amp;lt;" becomes "&lt;". The group is
  // optional to let a lone "&" match and fail.
  return raw.replace(
    /&(?:#(\d{1,7});|#x([\da-fA-F]{1,6});|([a-z]{2,4});)?/g,
    (all, decimal?: string, hex?: string, name?: string) => {
      if (all === "&") fail("a bare ampersand");
      if (name) return ENTITIES.get(name) ?? fail(`an unknown entity &${name};`);
      const code = decimal ? Number(decimal) : parseInt(hex ?? "", 16);
      // String.fromCodePoint throws its own RangeError above this limit.
      return code > 0x10ffff ? fail("a bad character reference") : String.fromCodePoint(code);
    },
  );
}

function fail(message: string): never {
  throw new SyntaxError(message);
}
