/**
 * NAME     run-helper: runs a native helper once, to its end
 * PURPOSE  Text for another app travels on standard input, where no other program can read it.
 * SCOPE    runHelper, for the reader, the text inserter and other one-shot helpers
 * NOTES    The caller must run the integrity check first.
 */
import type { PlatformIo } from "./io.ts";

export interface HelperRun {
  code: number | null;
  signal: string | null;
  stdout: string;
  stderr: string;
}
export interface HelperRunOptions {
  timeoutMs: number;
  signal?: AbortSignal | undefined;
  /** Standard input stays closed without one. */
  input?: string | null | undefined;
}

/**
 * On timeout, resolves with the output so far. Rejects when the helper cannot start or is aborted.
 */
export function runHelper(
  spawn: PlatformIo["spawn"],
  path: string,
  args: readonly string[],
  { timeoutMs, signal, input }: HelperRunOptions,
): Promise<HelperRun> {
  return new Promise((resolve, reject) => {
    const hasInput = typeof input === "string";
    const child = spawn(path, args, {
      stdio: [hasInput ? "pipe" : "ignore", "pipe", "pipe"],
      timeout: Math.ceil(timeoutMs), // the runtime refuses a fraction
      windowsHide: true,
      ...(signal ? { signal } : {}),
    });
    // Decoded at the end: a pipe may cut a character in two.
    const printed: Buffer[] = [];
    const complained: Buffer[] = [];
    child.stdout?.on("data", (part: Buffer) => printed.push(part));
    child.stderr?.on("data", (part: Buffer) => complained.push(part));
    child.on("error", reject);
    child.on("close", (code, endedBy) =>
      resolve({
        code,
        signal: endedBy,
        stdout: Buffer.concat(printed).toString("utf8"),
        stderr: Buffer.concat(complained).toString("utf8"),
      }),
    );
    // A helper may exit before reading its input. Its exit status reports that.
    child.stdin?.on("error", () => undefined);
    if (hasInput) child.stdin?.end(input, "utf8");
  });
}

/** The JSON value that a helper printed, or why there is none. */
export function parseReply(printed: string): { parsed: unknown } | { parseError: string } {
  try {
    return { parsed: JSON.parse(printed.trim()) };
  } catch (error) {
    return { parseError: error instanceof Error ? error.message : String(error) };
  }
}
