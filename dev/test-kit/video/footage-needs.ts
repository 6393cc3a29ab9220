/**
 * NAME     footage-needs: answers the video engine's questions about real clips, without the app around them
 * PURPOSE  The stand-in engine is tested on what the app really measures.
 * SCOPE    footageNeeds reads a folder of clips, and returns the job runner's needs for them
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { gunzipSync } from "node:zlib";
import { readEventColour } from "#main/editing/analysis/colour/frame-colour.ts";
import { motionNeed } from "#main/editing/analysis/motion-need.ts";
import { songFeatures } from "#main/editing/analysis/song/index.ts";
import { decodeSound, onsetEnvelope } from "#main/editing/analysis/sound/index.ts";
import { probeClip } from "#main/editing/media/probe-clip/index.ts";
import { defaultAnalyseClip } from "#main/editing/story/clip-read/analyse-clip.ts";
import { readerClips } from "#main/editing/story/clip-read/index.ts";
import type { CustomLutHarvest } from "#main/editing/story/harvest/index.ts";
import { ingestPile } from "#main/editing/story/ingest/index.ts";
import { createStoryNeeds } from "#main/editing/story/needs/index.ts";
import { buildStorySheet } from "#main/editing/story/story-sheet.ts";
import type { RunnerDeps } from "#main/jobs/runner/types.ts";
import { isRecord } from "#main/shared/values.ts";
import type { ColourAsk } from "#main/shared/video-wire.ts";
import { mediaFramework, runMediaTool } from "./media-framework.ts";

export interface FootageNeedsOptions {
  /**
   * A folder of clips, which is the one source that the pile is sorted from.
   */
  clips: string;
  /**
   * Serves at once as the folder for temporary files, for user data and for the story, and takes
   * the colour files when a job names no output folder.
   */
  data: string;
  /** A song of the user's own, by its reference. */
  songs?: Readonly<Record<string, string>>;
  harvest?: CustomLutHarvest;
  /** The sorted clips are in the editor before the film is written. */
  isImported?: boolean;
}

/**
 * Reads the clips and songs before it returns, so the needs look those results up by id or
 * reference in two maps. Motion, sheets and colour signatures are worked out only when a job asks
 * for them.
 */
export async function footageNeeds(options: FootageNeedsOptions) {
  const { clips: folder, data, songs = {}, harvest, isImported = false } = options;
  mkdirSync(data, { recursive: true });
  const deps = { platform: mediaFramework, run: runMediaTool, tmpdir: data };
  const { signal } = new AbortController();
  const pile = await ingestPile(
    { storyId: "day-out", sources: [folder] },
    { userData: data, probe: (file, how) => probeClip(file, { platform: mediaFramework, ...how }) },
  );
  const read = await Promise.all(
    readerClips(pile).map(async (clip) => {
      const analysis = await defaultAnalyseClip(clip, { ...deps, signal });
      // One clip that can't be analysed rejects the whole call and names its file, so needs are
      // not returned with that clip's record missing.
      if (!analysis.ok) throw new Error(`${clip.file}: ${analysis.why}`);
      const { ok: _ok, ...known } = analysis;
      const record = { ...known, v: 1 as const, id: clip.id, key: "", read_s: 0, x_rt: null };
      return [clip.id, record] as const;
    }),
  );
  const records = new Map(read);
  const measured = new Map(
    await Promise.all(
      Object.entries(songs).map(async ([ref, file]) => {
        const features = await songFeatures(file, { ...deps, tmpDir: data });
        return [ref, { ref, features, file, duration_s: features.duration_s }] as const;
      }),
    ),
  );
  const needs = createStoryNeeds({
    pileOf: () => pile,
    storyDirOf: () => data,
    // The map filled above takes the place of a cache on disk: the folder is ignored, and an id
    // without a record gives null.
    loadCached: async (_folder, { id }) => records.get(id) ?? null,
    decodeSound: (file) => decodeSound(file, deps),
    onsetEnvelope,
    buildSheet: (need, clipOf) => buildStorySheet(need, clipOf, deps),
    motion: (need) => motionNeed({ ...need }, deps),
    songOf: (_job, ref) => measured.get(ref) ?? null,
    keepSheet: async () => {},
  });

  // The phase decides the answer: `folder` returns the output folder with no cubes in it, `write`
  // unpacks the given cubes to files, and anything else measures colour signatures.
  async function colour(need: ColourAsk, outDir: string) {
    if (need.phase === "folder") return { dir: outDir, luts: [], ...(harvest && { harvest }) };
    if (need.phase === "write") {
      const luts = join(outDir, "luts");
      mkdirSync(luts, { recursive: true });
      const paths = need.cubes.map(({ name, gz }) => {
        // Each cube arrives as gzip data in base64. Two cubes with the same name leave one file,
        // the later one, and its path is listed twice.
        writeFileSync(join(luts, name), gunzipSync(Buffer.from(gz, "base64")));
        return join(luts, name);
      });
      return { paths };
    }
    const sigs: Record<string, unknown> = {};
    // Signatures are keyed by clip alone: if a clip is listed at 2 s and again at 5 s, the reading
    // at 5 s replaces the first one.
    for (const { clip: id, at_s } of need.clips) {
      const clip = pile.clips.find((one) => one.id === id);
      const { width, height } = clip?.facts.video ?? {};
      // A clip that isn't in the pile or has no picture size is left out, as is one whose colour
      // can't be read, so the answer can hold fewer signatures than were asked for.
      if (!clip || !width || !height) continue;
      const source = { width, height, duration_s: clip.duration_s };
      const found = await readEventColour(clip.file, deps, { source, times: [at_s] });
      if (found.ok) sigs[id] = found.sig;
    }
    return { sigs };
  }

  // The spread has to come first, so that the two entries below win over entries of the same name
  // in it.
  const laneNeeds: RunnerDeps["laneNeeds"] = {
    ...needs,
    colour: async (need, { outDir }) => colour(need as unknown as ColourAsk, outDir ?? data),
    "organise-card": async (need) =>
      isRecord(need) && need["phase"] === "offer" ? { shown: true } : { imported: isImported },
  };
  return { pile, laneNeeds };
}
