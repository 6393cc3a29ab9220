/**
 * NAME     training-collector: stores utterances and their texts as samples for fine-tuning
 * PURPOSE  Samples are plain audio and text outside the sealed stores, so a setting alone cannot turn this on.
 * SCOPE    TrainingCollector, for dictation and the meeting engine in development runs.
 */
import { randomUUID } from "node:crypto";
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import { durationMs, toWav } from "#main/audio/pcm.ts";
import { scrubBuffer } from "#main/services/security/scrub-buffer.ts";
import { attempt } from "#main/shared/errors.ts";
import { isRecord, parseRecord, type UnknownRecord } from "#main/shared/values.ts";

export const DEFAULT_TRAINING_DIR = join(homedir(), ".appdata", "training");
export const DEFAULT_SAMPLE_THRESHOLD = 50;
const MIN_SAMPLE_DURATION_MS = 500;
const MAX_SAMPLE_DURATION_MS = 30_000;

/** The second gate, beside the `collectTraining` setting. */
export function isTrainingArmed(): boolean {
  return process.env["QRX_ENABLE_TRAINING_COLLECTION"] === "1";
}

export class TrainingCollector {
  enabled: boolean;
  readonly #folder: string;

  constructor({
    dir,
    enabled = false,
  }: { dir?: string | undefined; enabled?: boolean | undefined } = {}) {
    this.enabled = enabled;
    this.#folder = join(dir || DEFAULT_TRAINING_DIR, "samples");
  }

  /** Returns the sample's id, or null if nothing was kept. Throws if it cannot be written. */
  collect(
    pcm: Uint8Array,
    transcript: string,
    { channel = "unknown", speaker = "unknown" } = {},
  ): string | null {
    if (!this.enabled || !isTrainingArmed() || transcript.trim() === "") return null;
    const ms = durationMs(pcm);
    if (ms < MIN_SAMPLE_DURATION_MS || ms > MAX_SAMPLE_DURATION_MS) return null;

    const id = randomUUID();
    const base = join(this.samplesDir(), id);
    const record = {
      id,
      audio_path: `${base}.wav`,
      transcript: transcript.trim(),
      duration_ms: ms,
      channel,
      speaker,
      collected_at: new Date().toISOString(),
    };
    const wav = toWav(pcm);
    try {
      writeFileSync(record.audio_path, wav, { mode: 0o600 });
    } finally {
      scrubBuffer(wav);
    }
    writeFileSync(`${base}.json`, JSON.stringify(record), { mode: 0o600 });
    return id;
  }

  /** Not cached: dictation and meetings each add samples through a collector of their own. */
  sampleCount(): number {
    return recordNames(this.#folder).length;
  }

  listSamples(): UnknownRecord[] {
    return readSamples(this.#folder);
  }

  /** Throws if the samples could not be removed, so that the user is not told they are gone. */
  clearSamples(): void {
    rmSync(this.#folder, { recursive: true, force: true });
  }

  isReady(threshold = DEFAULT_SAMPLE_THRESHOLD): boolean {
    return this.sampleCount() >= threshold;
  }

  samplesDir(): string {
    mkdirSync(this.#folder, { recursive: true, mode: 0o700 });
    return this.#folder;
  }
}

/** Returns up to `max` of a folder's sample records. Skips those that cannot be read. */
export function readSamples(folder: string, max = Infinity): UnknownRecord[] {
  return recordNames(folder)
    .slice(0, max)
    .map((name) => attempt(() => parseRecord(readFileSync(join(folder, name), "utf8"))))
    .filter(isRecord);
}

/** Names that start with an underscore are a script's own files. */
function recordNames(folder: string): string[] {
  return (attempt(() => readdirSync(folder)) ?? []).filter((name) => /^[^_].*\.json$/.test(name));
}
