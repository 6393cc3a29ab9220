/**
 * NAME     exporter-run: runs the exporter once, and watches it
 * PURPOSE  An exporter that falls silent is stopped, and so is one that ignores a cancel.
 * SCOPE    startExporter, for the runner
 * NOTES    On macOS the exporter is a program, on Windows a hidden page that looks like one.
 */
import { readLines } from "#main/platform/lines.ts";
import type { HelperChild, Platform } from "#main/platform/types.ts";
import type { Clock } from "#main/shared/clock.ts";
import { attempt } from "#main/shared/errors.ts";
import { parseRecord, type UnknownRecord } from "#main/shared/values.ts";
import type { RenderFailure } from "./words.ts";

export interface ExporterDeps {
  platform: Pick<Platform, "video">;
  clock: Pick<Clock, "after">;
  log: (line: string) => void;
}

export interface RenderHooks {
  onStart?: (frames: number) => void;
  onProgress?: (progress: { frame: number; frac: number; eta_s: number }) => void;
  onWarning?: (warning: { code: string; font: string }) => void;
}

export type ExporterEnd =
  | { done: UnknownRecord }
  /** `isSilent`: the exporter ended without a word about its result. */
  | { failure: RenderFailure; isSilent: boolean };

export interface ExporterRun {
  ended: Promise<ExporterEnd>;
  stop(): void;
}

/** An exporter is silent for too long after this many checks. One long wait would also end with a computer's sleep. */
const SILENT_CHECKS = 6;
const CHECK_MS = 10_000;
const CANCEL_GRACE_MS = 1000;
const KILL_GRACE_MS = 2000;
const KEPT_ERRORS = 4096;

export function startExporter(
  spec: object,
  args: string[],
  hooks: RenderHooks,
  deps: ExporterDeps,
): ExporterRun {
  const started = spawnExporter(args, deps.platform);
  if ("failure" in started) {
    return { ended: Promise.resolve({ failure: started.failure, isSilent: true }), stop: () => {} };
  }
  return watch(started.child, spec, hooks, deps);
}

function spawnExporter(
  args: string[],
  { video }: ExporterDeps["platform"],
): { child: HelperChild } | { failure: RenderFailure } {
  const failed = (message: string) => ({ failure: { code: "render_failed", message } });
  const bin = attempt(() => video.renderBinaryPath());
  if (!bin) return failed("the exporter is missing");
  if (attempt(() => video.renderTrusted(bin)) !== true)
    return failed("the exporter failed its check");
  const { HOME = "", TMPDIR = "" } = process.env;
  const env = { HOME, TMPDIR, PATH: "/usr/bin:/bin:/usr/sbin:/sbin" };
  const child = attempt(() =>
    video.spawnRender(bin, args, { env, stdio: ["pipe", "pipe", "pipe"] }),
  );
  return child ? { child } : failed("the exporter could not start");
}

function watch(
  child: HelperChild,
  spec: object,
  hooks: RenderHooks,
  { clock, log }: ExporterDeps,
): ExporterRun {
  const timers = new Set<() => void>();
  const after = (ms: number, task: () => void): (() => void) => {
    const cancel = clock.after(ms, task);
    timers.add(cancel);
    return cancel;
  };
  let cancelWatchdog = (): void => {};
  let isStalled = false;
  let isCancelled = false;
  let done: UnknownRecord | null = null;
  let error: UnknownRecord | null = null;
  let errorText = "";

  const ended = new Promise<ExporterEnd>((resolve) => {
    child.on("error", () => {
      clearTimers();
      resolve(silent("the exporter could not start"));
    });
    child.on("close", (code) => {
      clearTimers();
      attempt(() => child.stdin?.end());
      resolve(endOf(code));
    });
  });
  child.stdin?.on("error", () => undefined); // the close tells
  child.stderr?.setEncoding("utf8");
  child.stderr?.on("data", (text: string) => {
    errorText = (errorText + text).slice(-KEPT_ERRORS);
  });
  if (child.stdout) readLines(child.stdout, hear);
  watchFromNow();
  child.stdin?.write(`${JSON.stringify(spec)}\n`);
  return { ended, stop };

  function clearTimers(): void {
    for (const cancel of timers) cancel();
    timers.clear();
  }

  function watchFromNow(silentChecks = 0): void {
    cancelWatchdog();
    timers.delete(cancelWatchdog);
    cancelWatchdog = after(CHECK_MS, () => {
      if (silentChecks + 1 < SILENT_CHECKS) return watchFromNow(silentChecks + 1);
      isStalled = true;
      terminate();
    });
  }

  function terminate(): void {
    child.kill("SIGTERM");
    after(KILL_GRACE_MS, () => void child.kill("SIGKILL"));
  }

  function stop(): void {
    if (isCancelled) return;
    isCancelled = true;
    attempt(() => child.stdin?.write("cancel\n"));
    after(CANCEL_GRACE_MS, terminate);
  }

  function hear(text: string): void {
    watchFromNow();
    const line = parseRecord(text);
    if (!line) return;
    const { type, frames, frame, frac, eta_s, code, font } = line;
    if (type === "done") done = line;
    else if (type === "error") error = line;
    else if (type === "start") attempt(() => hooks.onStart?.(Number(frames)));
    else if (type === "progress") {
      const progress = { frame: Number(frame), frac: Number(frac), eta_s: Number(eta_s) };
      attempt(() => hooks.onProgress?.(progress));
    } else if (type === "warning") {
      attempt(() => hooks.onWarning?.({ code: textOf(code), font: textOf(font) }));
    }
  }

  function endOf(code: number | null): ExporterEnd {
    if (done && code === 0) return { done };
    if (typeof error?.["code"] === "string") return { failure: reported(error), isSilent: false };
    if (isCancelled) return { failure: { code: "cancelled" }, isSilent: true };
    log(`[render] the helper ended without a result (exit ${code})`);
    return silent(isStalled ? "the exporter stopped responding" : "the exporter stopped");
  }

  function reported({ code, message, media, needed }: UnknownRecord): RenderFailure {
    const failure = {
      code: String(code),
      message: typeof message === "string" ? message : undefined,
      media: typeof media === "string" ? media : undefined,
      needed: Number(needed) || undefined,
    };
    if (failure.code === "cancelled") return failure;
    // Only these messages are sure to name none of the user's files. They say which encoder or drawing tool is missing.
    const lack = failure.code === "codec_unsupported" ? failure.message : undefined;
    const why = lack ?? errorText.trimEnd().split("\n").at(-1);
    log(`[render] ${failure.code}${why ? `: ${why}` : ""}`);
    return failure;
  }
}

const textOf = (value: unknown): string => (typeof value === "string" ? value : "");

function silent(message: string): ExporterEnd {
  return { failure: { code: "render_failed", message }, isSilent: true };
}
