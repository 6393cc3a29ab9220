// Finds an installed Chromium, Chrome or Edge. Imports only Node's own modules, since setup runs it before `npm ci`.
import { existsSync } from "node:fs";
import { posix, win32 } from "node:path";

/** Debian's binary comes first: its wrapper script reads the environment and adds flags of its own. */
export const DEBIAN_CHROMIUM = "/usr/lib/chromium/chromium";
const LINUX = [
  DEBIAN_CHROMIUM,
  "/usr/bin/chromium",
  "/usr/bin/chromium-browser",
  "/opt/google/chrome/chrome",
  "/opt/microsoft/msedge/msedge",
];
/** Debian's Chromium without windows, for tests: the same engine at half the processor time. */
export const HEADLESS_SHELL = "/usr/lib/chromium/chromium-headless-shell";
const MAC = ["Chromium", "Google Chrome", "Microsoft Edge"];
const WINDOWS = [
  "Chromium/Application/chrome.exe",
  "Google/Chrome/Application/chrome.exe",
  "Microsoft/Edge/Application/msedge.exe",
];

/** Returns the browser's executable, or null. OTTERVALE_CHROMIUM takes precedence. */
export function findChromium({
  platform = process.platform,
  env = process.env,
  exists = existsSync,
} = {}) {
  const candidates = [env.OTTERVALE_CHROMIUM, ...usualPlaces(platform, env)];
  return candidates.find((path) => path && exists(path)) ?? null;
}

function usualPlaces(platform, env) {
  if (platform === "darwin") {
    const folders = ["/Applications", posix.join(env.HOME ?? "/", "Applications")];
    return MAC.flatMap((name) => folders.map((at) => `${at}/${name}.app/Contents/MacOS/${name}`));
  }
  if (platform !== "win32") return LINUX;
  const folders = [env.ProgramFiles, env["ProgramFiles(x86)"], env.LOCALAPPDATA].filter(Boolean);
  return WINDOWS.flatMap((program) => folders.map((folder) => win32.join(folder, program)));
}
