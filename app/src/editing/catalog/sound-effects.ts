/**
 * NAME     sound-effects: the short sounds already on this Mac that an edit can lay in
 * PURPOSE  A punch-in gets its whoosh, and a title its soft hit, without anything being downloaded.
 * SCOPE    readSoundEffects lists them, pickEffect chooses one, effectsForPlan chooses those of an edit
 * NOTES    The same sounds give the same choice every time.
 */
import type { Dirent } from "node:fs";
import { readdir, realpath, stat } from "node:fs/promises";
import { basename, dirname, extname, join, relative, sep } from "node:path";
import { isNumber, sha256 } from "#main/shared/values.ts";
import type { SoundFile } from "#main/shared/video-wire.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { inventoryLoops, type LoopEntry } from "./apple-loops/index.ts";

/** Final Cut Pro keeps its own beside the loops. */
const EDITOR_PARENTS = ["/Library/Audio/Apple Loops/Apple"];
/**
 * Tested on the folders directly below an editor parent: "Cut Sound Effects" fits, its neighbour
 * "Jam" doesn't.
 */
const EDITOR_NAME = /sound effects/i;
const SYSTEM_ROOTS = ["/System/Library/Sounds"];
const SFX_EXT = /\.(?:caf|aif|aiff|aifc|wav|m4a|mp3)$/i;
const SYSTEM_EXT = /\.(?:aif|aiff|caf|wav)$/i;
const MAX_EFFECTS = 5000;
/**
 * The root is depth 0, so sounds up to six folders down are found. Deeper folders are passed over
 * without setting `truncated`.
 */
const MAX_DEPTH = 6;
const SYSTEM_DEPTH = 2;
/**
 * Counts whatever a walk meets, folders and other files too, so a large tree with few sounds still
 * ends.
 */
const MAX_ENTRIES = 50_000;
const MAX_NAME = 60;
/** Seconds. */
const PLAN_MIN_S = 0.05;
export const PLAN_MAX_S = 3;
/**
 * For one category, not for the whole kind: a hit, with three categories, may go through up to 15
 * sounds.
 */
const TRIES = 5;

/**
 * The first pattern that fits wins, so the order matters: "riser hit" is a riser. They are tested
 * on lower-case text and have no flag for capitals.
 */
const CATEGORY_WORDS = [
  ["whoosh", /whoosh|swoosh|swish|swipe/],
  ["riser", /\brisers?\b|\brise\b|\bsweeps?\b|\bbuild(?:s|up)?\b/],
  ["hit", /\bhits?\b|impact|thud|boom|stinger/],
  ["pop", /\bpops?\b|bubble|plop|tink|\bclick/],
  ["bell", /bells?\b|\bchimes?\b|\bdings?\b|\bglass/],
  ["ambience", /ambien|atmos|\brooms?\b|\broomtone|\bcrowd|\brain|\bwind\b/],
] as const;
export type EffectCategory = (typeof CATEGORY_WORDS)[number][0] | "other";
export type PlanKind = "whoosh" | "hit";
/**
 * In order of preference. A later category is tried only when the earlier ones gave no usable
 * sound.
 */
const PLAN_KINDS: Record<PlanKind, readonly EffectCategory[]> = {
  whoosh: ["whoosh", "riser"],
  hit: ["hit", "pop", "bell"],
};
/** The sounds that a choice of the plan asks for. */
export const WISHED_SOUNDS: ReadonlyMap<string, readonly PlanKind[]> = new Map([
  ["punch-ins", ["whoosh"] as const],
  ["titles", ["hit"] as const],
  ["both", ["whoosh", "hit"] as const],
]);
/**
 * A probed rate that isn't listed here is left out of the result, but the sound is still used.
 */
const RATES: readonly unknown[] = [32_000, 44_100, 48_000, 88_200, 96_000, 176_400, 192_000];

/**
 * This order is a ranking: the listing and `pickEffect` both sort by the index in it.
 */
const SOURCES = ["editor", "loops", "system"] as const;
export interface SoundEffect {
  id: string;
  name: string;
  file: string;
  category: EffectCategory;
  /** Null when it wasn't read. */
  duration_s: number | null;
  source: (typeof SOURCES)[number];
}
export interface SoundEffects {
  effects: SoundEffect[];
  /**
   * True when the loop inventory, a folder walk or the final cut to the limit left something out.
   */
  truncated: boolean;
}
interface Roots {
  loops?: readonly string[];
  editorParents?: readonly string[];
  system?: readonly string[];
}

/**
 * Collects in three passes, editor folders, then loops, then system sounds, into one map by path.
 * The loop inventory is read before them, because a file found in an editor folder also takes its
 * name, length and descriptive words from the loop entry of the same path.
 */
export async function readSoundEffects({
  roots = {},
  maxFiles = MAX_EFFECTS,
}: { roots?: Roots; maxFiles?: number } = {}): Promise<SoundEffects> {
  const loops = await inventoryLoops(roots.loops ? { roots: roots.loops } : {});
  const byFile = new Map(loops.loops.map((loop) => [loop.file, loop]));
  const taken = new Map<string, SoundEffect>();
  let { truncated } = loops;
  const take = (file: string, root: string, source: SoundEffect["source"]) => {
    // The first pass to meet a file settles its source. Without this check a sound in an editor
    // folder that is also a loop would end up as "loops" and lose its rank.
    if (!taken.has(file)) taken.set(file, effectOf(file, { root, source, loop: byFile.get(file) }));
  };
  for (const root of await editorFolders(roots.editorParents ?? EDITOR_PARENTS)) {
    const listed = await soundsIn(root, { match: SFX_EXT, maxDepth: MAX_DEPTH });
    truncated ||= listed.truncated;
    for (const file of listed.files) take(file, root, "editor");
  }
  for (const { file, kind } of loops.loops)
    if (kind === "effect") {
      // The separator keeps a root "/a/Loops" from claiming "/a/Loops2/x.caf". With no root found,
      // the file's own folder is used, and then no folder names join the words.
      const root = loops.roots.find((one) => file.startsWith(one.root + sep))?.root;
      take(file, root ?? dirname(file), "loops");
    }
  for (const root of roots.system ?? SYSTEM_ROOTS) {
    const listed = await soundsIn(root, { match: SYSTEM_EXT, maxDepth: SYSTEM_DEPTH });
    truncated ||= listed.truncated;
    for (const file of listed.files) take(file, root, "system");
  }
  // Sorting comes before the cut, so a small `maxFiles` keeps the editor's sounds first.
  const effects = [...taken.values()].toSorted(
    (a, b) =>
      SOURCES.indexOf(a.source) - SOURCES.indexOf(b.source) ||
      ordered(a.name, b.name) ||
      ordered(a.file, b.file),
  );
  // A caller can lower the limit but not raise it above `MAX_EFFECTS`.
  const limit = Math.min(maxFiles, MAX_EFFECTS);
  return { effects: effects.slice(0, limit), truncated: truncated || effects.length > limit };
}

/**
 * Compares without regard to the locale, so the order doesn't change with the language of the Mac.
 */
const ordered = (a: string, b: string): number => (a === b ? 0 : a < b ? -1 : 1);

function effectOf(
  file: string,
  {
    root,
    source,
    loop,
  }: { root: string; source: SoundEffect["source"]; loop?: LoopEntry | undefined },
): SoundEffect {
  const name = loop?.name ?? basename(file, extname(file));
  const { category, subcategory, descriptors = [] } = loop ?? {};
  // Underscores must become spaces because `\b` counts them as part of a word. "DeepRiser02" turns
  // into "deep riser 02", which the riser pattern then finds. An absent category joins as empty
  // text.
  const words = [name, relative(root, dirname(file)), category, subcategory, ...descriptors]
    .join(" ")
    .replaceAll(/[_-]|(?<=\p{Ll})(?=\p{Lu}|\d)/gu, " ") // "DeepRiser02"
    .toLowerCase();
  const found = CATEGORY_WORDS.find(([, pattern]) => pattern.test(words));
  // A system sound stays unread even if a loop entry knows its length; `soundOf` asks the probe
  // when it needs one.
  const length = source === "system" ? null : (loop?.duration_s ?? null);
  return {
    id: sha256(file).slice(0, 16),
    name,
    file,
    category: found?.[0] ?? "other",
    duration_s: length === null ? null : Number(length.toFixed(3)),
    source,
  };
}

/**
 * A directory entry that is a link doesn't count as a directory, so linked folders are left out.
 */
async function editorFolders(parents: readonly string[]): Promise<string[]> {
  const found = await Promise.all(
    parents.map(async (parent) =>
      (await entriesOf(parent))
        .filter((entry) => entry.isDirectory() && EDITOR_NAME.test(entry.name))
        .map(({ name }) => join(parent, name)),
    ),
  );
  return [...new Set(found.flat())].toSorted();
}

/**
 * A folder that is absent or can't be read counts as empty. The sorting matters to the walk, whose
 * limits cut by this order.
 */
const entriesOf = async (folder: string): Promise<Dirent[]> => {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  return entries
    .filter(({ name }) => !name.startsWith("."))
    .toSorted((a, b) => ordered(a.name, b.name));
};

/** A link is followed only to a sound inside the root. */
async function soundsIn(
  root: string,
  { match, maxDepth }: { match: RegExp; maxDepth: number },
): Promise<{ files: string[]; truncated: boolean }> {
  // Link targets are compared as real paths. If the root is itself reached through a link, its
  // unresolved path would make links that stay inside look foreign.
  const real = await realpath(root).catch(() => root);
  const files: string[] = [];
  let met = 0;
  const isInside = async (link: string) => {
    const target = await realpath(link).catch(() => null);
    if (!target?.startsWith(real + sep)) return false;
    return stat(target).then(
      (found) => found.isFile(),
      () => false,
    );
  };
  // Gives false once a limit is met, and the callers pass that up, so the whole walk stops and not
  // just one folder. The check runs on the next entry, so exactly 5000 sounds with nothing after
  // them aren't truncated.
  const enter = async (folder: string, depth: number): Promise<boolean> => {
    for (const entry of await entriesOf(folder)) {
      met += 1;
      if (met > MAX_ENTRIES || files.length >= MAX_EFFECTS) return false;
      const path = join(folder, entry.name);
      if (entry.isDirectory()) {
        if (depth < maxDepth && !(await enter(path, depth + 1))) return false;
      } else if (match.test(entry.name)) {
        // A link is kept under its own path, so it and its target can both be listed. A link to a
        // folder fails here and is never entered, which also rules out cycles.
        if (entry.isFile() || (entry.isSymbolicLink() && (await isInside(path)))) files.push(path);
      }
    }
    return true;
  };
  const isWhole = await enter(root, 0);
  return { files, truncated: !isWhole };
}

export interface EffectWish {
  category?: EffectCategory;
  /**
   * In seconds. A sound of unknown length isn't refused, but it ranks behind those known to fit.
   */
  maxDuration_s?: number;
  avoid?: readonly string[];
}

/**
 * Filters, sorts and takes the first, or null when nothing is left. Name and path settle ties
 * last, so the order of the input has no say.
 */
export function pickEffect(
  effects: readonly SoundEffect[],
  { category, maxDuration_s: longest, avoid = [] }: EffectWish = {},
): SoundEffect | null {
  const isUnread = ({ duration_s: length }: SoundEffect) => Number(length === null);
  const [best = null] = effects
    .filter(
      ({ id, category: own, duration_s: length }) =>
        !avoid.includes(id) &&
        (!category || own === category) &&
        (longest === undefined || length === null || length <= longest),
    )
    .toSorted(
      (a, b) =>
        (longest === undefined ? 0 : isUnread(a) - isUnread(b)) ||
        SOURCES.indexOf(a.source) - SOURCES.indexOf(b.source) ||
        a.name.length - b.name.length ||
        ordered(a.name, b.name) ||
        ordered(a.file, b.file),
    );
  return best;
}

type Probe = (
  file: string,
) => Promise<{ duration_s?: unknown; audio_channels?: unknown; audio_rate?: unknown } | null>;

/** `wish`: "punch-ins", "titles" or "both". */
export async function effectsForPlan(
  wish: string,
  {
    read = () => readSoundEffects(),
    probe,
  }: { read?: () => Promise<SoundEffects>; probe?: Probe } = {},
): Promise<{ effects: Partial<Record<PlanKind, SoundFile>>; missing: PlanKind[] }> {
  // An unknown wish, such as "off", gives no kinds and returns before any folder is read.
  const kinds = WISHED_SOUNDS.get(wish) ?? [];
  const found: Partial<Record<PlanKind, SoundFile>> = {};
  if (kinds.length === 0) return { effects: found, missing: [] };
  // A failed read counts as no sounds, so the wished kinds are reported as missing and the plan
  // goes on.
  const { effects } = await read().catch((): SoundEffects => ({ effects: [], truncated: false }));
  for (const kind of kinds) {
    const sound = await soundOf(effects, PLAN_KINDS[kind], probe);
    if (sound) found[kind] = sound;
  }
  return { effects: found, missing: kinds.filter((kind) => !found[kind]) };
}

async function soundOf(
  effects: readonly SoundEffect[],
  categories: readonly EffectCategory[],
  probe: Probe | undefined,
): Promise<SoundFile | null> {
  // Each pick is added at once, so the next turn gets the runner-up and not the same sound again.
  const avoid: string[] = [];
  for (const category of categories) {
    for (let at = 0; at < TRIES; at += 1) {
      const pick = pickEffect(effects, { category, maxDuration_s: PLAN_MAX_S, avoid });
      if (!pick) break;
      avoid.push(pick.id);
      const { file, name, duration_s: known } = pick;
      // A length of 0 counts as unknown too and is probed.
      const facts = known ? null : await probe?.(file).catch(() => null);
      const length = known || Number(facts?.duration_s);
      // The range is negated on purpose: an absent or failed probe gives NaN, which fails both
      // comparisons and is skipped here. Asking for "too short or too long" would let it through.
      if (!(length >= PLAN_MIN_S && length <= PLAN_MAX_S)) continue;
      const { audio_channels: channels, audio_rate: rate } = facts ?? {};
      const isCount = isNumber(channels) && Number.isInteger(channels) && channels >= 1;
      return {
        file,
        duration_s: Number(length.toFixed(3)),
        name: cutText(name, MAX_NAME),
        ...(isCount && channels <= 8 && { channels }),
        ...(isNumber(rate) && RATES.includes(rate) && { rate }),
      };
    }
  }
  return null;
}
