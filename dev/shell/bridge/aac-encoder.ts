/**
 * NAME     aac-encoder: gives a page the AAC encoder that this Chromium lacks
 * PURPOSE  Movies are made here as they are in production, with the page's own code.
 * SCOPE    Exports start, which replaces the page's AudioEncoder. ffmpeg encodes, outside the page.
 * NOTES    Other codecs are refused. Only the export page gets this script.
 */
import { pack, pageKinds, unpack } from "./values.ts";

/**
 * Requests leave through the function of this name, and answers arrive through a second one with
 * `Hear` appended. Whoever installs the binding has to use both names.
 */
export const AAC_BINDING = "__ottervaleAac";
const AAC_LC = "mp4a.40.2";
/**
 * An AAC-LC frame holds 1024 samples for each channel, from which `#give` derives a chunk's
 * duration.
 */
const FRAME_SAMPLES = 1024;
/**
 * The order matters: a rate's place in this list is the number that stands for it in the decoder's
 * description. 48,000 is 3 and 44,100 is 4, so a rate can't be inserted or moved.
 */
const RATES = [
  96_000, 88_200, 64_000, 48_000, 44_100, 32_000, 24_000, 22_050, 16_000, 12_000, 11_025, 8000,
];

export type AacRequest = { id: number } & (
  | { kind: "open"; rate: number; channels: number; bitrate: number }
  | { kind: "sound"; samples: Uint8Array }
  | { kind: "end" }
  | { kind: "close" }
);
/** `taken`: one block of sound has gone to the encoder. */
export type AacAnswer = { id: number } & (
  | { kind: "taken" }
  | { kind: "frames"; frames: Uint8Array[] }
  | { kind: "ended" }
  | { kind: "failed" }
);

export function start(): void {
  const post: unknown = Reflect.get(globalThis, AAC_BINDING);
  // Without the binding, the page keeps the AudioEncoder it has.
  if (typeof post !== "function") return;
  const send = (request: AacRequest) => void post(pack(request, pageKinds));
  // Ids only count up, so a late answer for a closed encoder finds no entry and is dropped.
  const encoders = new Map<number, (answer: AacAnswer) => void>();
  let lastId = 0;

  Object.defineProperty(globalThis, `${AAC_BINDING}Hear`, {
    value: (text: string) => {
      const answer = unpack(text, pageKinds);
      if (isAnswer(answer)) encoders.get(answer.id)?.(answer);
    },
  });

  // One object can use several outside encoders in turn: the first sound opens one, a flush ends
  // it, and the next sound opens another under a new id.
  class AacEncoder extends EventTarget implements AudioEncoder {
    state: CodecState = "unconfigured";
    encodeQueueSize = 0;
    ondequeue: ((event: Event) => void) | null = null;
    readonly #init: AudioEncoderInit;
    #config: AudioEncoderConfig | null = null;
    /** Null between a flush and the next sound. */
    #id: number | null = null;
    #timestamp = 0;
    #hasDescribed = false;
    /**
     * Does nothing until `flush` puts its own pair here, so `#stop` can reject whether or not a
     * flush is waiting.
     */
    #flushed = { resolve: (): void => {}, reject: (_error: Error): void => {} };

    static async isConfigSupported(config: AudioEncoderConfig): Promise<AudioEncoderSupport> {
      const { codec, sampleRate, numberOfChannels: channels } = config;
      const supported = codec === AAC_LC && RATES.includes(sampleRate) && channels <= 2;
      return { supported, config };
    }

    constructor(init: AudioEncoderInit) {
      super();
      this.#init = init;
    }

    configure(config: AudioEncoderConfig): void {
      if (this.state === "closed") throw closed();
      this.#config = config;
      this.state = "configured";
      // An unknown codec isn't thrown at the caller; it closes the encoder and reaches the `error`
      // callback.
      if (config.codec !== AAC_LC) this.#fail("NotSupportedError");
    }

    encode(data: AudioData): void {
      const config = this.#config;
      if (this.state !== "configured" || !config) throw closed();
      const { sampleRate: rate, numberOfChannels: channels, bitrate = 128_000 } = config;
      if (data.sampleRate !== rate || data.numberOfChannels !== channels) {
        return this.#fail("EncodingError");
      }
      // Opened with the first sound rather than in `configure`, because the timestamps count on
      // from that sound's own.
      if (this.#id === null) {
        this.#id = ++lastId;
        this.#timestamp = data.timestamp;
        encoders.set(this.#id, (answer) => this.#hear(answer));
        send({ id: this.#id, kind: "open", rate, channels, bitrate });
      }
      // Four bytes for each sample, with the channels interleaved in one plane: 960 frames in
      // stereo take 960 × 2 × 4 = 7680 bytes.
      const samples = new Uint8Array(data.numberOfFrames * channels * 4);
      data.copyTo(samples, { planeIndex: 0, format: "f32" });
      this.encodeQueueSize++;
      send({ id: this.#id, kind: "sound", samples });
    }

    async flush(): Promise<void> {
      if (this.state !== "configured") throw closed();
      const id = this.#id;
      // No sound since the last flush means nothing to wait for.
      if (id === null) return;
      // The pair is in place before "end" is sent, so the answer can't come too early for it.
      const ended = new Promise<void>((resolve, reject) => (this.#flushed = { resolve, reject }));
      send({ id, kind: "end" });
      await ended;
    }

    reset(): void {
      if (this.state === "closed") throw closed();
      this.#stop();
      this.state = "unconfigured";
    }

    close(): void {
      if (this.state === "closed") throw closed();
      this.#stop();
      this.state = "closed";
    }

    #stop(): void {
      if (this.#id !== null) {
        send({ id: this.#id, kind: "close" });
        encoders.delete(this.#id);
      }
      this.#id = null;
      this.encodeQueueSize = 0;
      // Rejecting a promise that has already settled has no effect, so a finished flush stays
      // finished.
      this.#flushed.reject(new DOMException("Aborted", "AbortError"));
    }

    #fail(name: string): void {
      this.#stop();
      this.state = "closed";
      const error = new DOMException("The sound could not be encoded.", name);
      // Deferred, so that `configure` or `encode` returns to the page before its error callback
      // runs.
      queueMicrotask(() => this.#init.error(error));
    }

    #hear(answer: AacAnswer): void {
      if (answer.kind === "failed") return this.#fail("EncodingError");
      if (answer.kind === "frames") return answer.frames.forEach((frame) => this.#give(frame));
      if (answer.kind === "ended") {
        encoders.delete(answer.id);
        // Back to null with the state still "configured", so the page may go on encoding after a
        // flush.
        this.#id = null;
        return this.#flushed.resolve();
      }
      // Only "taken" is left at this point: one block has been written, and the page hears that
      // the queue is shorter.
      this.encodeQueueSize--;
      const event = new Event("dequeue");
      this.ondequeue?.(event);
      this.dispatchEvent(event);
    }

    #give(frame: Uint8Array): void {
      const { sampleRate, numberOfChannels } = this.#config!;
      // In microseconds: at 48,000 Hz, 1024 samples give 21,333. The rounded value is also what
      // the timestamp advances by, so each chunk starts where the one before it ends.
      const duration = Math.round((FRAME_SAMPLES * 1e6) / sampleRate);
      const data = Uint8Array.from(frame);
      const chunk = new EncodedAudioChunk({
        type: "key",
        timestamp: this.#timestamp,
        duration,
        data,
      });
      this.#timestamp += duration;
      // The decoder's description goes out with the first chunk alone.
      if (this.#hasDescribed) return this.#init.output(chunk);
      this.#hasDescribed = true;
      // Two bytes: object type 2 in the top five bits, then four for the rate and four for the
      // channels. Stereo at 48,000 Hz gives 0x1000 + 0x180 + 0x10 = 0x1190, so the bytes are 0x11
      // and 0x90.
      const config = (2 << 11) | (RATES.indexOf(sampleRate) << 7) | (numberOfChannels << 3);
      const description = Uint8Array.of(config >> 8, config & 0xff);
      this.#init.output(chunk, {
        decoderConfig: { codec: AAC_LC, sampleRate, numberOfChannels, description },
      });
    }
  }
  Object.defineProperty(globalThis, "AudioEncoder", { value: AacEncoder, writable: true });
}

/**
 * A function, so that each throw gets a new exception with its own stack.
 */
const closed = () => new DOMException("The encoder is not configured.", "InvalidStateError");

function isAnswer(value: unknown): value is AacAnswer {
  return typeof value === "object" && value !== null && "kind" in value && "id" in value;
}
