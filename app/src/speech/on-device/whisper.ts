/**
 * NAME     whisper: decodes speech with an installed whisper.cpp, in development runs
 * PURPOSE  Finds the program and a usable model, says why when there is none, and runs one decode.
 * SCOPE    status and transcribe, and the lists of models that each caller prefers.
 * NOTES    A decode's audio is on disk only while its decoder runs.
 */
import { randomUUID } from "node:crypto";
import { existsSync, readdirSync, rmSync } from "node:fs";
import { mkdir, rm, writeFile } from "node:fs/promises";
import { homedir } from "node:os";
import { join } from "node:path";
import type { StoredSettings } from "#bridge/types/settings.ts";
import type { DecoderStatus } from "#bridge/types/speech.ts";
import { DEFAULT_MODEL_DIR } from "#main/audio/embedding.ts";
import { toWav } from "#main/audio/pcm.ts";
import { scrubBuffer } from "#main/services/security/scrub-buffer.ts";
import { systemClock } from "#main/shared/clock.ts";
import { isRunning } from "#main/shared/processes.ts";
import { clamp } from "#page/lib/common/geometry.ts";
import { cleanTranscript } from "../clean-transcript.ts";
import { normalizeLanguage } from "../languages.ts";
import { isValidGgmlModel } from "./ggml-model.ts";
import { FINETUNED_MODEL, QUALITY_MODELS } from "./model-manager.ts";
import { lastLines, runProgram } from "./run-program.ts";

const PROGRAM_NAMES = ["whisper-cli", "whisper-cpp"] as const;
const PROGRAM_FOLDERS = ["/opt/homebrew/bin", "/usr/local/bin", "/usr/bin"];
const DECODE_LIMIT_MS = 120_000;
/** The process id tells a crashed run's file from that of another run that is decoding now. */
const SCRATCH_NAME = /^decode-(\d+)-[\w-]+\.wav$/;

export const TALK_MODELS: readonly string[] = ["ggml-base.en.bin", "ggml-tiny.en.bin"];
export const TALK_MODELS_MULTILINGUAL: readonly string[] = [
  "ggml-base.bin",
  "ggml-small.bin",
  "ggml-tiny.bin",
];
export const INTERIM_MODEL = "ggml-tiny.en.bin";
/** Most accurate first. */
export const MODEL_PREFERENCE: readonly string[] = [
  ...QUALITY_MODELS,
  "ggml-base.en.bin",
  "ggml-base.bin",
  "ggml-tiny.en.bin",
  "ggml-tiny.bin",
];

type ModelNames = string | readonly string[] | null;

export interface DecodeOptions {
  binaryPath?: string | undefined;
  modelDir?: string | undefined;
  preferModel?: ModelNames;
  /** A vocabulary prompt. Never text from a page. */
  bias?: string;
  language?: string | null;
  signal?: AbortSignal;
}

export function decodeOptionsOf(
  settings: Partial<Pick<StoredSettings, "whisperBinary" | "whisperModelDir" | "sttLanguage">>,
): DecodeOptions {
  const { whisperBinary, whisperModelDir, sttLanguage = "auto" } = settings;
  const language = sttLanguage === "auto" ? null : normalizeLanguage(sttLanguage);
  return { binaryPath: whisperBinary, modelDir: whisperModelDir, language };
}

/** A hold is decoded once, with the user waiting, so it takes a small model. English-only models need the pin. */
export function talkModelsFor(language: string | null | undefined): readonly string[] {
  return language === "en"
    ? TALK_MODELS
    : [...TALK_MODELS_MULTILINGUAL, ...(language ? [] : TALK_MODELS)];
}

export function scratchDir(): string {
  return join(homedir(), ".appdata", "tmp");
}

/** Without an installed file, returns a bare name for the search path to resolve. */
export function findBinary(override?: string): string | null {
  if (override) return existsSync(override) ? override : null;
  const paths = PROGRAM_NAMES.flatMap((name) =>
    PROGRAM_FOLDERS.map((folder) => join(folder, name)),
  );
  return paths.find((path) => existsSync(path)) ?? PROGRAM_NAMES[0];
}

export function findModel(folder?: string, prefer: ModelNames = null): string | null {
  const dir = folder || DEFAULT_MODEL_DIR;
  // Downloaded models were verified by their digest; only our own conversion can be malformed.
  const isUsable = (name: string) =>
    (name === FINETUNED_MODEL ? isValidGgmlModel : existsSync)(join(dir, name));
  const name = [prefer ?? [], MODEL_PREFERENCE].flat().find(isUsable);
  return name ? join(dir, name) : null;
}

export function status({ binaryPath, modelDir, preferModel }: DecodeOptions = {}): DecoderStatus {
  const binary = findBinary(binaryPath);
  const model = findModel(modelDir, preferModel);
  if (!binary)
    return {
      ready: false,
      binary,
      model,
      reason: "whisper.cpp not installed (brew install whisper-cpp)",
    };
  if (!model)
    return { ready: false, binary, model, reason: `no model in ${modelDir || DEFAULT_MODEL_DIR}` };
  return { ready: true, binary, model, reason: null };
}

export function interimModelReady({ modelDir }: DecodeOptions): boolean {
  return existsSync(join(modelDir || DEFAULT_MODEL_DIR, INTERIM_MODEL));
}

/** Float samples are converted. Any other memory is taken as 16-bit samples already. */
export function toPcm16Buffer(audio: ArrayBufferView | ArrayBuffer): Buffer {
  if (audio instanceof Float32Array) {
    return Buffer.from(
      Int16Array.from(audio, (sample) => Math.round(clamp(sample, -1, 1) * 32_767)).buffer,
    );
  }
  if (ArrayBuffer.isView(audio))
    return Buffer.from(audio.buffer, audio.byteOffset, audio.byteLength);
  if (audio instanceof ArrayBuffer) return Buffer.from(new Uint8Array(audio));
  throw new TypeError("audio must be PCM bytes or float samples");
}

/** Returns "" when nothing intelligible was heard. Rejects on a decoder failure, a timeout or an abort. */
export async function transcribe(
  audio: ArrayBufferView | ArrayBuffer,
  options: DecodeOptions = {},
): Promise<string> {
  const { binary, model, reason } = status(options);
  if (!binary || !model) throw new Error(reason ?? "");
  const { language, bias, signal } = options;
  signal?.throwIfAborted();

  const pcm = toPcm16Buffer(audio);
  const wav = toWav(pcm);
  if (!ArrayBuffer.isView(audio) || audio instanceof Float32Array) scrubBuffer(pcm);
  const file = join(scratchDir(), `decode-${process.pid}-${randomUUID()}.wav`);
  const args = ["--model", model, "--file", file, "--no-timestamps", "--no-prints"];
  if (language) args.push("--language", language);
  if (bias) args.push("--prompt", bias);

  const abort = new AbortController();
  const onAbort = () => abort.abort(signal?.reason);
  signal?.addEventListener("abort", onAbort);
  const cancelLimit = systemClock.after(DECODE_LIMIT_MS, () =>
    abort.abort(new Error("the decoder timed out")),
  );
  try {
    await mkdir(scratchDir(), { recursive: true, mode: 0o700 });
    await writeFile(file, wav, { mode: 0o600 });
    const { code, stdout, stderr } = await runProgram(binary, args, { signal: abort.signal });
    // Without the file's name, the same failure gives the same message.
    if (code !== 0)
      throw new Error(
        `the decoder exited with ${code}: ${lastLines(stderr, 1).replaceAll(file, "audio")}`,
      );
    return cleanTranscript(stdout.replace(/\s+/g, " ").trim());
  } finally {
    cancelLimit();
    signal?.removeEventListener("abort", onAbort);
    scrubBuffer(wav);
    await rm(file, { force: true });
  }
}

/** Removes the audio that a crashed run left behind. */
export function sweepTmp(): void {
  for (const name of readdirSync(scratchDir())) {
    const owner = SCRATCH_NAME.exec(name)?.[1];
    if (owner && !isRunning(Number(owner))) rmSync(join(scratchDir(), name), { force: true });
  }
}
