/**
 * NAME     lead-in: a moment of silence before a line
 * PURPOSE  A sleeping audio output wakes during the silence, not during the first syllable.
 * SCOPE    leadIn, LEAD_IN_MS
 */
export const LEAD_IN_MS = 250;
const RATE = 16_000;

let address: string | null = null;

/** Returns the URL of a silent sound, created once and never revoked. */
export function leadIn(): string {
  return (address ??= URL.createObjectURL(
    new Blob([silence((RATE * LEAD_IN_MS) / 1000)], { type: "audio/wav" }),
  ));
}

/** A silent WAV of `samples` samples: 16 kHz, mono, 16 bits. */
function silence(samples: number): ArrayBuffer {
  const dataBytes = samples * 2;
  const file = new DataView(new ArrayBuffer(44 + dataBytes));
  const name = (at: number, text: string) =>
    new Uint8Array(file.buffer).set(new TextEncoder().encode(text), at);
  const numbers: [at: number, value: number, bytes: 2 | 4][] = [
    [4, 36 + dataBytes, 4],
    [16, 16, 4],
    [20, 1, 2], // uncompressed PCM
    [22, 1, 2],
    [24, RATE, 4],
    [28, RATE * 2, 4],
    [32, 2, 2],
    [34, 16, 2],
    [40, dataBytes, 4],
  ];
  name(0, "RIFF");
  name(8, "WAVEfmt ");
  name(36, "data");
  for (const [at, value, bytes] of numbers) {
    if (bytes === 2) file.setUint16(at, value, true);
    else file.setUint32(at, value, true);
  }
  return file.buffer;
}
