/**
 * NAME     dtds: the FCPXML versions that an installed Final Cut Pro reads, and what each may hold
 * SCOPE    readDtds; parseDtd, which throws for a text that it can't expand
 */
import { readdir } from "node:fs/promises";
import { join } from "node:path";
import { DTD_DIR } from "#main/editing/fcp/dtd-folder.ts";
import { sha256 } from "#main/shared/values.ts";
import { readBounded } from "../plist.ts";
import { cmpVersion } from "../record/plain-text.ts";
import type { EditorCatalog } from "../record/types.ts";

/** The version that the app writes. */
const WRITE_DEFAULT = "1.11";
/**
 * Takes major version 1 with a minor of one or two digits; readDtds passes over other names in the
 * folder.
 */
const FILE = /^FCPXMLv1_(\d{1,2})\.dtd$/;
const MAX_BYTES = 4 * 1024 * 1024;
const MAX_NESTING = 8;
const MAX_EXPANDED = 16 * 1024 * 1024;
const MAX_ATTRIBUTES = 400;

const NAME = String.raw`[\w:.-]{1,200}`;
const QUOTED = String.raw`(?:"[^"]*"|'[^']*')`;
const ENTITY = new RegExp(String.raw`<!ENTITY\s+%\s+(${NAME})\s+(${QUOTED})\s*>`, "g");
const REFERENCE = new RegExp(`%(${NAME});`, "g");
const ELEMENT = new RegExp(String.raw`<!ELEMENT\s+(${NAME})`, "g");
/**
 * Quoted strings are matched whole, so a ">" inside a default value such as "a > b" doesn't end
 * the declaration.
 */
const ATTLIST = new RegExp(String.raw`<!ATTLIST\s+(${NAME})((?:${QUOTED}|[^"'<>])*)>`, "g");
const TYPE = String.raw`(?:[A-Z]{2,10}|(?:NOTATION\s+)?\([^)]*\))`;
/**
 * Anchored at the start because parseDtd cuts off one definition at a time. The groups are the
 * name, #FIXED if present, and the quoted value.
 */
const ATTRIBUTE = new RegExp(
  String.raw`^\s*(${NAME})\s+${TYPE}\s*(?:#REQUIRED|#IMPLIED|(#FIXED\s+)?(${QUOTED}))`,
);

export interface Dtd {
  /** Null unless the file fixes it. */
  version: string | null;
  elements: string[];
  attributes: Record<string, string[]>;
}

export function parseDtd(text: string): Dtd {
  // Comments go first, so that a declaration inside one isn't counted. A comment that is never
  // closed runs to the end of the text.
  const content = text.replace(/<!--[\s\S]*?(?:-->|$)/g, " ");
  const entities = new Map<string, string>();
  // The first declaration of an entity wins, as XML has it; a later one with the same name is
  // ignored.
  for (const [, name = "", value = ""] of content.matchAll(ENTITY))
    if (!entities.has(name)) entities.set(name, value.slice(1, -1));
  // Counts across the whole text, not per ATTLIST, so many small expansions also reach
  // MAX_EXPANDED.
  let expandedLength = 0;
  const expanded = (part: string, depth = 0): string => {
    if (depth > MAX_NESTING) throw new RangeError("parameter entities nest too deeply");
    expandedLength += part.length;
    if (expandedLength > MAX_EXPANDED) throw new RangeError("parameter entities grow too large");
    // An entity that isn't declared becomes a space, which keeps the words on either side apart.
    return part.replace(REFERENCE, (_, name: string) => {
      const value = entities.get(name);
      return value === undefined ? " " : expanded(value, depth + 1);
    });
  };

  const attributes = new Map<string, Set<string>>();
  let version: string | null = null;
  for (const [, element = "", declared = ""] of content.matchAll(ATTLIST)) {
    // An element may have several ATTLISTs; their names add up in one set.
    const names = attributes.get(element) ?? new Set();
    attributes.set(element, names);
    let body = expanded(declared);
    // Stops at the first text that doesn't read as a definition, so names after it in the same
    // ATTLIST are left out.
    for (let taken = 0; taken < MAX_ATTRIBUTES; taken += 1) {
      const [definition, name, fixed, value] = ATTRIBUTE.exec(body) ?? [];
      if (!definition || !name) break;
      names.add(name);
      if (element === "fcpxml" && name === "version" && fixed)
        version = value?.slice(1, -1) ?? null;
      body = body.slice(definition.length);
    }
  }
  return {
    version,
    elements: [...new Set([...content.matchAll(ELEMENT)].map(([, name = ""]) => name))].toSorted(),
    attributes: Object.fromEntries(
      [...attributes].map(([element, names]) => [element, [...names].toSorted()]),
    ),
  };
}

export async function readDtds(appPath: string): Promise<NonNullable<EditorCatalog["fcpxml"]>> {
  const folder = join(appPath, DTD_DIR);
  const dtds: Record<string, unknown> = {};
  for (const name of (await readdir(folder)).toSorted()) {
    const number = FILE.exec(name)?.[1];
    if (!number) continue;
    // Number drops a leading zero, so "09" gives "1.9", the form that the DTD's own version is
    // compared with.
    const version = `1.${Number(number)}`;
    const file = join(folder, name);
    const bytes = await readBounded(file, MAX_BYTES);
    const { version: own, elements, attributes } = parseDtd(bytes.toString("utf8"));
    // A DTD that fixes another version than its file name tells is left out. One that fixes none
    // goes by its name.
    if (own && own !== version) continue;
    dtds[version] = { file, sha256: sha256(bytes), elements, attributes };
  }
  // The folder was read in text order, where "1_10" comes before "1_9", so the versions are sorted
  // again as versions.
  const versions = Object.keys(dtds).toSorted(cmpVersion);
  const isWritable = versions.includes(WRITE_DEFAULT);
  return { dtd_dir: folder, versions, write_default: isWritable ? WRITE_DEFAULT : null, dtds };
}
