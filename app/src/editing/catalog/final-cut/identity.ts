/**
 * NAME     identity: which Final Cut Pro an application folder holds
 */
import { join } from "node:path";
import { KNOWN_IDS } from "#main/jobs/editor-app.ts";
import { isDict, type PlistIo, tryPlist } from "../plist.ts";
import { plain } from "../record/plain-text.ts";
import type { EditorIdentity } from "../record/types.ts";

export type Identity =
  | { ok: true; bundle: string; app: EditorIdentity }
  | { ok: false; reason: string };

export const infoPlistOf = (appPath: string): string => join(appPath, "Contents/Info.plist");

export async function readIdentity(appPath: string, io: PlistIo): Promise<Identity> {
  const info = await tryPlist(infoPlistOf(appPath), io);
  if (!isDict(info)) return { ok: false, reason: "the app has no readable Info.plist" };
  const text = (key: string, max: number) => plain(info[key], max) || null;
  const bundle = text("CFBundleIdentifier", 200) ?? "";
  if (!KNOWN_IDS.finalcut.includes(bundle))
    return { ok: false, reason: "that app is not Final Cut" };
  const name = text("CFBundleName", 120);
  const shown = text("CFBundleDisplayName", 120) ?? name ?? "Final Cut Pro";
  return {
    ok: true,
    bundle,
    app: {
      path: appPath,
      name,
      display_name: shown,
      version: text("CFBundleShortVersionString", 32),
      build: text("CFBundleVersion", 32),
      min_os: text("LSMinimumSystemVersion", 32),
      edition: /trial/i.test(`${bundle} ${shown}`) ? "trial" : "full",
      sdef: text("OSAScriptingDefinition", 120),
    },
  };
}
