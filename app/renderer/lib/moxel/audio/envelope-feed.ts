/**
 * NAME     envelope-feed: sends the voice messages of a streamed line
 * PURPOSE  Each chunk is measured when it is scheduled, so its levels leave before it is heard.
 * SCOPE    Exports MoxelEnvelopeFeed, for the speech sink, which sends the line's `end`.
 */
import type { TtsEnvelope } from "#bridge/types/speech.ts";
import { attempt } from "#page/lib/common/attempt.ts";
import { levelsStream } from "./voice-envelope/levels.ts";
import { envMsg, MAX_ENV, startMsg } from "./voice-envelope/messages.ts";

export type OutputClock = Pick<AudioContext, "currentTime"> &
  Partial<Pick<AudioContext, "outputLatency" | "getOutputTimestamp">>;

export interface PcmTrackOptions {
  ctx: OutputClock;
  gen: number;
  rate: number;
  sampleRate: number;
  live: () => boolean;
  out: (message: TtsEnvelope) => void;
}
export interface PcmTrack {
  /** Takes a chunk and the context time of its first sample. */
  scheduled: (samples: Float32Array, at: number) => void;
  flush: () => void;
}

export const FEED = Object.freeze({
  /** A batch leaves when it holds this many levels, */
  batchLevels: 12,
  /** or when its first level is heard this soon. */
  leadMs: 400,
  /** The two clocks may drift this far apart before the stamps follow. */
  driftMs: 20,
});
/** An older output timestamp dates from before the context was suspended. */
const TIMESTAMP_STALE_MS = 1_000;

export const MoxelEnvelopeFeed = Object.freeze({ pcmTrack, ctxToEpoch, FEED });

export function pcmTrack({ ctx, gen, rate, sampleRate, live, out }: PcmTrackOptions): PcmTrack {
  const line = { gen, lane: "pcm", rate } as const;
  const meter = levelsStream({ sampleRate });
  const msPerSample = 1000 / sampleRate / rate;
  const hopMs = meter.hopMs / rate;
  /** The wall-clock time at which context time 0 is heard. Null before the first chunk. */
  let epoch: number | null = null;
  let batch: { at: number; levels: number[] } | null = null;
  let [isFlushed, hasFailed] = [false, false];

  function send(build: () => TtsEnvelope): void {
    if (hasFailed || !live()) return;
    hasFailed = !attempt(() => (out(build()), true));
  }

  function sendBatch(): void {
    if (!batch) return;
    const { at, levels } = batch;
    batch = null;
    for (let i = 0; i < levels.length; i += MAX_ENV) {
      const env = Uint8Array.from(levels.slice(i, i + MAX_ENV));
      send(() => envMsg({ ...line, at: at + i * hopMs, env }));
    }
  }

  function scheduled(samples: Float32Array, contextTime: number): void {
    if (hasFailed || !live()) return;
    const isFirst = epoch === null;
    const measured = ctxToEpoch(ctx, 0);
    // Following every jitter would leave holes between batches, which the receiver reads as silence.
    if (epoch === null || Math.abs(measured - epoch) > FEED.driftMs) epoch = measured;
    const heardAt = epoch + contextTime * 1000;
    if (isFirst) send(() => startMsg({ ...line, at: heardAt }));

    // The first level that this chunk completes may have begun in the previous one.
    const at = heardAt - (meter.samples * msPerSample - meter.count * hopMs);
    if (batch && Math.abs(batch.at + batch.levels.length * hopMs - at) > hopMs / 2) sendBatch();
    for (const level of meter.push(samples)) (batch ??= { at, levels: [] }).levels.push(level);
    if (!batch) return;
    const isDue = batch.levels.length >= FEED.batchLevels || batch.at - Date.now() <= FEED.leadMs;
    if (isDue || isFlushed) sendBatch();
  }

  return {
    scheduled,
    flush() {
      isFlushed = true; // the lane may still hold the tail of a very long line
      sendBatch();
    },
  };
}

/** Returns the wall-clock ms at which context time `t` is heard. */
export function ctxToEpoch(ctx: OutputClock, t: number): number {
  const { contextTime, performanceTime = 0 } = ctx.getOutputTimestamp?.() ?? {};
  const ageMs = performance.now() - performanceTime;
  // A context that has not played yet reports zeros.
  if (contextTime !== undefined && performanceTime > 0 && ageMs < TIMESTAMP_STALE_MS)
    return Date.now() + (t - contextTime) * 1000 - ageMs;
  return Date.now() + (t - ctx.currentTime + (ctx.outputLatency ?? 0)) * 1000;
}
