/**
 * NAME     decode-run: has the system's media framework read pictures of a recording
 * PURPOSE  All picture reads share one road: a private temporary folder, one script, one reason when it fails.
 * SCOPE    Only reads the recording. The folder is removed whatever happens.
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { isAbsolute, join } from "node:path";
import type { Decoded, DecodeError, Platform, Runner } from "#main/platform/types.ts";
import { isRecord } from "#main/shared/values.ts";

export interface FrameDeps {
  platform: { video: Pick<Platform["video"], "decode"> };
  run?: Runner;
  /** Where the temporary folders are made. */
  tmpdir?: string;
}

/** A worker's own signal is a plain object. Only a real one can also end a program that runs. */
export type StopSignal = Pick<AbortSignal, "aborted">;

export type Refused = { ok: false; why: string };

export const STOPPED: Refused = { ok: false, why: "stopped" };
export const NO_RATE: Refused = { ok: false, why: "the frame rate is unknown" };

const MAX_REASON = 120;

export interface DecodeRequest {
  kind: "signatures" | "sheet" | "quality" | "stills";
  file: string;
  script: string;
  req: unknown;
  /** The name of the temporary folder begins with it. */
  prefix: string;
  /** A file in the temporary folder. Without a name, the script writes several files into the folder itself. */
  out?: string;
  timeout: number;
  maxBuffer: number;
  signal: StopSignal | undefined;
}

/** `take` gets the script's printed answer, and the path where it wrote. */
export async function decodeRun<T>(
  request: DecodeRequest,
  deps: FrameDeps,
  take: (answer: unknown, out: string) => Promise<T>,
): Promise<T | Refused> {
  const { kind, file, script, req, prefix, out = "", timeout, maxBuffer, signal } = request;
  if (signal?.aborted) return STOPPED;
  const folder = await mkdtemp(join(deps.tmpdir ?? tmpdir(), prefix));
  try {
    const outFile = out ? join(folder, out) : folder;
    const decoded = await deps.platform.video.decode(
      kind,
      { file, outFile, req },
      {
        script,
        timeout,
        maxBuffer,
        ...(deps.run && { run: deps.run }),
        ...(signal instanceof AbortSignal && { signal }),
      },
    );
    if (!decoded.ok) return { ok: false, why: runnerFailure(errorOf(decoded), signal) };
    return await take(parsed(decoded.stdout), outFile);
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

function parsed(stdout: string): unknown {
  try {
    return JSON.parse(stdout.trim());
  } catch {
    return null;
  }
}

/** A refusal that no program caused is given the form of a program's error. */
function errorOf({ reason, detail, error }: Extract<Decoded, { ok: false }>): DecodeError {
  return (
    error ?? {
      message: detail ?? "",
      code: reason === "timeout" ? "ETIMEDOUT" : null,
      killed: false,
      signal: null,
      name: reason === "aborted" ? "AbortError" : "Error",
    }
  );
}

const SCRIPT_ERROR = /^execution error: Error: Error: (.+?)(?: \([-+]?\d+\))?\s*$/m;
const CONTROLS = /[\u0000-\u001f\u007f]/g; // eslint-disable-line no-control-regex

/** One sentence to say aloud. The runner's own message repeats the whole script. */
export function runnerFailure(error: DecodeError, signal?: StopSignal): string {
  const { name, code, killed, stderr = "", message } = error;
  if (signal?.aborted || name === "AbortError" || code === "ABORT_ERR") return STOPPED.why;
  if (code === "ENOENT") return "the system script runner is missing";
  if (killed || code === "ETIMEDOUT") return "reading the pictures took too long";
  const [, reason] = SCRIPT_ERROR.exec(`${stderr}\n${message}`) ?? [];
  return reason
    ? reason.replace(CONTROLS, " ").slice(0, MAX_REASON)
    : "the media framework could not read the pictures";
}

export function requireAbsolute(file: string): void {
  if (!isAbsolute(file)) throw new TypeError("the recording must be an absolute path");
}

/** Why there is no picture for an entry of a script's answer, or null when there is one. */
export function entryError(entry: unknown): string | null {
  if (!isRecord(entry)) return "no picture";
  const { error } = entry;
  if (error === undefined || error === null) return null;
  return typeof error === "string" && error ? error.slice(0, MAX_REASON) : "no picture";
}
