/**
 * NAME     plug-ins: the MediaCore plug-ins that Premiere Pro loads
 * NOTES    Bundles are read, never loaded.
 */
import { readdir } from "node:fs/promises";
import { basename, join, relative, sep } from "node:path";
import { isBundleId } from "#main/jobs/editor-app.ts";
import { errorMessage } from "#main/shared/errors.ts";
import { isDict, type PlistDict } from "../plist.ts";
import { cmpVersion, plain } from "../record/plain-text.ts";
import type { EditorCatalog } from "../record/types.ts";
import { walk } from "../walk.ts";
import { BUNDLE_EXT_RE, MEDIACORE, pluginRoots, type PremiereSources } from "./places.ts";
import { readPlist } from "./plist.ts";

/**
 * Lists the plug-ins in the MediaCore folders, the system's first and then the user's. Each root
 * holds a folder per interface version; each of these is walked for bundles, whose Info.plist
 * supplies name, id and version. A plist that fails adds a problem, yet its plug-in stays in the
 * list. The cap covers both roots together.
 */
const MAX_PLUGINS = 2000;
/**
 * One to three numbers with dots, such as "7.0". Folders with other names are ignored.
 */
const API_FOLDER = /^\d{1,3}(?:\.\d{1,3}){0,2}$/;

export interface MediaCorePlugIn {
  name: string;
  id: string | null;
  version: string | null;
  /** The version of the plug-in interface that it was installed for. */
  api_folder: string;
  /**
   * "system" or "user", after the root that it was found in.
   */
  from: string;
  /** Below the MediaCore folder. */
  file: string;
  verified: "static";
}

export async function readPlugIns(sources: PremiereSources): Promise<{
  plugIns: MediaCorePlugIn[];
  problems: EditorCatalog["problems"];
  truncated: boolean;
}> {
  const plugIns: MediaCorePlugIn[] = [];
  const problems: EditorCatalog["problems"] = [];
  let isCut = false;
  for (const { dir, source: from } of pluginRoots(sources)) {
    // A root that doesn't exist has no plug-ins, and that is not a problem to report.
    const names = await readdir(dir).catch(() => []);
    for (const folder of names.filter((name) => API_FOLDER.test(name)).toSorted(cmpVersion)) {
      const root = join(dir, folder, MEDIACORE);
      const { entries, truncated } = await walk(root, {
        maxDepth: 3,
        match: null,
        dirs: BUNDLE_EXT_RE,
        prune: (_, name) => BUNDLE_EXT_RE.test(name),
      });
      for (const { path } of entries) {
        // Checked before adding, so exactly 2000 plug-ins are not called truncated; one more is.
        if (plugIns.length >= MAX_PLUGINS) return { plugIns, problems, truncated: true };
        const file = relative(root, path).split(sep).join("/");
        // Stays empty when the read fails. namesOf then takes the name from the file, as "Deep"
        // from "Deep.bundle", with no id or version.
        let info: PlistDict = {};
        try {
          const read = await readPlist(join(path, "Contents/Info.plist"), sources.tools);
          if (isDict(read)) info = read;
        } catch (error) {
          const why = plain(errorMessage(error), 160) || "unreadable";
          problems.push({ what: "plug-in", file, why });
        }
        plugIns.push({
          ...namesOf(info, path),
          api_folder: folder,
          from,
          file,
          verified: "static",
        });
      }
      // One cut walk marks the whole result, and a later complete one can't clear it.
      isCut ||= truncated;
    }
  }
  return { plugIns, problems, truncated: isCut };
}

function namesOf(info: PlistDict, path: string): Pick<MediaCorePlugIn, "name" | "id" | "version"> {
  const id = info["CFBundleIdentifier"];
  return {
    name:
      plain(info["CFBundleDisplayName"], 120) ||
      plain(info["CFBundleName"], 120) ||
      plain(basename(path).replace(BUNDLE_EXT_RE, ""), 120),
    id: typeof id === "string" && isBundleId(id) ? id : null,
    version: plain(info["CFBundleShortVersionString"], 32) || null,
  };
}
