/**
 * NAME     app-root: where the app and what it ships lie on disk
 * PURPOSE  one module counts folders; a source tree (app/), the built tree (dist/) and the archive look alike from here
 * SCOPE    appRoot, inApp, sourceRoot, resourcesPath: helpers, pin manifests, pages, module.json files
 * NOTES    the package holds the built tree at the top of its archive, so that `native/bin` lies where helpers are sought
 */
import { join, resolve } from "node:path";

const SOURCE_ROOT = resolve(import.meta.dirname, "..");
const APP_ROOT = resolve(SOURCE_ROOT, "..");

/** The folder that holds `src`, `renderer`, `bridge` and `native`. */
export function appRoot(): string {
  return APP_ROOT;
}

/** A file or folder the app ships: `inApp("renderer", "overlay", "index.html")`. */
export function inApp(...parts: string[]): string {
  return join(APP_ROOT, ...parts);
}

/** The main process's own folder, with the packaged pin manifests and each domain's `module.json`. */
export function sourceRoot(): string {
  return SOURCE_ROOT;
}

/** The packaged app's resources folder; null where the shell names none. */
export function resourcesPath(): string | null {
  return process.resourcesPath || null;
}
