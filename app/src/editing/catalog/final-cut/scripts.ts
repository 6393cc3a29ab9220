/**
 * NAME     scripts: asks macOS for the installed fonts and for the language that Final Cut Pro runs in
 */
import type { ToolDeps } from "#main/jobs/editor-app.ts";
import { platform } from "#main/platform/index.ts";
import { TOOL_MS } from "../plist.ts";

const FONTS_MAX_OUTPUT = 8 * 1024 * 1024;
const LANGUAGE_MS = 10_000;
/** "de", "pt-BR", "zh-Hans", "English" */
export const LANG_RE = /^[A-Za-z]{2,16}(?:[-_][A-Za-z\d]{2,8}){0,2}$/;

/** Prints the PostScript names as a JSON list. */
export const FONTS_SCRIPT = `
ObjC.import("AppKit");
function run() {
  return JSON.stringify(ObjC.deepUnwrap($.NSFontManager.sharedFontManager.availableFonts));
}
`;

/** Prints the name of the \`.lproj\` folder that the app takes its texts from. */
export const LANG_SCRIPT = `
ObjC.import("Foundation");
function run([path, id]) {
  const bundle = $.NSBundle.bundleWithPath(path);
  const wanted = $.NSUserDefaults.alloc.initWithSuiteName(id).stringArrayForKey("AppleLanguages");
  const chosen = $.NSBundle.preferredLocalizationsFromArrayForPreferences(bundle.localizations, wanted);
  return Number(chosen.count) > 0 ? chosen.objectAtIndex(0).js : "";
}
`;

export async function listFonts({ apps = platform().apps }: ToolDeps): Promise<Set<string>> {
  const options = { timeout: TOOL_MS, maxBuffer: FONTS_MAX_OUTPUT };
  const { stdout } = await apps.script("jxa", FONTS_SCRIPT, [], options);
  const fonts: unknown = JSON.parse(stdout.trim() || "[]");
  if (!Array.isArray(fonts)) throw new TypeError("the font list is not a list");
  return new Set(fonts.filter((name): name is string => typeof name === "string"));
}

export async function readUiLanguage(
  appPath: string,
  bundleId: string,
  { apps = platform().apps }: ToolDeps,
): Promise<string | null> {
  try {
    const options = { timeout: LANGUAGE_MS };
    const { stdout } = await apps.script("jxa", LANG_SCRIPT, [appPath, bundleId], options);
    return LANG_RE.test(stdout.trim()) ? stdout.trim() : null;
  } catch {
    return null;
  }
}
