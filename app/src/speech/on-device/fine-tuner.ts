/**
 * NAME     fine-tuner: adapts the on-device decoder to the user's voice and words
 * PURPOSE  Trains on the collected samples, converts the result and installs it only if it is a valid model.
 * SCOPE    FineTuner, for the training channels. Development runs only.
 * NOTES    A failed run leaves its folder in place for inspection.
 */
import { existsSync } from "node:fs";
import { mkdir, readFile, rename, rm, stat, writeFile } from "node:fs/promises";
import { basename, join } from "node:path";
import type { TrainingPrerequisites } from "#bridge/types/speech.ts";
import { DEFAULT_MODEL_DIR } from "#main/audio/embedding.ts";
import { parseRecord, toText, type UnknownRecord } from "#main/shared/values.ts";
import { isValidGgmlModel } from "./ggml-model.ts";
import { FINETUNED_MODEL } from "./model-manager.ts";
import { type DatasetKey, PublicDatasetManager } from "./public-datasets.ts";
import { CONVERT_SCRIPT, FINE_TUNE_SCRIPT } from "./python-scripts.ts";
import { checkPythonPackage, findPython, runPython } from "./python.ts";
import {
  DEFAULT_SAMPLE_THRESHOLD,
  DEFAULT_TRAINING_DIR,
  TrainingCollector,
} from "./training-collector.ts";

export const BASE_HF_MODEL = "openai/whisper-large-v3-turbo";
const PACKAGES = ["transformers", "peft", "datasets", "torch"];

export interface FineTunerOptions {
  /**
   * Holds the collected samples, a "runs" folder with one folder for each run, and the "convert"
   * folder of the conversion script.
   */
  trainingDir?: string;
  modelDir?: string;
  baseModel?: string;
  sampleThreshold?: number;
  onStatus?: (message: string) => void;
  /** Receives the scripts' standard output. */
  onProgress?: (text: string) => void;
}

/** An option that is missing or zero takes its default. */
export interface RunOptions {
  baseModel?: string;
  epochs?: number;
  batchSize?: number;
  gradientAccumulation?: number;
  learningRate?: number;
  loraR?: number;
  loraAlpha?: number;
  resumeFrom?: string;
  /** True for the default set. */
  publicDatasets?: boolean | readonly DatasetKey[];
  publicDatasetsDir?: string;
  maxPublicPerDataset?: number;
  /**
   * The least number of samples to train on, own and public together; 10 if not given. It is
   * separate from sampleThreshold, which run does not consult.
   */
  minSamples?: number;
}

export interface RunResult {
  model: string;
  runDir: string;
  samples: number;
}

export class FineTuner {
  readonly #options: FineTunerOptions;
  /**
   * Set before the first await of run, so two calls in a row cannot both pass the test.
   */
  #isRunning = false;
  /**
   * The check in progress, or null when there is none.
   */
  #checking: Promise<TrainingPrerequisites> | null = null;

  constructor(options: FineTunerOptions = {}) {
    this.#options = options;
  }

  /**
   * Resolves the options to their defaults. An empty path or a threshold of zero also takes its
   * default. Training and conversion both read their folders from here, so they agree on them.
   */
  scheduleInfo() {
    const { sampleThreshold, baseModel, trainingDir, modelDir } = this.#options;
    return {
      threshold: sampleThreshold || DEFAULT_SAMPLE_THRESHOLD,
      baseModel: baseModel || BASE_HF_MODEL,
      finetunedModel: FINETUNED_MODEL,
      trainingDir: trainingDir || DEFAULT_TRAINING_DIR,
      modelDir: modelDir || DEFAULT_MODEL_DIR,
    };
  }

  /** Calls at the same time share one check, since each starts Python. */
  checkPrerequisites(): Promise<TrainingPrerequisites> {
    // The result is not cached: once the check settles, the field is cleared, and the next call
    // looks again and sees packages installed in the meantime.
    return (this.#checking ??= this.#check().finally(() => (this.#checking = null)));
  }

  async #check(): Promise<TrainingPrerequisites> {
    const python = await findPython();
    if (!python) return { ok: false, python, errors: ["Python 3.10+ not found"] };
    const missing: string[] = [];
    for (const name of PACKAGES) if (!(await checkPythonPackage(python, name))) missing.push(name);
    if (missing.length === 0) return { ok: true, python, errors: [], missing };
    // The last two packages are in the command whatever is missing. If only peft is absent, it
    // reads "pip install peft accelerate soundfile".
    const install = `pip install ${missing.join(" ")} accelerate soundfile`;
    return {
      ok: false,
      python,
      errors: [`Missing Python packages: ${missing.join(", ")}. Install: ${install}`],
      missing,
    };
  }

  /**
   * Allows one run at a time for each instance. A second call rejects at once instead of waiting,
   * and the flag is cleared on failure too, so a failed run does not block the next.
   */
  async run(options: RunOptions = {}): Promise<RunResult> {
    if (this.#isRunning) throw new Error("Fine-tuning already in progress");
    this.#isRunning = true;
    try {
      return await this.#train(options);
    } finally {
      this.#isRunning = false;
    }
  }

  /** Converts beside the installed model, so that a failed conversion does not cost the previous one. */
  async convert(mergedDir: string, python?: string): Promise<string> {
    // A caller that has already found Python passes it in, which saves a second search.
    const interpreter = python ?? (await findPython());
    if (!interpreter) throw new Error("Python not found for GGML conversion");
    const { trainingDir, modelDir } = this.scheduleInfo();
    const installed = join(modelDir, FINETUNED_MODEL);
    // In the same folder as the installed model, so the rename below stays within one file system
    // and replaces the old model without copying.
    const output = `${installed}.new`;
    await mkdir(modelDir, { recursive: true, mode: 0o700 });
    // A file left by an interrupted conversion would otherwise satisfy the existence test below,
    // although this run wrote nothing.
    await rm(output, { force: true });
    try {
      await runPython(interpreter, {
        folder: join(trainingDir, "convert"),
        script: { name: "convert_to_ggml.py", source: CONVERT_SCRIPT },
        config: { name: "convert_config.json", values: { model_dir: mergedDir, output } },
        onProgress: this.#options.onProgress,
      });
      if (!existsSync(output)) throw new Error("GGML conversion produced no output");
      if (!isValidGgmlModel(output)) {
        throw new Error(
          "GGML conversion produced an invalid model (failed structural validation) — not installed",
        );
      }
      // The installed model is untouched up to this line; each failure before it leaves the
      // previous model in use.
      await rename(output, installed);
      // The size is read at the new path, because the temporary one no longer exists after the
      // rename.
      const record = { status: "done", output: installed, size: (await stat(installed)).size };
      await writeFile(`${installed}.result.json`, JSON.stringify(record));
      return installed;
    } finally {
      // Runs after success as well. The model has then been moved away, and `force` keeps the
      // missing file from raising an error.
      for (const file of [output, `${output}.result.json`]) await rm(file, { force: true });
    }
  }

  /**
   * The cheap refusals come first: missing packages, then too few samples. Only then is a run
   * folder named and the training script started. The path of the merged model comes back through
   * result.json, and convert turns that model into the installed file.
   */
  async #train(options: RunOptions): Promise<RunResult> {
    const { onStatus, onProgress } = this.#options;
    const { trainingDir, baseModel } = this.scheduleInfo();
    const { ok, python, errors } = await this.checkPrerequisites();
    if (!ok || !python) throw new Error(errors.join("; "));

    const samples = [
      ...new TrainingCollector({ dir: trainingDir }).listSamples(),
      ...this.#publicSamples(options),
    ];
    // Public samples count towards the minimum: 4 of the user's own and 6 public ones are enough
    // for the default of 10.
    const minimum = options.minSamples || 10;
    if (samples.length < minimum)
      throw new Error(`Need at least ${minimum} samples, have ${samples.length}`);

    // Colons are not allowed in Windows file names, so a time such as 03:04:05.678 becomes
    // 03-04-05-678. The names still sort by time.
    const runDir = join(trainingDir, "runs", new Date().toISOString().replace(/[:.]/g, "-"));
    const values = {
      base_model: options.baseModel || baseModel,
      output_dir: runDir,
      samples,
      epochs: options.epochs || 3,
      batch_size: options.batchSize || 4,
      gradient_accumulation: options.gradientAccumulation || 2,
      learning_rate: options.learningRate || 0.00001,
      lora_r: options.loraR || 32,
      lora_alpha: options.loraAlpha || 64,
      resume_from: options.resumeFrom || null,
    };
    onStatus?.("Starting fine-tuning...");
    const script = { name: "fine_tune.py", source: FINE_TUNE_SCRIPT };
    await runPython(python, {
      folder: runDir,
      script,
      config: { name: "config.json", values },
      onProgress,
    });

    // A file that cannot be read becomes empty text, so the file system's error does not reach the
    // caller.
    const result = await readFile(join(runDir, "result.json"), "utf8").catch(() => "");
    const mergedDir = toText(parseRecord(result)?.["merged_dir"]);
    if (!mergedDir) throw new Error("Fine-tuning produced no result");
    onStatus?.("Converting to GGML format...");
    const model = await this.convert(mergedDir, python);
    onStatus?.(`Fine-tuned model ready: ${basename(model)}`);
    return { model, runDir, samples: samples.length };
  }

  #publicSamples({
    publicDatasets,
    publicDatasetsDir,
    maxPublicPerDataset,
  }: RunOptions): UnknownRecord[] {
    // Public data is used only on request. With true, undefined is passed on, which leaves the
    // choice of sets to the manager; a list is passed as it is. Each set gives at most 2000
    // samples unless the caller names another limit.
    if (!publicDatasets) return [];
    const samples = new PublicDatasetManager({ datasetsDir: publicDatasetsDir }).collectForTraining(
      publicDatasets === true ? undefined : publicDatasets,
      { maxPerDataset: maxPublicPerDataset || 2000 },
    );
    this.#options.onStatus?.(`Public dataset samples: ${samples.length}`);
    return samples;
  }
}
