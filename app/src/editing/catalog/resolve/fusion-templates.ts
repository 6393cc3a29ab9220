/**
 * NAME     fusion-templates: the titles, effects, generators and transitions of DaVinci Resolve's edit page
 * SCOPE    readTemplates; parseSetting reads one template's text. Packed templates are listed, never opened.
 */
import { basename, dirname, join, relative, sep } from "node:path";
import { isNumber, sha256 } from "#main/shared/values.ts";
import { readBounded } from "../plist.ts";
import { plain } from "../record/plain-text.ts";
import type {
  CatalogControl,
  CatalogTemplate,
  EditorCatalog,
  TemplateKind,
} from "../record/types.ts";
import { walk } from "../walk.ts";
import { EDIT_TEMPLATES, type ResolveFolders, supportFolders, TEMPLATES } from "./places.ts";

/**
 * Lists the edit page's templates from the support folders. Each loose setting file becomes a
 * catalog entry, whose macro and controls are picked out of its text by patterns and brace
 * matching, not by a full parser. Packed files add only a name and an id. One result is filled
 * across all folders, so the limits hold for the whole and not for each folder.
 */
export const KIND_FOLDERS: readonly (readonly [folder: string, kind: TemplateKind])[] = [
  ["Titles", "title"],
  ["Effects", "effect"],
  ["Generators", "generator"],
  ["Transitions", "transition"],
];
/**
 * `digestResolve` filters by this set, which leaves out a template of kind "graphic".
 */
export const KINDS: ReadonlySet<string> = new Set(KIND_FOLDERS.map(([, kind]) => kind));

const SETTING = /\.setting$/;
const PACKED = /\.drfx$/;
const MAX_SETTING_BYTES = 4 * 1024 * 1024;
const MAX_BLOCK = 64 * 1024;
const MAX_CONTROLS = 200;
const MAX_TEMPLATES = 3000;
const MAX_PACKS = 400;

export interface FusionTemplates {
  templates: CatalogTemplate[];
  packs: NonNullable<EditorCatalog["template_packs"]>;
  truncated: boolean;
}

export async function readTemplates(folders: ResolveFolders): Promise<FusionTemplates> {
  const read: FusionTemplates = { templates: [], packs: [], truncated: false };
  for (const { dir, source } of supportFolders(folders)) {
    for (const [folder, kind] of KIND_FOLDERS) {
      const root = join(dir, EDIT_TEMPLATES, folder);
      const { entries, truncated } = await walk(root, { match: SETTING });
      // With 2900 templates already listed, 100 places are free: a folder of 130 adds its first
      // 100 and sets `truncated`.
      const free = MAX_TEMPLATES - read.templates.length;
      read.truncated ||= truncated || entries.length > free;
      for (const { path } of entries.slice(0, free)) {
        // Uses "/" on every platform, so ids and categories do not depend on the system's
        // separator.
        const below = relative(root, path).split(sep).join("/");
        read.templates.push({
          kind,
          uid: uidOf(`${folder}/${below}`, source),
          name: plain(basename(path).replace(SETTING, ""), 120),
          source,
          category: below.includes("/") ? plain(dirname(below), 120) : null,
          ...(await readSetting(path)),
        });
      }
    }
    const packed = await walk(join(dir, TEMPLATES), { match: PACKED, maxDepth: 2 });
    for (const { path } of packed.entries.slice(0, MAX_PACKS - read.packs.length)) {
      const name = basename(path);
      read.packs.push({
        name: plain(name.replace(PACKED, ""), 120),
        uid: uidOf(name, source),
        source,
        packed: true,
      });
    }
  }
  return read;
}

/** "fusion:user/Titles/Lower Thirds/Sea" */
export function uidOf(path: string, source: string): string {
  return `fusion:${source}/${plain(path, 1000).replace(/\.(?:setting|drfx)$/, "")}`;
}

/** A file that can't be read is still a template, of which nothing else is known. */
async function readSetting(file: string) {
  try {
    const bytes = await readBounded(file, MAX_SETTING_BYTES);
    const { macro, controls } = parseSetting(bytes.toString("utf8"));
    return { file_sha: sha256(bytes), macro, controls, verified: "static" };
  } catch {
    return { file_sha: null, macro: null, controls: [], verified: "unverified" };
  }
}

const MACRO = /\b([A-Za-z_]\w{0,63})\s*=\s*(MacroOperator|GroupOperator)\s*\{/;
const INPUT = /\b([A-Za-z_]\w{0,63})\s*=\s*InstanceInput\s*\{/g;
/** A picture that the template takes in, not a control. */
const PICTURE = /^MainInput\d*$/;
const TOOL_NAME = /^[A-Za-z_][\w.]{0,127}$/;
/**
 * Matches a quoted text, with escapes, or a plain number. A value of another form, such as a
 * nested table, is not matched itself, but the fields inside it are.
 */
const FIELD = /\b([A-Za-z]\w*)\s*=\s*(?:"((?:[^"\\]|\\.)*)"|([-+]?[\d.]+(?:e[-+]?\d+)?))/gi;

export function parseSetting(text: string): {
  macro: { name: string; type: string } | null;
  controls: CatalogControl[];
} {
  const [, macroName, type = ""] = MACRO.exec(text) ?? [];
  const controls: CatalogControl[] = [];
  // A global pattern remembers its position in `lastIndex`. The copy gives each call its own,
  // starting at 0.
  const inputs = new RegExp(INPUT);
  while (controls.length < MAX_CONTROLS) {
    const input = inputs.exec(text);
    if (!input) break;
    // The match ends with the opening brace, so that brace is one place before `lastIndex`.
    const body = braceBody(text, inputs.lastIndex - 1);
    // A block without a usable end stops the scan; the controls found before it are kept.
    if (body === null) break;
    // Jumps to the closing brace, so an input nested in this body is not listed as its own. With
    // the opening brace at 100 and a body of 40, `lastIndex` goes from 101 to 141.
    inputs.lastIndex += body.length;
    const [, id = ""] = input;
    const control = PICTURE.test(id) ? null : controlOf(id, body);
    if (control) controls.push(control);
  }
  return { macro: macroName ? { name: plain(macroName, 80), type } : null, controls };
}

function controlOf(id: string, body: string): CatalogControl | null {
  // The first value of a name wins, so a later or nested field of the same name can't replace it.
  const fields = new Map<string, string | number>();
  for (const [, name = "", quoted, number] of body.matchAll(FIELD))
    if (!fields.has(name))
      fields.set(name, quoted === undefined ? Number(number) : quoted.replace(/\\(.)/gs, "$1"));
  const [tool, source] = [fields.get("SourceOp"), fields.get("Source")];
  // The key needs both parts as texts: "Text1" and "StyledText" give "Text1.StyledText". An input
  // without either is left out.
  if (typeof tool !== "string" || typeof source !== "string") return null;
  if (!TOOL_NAME.test(tool) || !TOOL_NAME.test(source)) return null;
  const standard = fields.get("Default");
  return {
    id,
    name: plain(fields.get("Name"), 80) || plain(source, 80),
    key: `${tool}.${source}`,
    ...((isNumber(standard) || typeof standard === "string") && { default: standard }),
    verified: "candidate",
  };
}

/** `open` is the place of the opening brace. Null for a block that does not close within bounds. */
export function braceBody(text: string, open: number): string | null {
  // Braces inside quotes do not count: in `{ a = "}" }` the last one closes the block. A backslash
  // in a quoted text skips the next character, so an escaped quote does not end the text.
  let depth = 0;
  let isQuoted = false;
  const end = Math.min(text.length, open + MAX_BLOCK);
  for (let at = open; at < end; at += 1) {
    const character = text[at];
    if (isQuoted && character === "\\") at += 1;
    else if (character === '"') isQuoted = !isQuoted;
    else if (isQuoted) continue;
    else if (character === "{") depth += 1;
    else if (character === "}" && (depth -= 1) === 0) return text.slice(open + 1, at);
  }
  return null;
}
