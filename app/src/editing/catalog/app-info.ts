/**
 * NAME     app-info: what an application folder's Info.plist says of the app
 */
import { join } from "node:path";
import { isDict, type PlistIo, tryPlist } from "./plist.ts";
import { plain } from "./record/plain-text.ts";

/**
 * The place of the property list inside a macOS application bundle.
 */
export const infoPlistOf = (appPath: string): string => join(appPath, "Contents/Info.plist");

/**
 * Null in a field means that the list had no usable text for it. The bundle identifier is the
 * exception: it is an empty text then, so callers can compare it without a null check.
 */
export interface AppInfo {
  bundle: string;
  path: string;
  name: string | null;
  shownName: string | null;
  version: string | null;
  build: string | null;
  minOs: string | null;
  scripting: string | null;
}

/** Null if it cannot be read. */
export async function readAppInfo(path: string, io: PlistIo): Promise<AppInfo | null> {
  const info = await tryPlist(infoPlistOf(path), io);
  // Covers a failed read as well as a list whose top level is not a dictionary.
  if (!isDict(info)) return null;
  // Cuts each text to its limit and turns an empty one into null, which lets ?? fall back from the
  // display name to the plain name.
  const text = (key: string, max: number) => plain(info[key], max) || null;
  const name = text("CFBundleName", 120);
  return {
    bundle: text("CFBundleIdentifier", 200) ?? "",
    path,
    name,
    shownName: text("CFBundleDisplayName", 120) ?? name,
    version: text("CFBundleShortVersionString", 32),
    build: text("CFBundleVersion", 32),
    minOs: text("LSMinimumSystemVersion", 32),
    scripting: text("OSAScriptingDefinition", 120),
  };
}
