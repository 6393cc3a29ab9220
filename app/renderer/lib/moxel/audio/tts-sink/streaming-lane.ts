/**
 * NAME     streaming-lane: starts the PCM lane of a line, with its voice messages
 * PURPOSE  The lane and its envelope track share one audio context, and so one clock.
 * SCOPE    Exports pcmRateOf and playStream, for the sink in this folder.
 */
import { attempt } from "#page/lib/common/attempt.ts";
import { keepRunning } from "#page/lib/dom/keep-running.ts";
import { MoxelEnvelopeFeed } from "../envelope-feed.ts";
import { MoxelPcmLane, type PcmLane } from "../pcm-lane.ts";
import { COLD_AFTER_MS } from "./lead-in.ts";
import type { PlaybackOptions } from "./playback.ts";

/** The streaming voice's own rate, so that its chunks are not resampled one by one. */
const OUTPUT_RATE_HZ = 24_000;

let output: AudioContext | null = null;
let closeTimer = 0;

/** Returns the sample rate of a raw PCM type such as "audio/pcm;rate=24000", else null. */
export function pcmRateOf(mime: string): number | null {
  const rate = Number(/^audio\/pcm\s*(?:;[^;]*)*?;\s*rate="?(\d+)/i.exec(mime)?.[1]);
  return rate >= 8_000 && rate <= 96_000 ? rate : null;
}

export function playStream(
  sampleRate: number,
  { gen, rate, route, live, voiceOut, onPlaying, onFinished }: PlaybackOptions,
): PcmLane {
  window.clearTimeout(closeTimer);
  const ctx = (output ??= openOutput());
  const track =
    voiceOut &&
    attempt(() => MoxelEnvelopeFeed.pcmTrack({ ctx, gen, rate, sampleRate, live, out: voiceOut }));
  const lane = MoxelPcmLane.create({
    ctxFactory: () => ctx,
    sampleRate,
    playbackRate: rate,
    cold: route.isCold(),
    onScheduled: (samples, at) => attempt(() => track?.scheduled(samples, at)),
    onEnd: () => attempt(() => track?.flush()),
    onPlaying,
    onFinished,
  });
  return {
    ...lane,
    halt() {
      lane.halt();
      closeTimer = window.setTimeout(closeOutput, COLD_AFTER_MS); // the next line then begins with a lead-in anyway
    },
  };
}

function openOutput(): AudioContext {
  const context = new AudioContext({ sampleRate: OUTPUT_RATE_HZ });
  keepRunning(context);
  return context;
}

/** A context runs on in silence. It isn't suspended, because one that resumes at that moment may stand still for ever. */
function closeOutput(): void {
  void output?.close();
  output = null;
}
