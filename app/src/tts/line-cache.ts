/**
 * NAME     line-cache: keeps the audio of the app's fixed lines on disk
 * PURPOSE  A line that is said again and again is rendered, and metered, only once.
 * SCOPE    createLineCache, for fixed-line-store.ts
 * NOTES    Keys are hashes, and the index holds no text. A file's name always derives from its key, so a
 *          damaged index cannot name another path.
 */
import { readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { type Clock, systemClock } from "#main/shared/clock.ts";
import { attempt } from "#main/shared/errors.ts";
import { readTextIfExists, writeFileAtomicSync } from "#main/shared/files.ts";
import { isNumber, isRecord, parseRecord, sha256, toText } from "#main/shared/values.ts";
import type { LineAudio } from "./playback/rendered-audio.ts";

export const MAX_ENTRIES = 400;
export const MAX_BYTES_PER_LINE = 2 * 1024 * 1024;
const MAX_MIME_LENGTH = 100;
/**
 * Bare types only: parameters such as a sample rate are cut off before the lookup.
 */
const AUDIO_TYPES: ReadonlySet<string> = new Set(["audio/mpeg", "audio/wav", "audio/pcm"]);
const KEY = /^[0-9a-f]{64}$/;

export interface CachedVoice {
  provider: string;
  voice: string;
  lang: string;
}
type CachedLine = CachedVoice & { text: string };

interface LineCacheEntry extends CachedVoice {
  /** Empty when the voice reported no revision. */
  rev: string;
  mime: string;
  file: string;
  /**
   * When the line was last stored. Eviction sorts by it, and a read leaves it unchanged.
   */
  at: number;
}

export interface DiskLineCache {
  get(line: CachedLine): LineAudio | null;
  /** Returns whether the line was stored. */
  put(line: CachedLine & LineAudio & { rev: string }): boolean;
  /** Drops the voice's lines of any other revision, and returns how many there were. */
  noteRev(voice: CachedVoice & { rev: string }): number;
  size(): number;
}

interface Options {
  dir: string;
  maxEntries?: number;
  clock?: Pick<Clock, "now">;
}

export function createLineCache(options: Options): DiskLineCache {
  const { dir, maxEntries = MAX_ENTRIES, clock = systemClock } = options;
  if (!dir) throw new TypeError("createLineCache: dir is required");
  const indexPath = join(dir, "index.json");
  let loaded: Map<string, LineCacheEntry> | null = null;
  // The index is read on first use and then kept in memory, so later changes to the file by others
  // go unnoticed and are overwritten by the next save.
  const entries = () => (loaded ??= readIndex(indexPath));
  const save = () =>
    write(indexPath, JSON.stringify({ version: 1, entries: Object.fromEntries(entries()) }));

  // Changes the index in memory only, so the caller must save afterwards. It can then save once
  // for several drops. A file that can't be removed is left behind without an entry.
  function drop(key: string): void {
    entries().delete(key);
    attempt(() => rmSync(join(dir, fileOf(key)), { force: true }));
  }

  return {
    size: () => entries().size,

    get(line) {
      if (!line.text || !line.lang) return null;
      const key = keyOf(line);
      const entry = entries().get(key);
      if (!entry) return null;
      const bytes = attempt(() => readFileSync(join(dir, entry.file)));
      if (bytes?.length) return { mime: entry.mime, bytes };
      // An audio file that is missing, unreadable or empty can't be played, so its entry goes too,
      // and the next `put` can store the line afresh.
      drop(key);
      save();
      return null;
    },

    put(line) {
      const { provider, voice, lang, text, rev, mime, bytes } = line;
      if (!text || !lang || !isAudioType(mime)) return false;
      if (bytes.length === 0 || bytes.length > MAX_BYTES_PER_LINE) return false;
      const key = keyOf(line);
      const file = fileOf(key);
      // The audio is written before its entry, so a failed write never leaves a new entry without
      // a file.
      if (!write(join(dir, file), bytes)) return false;
      entries().set(key, { provider, voice, lang, rev, mime, file, at: clock.now() });
      const oldestFirst = [...entries()].toSorted(([, a], [, b]) => a.at - b.at);
      // Without the lower bound of 0, a cache below its limit would lose lines: with 300 entries
      // and a limit of 400, `slice(0, -100)` would select the oldest 200. At 401 entries it
      // selects one.
      for (const [old] of oldestFirst.slice(0, Math.max(0, entries().size - maxEntries))) drop(old);
      // False here means that the index was not saved. The line can still be read from this cache,
      // but a restart may not find it.
      return save();
    },

    noteRev({ provider, voice, lang, rev }) {
      if (!lang || !rev) return 0;
      // Lines without a revision stay, since nothing shows that they are outdated. The matches are
      // collected in an array first, and dropped afterwards.
      const retired = [...entries()].filter(
        ([, it]) =>
          it.provider === provider &&
          it.voice === voice &&
          it.lang === lang &&
          it.rev !== "" &&
          it.rev !== rev,
      );
      for (const [key] of retired) drop(key);
      if (retired.length > 0) save();
      return retired.length;
    },
  };
}

function keyOf({ provider, voice, lang, text }: CachedLine): string {
  // The separator keeps neighbouring fields apart, so that "ab" with "c" and "a" with "bc" give
  // different keys. The revision is not part of the key, so a newly rendered line replaces the old
  // one in the same file.
  return sha256([provider, voice, lang, text].join("\0"));
}

function fileOf(key: string): string {
  return `${key}.bin`;
}

function isAudioType(mime: unknown): mime is string {
  if (typeof mime !== "string" || mime.length > MAX_MIME_LENGTH) return false;
  // "audio/pcm;rate=24000" is looked up as "audio/pcm", while the entry keeps the full string for
  // the player.
  return AUDIO_TYPES.has(mime.split(";")[0]?.trim() ?? "");
}

function write(path: string, data: string | Uint8Array): boolean {
  const written = attempt(() => {
    writeFileAtomicSync(path, data);
    return true;
  });
  return written === true;
}

/**
 * A missing or damaged index, or one of another version, yields an empty cache. A bad entry is
 * skipped on its own, and the others are kept.
 */
function readIndex(path: string): Map<string, LineCacheEntry> {
  const kept = new Map<string, LineCacheEntry>();
  const { version, entries } = attempt(() => parseRecord(readTextIfExists(path) ?? "")) ?? {};
  if (version !== 1 || !isRecord(entries)) return kept;
  for (const [key, entry] of Object.entries(entries)) {
    const { provider, voice, lang, rev, mime, file, at } = isRecord(entry) ? entry : {};
    if (!KEY.test(key) || file !== fileOf(key) || !isAudioType(mime)) continue;
    kept.set(key, {
      provider: toText(provider),
      voice: toText(voice),
      lang: toText(lang),
      rev: toText(rev),
      mime,
      file: fileOf(key),
      at: isNumber(at) ? at : 0,
    });
  }
  return kept;
}
