/**
 * NAME     harvest-record: keeps the Custom LUT effect that Final Cut was seen to use
 * PURPOSE  A film's colour plan names that effect, and reads it from the record kept here.
 * NOTES    The record belongs to the colour plan: every other field stays as it was.
 */
import { isAbsolute } from "node:path";
import { applyHarvest, HARVEST_KEYS } from "#main/editing/story/harvest/index.ts";
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import type { CustomLut } from "./read-back/index.ts";
import type { ProofFile } from "./proof-file.ts";

const MAX_KEYS = 64;
const EVIDENCE =
  "the Custom LUT added by hand in the Ottervale Scratch library, read back from the export";

export interface HarvestRecord {
  /** Proven by the step by hand. */
  keepCustomLut(version: string | null, lut: CustomLut): UnknownRecord;
  /** Seen on a clip of the user's own. One that is already kept stays. */
  keepCustomLutSeen(version: string | null, lut: CustomLut): UnknownRecord;
  harvest(): UnknownRecord | null;
}

export function createHarvestRecord(
  file: ProofFile | null,
  { now, isVersion }: { now: () => number; isVersion: (version: unknown) => version is string },
): HarvestRecord {
  const opened = ({ uid, key }: CustomLut): { file: ProofFile; record: UnknownRecord } => {
    if (!file || !isAbsolute(file.path)) throw new Error("no harvest file");
    if (!uid || !key) throw new TypeError("a Custom LUT entry needs its id and key");
    return { file, record: file.read() ?? { v: 1 } };
  };
  const kept = (record: UnknownRecord, version: string | null, { uid, key, name }: CustomLut) => ({
    ...record,
    v: record["v"] ?? 1,
    at: new Date(now()).toISOString(),
    custom_lut: { uid, key, name: cutText(name || "LUT", 40) },
    ...(isVersion(version) && { final_cut: version }),
  });
  return {
    keepCustomLut(version, lut) {
      const { file: own, record } = opened(lut);
      const key = `${HARVEST_KEYS.effectKey}:${lut.uid}#${lut.key}`;
      const { entries } = applyHarvest(
        { entries: record["entries"] },
        [{ key, status: "round-trip", evidence: EVIDENCE }],
        { at: new Date(now()).toISOString() },
      );
      const next = { ...kept(record, version, lut), entries };
      own.write(next);
      return next;
    },
    keepCustomLutSeen(version, lut) {
      const { file: own, record } = opened(lut);
      const earlier = record["custom_lut"];
      if (isRecord(earlier) && earlier["uid"] && earlier["key"]) return record;
      const observed = isRecord(record["observed"]) ? record["observed"] : {};
      const keys: readonly unknown[] = Array.isArray(observed["effectKeys"])
        ? observed["effectKeys"]
        : [];
      const texts = keys.filter((one): one is string => typeof one === "string");
      const effectKeys = [...new Set([...texts, `${lut.uid}#${lut.key}`])].slice(-MAX_KEYS);
      const next = { ...kept(record, version, lut), observed: { ...observed, effectKeys } };
      own.write(next);
      return next;
    },
    harvest: () => file?.read() ?? null,
  };
}
