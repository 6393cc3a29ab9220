/**
 * NAME     surface-process: manages one surface process from start to exit
 * PURPOSE  Each process has its own line buffer, exit handling and timers, so it cannot affect its replacement.
 * SCOPE    Exports runSurface, for the notch client.
 */
import { readLines } from "#main/platform/lines.ts";
import type { HelperChild } from "#main/platform/types.ts";
import type { Clock } from "#main/shared/clock.ts";
import { createLog } from "#main/shared/log.ts";
import { type NotchCommand, type NotchEvent, readNotchEvent } from "./protocol.ts";

const log = createLog("notch-helper");

const TERM_AFTER_MS = 200;
const KILL_AFTER_MS = 300;

export interface SurfaceProcess {
  /** Returns false once the process accepts no more input. A command sent while it exits is lost. */
  write(command: NotchCommand): boolean;
  /** Asks the process to exit, then kills it. Its further output is ignored. */
  stop(): void;
}

export function runSurface(
  child: HelperChild,
  deps: {
    clock: Pick<Clock, "after">;
    heard: (event: NotchEvent) => void;
    /** Called when the process exits unexpectedly. */
    lost: (how: string) => void;
  },
): SurfaceProcess {
  const { clock } = deps;
  let state: "running" | "stopping" | "ended" = "running";

  const failed = (error: Error) => log.error(`child error: ${error.message}`);
  child.on("error", failed);
  for (const pipe of [child.stdin, child.stdout, child.stderr]) pipe?.on("error", failed);

  if (child.stdout)
    readLines(child.stdout, (line) => {
      const event = state === "running" ? readNotchEvent(line) : null;
      if (event) deps.heard(event);
    });
  child.stderr?.on("data", (piece: Buffer | string) =>
    process.stderr.write(`[notch-helper] ${String(piece)}`),
  );
  // "close" fires after the last output has been read
  child.once("close", (code, signal) => {
    const wasAsked = state === "stopping";
    log[wasAsked ? "debug" : "info"](`exited code=${code} signal=${signal}`);
    state = "ended";
    if (!wasAsked) deps.lost(`helper-exited signal=${signal} code=${code}`);
  });

  function write(command: NotchCommand): boolean {
    if (state === "ended" || !child.stdin?.writable) return false;
    child.stdin.write(`${JSON.stringify(command)}\n`);
    return true;
  }

  return {
    write,
    stop() {
      if (state !== "running") return;
      write({ cmd: "quit" });
      state = "stopping";
      clock.after(TERM_AFTER_MS, () => {
        if (state === "stopping") child.kill("SIGTERM");
        clock.after(KILL_AFTER_MS, () => {
          if (state === "stopping") child.kill("SIGKILL");
        });
      });
    },
  };
}
