/**
 * NAME     store: what each Final Cut version on this computer was shown to keep
 * PURPOSE  A new Final Cut version proves again. Only what read back, or was seen in use, is ever stored.
 * SCOPE    createProofStore. Every entry that it returns is a copy.
 */
import { isAbsolute } from "node:path";
import { isRecord, sha256, type UnknownRecord } from "#main/shared/values.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { createHarvestRecord, type HarvestRecord } from "./harvest-record.ts";
import { createProofFile, MAX_BYTES, textOf } from "./proof-file.ts";
import type {
  ColourMask,
  EffectProof,
  HeldEntry,
  ProofState,
  ProvenValue,
} from "./read-back/index.ts";

/**
 * Goes into every saved file, and `accepts` demands the same number on reading, so raising it
 * makes files with the earlier number fail that check.
 */
const FILE_V = 1;
const MAX_VERSIONS = 8;
const MAX_MASKS = 64;
const MAX_HELD = 32;
const MAX_HAND_HELD = 8;
export const HAND_KINDS = ["noise-reduction", "curves", "skin-colour", "custom-lut"] as const;
export type HandKind = (typeof HAND_KINDS)[number];
export const RETRY_KINDS = ["look", "hand", "round-trip"] as const;
export type RetryKind = (typeof RETRY_KINDS)[number];
/**
 * Must not admit "|", because `maskKey` joins the version and the recording with that sign. It
 * does admit plain words such as "constructor", which is why lookups by version go through `own`.
 */
const VERSION = /^[\w .()-]{1,40}$/;

type Effects = Record<string, EffectProof>;
export interface ProofEntry {
  /** Time of the last round trip. */
  at: string;
  /** The round trip through the Scratch library ran. */
  ran: boolean;
  effects: Effects;
  maskKeys: boolean;
  /** The user saw the outlines sit on the face. Null until they were asked. */
  maskLook: boolean | null;
  held: HeldEntry[];
  hand: Partial<Record<HandKind, { at: string; ok: boolean; held: HeldEntry[] }>>;
  /** The names of the check projects in the Scratch library. */
  project?: string;
  /** Key of the recording that `project` shows. */
  recording?: string | null;
  lutProject?: string;
  handDeclined?: string;
  retried?: Partial<Record<RetryKind, string>>;
}
/**
 * `at` lets `newest` order the masks by age. `provenFor` takes it off again before a mask is
 * handed out.
 */
type KeptMask = ColourMask & { at: string };
interface Kept {
  versions: Record<string, ProofEntry>;
  masks: Record<string, KeptMask>;
}
export interface RoundTrip {
  effects: Effects;
  maskKeys: boolean;
  held: readonly HeldEntry[];
  project?: string | null;
  /** The recording that `project` shows. */
  media?: string | null;
  lutProject?: string | null;
}
/** What the touch-up's plan may rely on. */
export interface Proven {
  effects?: Effects;
  maskShape?: { state: "round-trip" };
  skinColourMask?: ColourMask;
}

export interface ProofStore extends HarvestRecord {
  ran(version: string): boolean;
  get(version: string): ProofEntry | null;
  record(version: string, found: RoundTrip): ProofEntry;
  look(version: string, isOnFace: boolean): ProofEntry | null;
  hand(
    version: string,
    kind: HandKind,
    result: { ok: boolean; effects?: Effects; held?: readonly HeldEntry[] },
  ): ProofEntry | null;
  declineHand(version: string): void;
  /** Asks again, and proves nothing. Null where there is nothing to ask. */
  retry(version: string, kind: RetryKind): ProofEntry | null;
  /** Keeps a given name, and returns the name that is kept. */
  lutProject(version: string, name?: string): string | null;
  /** The mask that the user picked, for one recording. */
  keepColourMask(version: string, media: string, mask: ColourMask): void;
  provenFor(version: string, options?: { media?: string }): Proven | null;
}

export function createProofStore({
  file: path,
  harvestFile = null,
  now,
}: {
  file: string;
  harvestFile?: string | null;
  now: () => number;
}): ProofStore {
  if (!isAbsolute(path)) throw new TypeError("the proof file must be an absolute path");
  const file = createProofFile(path, {
    now,
    // Only the format number and `versions` decide whether the file is accepted. `load` judges
    // `masks` apart, so damaged masks cost only the masks and not the proofs.
    accepts: ({ v, versions }) => v === FILE_V && isRecord(versions),
  });
  const harvest = harvestFile ? createProofFile(harvestFile, { now }) : null;
  // Such texts have a fixed form in UTC, so `newest` can order them by plain comparison of
  // strings.
  const time = () => new Date(now()).toISOString();

  // Reads anew for each operation and holds no state between calls. Both maps are shallow copies:
  // a caller may set a key on them without touching what `read` returned, but the entries inside
  // are still shared.
  function load(): Kept {
    const { versions, masks } = (file.read() ?? {}) as Partial<Kept>;
    return { versions: { ...versions }, masks: isRecord(masks) ? { ...masks } : {} };
  }

  // Limits by count first and by size second. With eight versions stored, a ninth pushes out the
  // one with the oldest `at`, which `record` renews and `look`, `hand` and `retry` leave alone.
  function save({ versions, masks }: Kept): void {
    const kept = {
      v: FILE_V,
      versions: newest(versions, MAX_VERSIONS),
      masks: newest(masks, MAX_MASKS),
    };
    // Masks are large, and one that is picked again costs less than every proof.
    let count = Object.keys(kept.masks).length;
    // Measured in bytes of the final text, since letters outside ASCII take more than one. Each
    // pass drops the oldest mask that is left. The loop ends at zero masks, so it never removes a
    // version.
    while (count > 0 && Buffer.byteLength(textOf(kept)) > MAX_BYTES) {
      count -= 1;
      kept.masks = newest(masks, count);
    }
    file.write(kept);
  }

  /** Returns a copy of the changed entry. */
  function change(
    version: string,
    apply: (entry: ProofEntry) => ProofEntry | null,
    { isMade = false } = {},
  ): ProofEntry | null {
    // The one road for changes to entries: load, apply, save, without a pause between. Null means
    // that nothing was written, because the version is malformed, there is no entry and `isMade`
    // is off, or `apply` declined.
    if (!isVersion(version)) return null;
    const kept = load();
    const entry = own(kept.versions, version) ?? (isMade ? newEntry() : null);
    const next = entry && apply(entry);
    if (!next) return null;
    kept.versions = { ...kept.versions, [version]: next };
    save(kept);
    return structuredClone(next);
  }

  // An entry can begin before any round trip, through `hand`, `declineHand` or `lutProject`. `ran`
  // then stays false, and `at` is the time of its making.
  const newEntry = (): ProofEntry => ({
    at: time(),
    ran: false,
    effects: {},
    maskKeys: false,
    maskLook: null,
    held: [],
    hand: {},
  });
  const get = (version: string) =>
    isVersion(version) ? (own(load().versions, version) ?? null) : null;

  return {
    ...createHarvestRecord(harvest, { now, isVersion }),
    get,
    ran: (version) => get(version)?.ran === true,
    // Effects add up over round trips, but the mask result and `held` are replaced. `maskLook`
    // returns to null, so an earlier yes does not vouch for new outlines. Without a `project`, the
    // earlier name and its recording both stay. Results by hand stay too.
    record(version, { effects, maskKeys, held, project, media, lutProject }) {
      const entry = change(
        version,
        (before) => ({
          ...before,
          at: time(),
          ran: true,
          effects: merged(before.effects, effects),
          maskKeys,
          maskLook: null,
          held: held.slice(0, MAX_HELD).map(({ what, why, hand }) => ({
            what: cutText(what, 80),
            why: cutText(why, 200),
            ...(hand && { hand }),
          })),
          ...(project && {
            project: cutText(project, 200),
            recording: media ? recordingKey(media) : null,
          }),
          ...(lutProject && { lutProject: cutText(lutProject, 200) }),
        }),
        { isMade: true },
      );
      // The callback above gives an entry in every case and `isMade` is on, so null can only come
      // from a version that `isVersion` refuses.
      if (!entry) throw new TypeError("a Final Cut version is required");
      return entry;
    },
    // Without `isMade`, an answer about a version that has no entry is dropped and gives null.
    look: (version, isOnFace) => change(version, (entry) => ({ ...entry, maskLook: isOnFace })),
    // Replaces the earlier result of the same kind and leaves the other kinds. Proven effects are
    // merged even when `ok` is false.
    hand: (version, kind, { ok, effects = {}, held = [] }) =>
      change(
        version,
        (entry) => ({
          ...entry,
          effects: merged(entry.effects, effects),
          hand: { ...entry.hand, [kind]: { at: time(), ok, held: held.slice(0, MAX_HAND_HELD) } },
        }),
        { isMade: true },
      ),
    declineHand(version) {
      change(version, (entry) => ({ ...entry, handDeclined: time() }), { isMade: true });
    },
    retry: (version, kind) =>
      change(version, (entry) => {
        // Null passes through `change`, so a refused retry writes no time. Otherwise only this
        // kind's time is renewed in `retried`.
        const asked = askedAgain(entry, kind);
        return asked && { ...asked, retried: { ...entry.retried, [kind]: time() } };
      }),
    lutProject(version, name) {
      // An empty name counts as a question, not as a wish to clear the name.
      if (!name) return get(version)?.lutProject ?? null;
      const named = (entry: ProofEntry) => ({ ...entry, lutProject: cutText(name, 200) });
      return change(version, named, { isMade: true })?.lutProject ?? null;
    },
    keepColourMask(version, media, mask) {
      // Stricter than `isProven`: the state "round-trip" is refused here, and so is data of blanks
      // only.
      if (!isVersion(version) || mask.state !== "used" || !mask.data.trim())
        throw new TypeError("only a colour mask read from the user's own export is kept");
      const kept = load();
      // Picking again for the same version and recording replaces the earlier mask and makes it
      // the newest, so it is the last to be dropped for size.
      kept.masks[maskKey(version, media)] = { ...mask, at: time() };
      save(kept);
    },
    provenFor(version, { media } = {}) {
      if (!isVersion(version)) return null;
      const { versions, masks } = load();
      const entry = own(versions, version);
      // Merging into nothing looks pointless, but it passes each stored effect through
      // `provenEffect`, which drops what the file holds without a proven state.
      const effects = merged({}, entry?.effects ?? {});
      const mask = media === undefined ? undefined : own(masks, maskKey(version, media));
      // The mask's shape needs both halves: the keys came back and the user said yes. A `maskLook`
      // of null or false leaves `maskShape` out.
      const proven: Proven = {
        ...(Object.keys(effects).length > 0 && { effects }),
        ...(entry?.maskKeys && entry.maskLook && { maskShape: { state: "round-trip" } }),
      };
      // Checked again although `keepColourMask` checked it, because this copy comes from the file.
      if (mask?.state === "used" && typeof mask.data === "string") {
        const { at: _, ...skinColourMask } = mask;
        proven.skinColourMask = skinColourMask;
      }
      return Object.keys(proven).length > 0 ? proven : null;
    },
  };
}

export function isVersion(version: unknown): version is string {
  return typeof version === "string" && VERSION.test(version);
}

/** Null where the entry holds nothing of that kind to ask again. */
function askedAgain(entry: ProofEntry, kind: RetryKind): ProofEntry | null {
  // An answer of no can be asked again, a yes cannot. The user also needs a check project to look
  // at.
  if (kind === "look")
    return entry.maskKeys && entry.maskLook !== true && entry.project
      ? { ...entry, maskLook: null }
      : null;
  if (kind === "hand") {
    // Only the refusal is removed. Results in `hand` stay.
    const { handDeclined, ...rest } = entry;
    return handDeclined ? rest : null;
  }
  // `effects` stay, so `provenFor` goes on giving them while the new round trip is awaited. The
  // mask's shape is withdrawn at once.
  return entry.ran ? { ...entry, ran: false, maskKeys: false, maskLook: null, held: [] } : null;
}

/** A value that was proven earlier and not read this time stays. */
function merged(before: Effects, found: Effects): Effects {
  const effects: Effects = {};
  // Takes the ids of both sides. With earlier params a and b, and b and c found now, the result
  // holds a, the new b, and c. An effect found without a proven `uid` keeps the earlier one, since
  // `provenEffect` leaves the key out instead of setting it to undefined.
  for (const id of new Set([...Object.keys(before), ...Object.keys(found)])) {
    const [old, fresh] = [provenEffect(own(before, id)), provenEffect(own(found, id))];
    if (old || fresh)
      effects[id] = { ...old, ...fresh, params: { ...old?.params, ...fresh?.params } };
  }
  return effects;
}

/** Returns only what is proven of an entry, which may come from a file. */
function provenEffect(effect: unknown): EffectProof | null {
  if (!isRecord(effect)) return null;
  const { uid, uidState, params } = effect;
  const values = Object.entries(isRecord(params) ? params : {}).flatMap(
    ([id, value]): [string, ProvenValue][] => {
      // A value without a key is dropped alone. A missing name only becomes an empty text.
      if (!isRecord(value) || typeof value["key"] !== "string" || !value["key"]) return [];
      const { name, key, state } = value as UnknownRecord & { key: string };
      return isProven(state)
        ? [[id, { name: typeof name === "string" ? name : "", key, state }]]
        : [];
    },
  );
  const hasId = typeof uid === "string" && uid !== "" && isProven(uidState);
  // An effect needs a proven `uid` or at least one proven value. Otherwise it counts as absent.
  if (!hasId && values.length === 0) return null;
  return { ...(hasId && { uid, uidState }), params: Object.fromEntries(values) };
}

function isProven(state: unknown): state is ProofState {
  return state === "round-trip" || state === "used";
}

/**
 * A plain lookup of "constructor" would find the method that every object inherits. This one gives
 * undefined.
 */
function own<Value>(record: Readonly<Record<string, Value>>, key: string): Value | undefined {
  return Object.hasOwn(record, key) ? record[key] : undefined;
}

function newest<Entry extends { at: string }>(
  entries: Readonly<Record<string, Entry>>,
  max: number,
): Record<string, Entry> {
  // Newest first. The sort is stable, so entries of the same time keep their order. A `max` of 0
  // gives an empty record.
  const ordered = Object.entries(entries).toSorted(([, a], [, b]) =>
    a.at === b.at ? 0 : a.at < b.at ? 1 : -1,
  );
  return Object.fromEntries(ordered.slice(0, max));
}

function maskKey(version: string, media: string): string {
  return `${version}|${recordingKey(media)}`;
}

export function recordingKey(media: string): string {
  // "é" can be one character or "e" with a separate accent. NFC makes both spellings of a path
  // give the same key.
  return sha256(media.normalize("NFC")).slice(0, 32);
}
