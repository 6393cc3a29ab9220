/**
 * NAME     embedding: computes a speaker embedding
 * PURPOSE  Tells apart the speakers on the far side of a call, with a neural model if one is installed.
 * SCOPE    speakerEmbedding is the entry point. NeuralEmbedder is only created in development runs.
 * NOTES    Never rejects; null means no vector. `onnxruntime-node` is not a dependency: to use the neural path,
 *          install it and put a model in the folder.
 */
import { existsSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { createRequire } from "node:module";
import { homedir } from "node:os";
import { join } from "node:path";
import { createBreather } from "#main/knowledge/breather.ts";
import { type Clock, systemClock } from "#main/shared/clock.ts";
import { isRecord, parseRecord } from "#main/shared/values.ts";
import { FEWEST_FRAMES, l2norm, logMelFrames, voiceEmbeddingInSteps } from "./features.ts";

export { l2norm };

export const DEFAULT_MODEL_DIR = join(homedir(), ".appdata", "models");
const MODEL_FILE = "speaker-embedding.onnx";
/** Describes the model's input where it differs from DEFAULTS. */
const MANIFEST_FILE = "speaker-embedding.json";

export const DEFAULTS = Object.freeze({ nMels: 80, layout: "NFC", meanNorm: true });

export interface EmbedOptions {
  /** Mel bands per frame. */
  nMels: number;
  /** "NCF" for bands before frames; anything else is frames before bands. */
  layout: string;
  /** Subtract each band's mean over time. */
  meanNorm: boolean;
  inputName: string;
  outputName: string;
}

/** The part of onnxruntime-node that is used. */
export interface InferenceRuntime {
  Tensor: new (type: "float32", data: Float32Array, dims: readonly number[]) => object;
  InferenceSession: { create(path: string): Promise<InferenceModel> };
}
export interface InferenceModel {
  readonly inputNames: readonly string[];
  readonly outputNames: readonly string[];
  run(feeds: Record<string, object>): Promise<Record<string, { data: ArrayLike<unknown> }>>;
}

export interface ModelWanted {
  /** Receives user-facing progress messages. */
  onStatus?: (message: string) => void;
  signal?: AbortSignal;
}

export interface NeuralEmbedderRequest {
  modelDir?: string | null | undefined;
  /** Fetch a missing model. */
  autoDownload?: ModelWanted | null;
}

export interface NeuralEmbedderDeps {
  /** Puts the model into the folder, or rejects. */
  ensureSpeakerModel?: (wanted: ModelWanted & { dir: string }) => Promise<unknown>;
  /** Throws when it is not installed. */
  loadRuntime?: () => unknown;
}

export interface Embedder {
  embed(pcm: Uint8Array): Promise<number[] | null>;
}

export class NeuralEmbedder implements Embedder {
  readonly #runtime: InferenceRuntime;
  readonly #model: InferenceModel;
  readonly options: Readonly<EmbedOptions>;

  private constructor(runtime: InferenceRuntime, model: InferenceModel, options: EmbedOptions) {
    this.#runtime = runtime;
    this.#model = model;
    this.options = options;
  }

  /** Returns quickly when there is no model. */
  static async create(
    { modelDir, autoDownload }: NeuralEmbedderRequest = {},
    { ensureSpeakerModel, loadRuntime = loadOnnx }: NeuralEmbedderDeps = {},
  ): Promise<NeuralEmbedder | null> {
    const dir = modelDir || DEFAULT_MODEL_DIR;
    const file = join(dir, MODEL_FILE);
    try {
      if (!existsSync(file)) {
        if (!autoDownload || !ensureSpeakerModel) return null;
        await ensureSpeakerModel({ ...autoDownload, dir });
        if (!existsSync(file)) return null;
      }
      const runtime = loadRuntime();
      if (!isRuntime(runtime)) return null;
      const model = await runtime.InferenceSession.create(file);
      const options = resolveOptions(await readManifest(dir), model);
      return options && new NeuralEmbedder(runtime, model, options);
    } catch {
      return null;
    }
  }

  async embed(pcm: Uint8Array): Promise<number[] | null> {
    try {
      const frames = logMelFrames(pcm, { nMels: this.options.nMels });
      if (frames.length < FEWEST_FRAMES) return null;
      return await embedFromFrames(this.#runtime, this.#model, frames, this.options);
    } catch {
      return null;
    }
  }
}

export async function embedFromFrames(
  runtime: Pick<InferenceRuntime, "Tensor">,
  model: Pick<InferenceModel, "run">,
  frames: readonly Float32Array[],
  { layout, meanNorm, inputName, outputName }: Omit<EmbedOptions, "nMels">,
): Promise<number[]> {
  const count = frames.length;
  const bands = frames[0]?.length ?? 0;
  const means = new Float32Array(bands);
  if (meanNorm)
    for (let f = 0; f < bands; f++) {
      for (const frame of frames) means[f] = (means[f] ?? 0) + (frame[f] ?? 0);
      means[f] = (means[f] ?? 0) / count;
    }
  const bandsFirst = layout === "NCF";
  const data = new Float32Array(count * bands);
  for (const [t, frame] of frames.entries())
    for (let f = 0; f < bands; f++)
      data[bandsFirst ? f * count + t : t * bands + f] = (frame[f] ?? 0) - (means[f] ?? 0);
  const dims = bandsFirst ? [1, bands, count] : [1, count, bands];
  const answer = await model.run({ [inputName]: new runtime.Tensor("float32", data, dims) });
  const vector = answer[outputName];
  if (!vector) throw new Error(`the speaker model gave no ${outputName}`);
  return l2norm(Array.from(vector.data, Number));
}

/**
 * Vectors within a meeting are compared with each other, so they must be of one kind. With an embedder, audio that it
 * cannot embed returns null instead of falling back.
 */
export async function speakerEmbedding(
  pcm: Uint8Array,
  embedder?: Embedder | null,
  clock: Pick<Clock, "monotonic"> = systemClock,
): Promise<number[] | null> {
  try {
    if (embedder) return await embedder.embed(pcm);
    return await voiceEmbeddingInSteps(pcm, createBreather(clock));
  } catch {
    return null;
  }
}

function loadOnnx(): unknown {
  return createRequire(import.meta.url)("onnxruntime-node");
}

function isRuntime(value: unknown): value is InferenceRuntime {
  return (
    isRecord(value) &&
    typeof value["Tensor"] === "function" &&
    (typeof value["InferenceSession"] === "function" || isRecord(value["InferenceSession"]))
  );
}

async function readManifest(dir: string): Promise<Record<string, unknown>> {
  return parseRecord(await readFile(join(dir, MANIFEST_FILE), "utf8").catch(() => "")) ?? {};
}

function resolveOptions(
  manifest: Record<string, unknown>,
  { inputNames, outputNames }: InferenceModel,
): EmbedOptions | null {
  const named = (key: string) => {
    const value = manifest[key];
    return typeof value === "string" && value ? value : undefined;
  };
  const inputName = named("inputName") ?? inputNames[0];
  const outputName = named("outputName") ?? outputNames[0];
  if (!inputName || !outputName) return null;
  return {
    nMels: Number(manifest["nMels"]) || DEFAULTS.nMels,
    layout: named("layout") ?? DEFAULTS.layout,
    meanNorm: "meanNorm" in manifest ? Boolean(manifest["meanNorm"]) : DEFAULTS.meanNorm,
    inputName,
    outputName,
  };
}
