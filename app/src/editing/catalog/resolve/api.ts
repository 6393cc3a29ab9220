/**
 * NAME     api: the functions that the scripting documents of the installed DaVinci Resolve list
 * PURPOSE  The app calls no function that this install does not document.
 * SCOPE    readApi, and the readers of its two sources: the documentation and the Python stubs
 */
import { readdir } from "node:fs/promises";
import { join } from "node:path";
import { readBounded } from "../plist.ts";
import { plain } from "../record/plain-text.ts";
import type { ApiClass, ApiMethod, ResolveApi } from "../record/types.ts";
import { MODULES } from "./places.ts";

export const DOC_NAMES = ["README.txt", "README.md", "README"] as const;
const MAX_DOC_BYTES = 4 * 1024 * 1024;
const MAX_LINES = 40_000;
const MAX_LINE = 1000;
const MAX_STUBS = 8;

/** Underlines a section's heading. */
const RULE_RE = /^\s*[-=]{3,}\s*$/;
/** "ProjectManager", alone on its line */
const CLASS_RE = /^([A-Za-z]\w{0,63})\s*$/;
/** "  SetName(timelineName)   --> Bool   # Sets the name". The arguments can go on in the next line. */
const FN_RE = /^\s+([A-Za-z]\w{0,63})\(([^)]*)\)?(?:\s*-->([^#]*))?/;
const STUB_CLASS_RE = /^class\s+([A-Za-z_]\w{0,63})\s*(?:\([^)]*\))?\s*:/;
const STUB_FN_RE =
  /^\s+(?:async\s+)?def\s+([A-Za-z]\w{0,63})\s*\(([^)]{0,400})\)?(?:\s*->([^:]{1,120}))?/;

type Listed = Omit<ApiMethod, "from">;
export interface ListedClass {
  name: string;
  methods: Listed[];
}

/** `folder` is Resolve's scripting folder. Null when it holds neither documentation nor stubs. */
export async function readApi(folder: string): Promise<ResolveApi | null> {
  let docs: { name: string; text: string } | null = null;
  for (const name of DOC_NAMES) {
    const text = await readText(join(folder, name));
    if (text !== null) {
      docs = { name, text };
      break;
    }
  }
  const stubs: string[] = [];
  let stubText = "";
  for (const below of ["", MODULES]) {
    const names = await readdir(join(folder, below)).catch(() => []);
    for (const name of names
      .filter((one) => one.endsWith(".pyi"))
      .toSorted()
      .slice(0, MAX_STUBS)) {
      const text = await readText(join(folder, below, name));
      if (text === null) continue;
      stubs.push(join(below, name));
      stubText += `${text}\n`;
    }
  }
  if (!docs && stubs.length === 0) return null;
  const listed = mergeApi(docs ? parseApiDocs(docs.text) : [], parseApiStub(stubText));
  return { docs: docs?.name ?? null, stubs, ...listed, verified: "static" };
}

function readText(file: string): Promise<string | null> {
  return readBounded(file, MAX_DOC_BYTES).then(
    (bytes) => bytes.toString("utf8"),
    () => null,
  );
}

export function parseApiDocs(text: string): ListedClass[] {
  const classes: ListedClass[] = [];
  const lines = linesOf(text);
  let current: ListedClass | null = null;
  let section = "";
  for (const [at, line] of lines.entries()) {
    if (!line.trim() || RULE_RE.test(line)) continue;
    if (RULE_RE.test(lines[at + 1] ?? "")) {
      section = line;
      current = null;
      continue;
    }
    const name = CLASS_RE.exec(line)?.[1];
    const found = current && FN_RE.exec(line);
    if (name) classes.push((current = { name, methods: [] }));
    else if (current && found) {
      const [, method = "", args = "", returns] = found;
      current.methods.push({
        name: method,
        args: plain(args, 200),
        returns: plain(returns, 80) || null,
        deprecated: /deprecat/i.test(section),
        unsupported: /unsupported|not supported/i.test(section),
      });
    } else if (/^\S/.test(line)) current = null;
  }
  return classes;
}

export function parseApiStub(text: string): ListedClass[] {
  const classes: ListedClass[] = [];
  let current: ListedClass | null = null;
  for (const line of linesOf(text)) {
    if (/^\s*(?:$|[#@])/.test(line)) continue;
    if (/^\S/.test(line)) {
      const name = STUB_CLASS_RE.exec(line)?.[1];
      current = name && !name.startsWith("_") ? { name, methods: [] } : null;
      if (current) classes.push(current);
      continue;
    }
    const found = current && STUB_FN_RE.exec(line);
    if (!current || !found) continue;
    const [, name = "", args = "", returns] = found;
    const own = args
      .split(",")
      .map((part) => part.trim())
      .filter((part) => part && part !== "self");
    current.methods.push({
      name,
      args: plain(own.join(", "), 200),
      returns: plain(returns, 80) || null,
      deprecated: false,
      unsupported: false,
    });
  }
  return classes;
}

function linesOf(text: string): string[] {
  return text
    .split(/\r\n?|\n/, MAX_LINES)
    .map((line) => line.slice(0, MAX_LINE).replaceAll("\t", "    "));
}

/**
 * Lists each function once. The documentation repeats some in its section of what is no longer supported, with the
 * arguments that went: such a function can still be called.
 */
export function mergeApi(
  fromDocs: readonly ListedClass[],
  fromStub: readonly ListedClass[],
): Pick<ResolveApi, "classes" | "methods_total"> {
  const classes = new Map<string, Map<string, ApiMethod>>();
  const add = (listed: readonly ListedClass[], from: "docs" | "stub") => {
    for (const { name, methods } of listed) {
      const known = classes.get(name) ?? new Map<string, ApiMethod>();
      classes.set(name, known);
      for (const method of methods)
        known.set(method.name, joined(known.get(method.name), method, from));
    }
  };
  add(fromDocs, "docs");
  add(fromStub, "stub");
  const merged: ApiClass[] = [...classes].map(([name, methods]) => ({
    name,
    methods: [...methods.values()],
  }));
  const total = merged.reduce((sum, { methods }) => sum + methods.length, 0);
  return { classes: merged, methods_total: total };
}

function joined(known: ApiMethod | undefined, method: Listed, from: "docs" | "stub"): ApiMethod {
  if (!known) return { ...method, from: [from] };
  const isNewSource = !known.from.includes(from);
  // A stub says nothing of what is deprecated.
  const replaces = !isNewSource && isMarked(known) && !isMarked(method);
  return {
    ...(replaces ? method : known),
    returns: known.returns ?? method.returns,
    from: isNewSource ? [...known.from, from] : known.from,
  };
}

const isMarked = ({ deprecated, unsupported }: Listed): boolean => deprecated || unsupported;
