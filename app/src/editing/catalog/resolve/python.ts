/**
 * NAME     python: runs a script against the DaVinci Resolve that is open, through its scripting module
 * PURPOSE  Resolve's scripting is reached from an outside Python only.
 * SCOPE    pythonOf; runScript, for every script that the app has for Resolve
 * NOTES    Never starts Resolve. Python runs isolated, with an environment of four variables.
 */
import { constants } from "node:fs";
import { access, stat } from "node:fs/promises";
import { homedir } from "node:os";
import { isAbsolute, join } from "node:path";
import { systemRoot } from "#main/platform/io.ts";
import type { Runner, RunOptions } from "#main/platform/types.ts";
import { MODULE_FILE, MODULES, SCRIPT_LIB, scriptingFolder } from "./places.ts";

/**
 * /usr/bin/python3 is not among them: without the developer tools it is a stub that asks the user to install
 * them. The last two are what it starts otherwise.
 */
const PYTHONS = [
  "Library/Frameworks/Python.framework/Versions/Current/bin/python3",
  "opt/homebrew/bin/python3",
  "usr/local/bin/python3",
  "Library/Developer/CommandLineTools/usr/bin/python3",
  "Applications/Xcode.app/Contents/Developer/usr/bin/python3",
];

export interface PythonOptions {
  /** Tried first. */
  python?: string | null;
  root?: string;
}

/** Returns the path of a Python that starts without asking the user for anything. */
export async function pythonOf({
  python,
  root = systemRoot(),
}: PythonOptions): Promise<string | null> {
  const preferred = python && isAbsolute(python) ? [python] : [];
  for (const path of [...preferred, ...PYTHONS.map((one) => join(root, one))])
    if (await isProgram(path)) return path;
  return null;
}

async function isProgram(path: string): Promise<boolean> {
  try {
    await access(path, constants.X_OK);
    return (await stat(path)).isFile();
  } catch {
    return false;
  }
}

export interface ScriptingDeps extends PythonOptions {
  run: Runner;
  /** Path of the installed Resolve. */
  appPath: string;
  /** The user's own, if absent. */
  home?: string | null;
}

export async function runScript(
  source: string,
  args: readonly string[],
  limits: Pick<RunOptions, "timeout" | "maxBuffer" | "signal">,
  deps: ScriptingDeps,
): Promise<
  { ok: true; stdout: string } | { ok: false; why: "no-module" | "no-python" | "failed" }
> {
  const { run, appPath, home, root = systemRoot() } = deps;
  const scripting = scriptingFolder(root);
  const modules = join(scripting, MODULES);
  const module = await stat(join(modules, MODULE_FILE)).catch(() => null);
  if (!module?.isFile()) return { ok: false, why: "no-module" };
  const python = await pythonOf({ ...deps, root });
  if (!python) return { ok: false, why: "no-python" };
  const env = {
    PATH: "/usr/bin:/bin",
    HOME: home || homedir(),
    RESOLVE_SCRIPT_API: scripting,
    RESOLVE_SCRIPT_LIB: join(appPath, SCRIPT_LIB),
  };
  try {
    const { stdout } = await run(python, ["-I", "-c", source, modules, ...args], {
      ...limits,
      env,
    });
    return { ok: true, stdout };
  } catch {
    return { ok: false, why: "failed" };
  }
}
