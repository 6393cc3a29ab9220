/**
 * NAME     fingerprint: changes when anything is installed, updated or removed that Final Cut's catalog reads
 * PURPOSE  A catalog is costly to read, so it is only read again when its fingerprint moved.
 */
import { release as systemRelease } from "node:os";
import { join } from "node:path";
import { findFinalCut } from "#main/editing/fcp/find-final-cut.ts";
import type { ToolDeps } from "#main/jobs/editor-app.ts";
import { platform } from "#main/platform/index.ts";
import { sha256 } from "#main/shared/values.ts";
import { MAX_OUTPUT, TOOL_MS } from "../plist.ts";
import { fileStamp, statLines } from "../stat-lines.ts";
import type { WalkOptions } from "../walk.ts";
import { infoPlistOf } from "../app-info.ts";
import { readIdentity } from "./identity.ts";
import { type FinalCutSources, NO_FINAL_CUT } from "./index.ts";
import { loopRootsOf } from "./loop-packs.ts";
import { LUT_ROOTS, PROAPPS } from "./luts.ts";
import { USER_TEMPLATES } from "./places.ts";
import { auRootsOf } from "./plug-ins.ts";
import { PRESET_FOLDERS } from "./presets.ts";
import { listFonts, readUiLanguage } from "./scripts.ts";
import { libraryRoots } from "./templates.ts";

/**
 * A success also tells which app was read; its build and version may be null.
 */
export type Fingerprint =
  | {
      ok: true;
      bundle: string;
      build: string | null;
      version: string | null;
      appPath: string;
      fingerprint: string;
    }
  | { ok: false; reason: string };

/**
 * Writes one text line for each thing that the catalog depends on and hashes them together. The
 * order of the lines is part of the result, so moving one changes the fingerprint of an unchanged
 * Mac.
 */
export async function catalogFingerprint({
  release = systemRelease(),
  ...sources
}: FinalCutSources & { release?: string }): Promise<Fingerprint> {
  const { home, libraries = [] } = sources;
  // `apps` is left out when absent, so that plugInList and the other readers can use their own
  // default.
  const tools: ToolDeps = sources.apps ? { apps: sources.apps } : {};
  const appPath = sources.appPath ?? (await findFinalCut(tools))?.appPath;
  if (!appPath) return { ok: false, reason: NO_FINAL_CUT };
  const identity = await readIdentity(appPath, tools);
  if (!identity.ok) return identity;
  const { bundle, app } = identity;
  const { version, build } = app;

  const lines = [["app", bundle, version, build].map(String).join("\t"), `system\t${release}`];
  // Catches an Info.plist that was replaced while version and build stayed the same.
  lines.push(`info\t${await fileStamp(infoPlistOf(appPath))}`);
  // The menus are found by their titles, which the catalog holds in one language.
  lines.push(`language\t${await readUiLanguage(appPath, bundle, tools)}`);
  const proApps = [...LUT_ROOTS.map(([folder]) => folder), ...PRESET_FOLDERS];
  // Without a home folder its templates, LUTs and presets have no root here. The label and path of
  // each root go in before its files, so an added root shows even if it is empty.
  const roots: [label: string, path: string, options?: WalkOptions][] = [
    ...(home ? [["templates", join(home, USER_TEMPLATES)] as const] : []),
    ...(home ? proApps.map((name) => [name, join(home, PROAPPS, name)] as const) : []),
    ...libraryRoots(libraries).map(({ path }) => ["library", path] as const),
    ...loopRootsOf(sources).map((path) => ["loops", path] as const),
    ...auRootsOf(sources).map((path) => ["au", path, BUNDLES] as const),
  ].map(([...root]) => root);
  for (const [label, path, options] of roots)
    lines.push(["root", label, path].join("\t"), ...(await statLines(path, options)));
  lines.push(`fxplug\t${await hashOf(() => plugInList(tools))}`);
  // Sorted, so that the order in which the fonts are listed doesn't matter.
  lines.push(
    `fonts\t${await hashOf(async () => [...(await listFonts(tools))].toSorted().join("\n"))}`,
  );
  const fingerprint = `sha256:${sha256(lines.join("\n"))}`;
  return { ok: true, bundle, build, version, appPath, fingerprint };
}

/** A plug-in's bundle down to its Info.plist. */
const BUNDLES: WalkOptions = {
  maxDepth: 2,
  // True for a folder such as Resources, so a file changed deep inside a plug-in doesn't move the
  // fingerprint.
  prune: (_, name) => !name.endsWith(".component") && name !== "Contents",
};

async function plugInList({ apps = platform().apps }: ToolDeps): Promise<string> {
  const options = { timeout: TOOL_MS, maxBuffer: MAX_OUTPUT };
  return (await apps.tool("pluginkit", ["-m", "-p", "com.apple.FxPlug"], options)).stdout;
}

/**
 * A read that fails gives "-" and not an error, so the fingerprint is still made. It stays the
 * same while the read keeps failing and moves once it works again.
 */
async function hashOf(read: () => Promise<string>): Promise<string> {
  try {
    return sha256(await read());
  } catch {
    return "-";
  }
}
