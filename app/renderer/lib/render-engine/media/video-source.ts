/**
 * NAME     video-source: the picture that a recording shows at a given time
 * PURPOSE  Decodes forward from the nearest key frame, as a player seeks.
 * SCOPE    videoSource
 * NOTES    Serves one caller at a time. Rising times are the cheapest.
 */
import {
  codecString,
  presentationOrder,
  type Read,
  sampleAt,
  type Shown,
  type Track,
  UNDECODABLE,
} from "../mp4-read/index.ts";
import { RenderError } from "../spec/node.ts";

const MAX_WAITING_INPUTS = 4;

export interface VideoSource {
  /** As stored, before the turn. */
  width: number;
  height: number;
  /** How far the picture is turned clockwise when shown, in degrees. */
  rotation: number;
  /** When the last frame ends. */
  end_s: number;
  /**
   * The frame stays valid until the next call, and the source closes it. Within the tolerance, a key
   * frame is preferred: it is decoded alone.
   */
  frameAt(seconds: number, tolerance_s?: number): Promise<VideoFrame>;
  close(): void;
}

/** Throws when the page can't decode the track. */
export function videoSource(read: Read, track: Track, media: string): VideoSource {
  const unreadable = (why: string) => new RenderError("media_unreadable", why, { media });
  if (!("VideoDecoder" in globalThis)) throw unreadable("this computer cannot decode video");
  const codec = codecString(track);
  if (!codec) throw unreadable(UNDECODABLE);

  const { samples, config, rotation, trackSize } = track;
  // The movie's own idea of the size: not every camera records square pixels.
  const [width, height] = trackSize.every((side) => side > 0)
    ? trackSize
    : [track.width, track.height];
  const order = presentationOrder(track);
  let keys: typeof order | null = null;
  let decoder: VideoDecoder | null = null;
  let hasFailed = false;
  /** Decoded but not yet shown, in presentation order. */
  let decoded: VideoFrame[] = [];
  let current: VideoFrame | null = null;
  /** The decoder's. */
  let currentStamp = 0;
  /** The next sample to decode. */
  let next = 0;
  return { width, height, rotation, end_s: track.duration_s, frameAt, close };

  async function frameAt(seconds: number, tolerance_s = 0): Promise<VideoFrame> {
    const near = tolerance_s > 0 ? keyNear(seconds, tolerance_s) : undefined;
    const shown = near ?? order[Math.max(0, sampleAt(order, seconds))];
    if (!shown) throw unreadable("a frame of the picture is missing");
    const { index, time } = shown;
    const wanted = timestampOf(index);
    const skipped = wanted - Math.round(time * 1e6);
    if (current && currentStamp === wanted && current.timestamp === wanted - skipped)
      return current;

    const key = Math.max(
      0,
      samples.findLastIndex((sample, at) => at <= index && sample.key),
    );
    const isBehind = current !== null && wanted <= currentStamp;
    // A damaged picture ends its decoder. The next one may be sound.
    const isStale = hasFailed || isBehind || key > next;
    const running = !decoder || isStale ? restart(key) : decoder;
    for (;;) {
      const frame = firstFrom(wanted);
      if (frame) return show(frame, skipped);
      if (hasFailed) throw unreadable("the picture would not decode");
      await feed(running);
      await tick();
    }
  }

  function keyNear(seconds: number, tolerance_s: number): Shown | undefined {
    keys ??= order.filter(({ index }) => samples[index]?.key);
    const before = sampleAt(keys, seconds);
    const [near] = keys
      .slice(Math.max(0, before), before + 2)
      .filter(({ time }) => Math.abs(time - seconds) <= tolerance_s)
      .toSorted((a, b) => Math.abs(a.time - seconds) - Math.abs(b.time - seconds));
    return near;
  }

  function timestampOf(index: number): number {
    return Math.round((samples[index]?.time ?? 0) * 1e6);
  }

  function restart(key: number): VideoDecoder {
    stop();
    next = key;
    hasFailed = false;
    decoder = new VideoDecoder({
      output: (frame) => void decoded.push(frame),
      error: () => void (hasFailed = true),
    });
    decoder.configure({
      codec: codec!,
      ...(config && { description: config }),
      codedWidth: track.width,
      codedHeight: track.height,
    });
    return decoder;
  }

  /** Drops the frames before this time. */
  function firstFrom(wanted: number): VideoFrame | undefined {
    while (decoded[0] && decoded[0].timestamp < wanted) decoded.shift()?.close();
    return decoded.shift();
  }

  /** After a cut, a frame plays earlier in the movie than its own time says. */
  function show(frame: VideoFrame, skipped: number): VideoFrame {
    current?.close();
    currentStamp = frame.timestamp;
    current = frame;
    if (skipped !== 0) {
      current = new VideoFrame(frame, { timestamp: currentStamp - skipped });
      frame.close();
    }
    return current;
  }

  async function feed(running: VideoDecoder): Promise<void> {
    if (running.decodeQueueSize > MAX_WAITING_INPUTS) return;
    const sample = samples[next];
    if (!sample) {
      await running.flush().catch(() => void (hasFailed = true));
      if (decoded.length === 0 && !hasFailed) throw unreadable("a frame of the picture is missing");
      return;
    }
    const data = Uint8Array.from(await read(sample.offset, sample.size));
    if (hasFailed) return;
    const timestamp = timestampOf(next++);
    running.decode(new EncodedVideoChunk({ type: sample.key ? "key" : "delta", timestamp, data }));
  }

  function stop(): void {
    for (const frame of decoded) frame.close();
    decoded = [];
    if (decoder && decoder.state !== "closed") decoder.close();
    decoder = null;
  }

  function close(): void {
    stop();
    current?.close();
    current = null;
  }
}

/** Resolves after one turn of the task queue. A hidden page's timers are throttled. */
export function tick(): Promise<void> {
  return new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.addEventListener("message", () => {
      port1.close();
      resolve();
    });
    port1.start();
    port2.postMessage(null);
  });
}
