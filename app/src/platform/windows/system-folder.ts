/**
 * NAME     system-folder: where Windows keeps its own programs
 * PURPOSE  a tool of the system runs by its full path; the search path and the environment are anybody's to change
 * SCOPE    windowsFolder, systemTool
 */
import { win32 } from "node:path";

const USUAL = "C:\\Windows";

/** Never a share, a device path or one that climbs. */
export function windowsFolder(env: NodeJS.ProcessEnv): string {
  const isPlain = (path = "") =>
    /^[a-z]:\\/i.test(path) && !path.split(/[\\/]/).some((part) => part === "..");
  return [env["SystemRoot"], env["windir"]].find(isPlain) ?? USUAL;
}

export function systemTool(env: NodeJS.ProcessEnv, ...path: string[]): string {
  return win32.join(windowsFolder(env), "System32", ...path);
}
