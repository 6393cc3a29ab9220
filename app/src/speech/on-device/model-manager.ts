/**
 * NAME     model-manager: lists and downloads the on-device decoder's model files
 * PURPOSE  Makes sure that a good model is installed, and falls back to whatever is there.
 * SCOPE    ensureModel, downloadModel, ensureSpeakerModel and listAvailable. Development runs only.
 * NOTES    No digest is pinned yet, so nothing is downloaded: copy each file's SHA-256 from the hub into its entry.
 */
import { readdirSync, statSync } from "node:fs";
import { join } from "node:path";
import { DEFAULT_MODEL_DIR } from "#main/audio/embedding.ts";
import { attempt, errorMessage } from "#main/shared/errors.ts";
import { type DownloadOptions, downloadVerified } from "./verified-download.ts";

const REPOSITORY = "https://huggingface.co/ggerganov/whisper.cpp/resolve/main/";
/**
 * A file counts as an installed model only if it is larger than this, so an empty or cut-off stub
 * is passed over. Downloads get the same number as their minimum.
 */
const MIN_MODEL_BYTES = 1_000_000;

export interface RegisteredModel {
  url: string;
  bytes: number;
  /**
   * With null here, downloadModel refuses the entry.
   */
  sha256: string | null;
  tier: string;
  /** Word error rate, in percent. */
  wer: number;
  desc: string;
}

/**
 * Each row is a tuple whose name serves twice: as the key of the map and as the last part of the
 * URL.
 */
const MODEL_REGISTRY: ReadonlyMap<string, RegisteredModel> = new Map(
  (
    [
      [
        "ggml-large-v3-turbo-q5_0.bin",
        574_041_195,
        null,
        "recommended",
        8,
        "Large V3 Turbo quantized — best accuracy/size ratio (~92%, ~570 MB)",
      ],
      [
        "ggml-large-v3-turbo.bin",
        1_624_555_275,
        null,
        "best",
        8,
        "Large V3 Turbo full precision — best accuracy (~92%, ~1.6 GB)",
      ],
      [
        "ggml-medium.en.bin",
        1_533_774_781,
        null,
        "good",
        10,
        "Medium English — very good accuracy (~90%, ~1.5 GB)",
      ],
      [
        "ggml-small.en.bin",
        487_614_201,
        null,
        "fallback",
        12,
        "Small English — good accuracy (~85%, ~490 MB)",
      ],
      [
        "ggml-base.en.bin",
        147_964_211,
        null,
        "minimal",
        17,
        "Base English — moderate accuracy (~83%, ~148 MB)",
      ],
    ] as const
  ).map(([name, bytes, sha256, tier, wer, desc]) => [
    name,
    { url: REPOSITORY + name, bytes, sha256, tier, wer, desc },
  ]),
);

const RECOMMENDED_MODEL = "ggml-large-v3-turbo-q5_0.bin";
export const FINETUNED_MODEL = "ggml-finetuned.bin";
/** With one of these installed, nothing is downloaded. */
export const QUALITY_MODELS: readonly string[] = [
  FINETUNED_MODEL,
  RECOMMENDED_MODEL,
  "ggml-large-v3-turbo.bin",
  "ggml-large-v3.bin",
  "ggml-medium.en.bin",
  "ggml-small.en.bin",
  "ggml-medium.bin",
  "ggml-small.bin",
];

const SPEAKER_MODEL = {
  name: "speaker-embedding.onnx",
  desc: "ECAPA-TDNN speaker embedding — neural diarization (~192-dim x-vector)",
  bytes: 25_000_000,
  minBytes: 500_000,
  url: "",
  sha256: "",
};

export interface ModelOptions extends DownloadOptions {
  dir?: string | undefined;
  onStatus?: (message: string) => void;
  registry?: ReadonlyMap<string, RegisteredModel>;
}

export interface EnsuredModel {
  model: string | null;
  downloaded: boolean;
}

/** Two downloads of one file would write to the same temporary path. */
const underWay = new Map<string, Promise<string>>();

/**
 * Rejects for an unknown name or an entry without a digest, and both tests come before the look at
 * the disk. A large enough file that is already there is returned without a download.
 */
export async function downloadModel(name: string, options: ModelOptions = {}): Promise<string> {
  const { dir, registry = MODEL_REGISTRY } = options;
  const entry = registry.get(name);
  if (!entry)
    throw new Error(`Unknown model: ${name}. Available: ${[...registry.keys()].join(", ")}`);
  if (!entry.sha256)
    throw new Error(`Refusing to download ${name}: no pinned SHA-256 to verify against`);
  const path = join(dir || DEFAULT_MODEL_DIR, name);
  if (sizeOf(path) > MIN_MODEL_BYTES) return path;
  // The digest is repeated after the spread because the spread alone would keep its type as
  // possibly null, although the test above has ruled that out.
  const file = { ...entry, sha256: entry.sha256, minBytes: MIN_MODEL_BYTES };
  // Keyed by path, so the same model for two folders gives two downloads. A second caller for one
  // path shares the first promise, and its own options have no effect on that download. The entry
  // is removed on failure too, so a later call can try again.
  const download =
    underWay.get(path) ??
    downloadVerified(file, path, "Download failed", options).finally(() => underWay.delete(path));
  underWay.set(path, download);
  return download;
}

/** Never rejects. */
export async function ensureModel(
  options: ModelOptions & { model?: string } = {},
): Promise<EnsuredModel> {
  const { model: target = RECOMMENDED_MODEL, onStatus, registry = MODEL_REGISTRY } = options;
  const dir = options.dir || DEFAULT_MODEL_DIR;
  // The order of the names is the order of preference. A missing file has size 0 and is skipped.
  const firstInstalled = (names: readonly string[]) =>
    names.map((name) => join(dir, name)).find((path) => sizeOf(path) > MIN_MODEL_BYTES) ?? null;
  // Any quality model ends the search here, even if the caller asked for another one, and a
  // fine-tuned model comes before the rest. The base English model is not in that list, so with it
  // alone on disk a download is still tried.
  const good = firstInstalled(QUALITY_MODELS);
  if (good) return { model: good, downloaded: false };

  // Used for the message only: 574,041,195 bytes show as 574 MB. A name that is not in the
  // registry shows "?", and the download below then fails into the fallback.
  const bytes = registry.get(target)?.bytes;
  onStatus?.(
    `Downloading ${target} (${bytes ? Math.round(bytes / 1e6) : "?"} MB) for high-accuracy transcription...`,
  );
  try {
    const model = await downloadModel(target, options);
    onStatus?.(`Model ready: ${target}. On-device accuracy ~92%.`);
    return { model, downloaded: true };
  } catch (error) {
    onStatus?.(`Model download failed: ${errorMessage(error)}. Falling back to installed model.`);
    // The fallback takes the first file of the folder listing that is large enough, whatever its
    // accuracy, and gives null if there is none.
    return { model: firstInstalled(modelNames(dir)), downloaded: false };
  }
}

/**
 * Unlike ensureModel, this has no fallback: a missing source or a failed download rejects. Its
 * size floor is also its own, at 500,000 bytes.
 */
export async function ensureSpeakerModel(options: ModelOptions = {}): Promise<EnsuredModel> {
  const model = join(options.dir || DEFAULT_MODEL_DIR, SPEAKER_MODEL.name);
  if (sizeOf(model) > SPEAKER_MODEL.minBytes) return { model, downloaded: false };
  if (!SPEAKER_MODEL.url || !SPEAKER_MODEL.sha256)
    throw new Error("No verified speaker-embedding model source configured");
  options.onStatus?.("Downloading speaker embedding model for neural diarization...");
  await downloadVerified(SPEAKER_MODEL, model, "Speaker model download failed", options);
  options.onStatus?.("Speaker embedding model ready — neural diarization enabled.");
  return { model, downloaded: true };
}

/** Most accurate first. */
export function listAvailable(folder = DEFAULT_MODEL_DIR) {
  // No size floor applies here, so small files are listed as well, with their size. A file that
  // the registry does not know, such as the fine-tuned model, gets the "custom" tier.
  const models = modelNames(folder).map((name) => {
    const path = join(folder, name);
    const {
      desc = "User-provided model",
      tier = "custom",
      wer = null,
    } = MODEL_REGISTRY.get(name) ?? {};
    return {
      name,
      path,
      bytes: sizeOf(path),
      registered: MODEL_REGISTRY.has(name),
      desc,
      tier,
      wer,
    };
  });
  // An unknown error rate counts as 100 percent, which puts custom models last. The two models at
  // 8 percent keep the order of the folder listing, because the sort is stable.
  return models.sort((a, b) => (a.wer ?? 100) - (b.wer ?? 100));
}

/**
 * A folder that cannot be read gives an empty list. The pattern must end in ".bin", so the
 * ".bin.new" file of a conversion in progress is not taken for a model.
 */
function modelNames(folder: string): string[] {
  return (attempt(() => readdirSync(folder)) ?? []).filter((name) => /^ggml-.*\.bin$/.test(name));
}

/**
 * Gives 0 for a file that is missing or cannot be read, so callers need only compare sizes.
 */
function sizeOf(path: string): number {
  return attempt(() => statSync(path, { throwIfNoEntry: false })?.size) ?? 0;
}
