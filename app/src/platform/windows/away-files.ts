/**
 * NAME     away-files: finds files whose data is only in the cloud
 * PURPOSE  Opening such a file would download it, so any file not proven local counts as away.
 * SCOPE    createAwayFiles
 */
import { attempt } from "#main/shared/errors.ts";
import { isRecord } from "#main/shared/values.ts";
import { type PlatformIo, runFailure } from "../io.ts";
import type { AppsArea, StatedFile } from "../types.ts";
import { answerOnce, askOnce } from "./helpers/proto-once.ts";
import type { UiaReader } from "./uia/reader.ts";

const FLAGS_VERB = "fs.flags";
/** Offline, recall on open, recall on data access. */
const AWAY_BITS = 0x1000 | 0x40000 | 0x400000;
const PATHS_PER_ASK = 200;
const DEADLINE_MS = 10_000;
const RUN_LIMITS = { timeout: DEADLINE_MS + 1000, maxBuffer: 8 * 1024 * 1024 };
const BLOCK_BYTES = 512;

export function createAwayFiles(
  { verifyHash, runSync }: Pick<PlatformIo, "verifyHash" | "runSync">,
  reader: UiaReader,
): Pick<AppsArea, "awayFiles" | "awayFilesSync"> {
  /** For a synchronous folder walk: runs the reader once more, for this query only. */
  function askSync(paths: string[]): unknown {
    const path = reader.path();
    if (!path || verifyHash(path) !== true) return null;
    const input = askOnce(FLAGS_VERB, { paths }, DEADLINE_MS);
    const answer = answerOnce(outputOf(runSync, path, input), FLAGS_VERB);
    return "data" in answer ? answer.data : null;
  }
  async function ask(paths: string[]): Promise<unknown> {
    const reply = await reader.client.request(FLAGS_VERB, { paths }, { deadlineMs: DEADLINE_MS });
    return reply.ok ? reply.data : null;
  }
  return {
    async awayFiles(entries) {
      const candidates = candidatesOf(entries);
      const answers: unknown[] = [];
      for (const paths of slicesOf(candidates)) {
        // A reader that started too late, for example at log-in, is replaced for the next request. Without a reply,
        // short notes would be left out until something in their folder changes.
        const reply = (await ask(paths)) ?? (await ask(paths));
        answers.push(reply);
        if (reply === null) break;
      }
      return { ok: true, away: awayOf(candidates, answers) };
    },
    awayFilesSync(entries) {
      const candidates = candidatesOf(entries);
      const answers: unknown[] = [];
      for (const paths of slicesOf(candidates)) {
        answers.push(attempt(() => askSync(paths)));
        if (!Array.isArray(answers.at(-1))) break;
      }
      return awayOf(candidates, answers);
    },
  };
}

/** A failed run may still have printed its reply. */
function outputOf(runSync: PlatformIo["runSync"], path: string, input: string): string {
  try {
    return runSync(path, [], { ...RUN_LIMITS, input }).toString("utf8");
  } catch (error) {
    return runFailure(error).stdout;
  }
}

/** Returns the files whose size exceeds their allocated space. */
function candidatesOf(entries: readonly StatedFile[]): string[] {
  return entries
    .filter(
      ({ full, stat: { size, blocks } }) => full && size > 0 && !(blocks * BLOCK_BYTES >= size),
    )
    .map(({ full }) => full);
}

function slicesOf(paths: readonly string[]): string[][] {
  const slices: string[][] = [];
  for (let from = 0; from < paths.length; from += PATHS_PER_ASK)
    slices.push(paths.slice(from, from + PATHS_PER_ASK));
  return slices;
}

/** If any query has no reply, no file is proven local. */
function awayOf(candidates: readonly string[], answers: readonly unknown[]): string[] {
  const bits = new Map<unknown, number>();
  for (const answer of answers) {
    if (!Array.isArray(answer)) return [...candidates];
    for (const { path, attrs } of answer.filter(isRecord))
      if (typeof attrs === "number" && Number.isInteger(attrs) && attrs >= 0) bits.set(path, attrs);
  }
  return candidates.filter((path) => {
    const own = bits.get(path);
    return own === undefined || (own & AWAY_BITS) !== 0;
  });
}
