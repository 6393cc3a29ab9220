/**
 * NAME     find-final-cut: the Final Cut Pro that the user is working in
 * NOTES    Launches nothing.
 */
import { KNOWN_IDS, type ToolDeps } from "#main/jobs/editor-app.ts";
import { platform } from "#main/platform/index.ts";
import { isAppPath } from "./dtd-folder.ts";

const LOOKUP_MS = 10_000;

/** Prints the id and the path of the one in front, else one that is running, else one that is installed. */
export const LOOKUP_SCRIPT = `
ObjC.import("AppKit");
function run(ids) {
  const workspace = $.NSWorkspace.sharedWorkspace;
  const shown = (id, url) => id + "\\n" + url.path.js;
  const front = workspace.frontmostApplication;
  if (!front.isNil() && !front.bundleIdentifier.isNil()) {
    const id = front.bundleIdentifier.js;
    if (ids.includes(id)) return shown(id, front.bundleURL);
  }
  for (const id of ids) {
    const running = $.NSRunningApplication.runningApplicationsWithBundleIdentifier(id);
    if (Number(running.count) > 0) return shown(id, running.objectAtIndex(0).bundleURL);
  }
  for (const id of ids) {
    const url = workspace.URLForApplicationWithBundleIdentifier(id);
    if (!url.isNil()) return shown(id, url);
  }
  return "";
}
`;

export interface FinalCutApp {
  bundleId: string;
  appPath: string;
}

/** `ids` narrows or reorders the ids that are looked for. */
export async function findFinalCut({
  apps = platform().apps,
  ids = KNOWN_IDS.finalcut,
}: ToolDeps & { ids?: readonly string[] } = {}): Promise<FinalCutApp | null> {
  const known = ids.filter((id) => KNOWN_IDS.finalcut.includes(id));
  if (known.length === 0) return null;
  try {
    const options = { timeout: LOOKUP_MS };
    const { stdout } = await apps.script("jxa", LOOKUP_SCRIPT, known, options);
    const [bundleId = "", appPath = ""] = stdout.split("\n").map((line) => line.trim());
    if (!known.includes(bundleId) || !isAppPath(appPath)) return null;
    return { bundleId, appPath: appPath.replace(/\/$/, "") };
  } catch {
    return null;
  }
}
