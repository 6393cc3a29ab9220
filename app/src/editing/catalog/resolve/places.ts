/**
 * NAME     places: where DaVinci Resolve keeps what its catalog reads, and the ruling on its scripting
 * NOTES    Folders are relative: the same ones stand below the system's root and below the user's home.
 */
import { homedir } from "node:os";
import { join } from "node:path";
import { RULINGS, type Ruling } from "#main/editing/gates/operator/resolve-call.ts";
import { systemRoot } from "#main/platform/io.ts";
import type { WalkOptions } from "../walk.ts";

export type { Ruling };
/** "yes": Resolve's scripting may be used, each time behind the consent of the card that names what it does. */
export const OWNER_RULING: Ruling = "yes";

/** The build's own ruling for a value that is none. */
export function rulingOf(value: unknown): Ruling {
  return RULINGS.find((ruling) => ruling === value) ?? OWNER_RULING;
}

export const SUPPORT = "Library/Application Support/Blackmagic Design/DaVinci Resolve";
/** Inside the support folder. */
export const SCRIPTING = "Developer/Scripting";
export const LUT_DIR = "LUT";
export const TEMPLATES = "Fusion/Templates";
export const EDIT_TEMPLATES = "Fusion/Templates/Edit";
/** Inside the scripting folder. */
export const MODULES = "Modules";
export const MODULE_FILE = "DaVinciResolveScript.py";
/** Inside the app. */
export const SCRIPT_LIB = "Contents/Libraries/Fusion/fusionscript.so";
const OFX_DIR = "Library/OFX/Plugins";
/** Each plug-in is a folder, which is listed and not entered. */
export const OFX_BUNDLES: WalkOptions = {
  maxDepth: 2,
  dirs: /\.ofx\.bundle$/,
  prune: (_, name) => name.endsWith(".ofx.bundle"),
};

export interface ResolveFolders {
  /** Holds the system's own Library. */
  root?: string;
  /** The user's own, if absent. Null or empty for none. */
  home?: string | null;
}

/** The system's support folder, then the user's. */
export function supportFolders({
  root = systemRoot(),
  home = homedir(),
}: ResolveFolders): { dir: string; source: "system" | "user" }[] {
  const system = { dir: join(root, SUPPORT), source: "system" as const };
  return home ? [system, { dir: join(home, SUPPORT), source: "user" }] : [system];
}

export const ofxFolder = ({ root = systemRoot() }: ResolveFolders): string => join(root, OFX_DIR);
export const scriptingFolder = (root: string): string => join(root, SUPPORT, SCRIPTING);
