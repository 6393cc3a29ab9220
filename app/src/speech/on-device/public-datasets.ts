/**
 * NAME     public-datasets: prepares public speech datasets as training samples
 * PURPOSE  Mixed with the user's few samples, they keep a fine-tuned model from forgetting other voices.
 * SCOPE    PublicDatasetManager and DATASET_REGISTRY. Each dataset has a folder named by its key.
 */
import { join } from "node:path";
import type { UnknownRecord } from "#main/shared/values.ts";
import { PREPARE_SCRIPT } from "./python-scripts.ts";
import { runPython } from "./python.ts";
import { DEFAULT_TRAINING_DIR, readSamples } from "./training-collector.ts";

const DEFAULT_DATASETS_DIR = join(DEFAULT_TRAINING_DIR, "datasets");

export const DATASET_REGISTRY = {
  ami: {
    id: "edinburghcstr/ami",
    config: "ihm",
    split: "train",
    domain: "meetings",
    hours: 100,
    license: "CC BY 4.0",
    priority: 1,
    sampleLimit: 5000,
    desc: "AMI Meeting Corpus — 100h of real meeting recordings (close-talk mics)",
  },
  spgispeech: {
    id: "kensho/spgispeech",
    config: "S",
    split: "train",
    domain: "business",
    hours: 5000,
    license: "Custom (research)",
    priority: 2,
    sampleLimit: 5000,
    desc: "SPGISpeech — 5000h financial earnings calls (business vocabulary)",
  },
  librispeech: {
    id: "openslr/librispeech_asr",
    config: "clean",
    split: "train.clean.100",
    domain: "general",
    hours: 100,
    license: "CC BY 4.0",
    priority: 3,
    sampleLimit: 3000,
    desc: "LibriSpeech clean-100 — 100h clean read speech baseline",
  },
  "common-voice": {
    id: "mozilla-foundation/common_voice_17_0",
    config: "en",
    split: "train",
    domain: "accents",
    hours: 2500,
    license: "CC-0",
    priority: 4,
    sampleLimit: 5000,
    desc: "Common Voice 17 English — crowdsourced accent diversity",
  },
  tedlium: {
    id: "LIUM/tedlium",
    config: "release3",
    split: "train",
    domain: "presentations",
    hours: 450,
    license: "CC BY-NC-ND 3.0",
    priority: 5,
    sampleLimit: 3000,
    desc: "TED-LIUM 3 — 450h TED talks (presentation-style speech)",
  },
} as const;

export type DatasetKey = keyof typeof DATASET_REGISTRY;

/** Those whose licences allow any use. */
const DEFAULT_DATASETS: readonly DatasetKey[] = ["ami", "librispeech", "common-voice"];

export class PublicDatasetManager {
  readonly #dir: string;
  readonly #onStatus: ((message: string) => void) | undefined;

  constructor({
    datasetsDir,
    onStatus,
  }: { datasetsDir?: string | undefined; onStatus?: (message: string) => void } = {}) {
    this.#dir = datasetsDir || DEFAULT_DATASETS_DIR;
    this.#onStatus = onStatus;
  }

  /** Streams one dataset from the hub into its folder. */
  async prepare(key: DatasetKey, python: string): Promise<void> {
    const { id, config, split, sampleLimit } = DATASET_REGISTRY[key];
    const folder = join(this.#dir, key);
    const values = {
      hf_name: id,
      hf_config: config,
      split,
      output_dir: folder,
      sample_limit: sampleLimit,
    };
    await runPython(python, {
      folder,
      script: { name: "_prepare.py", source: PREPARE_SCRIPT },
      config: { name: "_config.json", values },
      onProgress: this.#onStatus,
    });
  }

  /** A dataset that was never prepared gives no samples. */
  collectForTraining(keys = DEFAULT_DATASETS, { maxPerDataset = Infinity } = {}): UnknownRecord[] {
    return keys.flatMap((key) => readSamples(join(this.#dir, key), maxPerDataset));
  }
}
