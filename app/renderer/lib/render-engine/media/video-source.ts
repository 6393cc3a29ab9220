/**
 * NAME     video-source: the picture that a recording shows at a given time
 * PURPOSE  Decodes forward from the nearest key frame, as a player seeks.
 * SCOPE    videoSource
 * NOTES    Serves one caller at a time. Rising times are the cheapest.
 */
import {
  isUnnamed,
  presentationOrder,
  type Read,
  sampleAt,
  type Shown,
  type Track,
  UNDECODABLE,
} from "../mp4-read/index.ts";
import { RenderError } from "../spec/node.ts";

const MAX_WAITING_INPUTS = 4;

export interface VideoSource extends Pick<Track, "size" | "rotation" | "mirrored"> {
  /** When the last frame ends. */
  end_s: number;
  /**
   * The frame stays valid until the next call that returns one, and the source closes it. Within the
   * tolerance, a key frame is preferred: it is decoded alone.
   */
  frameAt(seconds: number, tolerance_s?: number): Promise<VideoFrame>;
  close(): void;
}

/** No decoder gets past this spot. The rest of the file may still decode. */
export class DamagedPicture extends RenderError {
  constructor(media: string) {
    super("media_unreadable", "the picture would not decode", { media });
  }
}

/** Throws when the page can't decode the track. */
export function videoSource(read: Read, track: Track, media: string): VideoSource {
  const unreadable = (why: string) => new RenderError("media_unreadable", why, { media });
  if (!("VideoDecoder" in globalThis)) throw unreadable("this computer cannot decode video");
  const { codec, samples, config, size, rotation, mirrored } = track;
  if (!codec) throw unreadable(UNDECODABLE);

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
  /** When the key frame is shown that the decoder began with, unless it is the first. */
  let begun = -Infinity;
  /** From here to the next key frame, nothing can be decoded. */
  let damage: { key: number; from: number } | null = null;
  return { size, rotation, mirrored, end_s: track.duration_s, frameAt, close };

  async function frameAt(seconds: number, tolerance_s = 0): Promise<VideoFrame> {
    const near = tolerance_s > 0 ? keyNear(seconds, tolerance_s) : undefined;
    const shown = near ?? order[Math.max(0, sampleAt(order, seconds))];
    if (!shown) throw unreadable("a frame of the picture is missing");
    const { index, time } = shown;
    const wanted = timestampOf(index);
    const skipped = wanted - Math.round(time * 1e6);
    if (current && currentStamp === wanted && current.timestamp === wanted - skipped)
      return current;

    const key = keyFor(index, index);
    const isBehind = current !== null && wanted <= currentStamp;
    const isReady = !isBehind && decoded.some(({ timestamp }) => timestamp === wanted);
    if (!isReady && damage?.key === key && wanted >= damage.from) throw new DamagedPicture(media);
    // A damaged picture ends its decoder. The next one may decode.
    if (!isReady && (!decoder || hasFailed || isBehind || key > next)) restart(key);
    let frame = await decodedAt(wanted);
    if (!frame && begun > -Infinity) {
      // What comes after a key frame can need what came before it, too.
      restart(keyFor(key - 1, index));
      frame = await decodedAt(wanted);
    }
    if (frame) return show(frame, skipped);
    damage = { key, from: wanted };
    throw new DamagedPicture(media);
  }

  /**
   * Returns the last key sample up to `last` from which this one can be decoded. What is shown before a key frame can
   * stand after it in the file, and needs an earlier one.
   */
  function keyFor(last: number, index: number): number {
    const { time } = samples[index]!;
    const isStart = (at: number) => samples[at]!.key && samples[at]!.time <= time;
    let at = last;
    while (at > 0 && !isStart(at)) at--;
    return Math.max(0, at);
  }

  /** Returns null when the decoder fails before this frame. */
  async function decodedAt(wanted: number): Promise<VideoFrame | null> {
    for (;;) {
      const frame = firstFrom(wanted);
      if (frame) return frame;
      if (hasFailed || !decoder) return null;
      await feed(decoder);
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

  function restart(key: number): void {
    stop();
    next = key;
    begun = key > 0 ? timestampOf(key) : -Infinity;
    hasFailed = false;
    decoder = new VideoDecoder({
      output: (frame) => void decoded.push(frame),
      error: () => void (hasFailed = true),
    });
    const setup: VideoDecoderConfig = {
      codec: codec!,
      ...(config && { description: config }),
      codedWidth: track.width,
      codedHeight: track.height,
    };
    decoder.configure(Object.assign(setup, colourSetup(track)));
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
    while (next < samples.length && timestampOf(next) < begun) next++;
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

/** The names that decoders know, by the codes of a file. The compiler's own list lacks those of HDR. */
const PRIMARIES: ReadonlyMap<number, string> = new Map([
  [1, "bt709"],
  [5, "bt470bg"],
  [6, "smpte170m"],
  [9, "bt2020"],
  [12, "smpte432"],
]);
const TRANSFERS: ReadonlyMap<number, string> = new Map([
  [1, "bt709"],
  [6, "smpte170m"],
  [8, "linear"],
  [13, "iec61966-2-1"],
  [14, "bt709"],
  [15, "bt709"],
  [16, "pq"],
  [18, "hlg"],
]);
const MATRICES: ReadonlyMap<number, string> = new Map([
  [1, "bt709"],
  [5, "bt470bg"],
  [6, "smpte170m"],
  [9, "bt2020-ncl"],
]);
/** Below this height, a picture without a named matrix is taken for standard definition. */
const HD_HEIGHT = 720;

/** A decoder ignores colours that are named only in part, so the usual ones are filled in. If none is named, it decides. */
function colourSetup({ colour, height }: Pick<Track, "colour" | "height">): {
  colorSpace?: { primaries: string; transfer: string; matrix: string; fullRange: boolean };
} {
  if (!colour || (isUnnamed(colour.matrix) && !colour.full)) return {};
  const usual = height < HD_HEIGHT ? "smpte170m" : "bt709";
  const matrix = isUnnamed(colour.matrix) ? usual : MATRICES.get(colour.matrix);
  if (!matrix) return {};
  const { primaries, transfer, full } = colour;
  return {
    colorSpace: {
      primaries: PRIMARIES.get(primaries) ?? "bt709",
      transfer: TRANSFERS.get(transfer) ?? "bt709",
      matrix,
      fullRange: full === true,
    },
  };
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
