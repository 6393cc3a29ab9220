/**
 * NAME     perf-telemetry: rolling timings of dictation steps
 * PURPOSE  Local diagnostics only; nothing leaves the computer.
 * SCOPE    PerfTelemetry (one per process), mark and elapsed.
 */
import type { DictationStats, DurationSummary } from "#bridge/types/dictation.ts";

const MAX_SAMPLES = 100;
const MIB = 2 ** 20;

interface Sample {
  /** Wall clock, ms. */
  ts: number;
  durationMs: number;
}

export class PerfTelemetry {
  readonly #decodes: (Sample & { audioLenMs: number; model: string })[] = [];
  readonly #interimDecodes: (Sample & { audioLenMs: number })[] = [];
  readonly #cleanups: (Sample & { inputLen: number })[] = [];
  readonly #injections: (Sample & { tier: string; charCount: number })[] = [];

  recordDecode(durationMs: number, audioLenMs: number, model: string): void {
    keep(this.#decodes, { ts: Date.now(), durationMs, audioLenMs, model });
  }
  recordInterimDecode(durationMs: number, audioLenMs: number): void {
    keep(this.#interimDecodes, { ts: Date.now(), durationMs, audioLenMs });
  }
  recordCleanup(durationMs: number, inputLen: number): void {
    keep(this.#cleanups, { ts: Date.now(), durationMs, inputLen });
  }
  /** `tier` is the insertion method used. */
  recordInjection(durationMs: number, tier: string, charCount: number): void {
    keep(this.#injections, { ts: Date.now(), durationMs, tier, charCount });
  }

  stats(): DictationStats {
    const { rss, heapUsed, heapTotal } = process.memoryUsage();
    const mib = (bytes: number) => Math.round(bytes / MIB);
    return {
      memory: { rss: mib(rss), heapUsed: mib(heapUsed), heapTotal: mib(heapTotal) },
      decode: summary(this.#decodes),
      interimDecode: summary(this.#interimDecodes),
      cleanup: summary(this.#cleanups),
      injection: summary(this.#injections),
      sampleCounts: {
        decodes: this.#decodes.length,
        interimDecodes: this.#interimDecodes.length,
        cleanups: this.#cleanups.length,
        injections: this.#injections.length,
      },
    };
  }

  reset(): void {
    for (const list of [this.#decodes, this.#interimDecodes, this.#cleanups, this.#injections])
      list.length = 0;
  }
}

function keep<T>(list: T[], sample: T): void {
  list.push(sample);
  if (list.length > MAX_SAMPLES) list.shift();
}

function summary(samples: readonly Sample[]): DurationSummary {
  const sorted = samples.map(({ durationMs }) => durationMs).toSorted((a, b) => a - b);
  const count = sorted.length;
  const at = (share: number) => sorted[Math.floor(count * share)] ?? 0;
  const sum = sorted.reduce((all, one) => all + one, 0);
  return {
    count,
    avg: count > 0 ? Math.round(sum / count) : 0,
    p50: at(0.5),
    p95: at(0.95),
    max: sorted.at(-1) ?? 0,
  };
}

/** The label is ignored; it only documents the call site. */
export function mark(_label?: string): number {
  return performance.now();
}

/** Returns whole milliseconds since `startMark`. */
export function elapsed(startMark: number): number {
  return Math.round(performance.now() - startMark);
}
