/**
 * NAME     encoders: encodes a movie's frames and its mix
 * PURPOSE  The movie's sound starts exactly at the mix's first sample, whatever the encoder adds before it.
 * SCOPE    createPictureEncoder and createSoundEncoder, for the movie run
 */
import { type Mixer, RATE } from "../audio/index.ts";
import type { EncodedPicture } from "../mp4-write/index.ts";
import { RenderError } from "../spec/node.ts";
import type { Output, RenderSpec } from "../spec/types.ts";
import { encoderDelay } from "./encoder-delay.ts";
import { aacConfig, bitrateOf, keyInterval, videoCodec } from "./encoder-settings.ts";

/** Silence before the mix, in samples. An encoder needs a frame before it can code a sudden start. */
export const LEAD_IN = 1024;
const AAC_FRAME = 1024;
/** Frames or blocks that wait in an encoder. More would only take memory. */
const MAX_WAITING = 4;

/** Given anything but planes with this mark, the encoder writes BT.601. */
const REC709 = {
  primaries: "bt709",
  transfer: "bt709",
  matrix: "bt709",
  fullRange: false,
} as const;

export interface PictureEncoder {
  /** The decoder configuration record. Throws before the first picture is encoded. */
  readonly config: Uint8Array;
  /** Takes the frame's planes, whose bytes can be reused at once. */
  encode(planes: Uint8Array, frame: number): Promise<void>;
  flush(): Promise<void>;
}

/** Times and durations are in units of `rate.num` a second. */
export async function createPictureEncoder(
  output: Output,
  { num, den }: RenderSpec["rate"],
  onPicture: (picture: EncodedPicture) => void,
): Promise<PictureEncoder> {
  const { width, height } = output;
  const fps = num / den;
  const settings: VideoEncoderConfig = {
    codec: videoCodec(output, fps),
    width,
    height,
    bitrate: bitrateOf(output, fps),
    framerate: fps,
    latencyMode: "quality",
    ...(output.codec === "h264" && { avc: { format: "avc" } }),
  };
  const answer =
    "VideoEncoder" in globalThis
      ? await VideoEncoder.isConfigSupported(settings).catch(() => null)
      : null;
  if (!answer?.supported) {
    throw new RenderError("codec_unsupported", "this computer cannot encode that picture");
  }

  const interval = keyInterval(fps);
  const frameMicroseconds = (den * 1e6) / num;
  const failure = createFailure();
  let config: Uint8Array | null = null;
  const encoder = new VideoEncoder({
    output(chunk, metadata) {
      config ??= bytesOf(metadata?.decoderConfig?.description);
      const data = new Uint8Array(chunk.byteLength);
      chunk.copyTo(data);
      const pts = Math.round(chunk.timestamp / frameMicroseconds) * den;
      failure.guard(() => onPicture({ data, pts, duration: den, key: chunk.type === "key" }));
    },
    error: failure.set,
  });
  encoder.configure(settings);
  return {
    get config() {
      return given(config);
    },
    async encode(planes, frame) {
      const picture = new VideoFrame(planes, {
        format: "I420",
        codedWidth: width,
        codedHeight: height,
        timestamp: Math.round(frame * frameMicroseconds),
        duration: Math.round(frameMicroseconds),
        colorSpace: REC709,
      });
      failure.check();
      encoder.encode(picture, { keyFrame: frame % interval === 0 });
      picture.close();
      await hasRoom(encoder, failure);
    },
    flush: () => flushed(encoder, failure),
  };
}

export interface SoundEncoder {
  readonly config: Uint8Array;
  readonly kbps: number;
  /** The samples before the mix's first one. */
  readonly priming: number;
  /** Encodes the mix up to this sample, or to its end. */
  pumpAudio(untilSample: number): Promise<void>;
  flush(): Promise<void>;
}

export async function createSoundEncoder(
  bitrate: number,
  mixer: Pick<Mixer, "next">,
  onSound: (frame: { data: Uint8Array; duration: number }) => void,
): Promise<SoundEncoder> {
  const settings = await aacConfig(bitrate);
  if (!settings) throw new RenderError("codec_unsupported", "this computer cannot encode AAC");
  const measuredDelay = await encoderDelay(settings);

  const failure = createFailure();
  let config: Uint8Array | null = null;
  let statedDelay: number | null = null;
  let fed = 0;
  const encoder = new AudioEncoder({
    output(chunk, metadata) {
      config ??= bytesOf(metadata?.decoderConfig?.description);
      statedDelay ??= Math.max(0, Math.round((-chunk.timestamp * RATE) / 1e6));
      const data = new Uint8Array(chunk.byteLength);
      chunk.copyTo(data);
      failure.guard(() => onSound({ data, duration: AAC_FRAME }));
    },
    error: failure.set,
  });
  encoder.configure(settings);
  const delay = () => measuredDelay ?? statedDelay ?? 0;

  async function feed(data: Float32Array<ArrayBuffer>): Promise<void> {
    const block = new AudioData({
      format: "f32",
      sampleRate: RATE,
      numberOfChannels: 2,
      numberOfFrames: data.length / 2,
      timestamp: Math.round((fed * 1e6) / RATE),
      data,
    });
    fed += data.length / 2;
    failure.check();
    encoder.encode(block);
    block.close();
    await hasRoom(encoder, failure);
  }

  return {
    get config() {
      return given(config);
    },
    kbps: Math.round((settings.bitrate ?? bitrate) / 1000),
    get priming() {
      return LEAD_IN + delay();
    },
    async pumpAudio(untilSample) {
      if (fed === 0) await feed(new Float32Array(LEAD_IN * 2));
      while (fed - LEAD_IN < untilSample) {
        const chunk = await mixer.next();
        if (!chunk) return;
        await feed(Float32Array.from(chunk));
      }
    },
    async flush() {
      // Not every encoder gives out the end that it holds back.
      if (delay() > 0) await feed(new Float32Array(delay() * 2));
      await flushed(encoder, failure);
    },
  };
}

type Encoder = VideoEncoder | AudioEncoder;

/** An encoder reports its failure between two calls, and the next call throws it. */
interface Failure {
  set: (error: unknown) => void;
  check(): void;
  /** Keeps what `act` throws. */
  guard(act: () => void): void;
  /** Called when the encoder fails. */
  onSet: () => void;
}

function createFailure(): Failure {
  let failed: { error: unknown } | null = null;
  const failure: Failure = {
    set(error) {
      failed ??= { error };
      failure.onSet();
    },
    check() {
      if (failed) throw failed.error;
    },
    guard(act) {
      try {
        act();
      } catch (error) {
        failure.set(error);
      }
    },
    onSet: () => {},
  };
  return failure;
}

async function hasRoom(encoder: Encoder, failure: Failure): Promise<void> {
  while (encoder.encodeQueueSize > MAX_WAITING && encoder.state === "configured") {
    await new Promise<void>((resolve) => {
      failure.onSet = resolve;
      encoder.addEventListener("dequeue", () => resolve(), { once: true });
    });
    failure.check();
  }
}

async function flushed(encoder: Encoder, failure: Failure): Promise<void> {
  failure.check();
  await encoder.flush().catch((error: unknown) => {
    failure.check(); // tells more than that the flush was aborted
    throw error;
  });
  failure.check();
}

function given(config: Uint8Array | null): Uint8Array {
  if (!config) throw new Error("the encoder did not describe its output");
  return config;
}

function bytesOf(source: AllowSharedBufferSource | undefined): Uint8Array | null {
  if (!source) return null;
  return ArrayBuffer.isView(source)
    ? new Uint8Array(source.buffer, source.byteOffset, source.byteLength).slice()
    : new Uint8Array(source).slice();
}
