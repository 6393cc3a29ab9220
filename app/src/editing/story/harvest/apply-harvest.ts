/**
 * NAME     apply-harvest: keeps what Final Cut was shown to preserve, and reads it back
 * PURPOSE  A film's colour plan may name the Custom LUT effect only with keys that Final Cut really wrote.
 * SCOPE    HARVEST_KEYS, applyHarvest, customLutHarvest. Pure, and never throw.
 */
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";
import { cutText } from "#page/lib/common/cut-text.ts";

/** Names of catalog entries. A ":" and a value follow `lut`, `effectKey` and `md`. */
export const HARVEST_KEYS = {
  lut: "lut-override",
  effectKey: "effect-key",
  timeMap240: "time-map:240",
  conform120: "conform-rate:120@1.13",
  keyword: "round-trip:keyword",
  rating: "round-trip:rating",
  collection: "round-trip:keyword-collection",
  smart: "round-trip:smart-collection",
  audition: "round-trip:audition",
  md: "md-key",
  mcClip: "round-trip:mc-clip",
} as const;

export type HarvestStatus = "round-trip" | "candidate";

export interface HarvestMark {
  key: string;
  status: string;
  evidence: unknown;
}

/** Any further fields of an entry are kept. */
export interface HarvestEntry extends UnknownRecord {
  status: HarvestStatus;
}

export interface HarvestCatalog extends UnknownRecord {
  entries: Record<string, HarvestEntry>;
}

/** `at` is when the harvest ran. The latest read-back decides, also against an earlier proof. */
export function applyHarvest(
  catalog: unknown,
  marks: readonly HarvestMark[],
  { at = null }: { at?: string | null } = {},
): HarvestCatalog {
  const base = isRecord(catalog) ? catalog : {};
  const entries = new Map(Object.entries(isRecord(base["entries"]) ? base["entries"] : {}));
  for (const { key, status, evidence } of marks) {
    const entry = entries.get(key);
    const earlier = isRecord(entry) ? entry : {};
    const outcome =
      status === "round-trip"
        ? { status, evidence, harvested_at: at }
        : { status: "candidate", last_mismatch: evidence };
    entries.set(key, { ...earlier, ...outcome });
  }
  return { ...base, entries: Object.fromEntries(entries) as Record<string, HarvestEntry> };
}

/** How an effect's key was shown: by the app's own round trip, or in the user's own export. */
export type ProofState = "round-trip" | "used";

export interface CustomLutHarvest {
  custom_lut: {
    uid: string;
    uidState: ProofState;
    name: "Custom LUT";
    params: { lut: { name: string; key: string; state: ProofState } };
  };
}

const UID = /^[^\u0000-\u001f\u007f#]{1,200}$/; // eslint-disable-line no-control-regex
const PARAMETER_KEY = /^[A-Za-z0-9._/-]{1,80}$/;
const CONTROLS = /[\u0000-\u001f\u007f]/g; // eslint-disable-line no-control-regex
const MAX_LUT_NAME = 40;

/** Returns null when the recorded harvest proves no Custom LUT effect. */
export function customLutHarvest(record: unknown): CustomLutHarvest | null {
  if (!isRecord(record) || !isRecord(record["custom_lut"])) return null;
  const { uid, key, name } = record["custom_lut"];
  if (typeof uid !== "string" || !UID.test(uid)) return null;
  if (typeof key !== "string" || !PARAMETER_KEY.test(key)) return null;
  const state = proofOf(record, `${uid}#${key}`);
  if (!state) return null;
  const lut = { name: lutName(name), key, state };
  return { custom_lut: { uid, uidState: state, name: "Custom LUT", params: { lut } } };
}

/** An entry that a later read-back contradicted proves nothing, whatever was observed. */
function proofOf({ entries, observed }: UnknownRecord, effectKey: string): ProofState | null {
  const name = `${HARVEST_KEYS.effectKey}:${effectKey}`;
  const entry = isRecord(entries) ? entries[name] : undefined;
  if (entry) return isRecord(entry) && entry["status"] === "round-trip" ? "round-trip" : null;
  const seen = isRecord(observed) ? observed["effectKeys"] : null;
  return Array.isArray(seen) && seen.includes(effectKey) ? "used" : null;
}

function lutName(name: unknown): string {
  const plain = typeof name === "string" ? name.replace(CONTROLS, " ").trim() : "";
  return cutText(plain, MAX_LUT_NAME) || "LUT";
}
