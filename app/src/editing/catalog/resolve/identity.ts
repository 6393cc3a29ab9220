/**
 * NAME     identity: which DaVinci Resolve an application folder holds
 * NOTES    Its edition is not among what the disk can tell.
 */
import { readAppInfo } from "../app-info.ts";
import type { PlistIo } from "../plist.ts";
import type { EditorIdentity } from "../record/types.ts";
import { RESOLVE_IDS } from "./lookup.ts";

export type ResolveIdentity =
  | { ok: true; bundle: string; app: EditorIdentity }
  | { ok: false; why: "unreadable" | "not-resolve" };

export async function readIdentity(appPath: string, io: PlistIo): Promise<ResolveIdentity> {
  const info = await readAppInfo(appPath, io);
  if (!info) return { ok: false, why: "unreadable" };
  const { bundle, path, name, version, build, minOs } = info;
  if (!RESOLVE_IDS.includes(bundle)) return { ok: false, why: "not-resolve" };
  const display_name = info.shownName ?? "DaVinci Resolve";
  return { ok: true, bundle, app: { path, name, display_name, version, build, min_os: minOs } };
}
