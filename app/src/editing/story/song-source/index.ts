/**
 * NAME     song-source: finds the user's own songs that a film may be cut to
 * PURPOSE  The engine ranks them by their numbers, under a reference made from their content. Their titles stay here.
 * SCOPE    Reads songs only. A song that was measured once is not measured again while its content is the same.
 */
import { readFile } from "node:fs/promises";
import { basename, extname, join } from "node:path";
import { errorCode, errorMessage } from "#main/shared/errors.ts";
import { writeFileAtomic } from "#main/shared/files.ts";
import { createLog } from "#main/shared/log.ts";
import { isRecord, parseRecord } from "#main/shared/values.ts";
import {
  type MusicFeatures,
  PROTECTED_EXT,
  SONG_EXT,
  songRefusal,
} from "../../analysis/song/index.ts";
import { fileSha, isFullPath } from "../given-path.ts";
import { scanMusicFolder, type SkippedSong } from "./music-folder.ts";

export { type Attestation, type Attestations, createAttestations } from "./attestations.ts";
export { exportNote, MUSIC_KINDS } from "./export-note.ts";
export { MAX_SCAN_FILES, type MusicFolder, scanMusicFolder } from "./music-folder.ts";

export interface SongSourceDeps {
  /** Rejects with a `SongRefused`, as `measure` does. */
  probe: (file: string) => Promise<{ duration_s: number }>;
  measure: (file: string) => Promise<MusicFeatures>;
  /** Where the measures are kept. */
  cacheDir?: string | null;
}

/** What the engine learns of a song. */
export interface SongCandidate {
  ref: string;
  features: MusicFeatures;
}

export interface LocalSong {
  file: string;
  title: string;
}

export interface FolderCandidates {
  candidates: SongCandidate[];
  /** By reference. */
  local: Map<string, LocalSong>;
  skipped: SkippedSong[];
  /** Why there is no candidate. */
  reason: "no-folder" | "bad-folder" | "no-usable-tracks" | null;
}

/** Songs measured for the engine to rank. */
export const MAX_ANALYSE = 6;
/** Songs that the engine keeps. */
export const MAX_PICKS = 3;
const CACHE_V = 1;
/** Each starts a program of the system. */
const PROBES_AT_ONCE = 4;
/** Ranks every song that is too short behind those that are long enough. */
const TOO_SHORT = 10;

const log = createLog("story");

export function refOf(sha: string): string {
  return `song-${sha.slice(0, 12)}`;
}

/** Rejects with a `SongRefused`. */
export async function analyseSong(
  file: string,
  { measure, cacheDir = null }: Pick<SongSourceDeps, "measure" | "cacheDir">,
): Promise<SongCandidate & { sha: string; cached: boolean }> {
  if (!isFullPath(file)) throw songRefusal("unreadable");
  if (PROTECTED_EXT.test(file)) throw songRefusal("protected");
  if (!SONG_EXT.test(file)) throw songRefusal("not-audio");
  const sha = await fileSha(file).catch((error: unknown) => {
    throw songRefusal("unreadable", error);
  });
  const song = { ref: refOf(sha), sha };
  const record = cacheDir === null ? null : join(cacheDir, `song-${sha}.json`);
  const known = record === null ? null : await cachedFeatures(record, sha);
  if (known) return { ...song, features: known, cached: true };

  const features = await measure(file);
  if (record !== null)
    await writeFileAtomic(record, JSON.stringify({ v: CACHE_V, sha, features })).catch(
      (error: unknown) => log.warn("A song's measures were not kept:", errorMessage(error)),
    );
  return { ...song, features, cached: false };
}

async function cachedFeatures(file: string, sha: string): Promise<MusicFeatures | null> {
  const text = await readFile(file, "utf8").catch(() => "");
  const { v, sha: own, features } = parseRecord(text) ?? {};
  return v === CACHE_V && own === sha && isFeatures(features) ? features : null;
}

function isFeatures(value: unknown): value is MusicFeatures {
  return isRecord(value) && value["kind"] === "music-features";
}

/** A song that the user names. Rejects with a `SongRefused`. */
export async function songFromFile(
  file: string,
  deps: Pick<SongSourceDeps, "measure" | "cacheDir">,
): Promise<SongCandidate & { local: LocalSong }> {
  const { ref, features } = await analyseSong(file, deps);
  return { ref, features, local: localSong(file) };
}

export function localSong(file: string): LocalSong {
  return { file, title: basename(file, extname(file)) };
}

/** The songs of the music folder that fit a film's length best. */
export async function folderCandidates(
  { musicFolder }: { musicFolder: string | null },
  { target_s }: { target_s: number },
  deps: SongSourceDeps,
): Promise<FolderCandidates> {
  const found: FolderCandidates = { candidates: [], local: new Map(), skipped: [], reason: null };
  if (musicFolder === null) return { ...found, reason: "no-folder" };
  if (!isFullPath(musicFolder)) return { ...found, reason: "bad-folder" };
  if (!(target_s > 0)) throw new RangeError("song source: target_s must be a length in seconds");

  const { files, skipped } = await scanMusicFolder(musicFolder);
  found.skipped = skipped;
  const skip = (file: string, error: unknown) =>
    void skipped.push({ file, reason: errorCode(error) || "unreadable" });
  for (const file of await byFit(files, target_s, deps.probe, skip)) {
    if (found.candidates.length === MAX_ANALYSE) break;
    try {
      const { ref, features } = await analyseSong(file, deps);
      if (found.local.has(ref)) continue;
      found.candidates.push({ ref, features });
      found.local.set(ref, localSong(file));
    } catch (error) {
      skip(file, error);
    }
  }
  return found.candidates.length > 0 ? found : { ...found, reason: "no-usable-tracks" };
}

/** The best fit first: a song a little longer than the film. */
async function byFit(
  files: readonly string[],
  target: number,
  probe: SongSourceDeps["probe"],
  skip: (file: string, error: unknown) => void,
): Promise<string[]> {
  const songs: { file: string; fit: number }[] = [];
  const waiting = files.values();
  const probeNext = async () => {
    for (const file of waiting) {
      try {
        const { duration_s: length } = await probe(file);
        const fit = length >= target ? length / target : TOO_SHORT + target / length;
        songs.push({ file, fit });
      } catch (error) {
        skip(file, error);
      }
    }
  };
  await Promise.all(Array.from({ length: PROBES_AT_ONCE }, probeNext));
  return songs
    .toSorted((a, b) => a.fit - b.fit || (a.file < b.file ? -1 : 1))
    .map(({ file }) => file);
}
