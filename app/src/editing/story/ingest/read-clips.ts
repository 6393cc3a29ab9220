/**
 * NAME     read-clips: reads the facts of a pile's clips, one after the other
 * SCOPE    Sets exact copies aside, and finds each clip's proxy and thumbnail
 */
import { readdir, realpath, stat } from "node:fs/promises";
import { errorMessage } from "#main/shared/errors.ts";
import { pathNames } from "#main/shared/paths.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { isProxyLength } from "../../frames/index.ts";
import { clipVerdict } from "../../gates/story/story-source.ts";
import type { MediaFacts } from "../../media/probe-clip/index.ts";
import { createProgress, type ProgressSnapshot } from "../progress.ts";
import { type FactsDeps, readFacts } from "./clip-facts.ts";
import { fingerprint } from "./fingerprint.ts";
import { groupBy } from "./group-by.ts";
import type { ListedFile, Listing } from "./list-sources.ts";
import { masterFinder, proxyMasterStems } from "./pair-companions.ts";
import type { PairedProxy, StoryPile } from "./types.ts";
import { isDiskGone } from "./volumes.ts";

export interface ReadDeps extends FactsDeps {
  signal?: Pick<AbortSignal, "aborted">;
  onProgress?: (progress: ProgressSnapshot) => void;
  /** Where the system mounts its volumes. */
  volumesRoot?: string;
}

const MAX_REASON = 160;

// ---- Copies

export interface Master extends ListedFile {
  real: string;
}

/** A file that is reached by two paths is one clip. An exact copy is set aside. */
export async function withoutCopies(
  masters: readonly ListedFile[],
): Promise<{ kept: Master[]; same_file: StoryPile["same_file"] }> {
  const files = new Map<string, Master & { size: number | null }>();
  for (const master of masters) {
    const real = await realpath(master.file).catch(() => master.file);
    const size = await stat(real).then(
      (status) => status.size,
      () => null, // the probe says why
    );
    if (!files.has(real)) files.set(real, { ...master, real, size });
  }
  const sizes = groupBy([...files.values()], ({ size }) => size);
  const kept: Master[] = [];
  const same_file: StoryPile["same_file"] = [];
  const prints = new Map<string, string>();
  for (const file of files.values()) {
    const { size, real } = file;
    const isOnly = size === null || sizes.get(size)?.length === 1;
    const print = isOnly ? null : await fingerprint(real, size).catch(() => null);
    const first = print === null ? undefined : prints.get(print);
    if (first !== undefined) same_file.push({ file: file.file, of: first });
    else {
      if (print !== null) prints.set(print, file.file);
      kept.push(file);
    }
  }
  return { kept, same_file };
}

// ---- Facts

export interface ReadClip extends Master {
  facts: MediaFacts;
  cached: boolean;
  proxy: PairedProxy | null;
  thumb: string | null;
}

export interface ReadPile {
  clips: ReadClip[];
  rejects: StoryPile["rejects"];
  progress: ProgressSnapshot;
  /** The disk went away meanwhile. The clips after that were not read. */
  isCutShort: boolean;
}

/** Stops before the next clip once the signal is raised. */
export async function readClips(
  masters: readonly Master[],
  { files }: Listing,
  deps: ReadDeps,
): Promise<ReadPile> {
  const companions = companionsOf(masters, files);
  const siblingsOf = namesByFolder();
  const progress = createProgress({ total: masters.length });
  const clips: ReadClip[] = [];
  const rejects: StoryPile["rejects"] = [];
  let isCutShort = false;
  for (const master of masters) {
    if (deps.signal?.aborted || isCutShort) break;
    const { file } = master;
    progress.start();
    const siblings = await siblingsOf(master.dir);
    const read = await readFacts(file, siblings, deps).catch(async (error: unknown) => {
      isCutShort = await isDiskGone(master.real, deps.volumesRoot);
      const why = cutText(errorMessage(error), MAX_REASON);
      rejects.push({ file, reason: "unreadable", why });
      return null;
    });
    const verdict = clipVerdict(read?.facts);
    if (!verdict.ok) rejects.push({ file, reason: verdict.why, why: verdict.line });
    else if (read) {
      const own = companions.get(file) ?? [];
      const proxies = own.filter(({ role }) => role === "proxy");
      const proxy = await pairedProxy(read.facts, proxies, siblings, deps);
      const thumb = own.find(({ role }) => role === "thumb")?.file ?? null;
      clips.push({ ...master, ...read, proxy, thumb });
    }
    progress.finish(read?.cached === true);
    deps.onProgress?.(progress.snapshot());
  }
  return { clips, rejects, progress: progress.snapshot(), isCutShort };
}

function namesByFolder(): (dir: string) => Promise<string[]> {
  const known = new Map<string, Promise<string[]>>();
  return (dir) => {
    const names = known.get(dir) ?? readdir(dir).catch(() => []);
    known.set(dir, names);
    return names;
  };
}

/** The proxies and thumbnails of each clip, by the clip's path. */
function companionsOf(
  masters: readonly Master[],
  files: readonly ListedFile[],
): Map<string | undefined, ListedFile[]> {
  const masterOf = masterFinder(masters);
  const companions = files.filter(({ role }) => role === "proxy" || role === "thumb");
  return groupBy(
    companions,
    ({ dir, name }) => masterOf(dir, proxyMasterStems(name, pathNames(dir)))?.file,
  );
}

/** A proxy of another length shows something else, or was cut short. */
async function pairedProxy(
  { duration_s }: MediaFacts,
  proxies: readonly ListedFile[],
  siblings: readonly string[],
  deps: FactsDeps,
): Promise<PairedProxy | null> {
  for (const { file } of proxies) {
    // The media framework refuses some cameras' proxies, but their length stands in the file itself.
    const hasLength = (facts: MediaFacts) => facts.duration_s !== null;
    const read = await readFacts(file, siblings, deps, hasLength).catch(() => null);
    const { duration_s: length, video } = read?.facts ?? {};
    if (!length || !duration_s || !isProxyLength(length, duration_s)) continue;
    const fps = video?.fps ? `${video.fps.num}/${video.fps.den}` : null;
    return { file, fps, duration_s: length };
  }
  return null;
}
