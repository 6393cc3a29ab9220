/**
 * NAME     attestations: keeps for which songs the user said that they own or license them
 * PURPOSE  A film with a song may be published. What the user said about it is never lost.
 * NOTES    Each call reads the file again, so that one that could not be read for a moment is not taken for empty.
 */
import { renameSync } from "node:fs";
import { readTextIfExists, writeFileAtomicSync } from "#main/shared/files.ts";
import { SONG_REF } from "#main/shared/story-wire.ts";
import { isRecord, parseRecord } from "#main/shared/values.ts";

/** As the engine checks it. */
export interface Attestation {
  ref: string;
  /** Fingerprint of the decoded sound, with 12 hex digits. */
  print: string;
  by: "storyboard";
  /** ISO 8601 */
  at: string;
}

export interface Attestations {
  /** `chosen` has the songs that the user chose, by reference. Throws when this one is not among them, or can't be saved. */
  record: (
    ref: string,
    print: string,
    chosen: Pick<ReadonlySet<string>, "has"> | Pick<ReadonlyMap<string, unknown>, "has">,
  ) => Attestation;
  get: (ref: string) => Attestation | null;
  revoke: (ref: string) => void;
}

type Items = Map<string, { print: string; at: string }>;

const VERSION = 1;
const PRINT = /^[0-9a-f]{12}$/;

/** `file` is an absolute path. */
export function createAttestations({
  file,
  now = Date.now,
}: {
  file: string;
  now?: () => number;
}): Attestations {
  /** Returns null for a file that is no list of attestations. Throws for one that can't be read. */
  function read(): Items | null {
    const text = readTextIfExists(file);
    if (text === null) return new Map();
    const { v, items } = parseRecord(text) ?? {};
    if (v !== VERSION || !isRecord(items)) return null;
    return new Map(Object.entries(items).filter(isAttested));
  }

  function save(items: Items): void {
    const record = { v: VERSION, items: Object.fromEntries(items) };
    writeFileAtomicSync(file, JSON.stringify(record));
  }

  return {
    record(ref, print, chosen) {
      if (!SONG_REF.test(ref)) throw new RangeError("attestation: not a song ref");
      if (!PRINT.test(print)) throw new RangeError("attestation: the song has no print");
      if (!chosen.has(ref)) throw new RangeError("attestation: the user did not choose this song");
      const items = read();
      if (!items) renameSync(file, `${file}.corrupt-${now()}`);
      const at = new Date(now()).toISOString();
      save(new Map(items).set(ref, { print, at }));
      return { ref, print, by: "storyboard", at };
    },
    get(ref) {
      const item = read()?.get(ref);
      return item ? { ref, print: item.print, by: "storyboard", at: item.at } : null;
    },
    revoke(ref) {
      const items = read();
      if (items?.delete(ref)) save(items);
    },
  };
}

function isAttested(entry: [string, unknown]): entry is [string, { print: string; at: string }] {
  const [, item] = entry;
  return isRecord(item) && typeof item["print"] === "string" && typeof item["at"] === "string";
}
