/**
 * NAME     dtd-folder: where Final Cut Pro keeps the DTDs of the FCPXML versions that it reads
 */
import { isAbsolute, join } from "node:path";

/** Inside the application's bundle. */
export const DTD_DIR = "Contents/Frameworks/Interchange.framework/Versions/A/Resources";

export function isVersion(text: string): boolean {
  return /^\d{1,2}\.\d{1,3}$/.test(text);
}

export function isAppPath(path: unknown): path is string {
  return typeof path === "string" && isAbsolute(path) && /\.app\/?$/.test(path);
}

/** Version 1.10 is described in FCPXMLv1_10.dtd. */
export function dtdPath(appPath: string | null | undefined, version: string): string | null {
  if (!isAppPath(appPath) || !isVersion(version)) return null;
  return join(appPath, DTD_DIR, `FCPXMLv${version.replace(".", "_")}.dtd`);
}
