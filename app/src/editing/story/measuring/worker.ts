/**
 * NAME     worker: the thread that measures one thing and ends
 * SCOPE    Started by index.ts. Needs no desktop shell, and neither does anything that it imports.
 */
import { tmpdir } from "node:os";
import { parentPort, workerData } from "node:worker_threads";
import { pickAdapter } from "#main/platform/index.ts";
import type { Platform, Runner } from "#main/platform/types.ts";
import { errorMessage } from "#main/shared/errors.ts";
import { systemName } from "#main/shared/system.ts";
import { type ClipSource, readEventColour } from "../../analysis/colour/frame-colour.ts";
import { captionLook, type TimedPicture } from "../../analysis/caption-look/index.ts";
import { matchToStats } from "../../analysis/colour/match.ts";
import { motionNeed } from "../../analysis/motion-need.ts";
import { factsOfFaces } from "../../analysis/skin/skin-facts.ts";
import { type MusicFeatures, songFeatures, SongRefused } from "../../analysis/song/index.ts";
import { type DecodedSound, decodeSound, onsetEnvelope } from "../../analysis/sound/index.ts";
import type { Refused } from "../../frames/index.ts";
import { safeRun } from "../clip-read/safe-run.ts";
import { type CubeFile, readCube, readLutLattice } from "../user-luts/cube-file.ts";

interface Context {
  platform: Platform;
  run: Runner;
  tmpdir: string;
}

/** What is measured here would hold up the main thread for a tenth of a second or more. */
const MEASURES = {
  /** Its samples are shared, so that no other thread copies them. */
  async sound({ file }: { file: string }, context: Context): Promise<DecodedSound | Refused> {
    const sound = await decodeSound(file, context);
    if (!sound.ok) return sound;
    const mono = new Int16Array(new SharedArrayBuffer(sound.mono.byteLength));
    mono.set(sound.mono);
    return { ok: true, rate: sound.rate, mono };
  },

  async onsets({ mono, rate }: { mono: Int16Array; rate: number }): Promise<Float64Array> {
    return onsetEnvelope(mono, rate);
  },

  motion: motionNeed,

  /** The colour around some moments, through a LUT if one is given. */
  async colour(
    request: {
      file: string;
      source: ClipSource;
      times: readonly number[];
      lut: { path: string; sha256: string } | null;
    },
    context: Context,
  ): Promise<Awaited<ReturnType<typeof readEventColour>>> {
    const { file, source, times, lut } = request;
    const lattice = lut ? await readLutLattice(lut) : undefined;
    return readEventColour(file, context, { source, times, lut: lattice });
  },

  /** A song that can't be used comes back with the code of the reason. */
  async song(
    { file }: { file: string },
    context: Context,
  ): Promise<MusicFeatures | { refused: string }> {
    try {
      return await songFeatures(file, { ...context, tmpDir: context.tmpdir });
    } catch (error) {
      if (error instanceof SongRefused) return { refused: error.code };
      throw error;
    }
  },

  async cube({ path }: { path: string }): Promise<CubeFile> {
    return readCube(path);
  },

  // What follows takes decoded pictures, since on Windows only the main thread can decode them.

  async grade(of: { colours: Parameters<typeof matchToStats> }) {
    const { cube, check } = matchToStats(...of.colours);
    return { cube, check };
  },

  async skin(of: { faces: Parameters<typeof factsOfFaces> }) {
    return factsOfFaces(...of.faces);
  },

  async captions({ pictures }: { pictures: readonly TimedPicture[] }) {
    return captionLook(pictures);
  },
};

export type Measures = typeof MEASURES;
export type Answer<Value> = { value: Value } | { error: string };

const port = parentPort;
if (port) {
  const { name, input }: { name: keyof Measures; input: never } = workerData;
  const stop = new AbortController();
  port.once("message", () => stop.abort());
  const platform = pickAdapter(systemName());
  const context = { platform, run: safeRun(platform.apps, stop.signal), tmpdir: tmpdir() };
  const answer: Answer<unknown> = await MEASURES[name](input, context).then(
    (value) => ({ value }),
    (error: unknown) => ({ error: errorMessage(error) }),
  );
  port.postMessage(answer);
  port.close();
}
