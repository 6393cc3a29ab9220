/**
 * NAME     final-cut-version: the installed Final Cut Pro's version and build
 * PURPOSE  What one version was shown to keep proves nothing for the next.
 */
import { stat } from "node:fs/promises";
import { isAbsolute, join } from "node:path";
import { isDict, readPlist } from "#main/editing/catalog/plist.ts";
import type { ToolDeps } from "#main/jobs/editor-app.ts";
import { toText } from "#main/shared/values.ts";
import type { FinalCutApp } from "../find-final-cut.ts";
import { isVersion } from "./store.ts";

const MAX_VERSION = 40;
const infoOf = (appPath: string) => join(appPath, "Contents", "Info.plist");

/** For example "11.1 (430100)". Rejects when the app's Info.plist can't be read. */
export async function finalCutVersion(
  { appPath }: Pick<FinalCutApp, "appPath">,
  tools: ToolDeps,
): Promise<string | null> {
  if (!isAbsolute(appPath)) return null;
  const info = await readPlist(infoOf(appPath), tools);
  if (!isDict(info)) return null;
  const [version, build] = ["CFBundleShortVersionString", "CFBundleVersion"].map((key) =>
    toText(info[key]).trim(),
  );
  if (!version) return null;
  return (build ? `${version} (${build})` : version).slice(0, MAX_VERSION);
}

/** Remembers each install's version until that install is replaced. */
export function createVersionReader(
  tools: ToolDeps,
): (finalCut: FinalCutApp | null) => Promise<string | null> {
  const known = new Map<string, string>();
  return async (finalCut) => {
    if (!finalCut || !isAbsolute(finalCut.appPath)) return null;
    const { appPath } = finalCut;
    const file = await stat(infoOf(appPath)).catch(() => null);
    const key = file && [appPath, file.ino, Math.round(file.mtimeMs), file.size].join("|");
    const remembered = key && known.get(key);
    if (remembered) return remembered;
    const version = await finalCutVersion(finalCut, tools).catch(() => null);
    if (!isVersion(version)) return null;
    if (key) known.set(key, version);
    return version;
  };
}
