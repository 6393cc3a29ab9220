/**
 * NAME     watch-element: sends the voice messages of a line that an audio element plays
 * PURPOSE  The messages say when each sample is heard, even if a hidden page gets its events late.
 * SCOPE    Exports watchElement. Call it before the element plays; the caller sends the `end`.
 */
import type { TtsEnvelope } from "#bridge/types/speech.ts";
import { attempt } from "#page/lib/common/attempt.ts";
import {
  type AudioFile,
  type Decode,
  type DecodedLine,
  decodeLine,
  decodeOffline,
} from "./decode-line.ts";
import { clampRate, clockMsg, envMsg, isGen, startMsg } from "./messages.ts";

export interface PlayingElement extends EventTarget {
  readonly currentTime: number;
  readonly playbackRate: number;
}
export interface WatchOptions {
  gen: number;
  /** The element's own rate by default. */
  rate?: number;
  /** Asked before every send. Once it returns false, nothing more is sent. */
  live?: () => boolean;
  out: (message: TtsEnvelope) => void;
  decode?: Decode;
  now?: () => number;
}
export interface ElementWatch {
  stop(): void;
  decoded: Promise<DecodedLine | null>;
}

const WATCH = Object.freeze({
  /** A smaller change of the estimate is not announced. */
  clockMoveMs: 15,
  /** The position is unreliable until the output has really started. */
  refineFromS: 0.1,
  refineForS: 2,
  refineSamples: 5,
});

export function watchElement(
  element: PlayingElement,
  file: AudioFile,
  options: WatchOptions,
): ElementWatch {
  const { gen, out, live = () => true, decode = decodeOffline, now = Date.now } = options;
  if (typeof element?.addEventListener !== "function" || !out || !isGen(gen))
    return { stop() {}, decoded: Promise.resolve(null) };

  const rate = clampRate(options.rate ?? element.playbackRate);
  const line = { gen, lane: "blob", rate } as const;
  const estimateStart = () => now() - (element.currentTime * 1000) / rate;
  let isStopped = false;
  let stamps: { start: number; announced: number } | null = null;
  let unsentLevels: Uint8Array | null = null;
  let refining: { fromS: number; samples: number; earliest: number } | null = null;

  function send(build: () => TtsEnvelope): void {
    if (isStopped) return;
    if (attempt(live)) attempt(() => out(build()));
    else stop();
  }

  function sendLevels(): void {
    if (!stamps || !unsentLevels) return;
    // Stamped like the start even after a clock, which moves the whole line at the receiver.
    const [at, env] = [stamps.start, unsentLevels];
    unsentLevels = null;
    send(() => envMsg({ ...line, at, env }));
  }

  function announce(at: number): void {
    if (!stamps || Math.abs(at - stamps.announced) <= WATCH.clockMoveMs) return;
    stamps.announced = at;
    send(() => clockMsg({ ...line, at }));
  }

  function onPlaying(): void {
    const at = estimateStart();
    refining = { fromS: element.currentTime, samples: 0, earliest: Infinity };
    if (stamps) return announce(at);
    stamps = { start: at, announced: at };
    send(() => startMsg({ ...line, at }));
    sendLevels();
  }

  /** A late event only makes an estimate later, so the earliest one is the best. */
  function onTimeUpdate(): void {
    if (!refining) return;
    const playedS = element.currentTime - refining.fromS;
    if (playedS < WATCH.refineFromS) return;
    if (playedS <= WATCH.refineForS) {
      refining.earliest = Math.min(refining.earliest, estimateStart());
      announce(refining.earliest);
    }
    if (playedS > WATCH.refineForS || ++refining.samples >= WATCH.refineSamples) refining = null;
  }

  function stop(): void {
    isStopped = true;
    element.removeEventListener("playing", onPlaying);
    element.removeEventListener("timeupdate", onTimeUpdate);
  }

  element.addEventListener("playing", onPlaying);
  element.addEventListener("timeupdate", onTimeUpdate);
  const decoded = decodeLine(file, decode).then((measured) => {
    if (measured?.levels.length) unsentLevels = measured.levels;
    sendLevels();
    return measured;
  });
  return { stop, decoded };
}
