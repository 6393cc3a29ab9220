/**
 * NAME     templates: the Motion templates that Final Cut Pro offers, with the controls that they publish
 * NOTES    A file that can't be read keeps its entry, with why.
 */
import { readFile, stat } from "node:fs/promises";
import { basename, isAbsolute, join, relative, sep } from "node:path";
import { setImmediate as nextTurn } from "node:timers/promises";
import { errorMessage } from "#main/shared/errors.ts";
import { isNumber, sha256 } from "#main/shared/values.ts";
import {
  type ParsedTemplate,
  parseMotionTemplate,
  templateKind,
  templateUid,
} from "../motion-template/index.ts";
import { plain } from "../record/plain-text.ts";
import { KEY_RE } from "../record/template-forms.ts";
import type { CatalogControl, CatalogTemplate } from "../record/types.ts";
import { walk } from "../walk.ts";
import {
  BUNDLED_ROOTS,
  LIBRARY_TEMPLATES,
  MOTION_RESOURCES,
  PE_TEMPLATES,
  USER_TEMPLATES,
} from "./places.ts";

/**
 * Used twice: readTemplates walks these folders below each root, and uidOf gives a derived name
 * only to files inside them.
 */
export const KIND_FOLDERS = [
  "Titles.localized",
  "Effects.localized",
  "Generators.localized",
  "Transitions.localized",
] as const;
const TEMPLATE = /\.mo(?:ti|ef|tn|tr)$/;
const MAX_TEMPLATES = 8000;
const MAX_TEMPLATE_BYTES = 32 * 1024 * 1024;

export interface TemplateRoot {
  path: string;
  source: "app" | "user" | "library";
  /**
   * Set for templates inside the app; library is set for those inside a library.
   */
  root?: string;
  library?: string;
}
/** The keys of one template file that were seen set in a project of the user's. */
export interface SeenKeys {
  /**
   * Ties the sighting to the exact bytes of the file, so an edited template loses its "used"
   * marks.
   */
  sha256: string;
  /** The day. */
  seen: string;
  scale?: { key: string };
  preview?: { key: string };
  center?: { key: string };
}

export function templateRoots(
  appPath: string,
  home: string | null,
  libraries: readonly string[] = [],
): TemplateRoot[] {
  // The order decides what is lost when the limit on templates is reached: the libraries go first,
  // then the user's own.
  return [
    ...BUNDLED_ROOTS.map((name) => ({
      path: join(appPath, MOTION_RESOURCES, name),
      source: "app" as const,
      root: name.replace(/\.localized$/, ""),
    })),
    ...(home ? [{ path: join(home, USER_TEMPLATES), source: "user" as const }] : []),
    ...libraryRoots(libraries),
  ];
}

export function libraryRoots(libraries: readonly string[]): TemplateRoot[] {
  return libraries.flatMap((given) => {
    // One closing slash is dropped, so that "/Movies/A.fcpbundle/" passes the check of its ending.
    // Relative paths and other folders are skipped.
    const library = given.replace(/\/$/, "");
    if (!isAbsolute(library) || !library.endsWith(".fcpbundle")) return [];
    return { path: join(library, LIBRARY_TEMPLATES), source: "library" as const, library };
  });
}

/** The name by which Final Cut refers to a template. */
export function uidOf(
  file: string,
  root: TemplateRoot,
  home: string | null,
): Pick<CatalogTemplate, "uid"> & { uid_seen: "stored" | "derived" | null } {
  const none = { uid: null, uid_seen: null };
  if (root.source === "library") return none; // not known how Final Cut writes these
  // The root was stored without its ending, so ".localized" is put back for the comparison.
  if (root.source === "user" || `${root.root}.localized` === PE_TEMPLATES) {
    const uid = templateUid(file, { home: home ?? "" });
    return uid ? { uid, uid_seen: "stored" } : none;
  }
  // For a file in "Titles.localized/Bumper/A/A.moti" the name becomes
  // ".../Titles.localized/Bumper/A/A.moti". It is worked out from the path and so marked
  // "derived".
  const below = relative(root.path, file).split(sep).join("/");
  // The slash makes the whole folder name count, so "Titles.localized old" doesn't pass.
  const isOffered = KIND_FOLDERS.some((folder) => below.startsWith(`${folder}/`));
  return isOffered ? { uid: `.../${below}`, uid_seen: "derived" } : none;
}

export function controlsOf(
  { params }: Pick<ParsedTemplate, "params">,
  fileSha: string,
  seen: readonly SeenKeys[] = [],
): CatalogControl[] {
  const sighting = seen.find((one) => one.sha256 === fileSha);
  const { scale, preview, center } = sighting ?? {};
  // A role that was not seen adds undefined to the set. That matches no control, because a key
  // below is a string or null.
  const seenKeys = new Set([scale?.key, preview?.key, center?.key]);
  return params.map(({ name, key: derived, seen: from, why, object, channel }) => {
    // A key that is out of form is dropped, and its control is then listed as "unverified", with
    // no word on where the key came from.
    const key = derived && KEY_RE.test(derived) ? derived : null;
    const isUsed = key !== null && seenKeys.has(key);
    // The current value goes before the template's default, and a value that is not a number is
    // passed over. The test against undefined below keeps a 0.
    const value = [channel.value, channel.default].find(isNumber);
    const choices = channel.choices?.slice(0, 64).map((choice) => plain(choice, 60));
    // With a key, a control is "used" when that key was seen set for this very file, and
    // "candidate" otherwise.
    return {
      name: plain(name, 120),
      key,
      seen: key ? from : null,
      verified: key ? (isUsed ? "used" : "candidate") : "unverified",
      object_kind: plain(object.kind, 60) || null,
      ...(value === undefined ? {} : { default: value }),
      ...(choices?.length ? { choices } : {}),
      ...(why ? { why: plain(why, 200) } : {}),
      ...(isUsed ? { used_at: sighting?.seen } : {}),
    };
  });
}

export async function readTemplates({
  appPath,
  home,
  libraries,
  fonts,
  seen,
}: {
  appPath: string;
  home: string | null;
  libraries?: readonly string[];
  fonts?: ReadonlySet<string> | null;
  seen?: readonly SeenKeys[];
}): Promise<{ templates: CatalogTemplate[]; truncated: boolean }> {
  const templates: CatalogTemplate[] = [];
  let truncated = false;
  for (const root of templateRoots(appPath, home, libraries)) {
    for (const folder of KIND_FOLDERS) {
      const kindFolder = join(root.path, folder);
      const found = await walk(kindFolder, { match: TEMPLATE });
      truncated ||= found.truncated;
      for (const { path } of found.entries) {
        // Checked before a template is added, so exactly 8000 templates are not called truncated;
        // one more file is needed for that.
        if (templates.length >= MAX_TEMPLATES)
          return { templates: marked(templates), truncated: true };
        // The first folder below the kind is the category. A file right in the kind's folder gets
        // an empty one, which entryOf turns into null.
        const [category = ""] = relative(kindFolder, path).split(sep).slice(0, -1);
        const entry = entryOf(path, root, category, home);
        // The content comes second so that its controls replace the empty list from entryOf. When
        // parsing fails, the empty list stays beside the problem.
        templates.push({ ...entry, ...(await contentOf(path, root, { fonts, seen })) });
        await nextTurn(); // a large folder must not hold the app
      }
    }
  }
  return { templates: marked(templates), truncated };
}

function entryOf(
  file: string,
  root: TemplateRoot,
  folder: string,
  home: string | null,
): CatalogTemplate {
  const category = plain(folder.replace(/\.localized$/, ""), 120) || null;
  // App templates get a category but no pack; for the others the same folder serves as both.
  return {
    kind: templateKind(file) ?? "title",
    ...uidOf(file, root, home),
    name: plain(basename(file).replace(TEMPLATE, ""), 160),
    source: root.source,
    ...(root.root && { root: root.root }),
    ...(root.library && { library: root.library }),
    pack: root.source === "app" ? null : category,
    category,
    file,
    verified: "static",
    controls: [],
  };
}

async function contentOf(
  file: string,
  { source }: TemplateRoot,
  {
    fonts,
    seen,
  }: { fonts: ReadonlySet<string> | null | undefined; seen: readonly SeenKeys[] | undefined },
): Promise<Partial<CatalogTemplate>> {
  // Filled step by step, so a failure keeps what was learned before it: a file that can't be
  // parsed still has its size, time and hash.
  const content: Partial<CatalogTemplate> = {};
  try {
    const { size, mtimeMs } = await stat(file);
    Object.assign(content, { bytes: size, mtime_ms: Math.round(mtimeMs) });
    // Tested before the read, so that an oversized file is not loaded into memory.
    if (size > MAX_TEMPLATE_BYTES) return { ...content, problem: "too large to read" };
    const bytes = await readFile(file);
    // Taken from the raw bytes, not from the decoded text, and handed to controlsOf to find the
    // sighting of this file.
    const fileSha = sha256(bytes);
    Object.assign(content, { file_sha: fileSha });
    const parsed = parseMotionTemplate(bytes.toString("utf8"));
    const { width = 0, height = 0 } = parsed.scene;
    // Null for fonts_missing means not checked, because the template is the app's own or no font
    // list was given. An empty list means that none is missing.
    const isOthers = source !== "app" && fonts;
    return {
      ...content,
      canvas: width > 0 && height > 0 ? { width, height } : null,
      fonts: parsed.fonts,
      fonts_missing: isOthers ? parsed.fonts.filter((font) => !fonts.has(font)) : null,
      controls: controlsOf(parsed, fileSha, seen),
    };
  } catch (error) {
    return { ...content, problem: plain(errorMessage(error), 200) || "unreadable" };
  }
}

/** Which of two app templates with one uid would be taken is not known. */
function marked(templates: readonly CatalogTemplate[]): CatalogTemplate[] {
  // Counting needs the complete list, so marked runs once at each exit of readTemplates and not
  // while templates are added.
  const counts = new Map<string, number>();
  for (const { source, uid } of templates)
    if (source === "app" && uid) counts.set(uid, (counts.get(uid) ?? 0) + 1);
  // A uid that two app templates share marks both of them; user and library templates pass through
  // unchanged.
  return templates.map((template) =>
    template.source === "app" && template.uid && (counts.get(template.uid) ?? 0) > 1
      ? { ...template, uid_ambiguous: true }
      : template,
  );
}
