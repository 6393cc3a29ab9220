/**
 * NAME     installs: finds every Premiere Pro on this Mac
 * PURPOSE  Releases stand beside each other, and a folder's name proves nothing: the app's Info.plist does.
 * NOTES    An app that can't be read is told apart from one that isn't there.
 */
import type { Dirent } from "node:fs";
import { readdir } from "node:fs/promises";
import { basename, join } from "node:path";
import { isBundleId } from "#main/jobs/editor-app.ts";
import { editorOfBundle } from "#main/jobs/video-options/editors.ts";
import { errorMessage } from "#main/shared/errors.ts";
import { isDict, type PlistDict } from "../plist.ts";
import { cmpVersion, plain } from "../record/plain-text.ts";
import type { EditorIdentity } from "../record/types.ts";
import { APP_NAME_RE, APPLICATIONS, homesOf, type PremiereSources } from "./places.ts";
import { readPlist } from "./plist.ts";

/**
 * Searches the Applications folders of the system and of the user for apps and release folders
 * named like Premiere, then opens each app's Info.plist to learn what it is. Paths go from
 * candidates through readIdentity to findPremiere, which sorts the outcomes: a Premiere joins the
 * installs, an app whose plist fails joins the unreadable, and another app is dropped without a
 * word. The folder's name only narrows the search and fills in for a missing name or year; the
 * bundle id decides.
 */
export interface PremiereInstall {
  bundle: string;
  app: EditorIdentity & { year: number | null; beta: boolean; declared_types: string[] };
}
export interface FoundPremiere {
  /** The newest release first, betas last. */
  installs: PremiereInstall[];
  /** Apps whose Info.plist could not be read. */
  unreadable: string[];
}

export async function findPremiere(sources: PremiereSources = {}): Promise<FoundPremiere> {
  const found: FoundPremiere = { installs: [], unreadable: [] };
  for (const path of await candidates(sources)) {
    const identity = await readIdentity(path, sources);
    if (identity.ok) found.installs.push({ bundle: identity.bundle, app: identity.app });
    else if (identity.reason === "unreadable") found.unreadable.push(path);
  }
  // Versions compare b with a, which puts the highest first, while the beta flag compares a with b
  // and sinks: 24.6, 25.1 and a beta 26.0 come out as 25.1, 24.6, 26.0. The path settles ties.
  found.installs.sort(
    ({ app: a }, { app: b }) =>
      Number(a.beta) - Number(b.beta) ||
      cmpVersion(b.version ?? "", a.version ?? "") ||
      cmpVersion(b.build ?? "", a.build ?? "") ||
      a.path.localeCompare(b.path),
  );
  return found;
}

async function candidates(sources: PremiereSources): Promise<string[]> {
  const apps: string[] = [];
  for (const home of homesOf(sources)) {
    const folder = join(home, APPLICATIONS);
    for (const name of await foldersIn(folder)) {
      const path = join(folder, name);
      // An app lies in Applications itself or one level down, in the folder of its release.
      // Nothing deeper is searched.
      if (name.endsWith(".app")) apps.push(path);
      else {
        const inside = (await foldersIn(path)).filter((one) => one.endsWith(".app"));
        apps.push(...inside.map((one) => join(path, one)));
      }
    }
  }
  // The unreadable apps are reported in this order, as findPremiere sorts only the installs.
  return apps.toSorted((a, b) => (a < b ? -1 : 1));
}

async function foldersIn(folder: string): Promise<string[]> {
  // A home without an Applications folder is no error: a failed read counts as empty.
  const entries: Dirent[] = await readdir(folder, { withFileTypes: true }).catch(() => []);
  // A Dirent reports a symbolic link as a link, not as a directory, so linked apps are passed
  // over.
  return entries
    .filter((entry) => entry.isDirectory() && APP_NAME_RE.test(entry.name))
    .map(({ name }) => name);
}

type Identity =
  | ({ ok: true } & PremiereInstall)
  | { ok: false; reason: "unreadable"; why: string }
  | { ok: false; reason: "not-premiere" };

async function readIdentity(appPath: string, { tools }: PremiereSources): Promise<Identity> {
  let info: PlistDict;
  try {
    const root = await readPlist(join(appPath, "Contents/Info.plist"), tools);
    // Thrown inside the try, so that a plist with another root ends as unreadable too.
    if (!isDict(root)) throw new TypeError("Info.plist is not a dictionary");
    info = root;
  } catch (error) {
    const why = plain(errorMessage(error), 160) || "unreadable";
    return { ok: false, reason: "unreadable", why };
  }
  const bundle = info["CFBundleIdentifier"];
  // A helper app whose name fits but whose plist has no Premiere id ends here, and is not reported
  // as unreadable.
  if (typeof bundle !== "string" || !isBundleId(bundle) || editorOfBundle(bundle) !== "premiere")
    return { ok: false, reason: "not-premiere" };
  // An empty text becomes null, so that ?? moves on to the next name.
  const text = (key: string, max: number) => plain(info[key], max) || null;
  const folderName = basename(appPath, ".app");
  const name =
    text("CFBundleDisplayName", 120) ?? text("CFBundleName", 120) ?? plain(folderName, 120);
  return {
    ok: true,
    bundle,
    app: {
      path: appPath,
      name,
      version: text("CFBundleShortVersionString", 32),
      build: text("CFBundleVersion", 32),
      year: yearOf(name) ?? yearOf(folderName),
      beta: /\bbeta\b/i.test(`${name} ${bundle}`),
      declared_types: declaredTypes(info),
    },
  };
}

/**
 * Wants four digits that stand alone: "Adobe Premiere Pro 2025" gives 2025. "Premiere Pro" gives
 * null, and the caller then tries the folder's name.
 */
function yearOf(name: string): number | null {
  const year = /\b20\d\d\b/.exec(name)?.[0];
  return year ? Number(year) : null;
}

/** The file extensions that the app says it opens. */
function declaredTypes({ CFBundleDocumentTypes: types }: PlistDict): string[] {
  // The caps bound the work on a huge list, and an entry of the wrong shape adds nothing.
  const extensions = (Array.isArray(types) ? types : []).slice(0, 400).flatMap((type) => {
    const listed = isDict(type) ? type["CFBundleTypeExtensions"] : null;
    return Array.isArray(listed) ? listed.slice(0, 200) : [];
  });
  // Lowercased before the Set, so "MOV" and "mov" count once. A wildcard "*" fails the pattern.
  const known = extensions.flatMap((one) =>
    typeof one === "string" && /^[a-z\d]{1,12}$/i.test(one) ? one.toLowerCase() : [],
  );
  return [...new Set(known)].toSorted();
}
