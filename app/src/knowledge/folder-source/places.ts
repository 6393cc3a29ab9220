/**
 * NAME     places: where a folder that the user names is looked for, and which cloud folders may be read
 * PURPOSE  A name finds the user's own folders only, and a cloud drive is never read as a whole.
 * SCOPE    placesFor, inCloudDrive, isInCloud
 */
import { realpathSync } from "node:fs";
import { homedir } from "node:os";
import { isAbsolute, join, relative, sep } from "node:path";
import { attempt } from "#main/shared/errors.ts";

export type PlaceKey = "knowledge" | "desktop" | "documents" | "downloads";
export type Place = readonly [key: PlaceKey, path: string];
export type SystemPlaces = Partial<Record<"desktop" | "documents" | "downloads", string>>;

export interface PlacesOptions {
  home?: string;
  /** The system's own folders. They can lie in a backup folder. */
  places?: SystemPlaces;
  /** The knowledge folder in use. */
  knowledgeDir?: string;
}

/** In the order in which they are looked in. */
const WHERE = [
  ["knowledge", ""],
  ["desktop", "Desktop"],
  ["documents", "Documents"],
  ["downloads", "Downloads"],
] as const;

/** What one drive provider calls the user's whole drive, and its lists of drives. */
const DRIVE_LIST = new Set(["shared drives", "other computers"]);
const WHOLE_DRIVE = new Set(["my drive", ...DRIVE_LIST]);

export function placesFor({
  home = homedir(),
  places = {},
  knowledgeDir = "",
}: PlacesOptions = {}): Place[] {
  return WHERE.map(([key, name]): Place => {
    if (key === "knowledge") return [key, knowledgeDir];
    const own = places[key] ?? "";
    return [key, isAbsolute(own) ? own : join(home, name)];
  }).filter(([, path]) => isAbsolute(path));
}

/** Whether a folder lies where macOS keeps cloud drives. Links, such as "~/Dropbox", are followed. */
export function isInCloud(path: string, home: string): boolean {
  const realOf = (one: string): string => attempt(() => realpathSync(one)) ?? one;
  const library = join(realOf(home), "Library");
  return ["Mobile Documents", "CloudStorage"].some(
    (drives) => below(realOf(path), join(library, drives)) !== null,
  );
}

/** Whether a path, its links resolved, is the user's own folder in a cloud drive on macOS. */
export function inCloudDrive(real: string, home: string): boolean {
  const library = join(home, "Library");
  const inICloud = below(real, join(library, "Mobile Documents", "com~apple~CloudDocs"));
  if (inICloud) return inICloud.every(isShown);
  const parts = below(real, join(library, "CloudStorage"));
  if (!parts || parts.length < 2 || !parts.every(isShown)) return false;
  const drive = parts[1]?.toLowerCase() ?? "";
  if (parts.length === 2) return !WHOLE_DRIVE.has(drive);
  return parts.length > 3 || !DRIVE_LIST.has(drive);
}

const isShown = (name: string): boolean => !name.startsWith(".");

/** The names on the way from `root` to a path inside it; null for any other path, and for `root` itself. */
export function below(path: string, root: string): string[] | null {
  const way = relative(root, path);
  const names = way.split(sep);
  return way === "" || isAbsolute(way) || names[0] === ".." ? null : names;
}
