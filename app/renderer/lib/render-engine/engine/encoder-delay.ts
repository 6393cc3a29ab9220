/**
 * NAME     encoder-delay: measures by how many samples a sound encoder delays the sound
 * PURPOSE  Encoders don't tell, and the movie's sound must start with its picture.
 * SCOPE    encoderDelay
 */
const PIECE = 1024;
const SIGNAL = 16 * PIECE;
const BURST = 96;
const BURST_AT = 4096;
const MAX_DELAY = 8192;
/** Below this, what came back is not the burst. */
const MIN_CORRELATION = 0.8;

const measured = new Map<string, Promise<number | null>>();

/** Returns null when it can't be measured. Each configuration is measured once. */
export function encoderDelay(config: AudioEncoderConfig): Promise<number | null> {
  const key = JSON.stringify(config);
  const delay = measured.get(key) ?? measure(config).catch(() => null);
  measured.set(key, delay);
  return delay;
}

async function measure(config: AudioEncoderConfig): Promise<number | null> {
  const burst = Float32Array.from({ length: BURST }, (_, at) => {
    const window = 0.5 - 0.5 * Math.cos((2 * Math.PI * at) / BURST);
    return 0.5 * Math.sin((2 * Math.PI * 1000 * at) / config.sampleRate) * window;
  });
  const signal = new Float32Array(SIGNAL);
  signal.set(burst, BURST_AT);
  return lagOf(burst, await decode(config, await encode(config, signal)));
}

interface Encoded {
  chunks: EncodedAudioChunk[];
  description: AllowSharedBufferSource | undefined;
}

async function encode(config: AudioEncoderConfig, signal: Float32Array): Promise<Encoded> {
  const { sampleRate, numberOfChannels } = config;
  const encoded: Encoded = { chunks: [], description: undefined };
  const encoder = new AudioEncoder({
    output(chunk, metadata) {
      encoded.chunks.push(chunk);
      encoded.description ??= metadata?.decoderConfig?.description;
    },
    error: () => {}, // `flush` rejects, too
  });
  try {
    encoder.configure(config);
    for (let from = 0; from < signal.length; from += PIECE) {
      const data = new Float32Array(PIECE * numberOfChannels);
      for (let at = 0; at < data.length; at++) {
        data[at] = signal[from + Math.floor(at / numberOfChannels)]!;
      }
      const piece = new AudioData({
        format: "f32",
        sampleRate,
        numberOfChannels,
        numberOfFrames: PIECE,
        timestamp: Math.round((from * 1e6) / sampleRate),
        data,
      });
      encoder.encode(piece);
      piece.close();
    }
    await encoder.flush();
  } finally {
    if (encoder.state !== "closed") encoder.close();
  }
  return encoded;
}

/** Returns the first channel. */
async function decode(
  { codec, sampleRate, numberOfChannels }: AudioEncoderConfig,
  { chunks, description }: Encoded,
): Promise<Float32Array> {
  const pieces: { timestamp: number; sound: Float32Array }[] = [];
  const decoder = new AudioDecoder({
    output(piece) {
      const sound = new Float32Array(piece.numberOfFrames);
      piece.copyTo(sound, { planeIndex: 0, format: "f32-planar" });
      pieces.push({ timestamp: piece.timestamp, sound });
      piece.close();
    },
    error: () => {}, // `flush` rejects, too
  });
  try {
    decoder.configure({ codec, sampleRate, numberOfChannels, ...(description && { description }) });
    for (const chunk of chunks) decoder.decode(chunk);
    await decoder.flush();
  } finally {
    if (decoder.state !== "closed") decoder.close();
  }
  const inOrder = pieces.toSorted((a, b) => a.timestamp - b.timestamp);
  return Float32Array.from(inOrder.flatMap(({ sound }) => [...sound]));
}

function lagOf(burst: Float32Array, heard: Float32Array): number | null {
  const best = { lag: 0, product: 0 };
  for (let lag = 0; lag <= MAX_DELAY && BURST_AT + lag + BURST <= heard.length; lag++) {
    const product = burst.reduce((sum, value, at) => sum + value * heard[BURST_AT + lag + at]!, 0);
    if (product > best.product) Object.assign(best, { lag, product });
  }
  const from = BURST_AT + best.lag;
  const energy = energyOf(burst) * energyOf(heard.subarray(from, from + BURST));
  return best.product / Math.sqrt(energy) > MIN_CORRELATION ? best.lag : null;
}

function energyOf(sound: Float32Array): number {
  return sound.reduce((sum, value) => sum + value * value, 0);
}
