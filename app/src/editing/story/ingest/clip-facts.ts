/**
 * NAME     clip-facts: reads the facts of one file of a pile, once
 */
import { stat } from "node:fs/promises";
import { createLog } from "#main/shared/log.ts";
import { errorMessage } from "#main/shared/errors.ts";
import { isRecord } from "#main/shared/values.ts";
import { FACTS_VERSION, factsAt, type MediaFacts } from "../../media/probe-clip/index.ts";
import { type ClipCache, fileKey } from "../clip-cache.ts";

export interface FactsDeps {
  cache: ClipCache;
  probe: (file: string, options: { siblings: readonly string[] }) => Promise<MediaFacts>;
}

const log = createLog("story");

/** Rejects when the file cannot be read as a movie. Facts for which `isComplete` is false are read again the next time. */
export async function readFacts(
  file: string,
  siblings: readonly string[],
  { cache, probe }: FactsDeps,
  isComplete: (facts: MediaFacts) => boolean = isWhole,
): Promise<{ facts: MediaFacts; cached: boolean }> {
  const status = await stat(file, { bigint: true });
  const key = fileKey(status);
  const stored = (await cache.get(key, status))?.["facts"];
  if (isFacts(stored)) return { facts: factsAt(stored, file, siblings), cached: true };

  const facts = await probe(file, { siblings });
  if (isComplete(facts))
    await cache
      .put(key, status, { facts })
      .catch((error: unknown) => log.warn("A clip's facts were not cached:", errorMessage(error)));
  return { facts, cached: false };
}

/** The record is this version's own, under the key of an unchanged file. */
function isFacts(stored: unknown): stored is MediaFacts {
  return isRecord(stored) && stored["v"] === FACTS_VERSION;
}

/** The system's own words for a file that can't be read now: "the file's boxes: EIO: i/o error, read". */
const UNREAD = /^the file:|: E[A-Z]+: /;

/** A clip whose file or media framework did not answer may read better next time. */
function isWhole({ duration_from, problems }: MediaFacts): boolean {
  return duration_from === "avfoundation" && !problems.some((problem) => UNREAD.test(problem));
}
