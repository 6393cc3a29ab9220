/**
 * NAME     media-rights: which files a made edit may play, and which its movie may read
 * PURPOSE  A render spec comes from the engine. It names no file that this computer didn't give to the edit.
 * SCOPE    playablePath for the page's player; checkedSpec for a movie and for a preview of the music
 */
import { realpath } from "node:fs/promises";
import { extname, sep } from "node:path";
import type { MediaWire, RenderSpecWire } from "#main/shared/render-spec-wire.ts";
import type { Missing } from "../export/index.ts";
import { isPicture } from "../brand-kit/index.ts";
import type { MadeSeed, SessionDeps } from "./types.ts";

const MAX_LOOPS = 32;
const LOOPS: readonly string[] = [".caf", ".aif", ".aiff", ".aifc"];
const isLoop = (file: string): boolean => LOOPS.includes(extname(file).toLowerCase());
const isLut = (file: string): boolean => extname(file).toLowerCase() === ".cube";

/** With every link resolved. Null for a path that leads nowhere. */
function realOf(path: string | null | undefined): Promise<string | null> {
  return path ? realpath(path).catch(() => null) : Promise.resolve(null);
}

const isInside = (file: string, folders: readonly (string | null)[]): boolean =>
  folders.some((folder) => folder !== null && file.startsWith(folder + sep));

/** Returns the path to read, or null. */
export async function playablePath(seed: MadeSeed, file: string): Promise<string | null> {
  const { companion, used, picks } = seed;
  if (!file) return null;
  if (file === seed.file || file === companion) return file;
  const real = await realOf(file);
  if (!real) return null;
  if (used.cameras.includes(file)) return real;
  if (file === used.music && real === (await realOf(picks.music))) return real;
  if (!used.broll.includes(file)) return null;
  return isInside(real, await Promise.all(picks.broll.map(realOf))) ? real : null;
}

export function logoEntry({ logo, media }: RenderSpecWire): MediaWire | null {
  return media.find(({ id, kind }) => kind === "image" && id === logo?.media) ?? null;
}

/** The brand kit's logo as it is now, if the edit shows that one. */
export async function kitLogo(
  { kit }: Pick<SessionDeps, "kit">,
  spec: RenderSpecWire,
): Promise<string | null> {
  const real = await realOf(logoEntry(spec)?.file);
  return real !== null && real === (await realOf(kit.read().kit.logo?.file)) ? real : null;
}

export interface CheckedSpec {
  /** With the real path of each file that may be read. */
  spec: RenderSpecWire;
  reals: ReadonlySet<string>;
  /** What can't be read. Null when all can. */
  missing: Missing | null;
}

export async function checkedSpec(
  deps: Pick<SessionDeps, "kit" | "loopFiles" | "loopRoots">,
  seed: MadeSeed,
  spec: RenderSpecWire,
): Promise<CheckedSpec> {
  const loops = spec.media.filter(({ kind }) => kind === "loop").length;
  const readsLoops = loops > 0 && loops <= MAX_LOOPS;
  const [outDir, logo, inventory, roots] = await Promise.all([
    realOf(seed.outDir),
    kitLogo(deps, spec),
    readsLoops ? (deps.loopFiles?.().catch(() => null) ?? null) : null,
    Promise.all(deps.loopRoots.map(realOf)),
  ]);

  async function allowed({ kind, file }: MediaWire): Promise<string | null> {
    const real = await realOf(file);
    if (kind === "loop") {
      const isHere = inventory?.includes(file) && isLoop(file);
      return isHere && real && isLoop(real) && isInside(real, roots) ? real : null;
    }
    const plays = await playablePath(seed, file);
    if (plays) return plays === file ? (real ?? file) : plays;
    if (!real) return null;
    const isOwnLut = kind === "lut" && isLut(file) && isLut(real) && seed.wrote.includes(file);
    if (isOwnLut && isInside(real, [outDir])) return real;
    return kind === "image" && real === logo ? real : null;
  }

  const paths = new Map<MediaWire, string>();
  for (const entry of spec.media) {
    const real = await allowed(entry);
    if (real) paths.set(entry, real);
  }
  const media = spec.media.map((entry) => ({ ...entry, file: paths.get(entry) ?? entry.file }));
  const left = spec.media.filter((entry) => !paths.has(entry));
  return {
    spec: { ...spec, media },
    reals: new Set(paths.values()),
    missing: missingOf(left, spec, inventory),
  };
}

/** Names a reason only. The file stays unread. */
function missingOf(
  left: readonly MediaWire[],
  spec: RenderSpecWire,
  inventory: readonly string[] | null,
): Missing | null {
  const reasons = left.map((entry): Missing => {
    if (entry === logoEntry(spec) && isPicture(entry.file)) return "logo";
    const isGone = inventory !== null && !inventory.includes(entry.file);
    return entry.kind === "loop" && isLoop(entry.file) && isGone ? "loop" : "other";
  });
  for (const reason of ["other", "logo", "loop"] as const)
    if (reasons.includes(reason)) return reason;
  return null;
}
