/**
 * NAME     timing: recent times to first audio, for each speech lane
 * PURPOSE  Shows a developer whether a slow voice is due to the handshake, the vendor or the model.
 * SCOPE    createTtsTiming, attachSonicTiming, speakTimingOpts; percentile and summarise
 * NOTES    Reads no clock: every sample carries its own times.
 */
import { isRecord, toText, type UnknownRecord } from "#main/shared/values.ts";
import { clamp } from "#page/lib/common/geometry.ts";

/** Samples kept per lane. */
export const DEFAULT_MAX = 100;
/** The user waits for a "talk" line; the other two are rendered ahead. */
export const LINE_LANES = ["talk", "prefetch", "ack"] as const;
export type LineLane = (typeof LINE_LANES)[number];

export interface RecordedSample {
  provider: string;
  lane: string;
  firstAudioMs: number | null;
  connectMs: number | null;
  warm: boolean;
  chars: number | null;
}

export type Summary = Record<"p50" | "p95" | "max", number | null>;

export interface TtsTiming {
  /** Returns the total count. */
  record(sample?: unknown): number;
  stats(): Record<string, { n: number; firstAudio: Summary; connect: Summary }>;
  /** Oldest first. */
  recent(lane: string): RecordedSample[];
  /** Every sample ever recorded, in all lanes. */
  readonly count: number;
}

interface TimingSource {
  on(event: "timing", listener: (event: object) => void): unknown;
  off(event: "timing", listener: (event: object) => void): unknown;
}

interface Attachment {
  timing: TtsTiming;
  lane?: string;
  provider?: string;
  log?: (line: string) => void;
  statsEvery?: number;
}

export function createTtsTiming({ max = DEFAULT_MAX }: { max?: number } = {}): TtsTiming {
  const cap = Number.isInteger(max) && max > 0 ? max : DEFAULT_MAX;
  const lanes = new Map<string, RecordedSample[]>();
  let count = 0;
  return {
    record(given) {
      const sample = normalise(isRecord(given) ? given : {});
      lanes.set(sample.lane, [...(lanes.get(sample.lane) ?? []), sample].slice(-cap));
      return ++count;
    },
    stats: () =>
      Object.fromEntries(
        [...lanes].map(([lane, ring]) => [
          lane,
          {
            n: ring.length,
            firstAudio: summarise(ring.map((sample) => sample.firstAudioMs)),
            connect: summarise(ring.map((sample) => sample.connectMs)),
          },
        ]),
      ),
    recent: (lane) => (lanes.get(lane) ?? []).map((sample) => ({ ...sample })),
    get count() {
      return count;
    },
  };
}

/** Nearest rank, over the finite values only. */
export function percentile(values: readonly unknown[], p: number): number | null {
  const sorted = values.flatMap((value) => finite(value) ?? []).toSorted((a, b) => a - b);
  return sorted[clamp(Math.ceil((p * sorted.length) / 100), 1, sorted.length) - 1] ?? null;
}

export function summarise(values: readonly unknown[]): Summary {
  return { p50: percentile(values, 50), p95: percentile(values, 95), max: percentile(values, 100) };
}

export function formatSonicTiming(lane: string, sample: UnknownRecord): string {
  const { firstAudioMs, connectMs, warm, chars } = normalise(sample);
  const times = `first-audio ${time(firstAudioMs)} connect ${time(connectMs)}`;
  return `sonic ${times} lane=${lane || "-"} warm=${warm}${chars === null ? "" : ` chars=${chars}`}`;
}

export function formatReplyTiming(lane: string, { ms, speculative }: UnknownRecord): string {
  const about = `lane=${lane || "-"} speculative=${speculative === true}`;
  return `reply first-audio ${time(finite(ms))} since commit ${about}`;
}

/** Records the source's `timing` events. Returns a function that detaches it. */
export function attachSonicTiming(source: TimingSource, attachment: Attachment): () => void {
  const { timing, lane = "line", provider = "cartesia", log, statsEvery = 20 } = attachment;

  function keep(sample: UnknownRecord, line: string): void {
    const total = timing.record({ ...sample, provider });
    log?.(line);
    if (statsEvery > 0 && total % statsEvery === 0)
      log?.(`sonic stats ${JSON.stringify(timing.stats())}`);
  }

  function onTiming(event: object): void {
    if (!isRecord(event)) return;
    if (event["kind"] === "first-audio") {
      const replies = `${lane}-reply`;
      keep({ lane: replies, firstAudioMs: event["ms"] }, formatReplyTiming(replies, event));
    } else if (event["phase"] === "first-audio") {
      const own = lineLane(event["lane"]) ?? lane;
      keep({ ...event, lane: own }, formatSonicTiming(own, event));
    }
  }

  source.on("timing", onTiming);
  return () => void source.off("timing", onTiming);
}

/** Only the vendor's voice is told its lane. */
export function speakTimingOpts(providerName: string, lane: string): { timingLane?: LineLane } {
  const timingLane = lineLane(lane);
  return providerName === "cartesia" && timingLane ? { timingLane } : {};
}

function normalise(sample: UnknownRecord): RecordedSample {
  const { provider, lane, firstAudioMs, connectMs, warm, chars } = sample;
  return {
    provider: toText(provider) || "cartesia",
    lane: toText(lane) || "other",
    firstAudioMs: finite(firstAudioMs),
    connectMs: finite(connectMs),
    warm: warm === true,
    chars: Number.isInteger(chars) ? finite(chars) : null,
  };
}

function lineLane(name: unknown): LineLane | undefined {
  return LINE_LANES.find((lane) => lane === name);
}

function finite(value: unknown): number | null {
  return typeof value === "number" && Number.isFinite(value) ? value : null;
}

function time(ms: number | null): string {
  return ms === null ? "-" : `${Math.round(ms)}ms`;
}
