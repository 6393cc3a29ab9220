/**
 * NAME     install: installs the stand-ins where the app looks for its native helpers
 * PURPOSE  The adapters start them like the real ones, as executables with the same names.
 * SCOPE    Exports installHelpers, ensureHelpers and standInTool.
 */
import { randomUUID } from "node:crypto";
import { existsSync } from "node:fs";
import { chmod, mkdir, rename } from "node:fs/promises";
import { join } from "node:path";
import { projectRoot } from "#dev/shell/project-root.ts";
import { MACHINE_ID } from "./helper.ts";
import { askDesktop } from "./reads.ts";
import { systemTools } from "./system-tools.ts";
import { writeFileAtomicSync } from "#main/shared/files.ts";

const macHelpers = [
  "ax-reader",
  "ax-inject-text",
  "ottervale-input",
  "notch-helper",
  "doc-reader",
  "cua-click",
  "ottervale-render",
];
const windowsHelpers = ["ottervale-uia.exe", "ottervale-input.exe", "cua-click.exe"];
const WINDOWS_FOLDER = "win32-x64";
const TOOLS_FOLDER = "tools";
const INSTALLED_MARK = ".installed";
/** The app blocks on this answer, so the launcher gives it without starting Node or asking the desktop. */
const PRINT_MACHINE_ID = `case "$*" in *IOPlatformExpertDevice*) echo '    "IOPlatformUUID" = "${MACHINE_ID}"'; exit;; esac\n`;

/**
 * Installs every helper into `bin`, an app root's `native/bin`, and the system tools into its
 * `tools`. Returns `bin`.
 */
export async function installHelpers(bin: string): Promise<string> {
  const program = await bundle();
  for (const name of macHelpers) await writeLauncher(join(bin, name), name, program);
  for (const name of windowsHelpers)
    await writeLauncher(join(bin, WINDOWS_FOLDER, name), name, program);
  for (const name of systemTools) await writeLauncher(join(bin, TOOLS_FOLDER, name), name, program);
  return bin;
}

/** Installs into a build only once. On Linux, the build itself has done so. */
export async function ensureHelpers(bin: string): Promise<void> {
  const mark = join(bin, INSTALLED_MARK);
  if (existsSync(mark) && existsSync(programPath())) return;
  await installHelpers(bin);
  writeFileAtomicSync(mark, "");
}

/** Returns the path of a system tool's stand-in, or `path` itself if it has none. */
export function standInTool(path: string, bin: string): string {
  const name = path.split(/[\\/]/).at(-1) ?? "";
  return systemTools.includes(name) ? join(bin, TOOLS_FOLDER, name) : path;
}

/** A bundle starts several times faster than its separate modules. */
async function bundle(): Promise<string> {
  const { build } = await import("esbuild");
  const program = programPath();
  const fresh = `${program}.${randomUUID()}.mjs`;
  await build({
    absWorkingDir: projectRoot(),
    entryPoints: ["dev/stand-ins/native-helpers/run.ts"],
    outfile: fresh,
    bundle: true,
    format: "esm",
    platform: "node",
    target: "node20",
    packages: "external",
    logLevel: "warning",
  });
  await rename(fresh, program); // several runs may install at once
  return program;
}

function programPath(): string {
  return join(projectRoot(), ".cache", "helpers", "run.mjs");
}

async function writeLauncher(path: string, name: string, program: string): Promise<void> {
  await mkdir(join(path, ".."), { recursive: true });
  const quote = (word: string) => `'${word.replaceAll("'", "'\\''")}'`;
  const words = [process.execPath, program, name].map(quote).join(" ");
  const fresh = `${path}.${randomUUID()}`;
  const ask = askDesktop(name);
  // bash complains, in the helper's place, about a locale that this computer lacks.
  const first = ask ? `#!/usr/bin/env -S LC_ALL=C /bin/bash\n${ask}` : "#!/bin/sh\n";
  writeFileAtomicSync(
    fresh,
    `${first}${name === "ioreg" ? PRINT_MACHINE_ID : ""}exec ${words} "$@"\n`,
  );
  await chmod(fresh, 0o755);
  await rename(fresh, path);
}
