/**
 * NAME     search: finds the recordings that a clip could come from
 * NOTES    Bounded: each cap that is reached is noted.
 */
import type { Clip } from "./clip.ts";
import { foldedStem, type Probe } from "./companions.ts";
import {
  type Found,
  listFolder,
  type MediaFolder,
  type Note,
  resolveEntry,
  VIDEO_EXT,
} from "./library.ts";

const MAX_RECORDINGS = 24;
/** Lengths are read from labels and from containers, which round differently. */
const LENGTH_SLACK_S = 0.1;

export interface Candidate extends Found {
  duration_s: number;
  /** "loose": the name only begins like the clip's. */
  match: "exact" | "loose" | "chosen";
  library: string | null;
  event: string | null;
}

export interface Pool {
  candidates: Candidate[];
  /** They are long enough for the clip. */
  covers: boolean;
}

export async function searchRecordings(
  clip: Clip,
  folders: readonly MediaFolder[],
  { probe, note }: { probe: Probe; note: Note },
): Promise<Pool> {
  const found = new Map<string, Omit<Candidate, "duration_s">>();
  for (const { dir, library, event } of folders) {
    for (const entry of (await listFolder(dir, (name) => matchOf(name, clip) !== null)) ?? []) {
      const file = await resolveEntry(entry);
      const match = matchOf(entry.name, clip);
      if (!file) note("offline-media");
      else if (match && !found.has(file.file)) {
        found.set(file.file, { ...file, match, library, event });
      }
    }
  }
  if (found.size > MAX_RECORDINGS) note("recordings-truncated");

  const kept: Candidate[] = [];
  const shorter: Candidate[] = [];
  for (const recording of [...found.values()].slice(0, MAX_RECORDINGS)) {
    const duration = await lengthOf(recording.file, probe);
    if (duration === null) note("probe-failed");
    else if (duration + LENGTH_SLACK_S >= (clip.seconds ?? 0)) {
      kept.push({ ...recording, duration_s: duration });
    } else {
      note("shorter-than-clip");
      // The separate sound may have run on after the camera.
      if (clip.kind === "sync") shorter.push({ ...recording, duration_s: duration });
    }
  }
  const covers = kept.length > 0;
  return { covers, candidates: (covers ? kept : shorter).toSorted(byMatch) };
}

export async function lengthOf(file: string, probe: Probe): Promise<number | null> {
  const facts = await probe(file).catch(() => null);
  return facts?.duration_s && facts.duration_s > 0 ? facts.duration_s : null;
}

function byMatch(a: Candidate, b: Candidate): number {
  return (
    Number(b.match === "exact") - Number(a.match === "exact") || a.listed.localeCompare(b.listed)
  );
}

/** "C0004.mp4" is exactly the clip "C0004"; "C0004 copy.mp4" and "C0004_1.mp4" are loosely. */
function matchOf(name: string, { base }: Clip): "exact" | "loose" | null {
  if (!VIDEO_EXT.test(name)) return null;
  const stem = foldedStem(name);
  const wanted = VIDEO_EXT.test(base) ? foldedStem(base) : base.normalize("NFC").toLowerCase();
  if (stem === wanted) return "exact";
  const [long, short] = stem.length > wanted.length ? [stem, wanted] : [wanted, stem];
  return long.startsWith(short) && /^[^\p{L}\p{N}]/u.test(long.slice(short.length))
    ? "loose"
    : null;
}
