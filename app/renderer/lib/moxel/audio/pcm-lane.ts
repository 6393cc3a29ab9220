/**
 * NAME     pcm-lane: plays a line of raw PCM while it is still arriving
 * PURPOSE  The first sound waits for one jitter buffer, not for the whole reply.
 * SCOPE    Exports MoxelPcmLane, for the speech sink.
 * NOTES    Uses no timers: a hidden page's timers fire late, the audio clock's events do not.
 */
import { createLog } from "#page/lib/common/log.ts";

export interface PcmLaneOptions {
  ctxFactory: () => AudioContext;
  sampleRate: number;
  playbackRate: number;
  /** The output may be asleep, so silence is played first. */
  cold: boolean;
  /** `at` is the context time of the chunk's first sample. */
  onScheduled?: ((samples: Float32Array, at: number) => void) | undefined;
  onEnd?: (() => void) | undefined;
  onPlaying: () => void;
  /** Also called when the output cannot be started. Never called after `halt`. */
  onFinished: () => void;
}

export interface PcmLane {
  push(bytes: Uint8Array): void;
  /** The stream is complete: plays what is held, then finishes. */
  end(): void;
  halt(): void;
}

export const DEFAULT_JITTER_MS = 150;
export const DEFAULT_PREROLL_MS = 300;
/** A source started at the current time would lose its first samples. */
const START_MARGIN_S = 0.03;
/** Less than a voice message may be stamped ahead. */
const MAX_AHEAD_S = 90;

const log = createLog("pcm-lane");

export const MoxelPcmLane = Object.freeze({
  create,
  pcm16ToFloat32,
  DEFAULT_JITTER_MS,
  DEFAULT_PREROLL_MS,
});

function create(options: PcmLaneOptions): PcmLane {
  const { sampleRate, playbackRate } = options;
  const ctx = options.ctxFactory();
  const held: Float32Array<ArrayBuffer>[] = [];
  const sources = new Set<AudioBufferSourceNode>();
  /** The context time at which the scheduled audio ends. Null before the first sound. */
  let scheduledUntil: number | null = null;
  let [isReady, isComplete, isOver] = [ctx.state === "running", false, false];

  // A context is suspended after the computer has slept, and its clock stands still.
  if (!isReady) ctx.resume().then(onResumed, onResumeFailed);

  function onResumed(): void {
    isReady = true;
    pump();
  }

  function onResumeFailed(error: unknown): void {
    log.warn("could not start the audio output:", error);
    finish();
  }

  function pump(): void {
    if (isOver || !isReady) return;
    const playingUntil = (scheduledUntil ?? 0) > ctx.currentTime ? scheduledUntil : null;
    if (playingUntil !== null) scheduleHeld(playingUntil);
    else if (held.length > 0 && (isComplete || heldMs() >= DEFAULT_JITTER_MS)) startSounding();
    if (isComplete && held.length === 0 && sources.size === 0) finish();
  }

  function heldMs(): number {
    return (held.reduce((sum, { length }) => sum + length, 0) * 1000) / sampleRate;
  }

  function startSounding(): void {
    // On a whole frame, so that the chunks join without being interpolated.
    const at = Math.ceil((ctx.currentTime + START_MARGIN_S) * ctx.sampleRate) / ctx.sampleRate;
    const isFirst = scheduledUntil === null;
    if (isFirst && options.cold) {
      const silence = new Float32Array(Math.round((sampleRate * DEFAULT_PREROLL_MS) / 1000));
      scheduleHeld(play(silence, at, 1, options.onPlaying));
      return;
    }
    scheduleHeld(at);
    if (isFirst) options.onPlaying();
  }

  function scheduleHeld(from: number): void {
    let at = from;
    while (at - ctx.currentTime < MAX_AHEAD_S) {
      const samples = held.shift();
      if (!samples) break;
      options.onScheduled?.(samples, at);
      at = play(samples, at, playbackRate);
    }
    scheduledUntil = at;
  }

  /** Returns the context time at which the samples end. */
  function play(samples: Float32Array<ArrayBuffer>, at: number, rate: number, then?: () => void) {
    const source = ctx.createBufferSource();
    const buffer = ctx.createBuffer(1, samples.length, sampleRate);
    buffer.copyToChannel(samples, 0);
    source.buffer = buffer;
    source.playbackRate.value = rate;
    source.connect(ctx.destination);
    source.addEventListener("ended", () => {
      source.disconnect();
      sources.delete(source);
      if (!isOver) then?.();
      pump();
    });
    source.start(at);
    sources.add(source);
    return at + samples.length / sampleRate / rate;
  }

  function finish(): void {
    if (isOver) return;
    isOver = true;
    options.onFinished();
  }

  return {
    push(bytes) {
      if (isOver || isComplete || bytes.length < 2) return;
      held.push(pcm16ToFloat32(bytes));
      pump();
    },
    end() {
      if (isOver || isComplete) return;
      isComplete = true;
      pump();
      options.onEnd?.();
    },
    halt() {
      isOver = true;
      held.length = 0;
      for (const source of sources) source.stop();
    },
  };
}

/** Reads signed 16-bit little-endian samples. An odd last byte is dropped. */
export function pcm16ToFloat32(bytes: Uint8Array): Float32Array<ArrayBuffer> {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const samples = new Float32Array(bytes.length >> 1);
  for (let i = 0; i < samples.length; i++) samples[i] = view.getInt16(2 * i, true) / 32_768;
  return samples;
}
