/**
 * NAME     system-folder: where Windows keeps its own programs
 * PURPOSE  System tools run by full path, since anyone can change PATH and the environment.
 * SCOPE    windowsFolder, systemTool
 */
import { win32 } from "node:path";

const USUAL = "C:\\Windows";

/** Rejects a share, a device path or a path with "..". */
export function windowsFolder(env: NodeJS.ProcessEnv): string {
  const isPlain = (path = "") =>
    /^[a-z]:\\/i.test(path) && !path.split(/[\\/]/).some((part) => part === "..");
  return [env["SystemRoot"], env["windir"]].find(isPlain) ?? USUAL;
}

export function systemTool(env: NodeJS.ProcessEnv, ...path: string[]): string {
  return win32.join(windowsFolder(env), "System32", ...path);
}
