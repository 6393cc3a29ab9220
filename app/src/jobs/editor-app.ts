/**
 * NAME     editor-app: finds the installed video editor that opens a project, and opens it there
 * SCOPE    findEditorApp, openWithApp. Neither throws. Only macOS has the tools; elsewhere nothing is found.
 * NOTES    Looking for an app doesn't launch it.
 */
import { isAbsolute } from "node:path";
import { platform } from "#main/platform/index.ts";
import { runFailure } from "#main/platform/io.ts";
import type { AppsArea } from "#main/platform/types.ts";
import { errorMessage } from "#main/shared/errors.ts";
import type { EditorId } from "#main/shared/video-wire.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { editorOfBundle, FINAL_CUT_BUNDLES } from "./video-options/editors.ts";

/** Replaced where a stand-in takes the place of the system's tools. */
export interface ToolDeps {
  apps?: Pick<AppsArea, "script" | "tool">;
  /** Called before an app is asked to open a file, for which it may have to start. */
  opening?: () => void;
}

/** Premiere Pro's id carries its release year, so it is only looked for among the apps that open the file. */
export const KNOWN_IDS: Readonly<Record<EditorId, readonly string[]>> = {
  finalcut: FINAL_CUT_BUNDLES,
  resolve: ["com.blackmagic-design.DaVinciResolve", "com.blackmagic-design.DaVinciResolveLite"],
  premiere: [],
};

const TOOL_MS = 10_000;
const BUNDLE_ID = /^[a-z\d][a-z\d-]*(?:\.[a-z\d-]+)+$/i;
export const isBundleId = (id: string): boolean => BUNDLE_ID.test(id);

/** Prints the ids of the apps that open the file, then those of the given apps that are installed. */
export const FIND_SCRIPT = `
ObjC.import("AppKit");
function run(argv) {
  const workspace = $.NSWorkspace.sharedWorkspace;
  const found = [];
  const add = (url) => {
    if (url.isNil()) return;
    const bundle = $.NSBundle.bundleWithURL(url);
    if (bundle.isNil() || bundle.bundleIdentifier.isNil()) return;
    found.push(bundle.bundleIdentifier.js);
  };
  try {
    const urls = workspace.URLsForApplicationsToOpenURL($.NSURL.fileURLWithPath(argv[0]));
    for (let at = 0; at < Number(urls.count); at += 1) add(urls.objectAtIndex(at));
  } catch (error) {
    // Needs macOS 12.
  }
  for (const id of argv.slice(1)) add(workspace.URLForApplicationWithBundleIdentifier(id));
  return found.join("\\n");
}
`;

/** Returns a bundle id. The system's own choice for the file comes first if it is this editor. */
export async function findEditorApp(
  editor: EditorId,
  file: string,
  { apps = platform().apps }: ToolDeps = {},
): Promise<string | null> {
  if (!isAbsolute(file)) return null;
  try {
    const args = [file, ...KNOWN_IDS[editor]];
    const { stdout } = await apps.script("jxa", FIND_SCRIPT, args, { timeout: TOOL_MS });
    return pickEditorApp(editor, stdout.split("\n"));
  } catch {
    return null;
  }
}

export function pickEditorApp(editor: EditorId, ids: readonly string[]): string | null {
  const plain = ids.map((id) => id.trim());
  return plain.find((id) => isBundleId(id) && editorOfBundle(id) === editor) ?? null;
}

/** Returns "" once the app has taken the file, else why not. */
export async function openWithApp(
  bundleId: string,
  file: string,
  { apps = platform().apps, opening }: ToolDeps = {},
): Promise<string> {
  const args = openArgs(bundleId, file);
  if (!args) return "that is not a file and app this can open";
  opening?.();
  try {
    await apps.tool("open", args, { timeout: TOOL_MS });
    return "";
  } catch (error) {
    // An editor that is starting, or busy, answers late. The file is on its way all the same.
    if (runFailure(error).reason === "timeout") return "";
    return cutText(errorMessage(error) || "it did not open", 200);
  }
}

export function openArgs(bundleId: string, file: string): string[] | null {
  return isBundleId(bundleId) && isAbsolute(file) ? ["-b", bundleId, file] : null;
}
