/**
 * NAME     music-bed: the loops that an edit's music can be made of
 */
import { isAbsolute } from "node:path";
import type { LoopFile } from "#main/shared/video-wire.ts";
import { MUSIC_MOODS } from "#page/lib/video-lane/music-moods.ts";

/** One file of the computer's loop library. */
export interface LoopEntry {
  file: string;
  /** "loop", or a sound that can't be repeated. */
  kind: string;
  duration_s: number;
  tempo: number | null;
  key: { name: string } | null;
  /** Tags such as "relaxed". */
  descriptors: readonly string[];
}

export const MAX_LOOPS = 5000;

/** The tag that Apple's loops carry for a mood. */
const TAG_OF: Readonly<Record<(typeof MUSIC_MOODS)[number], string>> = {
  calm: "relaxed",
  relaxed: "relaxed",
  chill: "relaxed",
  gentle: "relaxed",
  peaceful: "relaxed",
  emotional: "relaxed",
  uplifting: "cheerful",
  upbeat: "cheerful",
  happy: "cheerful",
  cheerful: "cheerful",
  bright: "cheerful",
  fun: "cheerful",
  positive: "cheerful",
  energetic: "intense",
  intense: "intense",
  driving: "intense",
  fast: "intense",
  hype: "intense",
  powerful: "intense",
  cinematic: "intense",
  epic: "intense",
  dramatic: "intense",
  dark: "dark",
  moody: "dark",
  tense: "dark",
  sad: "dark",
  mysterious: "dark",
};

/** Returns null without any loop. Loops of the mood are preferred, if there are some. */
export async function bedLoops(
  inventory: (() => Promise<readonly LoopEntry[]>) | null,
  mood: string | null = null,
): Promise<LoopFile[] | null> {
  const entries = (await inventory?.().catch(() => [])) ?? [];
  const loops = entries.filter(({ kind, file }) => kind === "loop" && isAbsolute(file));
  const tag = MUSIC_MOODS.find((known) => known === mood);
  const inMood = loops.filter(({ descriptors }) => tag && descriptors.includes(TAG_OF[tag]));
  const bed = (inMood.length > 0 ? inMood : loops).slice(0, MAX_LOOPS);
  return bed.length > 0 ? bed.map(bedFields) : null;
}

function bedFields({ file, duration_s, tempo, key, descriptors }: LoopEntry): LoopFile {
  return {
    file,
    duration_s,
    ...(tempo !== null && { bpm: tempo }),
    ...(key && { key: key.name }),
    ...(descriptors.length > 0 && { mood: [...descriptors] }),
  };
}
