/**
 * NAME     lead-in: a moment of silence before a line
 * PURPOSE  A sleeping audio output wakes during the silence, not during the first syllable.
 * SCOPE    Exports createOutputRoute and COLD_AFTER_MS, for the sink in this folder.
 */
import { attempt } from "#page/lib/common/attempt.ts";

export interface OutputRoute {
  /** Whether the output has been idle long enough to be asleep. */
  isCold(): boolean;
  markHeard(): void;
  /** Plays the lead-in if the route is cold. Resolves when it is over; null if none plays. */
  wake(): Promise<void> | null;
}

export const COLD_AFTER_MS = 10_000;
const LEAD_IN_MS = 250;
/** Extra time allowed for the lead-in beyond its own length. */
const LEAD_IN_SLACK_MS = 150;
const RATE = 16_000;

let address: string | null = null;

export function createOutputRoute(): OutputRoute {
  // On the wall clock, which also runs while the computer sleeps.
  let lastHeardAt = -Infinity;
  let waking: Promise<void> | null = null;
  const isCold = () => Date.now() - lastHeardAt > COLD_AFTER_MS;
  const markHeard = () => void (lastHeardAt = Date.now());

  function wake(): Promise<void> | null {
    if (waking || !isCold()) return waking;
    const silence = attempt(() => new Audio(leadIn()));
    if (!silence) return null;
    waking = new Promise((resolve) => {
      for (const over of ["ended", "error"]) silence.addEventListener(over, resolve);
      silence.play().catch(resolve);
      setTimeout(resolve, LEAD_IN_MS + LEAD_IN_SLACK_MS);
    }).then(() => {
      waking = null;
      markHeard();
    });
    return waking;
  }

  return { isCold, markHeard, wake };
}

/** Returns the URL of a silent sound, created once and never revoked. */
function leadIn(): string {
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
