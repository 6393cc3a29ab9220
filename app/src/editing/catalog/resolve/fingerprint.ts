/**
 * NAME     fingerprint: changes when anything is installed, updated or removed that Resolve's catalog reads
 */
import { join } from "node:path";
import { sha256 } from "#main/shared/values.ts";
import { fileStamp, statLines } from "../stat-lines.ts";
import type { WalkOptions } from "../walk.ts";
import { infoPlistOf } from "../app-info.ts";
import { readIdentity } from "./identity.ts";
import type { ResolveSources } from "./index.ts";
import { lookupResolve } from "./lookup.ts";
import { LUT_DIR, ofxFolder, OFX_BUNDLES, SCRIPTING, supportFolders, TEMPLATES } from "./places.ts";

/**
 * Hashes a text that describes the installed Resolve: its identity, the stamp of its Info.plist
 * and the file lines of the folders that hold scripting documents, templates, LUTs and OFX
 * plug-ins. An app that can't be found or identified ends the work early with a reason.
 */
export type ResolveFingerprint =
  | {
      ok: true;
      bundle: string;
      version: string | null;
      build: string | null;
      appPath: string;
      fingerprint: string;
    }
  | { ok: false; why: string };

export async function resolveFingerprint(
  sources: ResolveSources = {},
): Promise<ResolveFingerprint> {
  const { tools = {} } = sources;
  // A given path skips the lookup, but the identity is still read from it and can still fail.
  const found = sources.appPath
    ? { found: true as const, appPath: sources.appPath }
    : await lookupResolve(tools ?? {});
  if (!found.found) return { ok: false, why: found.why };
  const { appPath } = found;
  const identity = await readIdentity(appPath, tools);
  if (!identity.ok) return identity;
  const { bundle, app } = identity;
  const { version, build } = app;

  // `String` writes a missing version or build as "null", so the line keeps its four fields.
  const lines = [
    ["app", bundle, version, build].map(String).join("\t"),
    `info\t${await fileStamp(infoPlistOf(appPath))}`,
  ];
  // The name goes before the folder's lines, so the same lines under another root give another
  // hash. The calls must stay one after another: run side by side, they could add their lines in
  // changing order and alter the hash with nothing changed on disk.
  const add = async (name: string, root: string, options: WalkOptions = {}) =>
    lines.push(`root\t${name}`, ...(await statLines(root, { dirs: false, ...options })));
  const [system, user] = supportFolders(sources).map(({ dir }) => dir);
  await add("scripting", join(system ?? "", SCRIPTING));
  await add("templates", join(system ?? "", TEMPLATES));
  await add("luts", join(system ?? "", LUT_DIR));
  await add("ofx", ofxFolder(sources), OFX_BUNDLES);
  if (user) {
    await add("user templates", join(user, TEMPLATES));
    await add("user luts", join(user, LUT_DIR));
  }
  const fingerprint = `sha256:${sha256(lines.join("\n"))}`;
  return { ok: true, bundle, version, build, appPath, fingerprint };
}
