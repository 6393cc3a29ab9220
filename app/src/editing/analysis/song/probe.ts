/**
 * NAME     probe: decides whether a file is a song that a film can be cut to
 * PURPOSE  A copy-protected song is refused before anything of it is decoded.
 */
import { isAbsolute } from "node:path";
import type { Platform, Runner } from "#main/platform/types.ts";
import { isNumber, parseRecord } from "#main/shared/values.ts";
import { MAX_SONG_S, MIN_SONG_S, PROTECTED_EXT, SONG_EXT } from "./format.ts";
import { songRefusal } from "./refusal.ts";

export interface ProbeDeps {
  platform: { video: Pick<Platform["video"], "decode"> };
  run?: Runner;
}

export interface SongProbe {
  protected: boolean;
  playable: boolean;
  duration_s: number | null;
  audio_tracks: number | null;
}

const TIMEOUT_MS = 60_000;

export const MUSIC_PROBE = `function run([file]) {
  ObjC.import("AVFoundation");
  ObjC.import("CoreMedia");
  if (!$.AVURLAsset) throw new Error("the media framework is not available");
  const asset = $.AVURLAsset.URLAssetWithURLOptions($.NSURL.fileURLWithPath($(file)), $());
  const number = (value) => (Number.isFinite(Number(value)) ? Number(value) : null);
  return JSON.stringify({
    protected: asset.hasProtectedContent,
    playable: asset.isPlayable,
    duration_s: number($.CMTimeGetSeconds(asset.duration)),
    audioTracks: number(asset.tracksWithMediaType($("soun")).count),
  });
}`;

/** Rejects with a `SongRefused`. */
export async function probeSong(
  file: string,
  { platform, run }: ProbeDeps,
): Promise<{ duration_s: number }> {
  if (!isAbsolute(file)) throw songRefusal("unreadable");
  if (PROTECTED_EXT.test(file)) throw songRefusal("protected");
  if (!SONG_EXT.test(file)) throw songRefusal("not-audio");
  const options = { script: MUSIC_PROBE, timeout: TIMEOUT_MS, ...(run && { run }) };
  const decoded = await platform.video.decode("song", { file }, options);
  const song = decoded.ok ? parseSongProbe(decoded.stdout) : null;
  if (!song) throw songRefusal("unreadable");
  if (song.protected) throw songRefusal("protected");
  // A broken file has no sound tracks either, so this comes before them.
  if (!song.playable) throw songRefusal("unreadable");
  if (song.audio_tracks === 0) throw songRefusal("no-sound");
  if (song.duration_s === null) throw songRefusal("unreadable");
  requireSongLength(song.duration_s);
  return { duration_s: song.duration_s };
}

/** Throws for a length that no film is cut to. */
export function requireSongLength(seconds: number): void {
  if (seconds > MAX_SONG_S + 1) throw songRefusal("too-long");
  if (seconds < MIN_SONG_S) throw songRefusal("too-short");
}

/** Returns null unless the answer says whether the song is protected. */
export function parseSongProbe(text: string): SongProbe | null {
  const answer = parseRecord(text.trim());
  const isProtected = answer?.["protected"];
  if (!answer || typeof isProtected !== "boolean") return null;
  const { duration_s: seconds, audioTracks: tracks } = answer;
  return {
    protected: isProtected,
    playable: answer["playable"] === true,
    duration_s: isNumber(seconds) && seconds > 0 ? Math.round(seconds * 1e6) / 1e6 : null,
    audio_tracks: isNumber(tracks) && Number.isInteger(tracks) ? tracks : null,
  };
}
