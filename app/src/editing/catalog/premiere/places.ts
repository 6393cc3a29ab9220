/**
 * NAME     places: where Premiere Pro and its user keep what the catalog reads
 * NOTES    Adobe moves these between releases. A place that moved costs its section of the catalog.
 */
import { homedir } from "node:os";
import { join } from "node:path";
import type { PlistIo } from "../plist.ts";
import { systemRoot } from "#main/platform/io.ts";

export interface PremiereSources {
  /** Converts binary property lists. Null where there is none. */
  tools?: PlistIo;
  /** Holds the system's Applications and Library. */
  root?: string;
  /** The user's own, if absent. Null or empty for none. */
  home?: string | null;
}
interface Place {
  dir: string;
  source: string;
}

export const APPLICATIONS = "Applications";
/** An app, or the folder of a release. Elements, Rush and others drop out by their bundle id. */
export const APP_NAME_RE = /^(?:Adobe )?Premiere\b/i;
const PLUG_INS = "Library/Application Support/Adobe/Common/Plug-ins";
/** Below the folder of each version of the plug-in interface. */
export const MEDIACORE = "MediaCore";
export const BUNDLE_EXT_RE = /\.(?:bundle|plugin)$/i;
const APP_TEMPLATES = "Contents/Essential Graphics";
const USER_TEMPLATES = "Library/Application Support/Adobe/Common/Motion Graphics Templates";

/** The system's root, then the user's home. */
export function homesOf({ root = systemRoot(), home = homedir() }: PremiereSources): string[] {
  return home ? [root, home] : [root];
}

export function pluginRoots(sources: PremiereSources): Place[] {
  return homesOf(sources).map((home, at) => ({
    dir: join(home, PLUG_INS),
    source: at === 0 ? "system" : "user",
  }));
}

export function templateRoots(appPath: string, home: string | null = homedir()): Place[] {
  const own = { dir: join(appPath, APP_TEMPLATES), source: "app" };
  return home ? [own, { dir: join(home, USER_TEMPLATES), source: "user" }] : [own];
}
