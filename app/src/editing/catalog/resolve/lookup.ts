/**
 * NAME     lookup: finds the installed DaVinci Resolve without launching it
 * NOTES    "Not there" and "could not look" are two answers: callers treat the second as not known.
 */
import { isAbsolute, normalize } from "node:path";
import { KNOWN_IDS, type ToolDeps } from "#main/jobs/editor-app.ts";
import { platform } from "#main/platform/index.ts";

export const RESOLVE_IDS = KNOWN_IDS.resolve;
const LOOKUP_MS = 10_000;

/** Prints the id and the path of the first of the given apps that is installed. */
export const APP_PATH_SCRIPT = `
ObjC.import("AppKit");
function run(argv) {
  const workspace = $.NSWorkspace.sharedWorkspace;
  for (const id of argv) {
    const url = workspace.URLForApplicationWithBundleIdentifier(id);
    if (!url.isNil()) return id + "\\n" + url.path.js;
  }
  return "";
}
`;

export type FoundResolve =
  | { found: true; bundleId: string; appPath: string }
  | { found: false; why: "not-found" | "lookup-failed" };

export async function lookupResolve({
  apps = platform().apps,
}: ToolDeps = {}): Promise<FoundResolve> {
  let stdout: string;
  try {
    ({ stdout } = await apps.script("jxa", APP_PATH_SCRIPT, RESOLVE_IDS, { timeout: LOOKUP_MS }));
  } catch {
    return { found: false, why: "lookup-failed" };
  }
  const [bundleId = "", path = ""] = stdout.split("\n").map((line) => line.trim());
  if (!bundleId && !path) return { found: false, why: "not-found" };
  if (!RESOLVE_IDS.includes(bundleId) || !isAppPath(path))
    return { found: false, why: "lookup-failed" };
  return { found: true, bundleId, appPath: path.replace(/\/$/, "") };
}

/** The app that is brought to the front for a step in Resolve. */
export async function findResolve(tools: ToolDeps = {}): Promise<{ bundleId: string } | null> {
  const found = await lookupResolve(tools);
  return found.found ? { bundleId: found.bundleId } : null;
}

export function isAppPath(path: string): boolean {
  return isAbsolute(path) && normalize(path) === path && /[^/]\.app\/?$/.test(path);
}
