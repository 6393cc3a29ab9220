/**
 * NAME     pcm: the speech pipeline's audio format and basic operations on it
 * PURPOSE  Microphones, recognisers and meters all share one format.
 * SCOPE    16 kHz mono signed 16-bit little-endian: samplesOf, rms, durationMs, toWav, RingBuffer.
 * NOTES    Buffers may have any size. A trailing odd byte is ignored.
 */
export const SAMPLE_RATE = 16_000;
export const BYTES_PER_SAMPLE = 2;
/** The 0 dBFS reference. */
export const FULL_SCALE = 32_768;

const WAV_HEADER_BYTES = 44;

/** Returns a view of the samples, or a copy if the buffer starts at an odd offset. */
export function samplesOf(pcm: Uint8Array): Int16Array {
  const even = pcm.byteOffset % BYTES_PER_SAMPLE === 0 ? pcm : new Uint8Array(pcm);
  return new Int16Array(
    even.buffer,
    even.byteOffset,
    Math.floor(even.byteLength / BYTES_PER_SAMPLE),
  );
}

/** Returns 0 to 32768, the unit of all speech level thresholds. */
export function rms(pcm: Uint8Array): number {
  return rmsOf(samplesOf(pcm));
}

export function rmsOf(samples: Int16Array): number {
  if (samples.length === 0) return 0;
  let squares = 0;
  for (let i = 0; i < samples.length; i++) squares += (samples[i] ?? 0) ** 2;
  return Math.sqrt(squares / samples.length);
}

export function durationMs(pcm: Uint8Array, sampleRate = SAMPLE_RATE): number {
  return (pcm.byteLength / BYTES_PER_SAMPLE / sampleRate) * 1000;
}

export function toWav(
  pcm: Uint8Array,
  sampleRate = SAMPLE_RATE,
  channels = 1,
): Buffer<ArrayBuffer> {
  const blockBytes = channels * BYTES_PER_SAMPLE;
  const header = Buffer.alloc(WAV_HEADER_BYTES);
  header.write("RIFF", 0, "latin1");
  header.writeUInt32LE(WAV_HEADER_BYTES - 8 + pcm.byteLength, 4);
  header.write("WAVEfmt ", 8, "latin1");
  header.writeUInt32LE(16, 16); // Length of the format chunk.
  header.writeUInt16LE(1, 20); // Integer PCM.
  header.writeUInt16LE(channels, 22);
  header.writeUInt32LE(sampleRate, 24);
  header.writeUInt32LE(sampleRate * blockBytes, 28);
  header.writeUInt16LE(blockBytes, 32);
  header.writeUInt16LE(8 * BYTES_PER_SAMPLE, 34);
  header.write("data", 36, "latin1");
  header.writeUInt32LE(pcm.byteLength, 40);
  return Buffer.concat([header, pcm]);
}

/**
 * Keeps the most recent audio, to prepend to an utterance once speech is detected. Chunks are not copied, so the
 * caller must not modify them, except to wipe them before `clear`.
 */
export class RingBuffer {
  /** In bytes. */
  readonly capacity: number;
  /** Oldest first. */
  readonly chunks: Uint8Array[] = [];
  size = 0;

  constructor(ms: number, sampleRate = SAMPLE_RATE) {
    this.capacity = Math.floor((ms / 1000) * sampleRate) * BYTES_PER_SAMPLE;
  }

  write(chunk: Uint8Array): void {
    this.chunks.push(chunk);
    this.size += chunk.byteLength;
    while (this.size > this.capacity && this.chunks.length > 1)
      this.size -= this.chunks.shift()?.byteLength ?? 0;
  }

  read(): Buffer {
    return Buffer.concat(this.chunks);
  }

  clear(): void {
    this.chunks.length = 0;
    this.size = 0;
  }
}
