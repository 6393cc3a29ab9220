/**
 * NAME     apple-loops: lists the music loops on this Mac, with their tempo, key and tags
 * PURPOSE  An edit's music can be made of loops that the user already has.
 * SCOPE    inventoryLoops. Files are only read, and one that can't be read doesn't stop the others.
 */
import { open, readdir, stat } from "node:fs/promises";
import { homedir } from "node:os";
import { basename, extname, join, relative, resolve, sep } from "node:path";
import { errorMessage } from "#main/shared/errors.ts";
import { readAiff } from "./aiff.ts";
import { codeAt, LEFTOVER, readCaf } from "./caf.ts";
import { keyOf, parseKey } from "./musical-key.ts";
import type { LoopEntry, LoopKind, LoopParts, ReadAt, TimeSignature } from "./types.ts";

export { parseKey } from "./musical-key.ts";
export type { LoopEntry } from "./types.ts";

export const DEFAULT_ROOTS: readonly string[] = [
  "/Library/Audio/Apple Loops",
  join(homedir(), "Library/Audio/Apple Loops"),
];
const LOOP_EXT = /\.(?:caf|aif|aiff|aifc)$/i;
const MAX_FILES = 20_000;
const MAX_DEPTH = 10;
/**
 * The first part of a file is read once, and small reads inside it need no further trip to the
 * disk.
 */
const HEAD_READ = 64 * 1024;
const READERS = 8;
const SLOWEST = 20;
const FASTEST = 400;
/**
 * In beats, not seconds.
 */
const BEAT_TOLERANCE = 0.05;
const NOT_WHOLE = "its length is not a whole number of beats at its tempo";
/**
 * The null for 4 differs from a code that isn't here: 4 still gives a key, without major or minor,
 * while an absent code makes parseLoop turn to the file's texts.
 */
const SCALES = new Map<number, "minor" | "major" | null>([
  [1, "minor"],
  [2, "major"],
  [4, null],
]);

export interface Unreadable {
  file: string;
  error: string;
}
export interface LoopInventory {
  roots: { root: string; found: boolean; files: number }[];
  /** In the order of their folders. */
  loops: LoopEntry[];
  unreadable: Unreadable[];
  counts: Record<LoopKind | "files" | "unreadable", number>;
  /**
   * True once a loop file was met beyond the limit. A folder with exactly `maxFiles` of them isn't
   * truncated.
   */
  truncated: boolean;
}

/** Throws for a file that is no loop. */
export async function parseLoop(
  read: ReadAt,
  size: number,
  file = "",
): Promise<Omit<LoopEntry, "bytes" | "source">> {
  // Both kinds of file are told apart by their first 12 bytes, so a shorter one is refused before
  // the read.
  if (size < 12) throw new Error("too short to be a loop file");
  const head = await read(0, 12);
  const isAiff = codeAt(head, 0) === "FORM" && /^AIF[FC]$/.test(codeAt(head, 8));
  if (codeAt(head, 0) !== "caff" && !isAiff) throw new Error("not a CAF or AIFF file");
  const parts = isAiff ? await readAiff(read, size) : await readCaf(read, size);
  const { info, tags, frames, sampleRate, basc } = parts;
  const duration = frames / sampleRate;
  const timing = timingOf(parts, duration);
  // `undefined` stands for no usable key, and null for a key whose scale isn't told. The next line
  // depends on that difference.
  const scale = basc && basc.root <= 127 ? SCALES.get(basc.scale) : undefined;
  const key = basc && scale !== undefined ? keyOf(basc.root, scale) : null;
  // The "basc" chunk goes before the text, for the key as for the signature below. `seen` records
  // which of them was used.
  const named = key ?? parseKey(info.get("key signature"));
  const ownSig = basc ? plausible(basc.num, basc.den) : null;
  const sig = ownSig ?? signatureIn(info.get("time signature"));
  const descriptors = (tags.get("descriptors") ?? "")
    .split(",")
    .map((tag) => tag.trim().toLowerCase())
    .filter(Boolean);
  const category = tags.get("category") || null;
  const hasTags = category || tags.get("genre") || descriptors.length > 0;
  const isEffect = /sound effect/i.test(category ?? "");
  // The order decides. A sound effect stays an effect even with a tempo, and a one-shot may carry
  // a tempo without becoming a loop.
  const kind = isEffect
    ? "effect"
    : basc?.type === 1
      ? "one-shot"
      : timing.tempo !== null
        ? "loop"
        : "untimed";
  const why = {
    loop: "",
    effect: "a sound effect, not music",
    "one-shot": "a one-shot, not a loop",
    untimed: timing.why,
  }[kind];
  return {
    file,
    name: info.get("title") || parts.title || basename(file, extname(file)) || "loop",
    format: parts.format,
    sampleRate,
    channels: parts.channels,
    frames,
    duration_s: Number(duration.toFixed(6)),
    kind,
    ...(why && { why }),
    tempo: timing.tempo,
    beats: timing.beats,
    sig,
    key: named,
    genre: tags.get("genre") || info.get("genre") || null,
    category,
    subcategory: tags.get("subcategory") || null,
    descriptors,
    seen: {
      length: parts.lengthSeen,
      tempo: timing.seen,
      key: key ? "basc" : named ? "info" : null,
      sig: ownSig ? "basc" : sig ? "info" : null,
      tags: hasTags ? "dict" : null,
    },
    ...(parts.loopInfo && { loopInfo: parts.loopInfo }),
  };
}

/**
 * Tries the beat count of "basc" first: 8 beats in 4 seconds give 8 * 60 / 4 = 120. If there is no
 * count, or the tempo falls outside 20 to 400, the tempo text is used, and then the beats are
 * worked out from it.
 */
function timingOf({ basc, info }: LoopParts, duration: number) {
  const isTempo = (tempo: number) => tempo >= SLOWEST && tempo <= FASTEST;
  const rounded = (tempo: number) => Number(tempo.toFixed(3));
  if (basc && basc.beats > 0 && duration > 0) {
    const tempo = (basc.beats * 60) / duration;
    if (isTempo(tempo))
      return { tempo: rounded(tempo), beats: basc.beats, seen: "basc" as const, why: "" };
  }
  const none = { tempo: null, beats: null, seen: null };
  const text = info.get("tempo")?.trim();
  // A missing text becomes NaN, which fails both comparisons in isTempo and so ends as no tempo.
  const tempo = text ? Number(text) : Number.NaN;
  if (!isTempo(tempo) || !(duration > 0)) return { ...none, why: "no tempo in its metadata" };
  // At 120, a file of 4.01 seconds has 8.02 beats and passes as 8. One of 4.1 seconds has 8.2, is
  // too far from a whole number, and gets no tempo.
  const exact = (duration * tempo) / 60;
  const beats = Math.round(exact);
  return beats >= 1 && Math.abs(exact - beats) <= BEAT_TOLERANCE
    ? { tempo: rounded(tempo), beats, seen: "info" as const, why: "" }
    : { ...none, why: NOT_WHOLE };
}

/**
 * Refuses values such as 0/0, so that the caller can go on to the text or end with null.
 */
function plausible(num: number, den: number): TimeSignature | null {
  return num >= 1 && num <= 32 && [1, 2, 4, 8, 16].includes(den) ? { num, den } : null;
}

function signatureIn(text: string | undefined): TimeSignature | null {
  // Without a match the empty list leaves `num` undefined, and the result is null.
  const [, num, den] = /^\s*(\d{1,2})\s*\/\s*(\d{1,2})\s*$/.exec(text ?? "") ?? [];
  return num ? plausible(Number(num), Number(den)) : null;
}

/** Apple's own loops lie in a folder of that name. */
export function loopSource(
  file: string,
  roots: readonly string[] = DEFAULT_ROOTS,
): LoopEntry["source"] {
  for (const root of roots) {
    // The path is empty for the root itself and starts with ".." for a file outside it. Otherwise
    // its first folder decides, so "Apple/x.caf" below a root is "apple". The first root that
    // holds the file settles it.
    const below = relative(resolve(root), resolve(file));
    if (below && !below.startsWith("..")) return below.split(sep)[0] === "Apple" ? "apple" : "own";
  }
  return "own";
}

/**
 * Gives a failure back as a value instead of throwing. The readers of inventoryLoops rely on this,
 * as one rejection would end the whole listing.
 */
export async function readLoopFile(
  file: string,
  roots: readonly string[] = DEFAULT_ROOTS,
): Promise<LoopEntry | Unreadable> {
  try {
    const handle = await open(file, "r");
    try {
      const found = await handle.stat();
      if (!found.isFile()) throw new Error("not a file");
      // The buffer is trimmed to what was really read, so a short read can be noticed by its
      // length.
      const bytesAt = async (position: number, length: number) => {
        const { bytesRead, buffer } = await handle.read(Buffer.alloc(length), 0, length, position);
        return buffer.subarray(0, bytesRead);
      };
      const head = await bytesAt(0, Math.min(HEAD_READ, found.size));
      // The parsers get exactly the bytes they ask for, or an error. A range that isn't wholly in
      // the head is read from the disk in full, even if it begins there.
      const read: ReadAt = async (position, length) => {
        const isInHead = position + length <= head.length;
        const bytes = isInHead
          ? head.subarray(position, position + length)
          : await bytesAt(position, length);
        if (bytes.length < length) throw new Error(LEFTOVER);
        return bytes;
      };
      const entry = await parseLoop(read, found.size, file);
      // parseLoop knows nothing of the folders, so the source and the file size are added here.
      return { ...entry, source: loopSource(file, roots), bytes: found.size };
    } finally {
      await handle.close();
    }
  } catch (error) {
    return { file, error: errorMessage(error) };
  }
}

/**
 * First lists the files of all roots, then reads them with up to 8 readers at once. An empty list
 * of roots means the default ones.
 */
export async function inventoryLoops({
  roots: given = [],
  maxFiles = MAX_FILES,
}: { roots?: readonly string[]; maxFiles?: number } = {}): Promise<LoopInventory> {
  const roots = given.length > 0 ? given : DEFAULT_ROOTS;
  const files: string[] = [];
  let truncated = false;
  const enter = async (folder: string, depth: number): Promise<void> => {
    // A folder that can't be listed counts as empty, and the walk goes on.
    const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
    // Sorting gives the same order on each run, and also decides which files are kept when the
    // limit cuts the list.
    for (const entry of entries.toSorted((a, b) => (a.name < b.name ? -1 : 1))) {
      if (truncated) return;
      if (entry.name.startsWith(".")) continue;
      const path = join(folder, entry.name);
      // A symbolic link is neither a directory nor a file in these entries, so links aren't
      // followed and can't lead the walk in circles.
      if (entry.isDirectory() && depth < MAX_DEPTH) await enter(path, depth + 1);
      else if (entry.isFile() && LOOP_EXT.test(entry.name)) {
        if (files.length >= maxFiles) truncated = true;
        else files.push(path);
      }
    }
  };
  const listed: LoopInventory["roots"] = [];
  for (const root of roots) {
    const before = files.length;
    const isFolder = await stat(root).then(
      (found) => found.isDirectory(),
      () => false,
    );
    // After the limit is hit, a later root is still listed as found, but with 0 files.
    if (isFolder && !truncated) await enter(root, 0);
    listed.push({ root, found: isFolder, files: files.length - before });
  }

  const read: (LoopEntry | Unreadable)[] = [];
  let next = 0;
  const reader = async () => {
    // Taking a number and raising `next` happen with no await between them, so two readers can't
    // get the same file. Each result goes to its file's own place, which keeps the folder order
    // whichever read ends first.
    for (let at = next++; at < files.length; at = next++)
      read[at] = await readLoopFile(files[at] ?? "", roots);
  };
  await Promise.all(Array.from({ length: Math.min(READERS, files.length) }, reader));
  const loops = read.filter((one): one is LoopEntry => !("error" in one));
  const unreadable = read.filter((one): one is Unreadable => "error" in one);
  const counts = { files: files.length, unreadable: unreadable.length, ...emptyCounts() };
  for (const { kind } of loops) counts[kind] += 1;
  return { roots: listed, loops, unreadable, counts, truncated };
}

/**
 * Makes a new object on each call, because inventoryLoops counts up in the one it gets.
 */
const emptyCounts = () => ({ loop: 0, "one-shot": 0, effect: 0, untimed: 0 });
