/**
 * NAME     python: finds the interpreter and runs the training scripts with it
 * PURPOSE  Each script gets its input as a JSON file, so no outside text reaches a command line or the script's source.
 * SCOPE    findPython, checkPythonPackage and runPython.
 */
import { mkdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { errorMessage } from "#main/shared/errors.ts";
import { lastLines, runProgram } from "./run-program.ts";

const OLDEST_MINOR = 10;

export async function findPython(): Promise<string | null> {
  for (const command of ["python3", "python"]) {
    const result = await runProgram(command, ["--version"]).catch(() => null);
    const minor =
      result?.code === 0 ? /\b3\.(\d+)/.exec(result.stdout + result.stderr)?.[1] : undefined;
    if (Number(minor) >= OLDEST_MINOR) return command;
  }
  return null;
}

export async function checkPythonPackage(python: string, name: string): Promise<boolean> {
  const result = await runProgram(python, ["-c", `import ${name}`]).catch(() => null);
  return result?.code === 0;
}

export interface PythonJob {
  folder: string;
  script: { name: string; source: string };
  config: { name: string; values: object };
  onProgress?: ((text: string) => void) | undefined;
}

/** Writes the script and its configuration into the job's folder and runs it. There is no time limit. */
export async function runPython(
  python: string,
  { folder, script, config, onProgress }: PythonJob,
): Promise<void> {
  const [scriptPath, configPath] = [join(folder, script.name), join(folder, config.name)];
  await mkdir(folder, { recursive: true, mode: 0o700 });
  await writeFile(configPath, JSON.stringify(config.values, null, 2), { mode: 0o600 });
  await writeFile(scriptPath, script.source, { mode: 0o600 });
  const { code, stderr } = await runProgram(python, [scriptPath, configPath], {
    env: { ...process.env, PYTHONUNBUFFERED: "1" },
    onOutput: (text) => onProgress?.(text.trim()),
  }).catch((error: unknown) => {
    throw new Error(`Failed to start Python: ${errorMessage(error)}`);
  });
  if (code !== 0) throw new Error(`Fine-tuning failed (exit ${code}): ${lastLines(stderr, 3)}`);
}
