/**
 * NAME     away-files: finds files whose data is only in the cloud
 * PURPOSE  Opening such a file would download it, so any file not proven local counts as away.
 * SCOPE    createAwayFiles; maybeNotLocal and parseFlags, its pure halves
 */
import fs from "node:fs";
import { fileIdentity } from "../file-identity.ts";
import { type PlatformIo, runFailure } from "../io.ts";
import type { AppsArea, StatedFile } from "../types.ts";

/** macOS sets it on a file without its data. */
const SF_DATALESS = 0x40000000;
const STAT = "/usr/bin/stat";
const PATHS_PER_RUN = 200;
const LIMITS = { timeout: 10_000, maxBuffer: 4 * 1024 * 1024 };

export function createAwayFiles({
  run,
  runSync,
}: Pick<PlatformIo, "run" | "runSync">): Pick<AppsArea, "awayFiles" | "awayFilesSync"> {
  return {
    async awayFiles(entries) {
      const candidates = candidatesOf(entries);
      const printed: (string | null)[] = [];
      for (const args of statRuns(candidates)) {
        const ran = run(STAT, args, LIMITS).then(({ stdout }) => stdout, printedBefore);
        printed.push(await ran);
        if (printed.includes(null)) break;
      }
      return { ok: true, away: awayOf(candidates, printed) };
    },
    awayFilesSync(entries) {
      const candidates = candidatesOf(entries);
      const printed: (string | null)[] = [];
      for (const args of statRuns(candidates)) {
        try {
          printed.push(runSync(STAT, args, LIMITS).toString("utf8"));
        } catch (error) {
          printed.push(printedBefore(error));
        }
        if (printed.includes(null)) break;
      }
      return awayOf(candidates, printed);
    },
  };
}

/** A file with a size but no allocated blocks may be cloud-only. */
export function maybeNotLocal({ size, blocks }: StatedFile["stat"]): boolean {
  return size > 0 && blocks === 0;
}

function candidatesOf(entries: readonly StatedFile[]): string[] {
  return entries.filter(({ full, stat }) => full && maybeNotLocal(stat)).map(({ full }) => full);
}

function statRuns(paths: readonly string[]): string[][] {
  const runs: string[][] = [];
  for (let from = 0; from < paths.length; from += PATHS_PER_RUN)
    runs.push(["-f", "%d %i %Xf", "--", ...paths.slice(from, from + PATHS_PER_RUN)]);
  return runs;
}

/**
 * One vanished file fails the run, but the others are still printed. Returns null when there is no
 * output.
 */
function printedBefore(error: unknown): string | null {
  return runFailure(error).stdout || null;
}

/** A null in `printed` marks a failed run, after which no file is proven local. */
function awayOf(candidates: readonly string[], printed: readonly (string | null)[]): string[] {
  if (printed.includes(null)) return [...candidates];
  const flags = new Map(printed.flatMap((text) => [...parseFlags(text ?? "")]));
  return candidates.filter((path) => {
    const own = flags.get(fileIdentity(fs, path, { link: true }) ?? "");
    return own === undefined || (own & SF_DATALESS) !== 0;
  });
}

/**
 * Maps file identities to flags. Text after the last line feed is ignored, since truncated flags
 * would read as local.
 */
export function parseFlags(text: string): Map<string, number> {
  const lines = text.split("\n").slice(0, -1);
  return new Map(
    lines.flatMap((line) => {
      const [, dev, ino, flags = ""] = /^(\d+) (\d+) ([0-9a-f]+)$/i.exec(line.trim()) ?? [];
      return dev ? [[`${dev}:${ino}`, Number.parseInt(flags, 16)] as const] : [];
    }),
  );
}
