/**
 * NAME     templates: the Motion Graphics templates that a Premiere Pro can use
 * NOTES    A template that can't be read leaves a problem, and the others are still listed.
 */
import { basename, relative, sep } from "node:path";
import { errorMessage } from "#main/shared/errors.ts";
import { sha256 } from "#main/shared/values.ts";
import { plain } from "../record/plain-text.ts";
import type { CatalogTemplate, EditorCatalog } from "../record/types.ts";
import { walk } from "../walk.ts";
import { templateRoots } from "./places.ts";
import { parseTemplateDefinition } from "./template-definition.ts";
import { readZipMember } from "./zip-member.ts";

const PACKAGE = /\.mogrt$/i;
const DEFINITION = "definition.json";
const MAX_PACKAGES = 2000;

export interface ReadTemplates {
  templates: CatalogTemplate[];
  problems: EditorCatalog["problems"];
  truncated: boolean;
}

export async function readTemplates({
  appPath,
  home,
  lang,
}: {
  appPath: string;
  home?: string | null;
  lang?: string;
}): Promise<ReadTemplates> {
  const read: ReadTemplates = { templates: [], problems: [], truncated: false };
  for (const { dir, source } of templateRoots(appPath, home)) {
    const { entries, truncated } = await walk(dir, { match: PACKAGE });
    read.truncated ||= truncated;
    for (const { path } of entries) {
      // Templates and problems count together across all roots, so unreadable packages use up the
      // limit too. The break leaves only this root's loop. Later roots are still walked, and each
      // stops here at its first entry.
      if (read.templates.length + read.problems.length >= MAX_PACKAGES) {
        read.truncated = true;
        break;
      }
      // Always uses "/", whatever the platform's separator, because readTemplate splits this path
      // to find the pack.
      const file = relative(dir, path).split(sep).join("/");
      try {
        read.templates.push({ source, file, ...(await readTemplate(path, file, lang)) });
      } catch (error) {
        // An error whose message cleans to "" would leave a problem without a reason, hence the
        // fallback word.
        const why = plain(errorMessage(error), 160) || "unreadable";
        read.problems.push({ what: "template", file, why });
      }
    }
  }
  return read;
}

async function readTemplate(path: string, file: string, lang = "en") {
  const bytes = await readZipMember(path, DEFINITION);
  // readZipMember returns null for a missing member. Throwing turns that into a problem entry in
  // readTemplates, as happens with text that isn't JSON.
  if (!bytes) throw new Error("no definition inside");
  const definition: unknown = JSON.parse(bytes.toString("utf8"));
  const { capsule_id, name, ...told } = parseTemplateDefinition(definition, { lang });
  // The first folder below the root names the pack: "Sea/Wave.mogrt" gives "Sea". For "Wave.mogrt"
  // the first part is the file itself and `rest` is empty, so the pack is null.
  const [folder = "", ...rest] = file.split("/");
  return {
    kind: "graphic" as const,
    pack: rest.length > 0 ? plain(folder, 120) || null : null,
    verified: "static",
    placeable: false,
    needs: "panel",
    uid: capsule_id && `mogrt:${capsule_id}`,
    name: name ?? plain(basename(path).replace(PACKAGE, ""), 120),
    definition_sha: sha256(bytes),
    ...told,
  };
}
