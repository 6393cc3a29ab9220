/**
 * NAME     identity: which DaVinci Resolve an application folder holds
 * NOTES    Its edition is not among what the disk can tell.
 */
import { join } from "node:path";
import { isDict, type PlistIo, tryPlist } from "../plist.ts";
import { plain } from "../record/plain-text.ts";
import type { EditorIdentity } from "../record/types.ts";
import { RESOLVE_IDS } from "./lookup.ts";

export type ResolveIdentity =
  | { ok: true; bundle: string; app: EditorIdentity }
  | { ok: false; why: "unreadable" | "not-resolve" };

export const infoPlistOf = (appPath: string): string => join(appPath, "Contents/Info.plist");

export async function readIdentity(appPath: string, io: PlistIo): Promise<ResolveIdentity> {
  const info = await tryPlist(infoPlistOf(appPath), io);
  if (!isDict(info)) return { ok: false, why: "unreadable" };
  const text = (key: string, max: number) => plain(info[key], max) || null;
  const bundle = text("CFBundleIdentifier", 200) ?? "";
  if (!RESOLVE_IDS.includes(bundle)) return { ok: false, why: "not-resolve" };
  const name = text("CFBundleName", 120);
  return {
    ok: true,
    bundle,
    app: {
      path: appPath,
      name,
      display_name: text("CFBundleDisplayName", 120) ?? name ?? "DaVinci Resolve",
      version: text("CFBundleShortVersionString", 32),
      build: text("CFBundleVersion", 32),
      min_os: text("LSMinimumSystemVersion", 32),
    },
  };
}
