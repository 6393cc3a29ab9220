/**
 * NAME     known-recordings: recordings whose words the gateway was told, for its speech lane
 * PURPOSE  No recogniser here hears free speech. A recording made for development brings its own words.
 * SCOPE    createKnownRecordings. A chunk is found by how loud it is over time, whatever codec it went through.
 */
import { isNumber, isRecord } from "#main/shared/values.ts";

export interface Phrase {
  text: string;
  /** Seconds. */
  start: number;
  end: number;
}

export function isPhrase(value: unknown): value is Phrase {
  if (!isRecord(value)) return false;
  const { text, start, end } = value;
  return typeof text === "string" && isNumber(start) && isNumber(end);
}

const RATE = 16_000;
const PER_LEVEL = RATE / 100;
/** Two stretches of one recording are far less alike. */
const ALIKE = 0.9;
/** As many levels of a chunk tell its place in hours of sound. */
const COMPARED = 300;
/** An encoder fills its last frame, so a whole recording comes back longer than it was made. */
const FILLED_LEVELS = 7;

/** How loud each hundredth of a second is. Takes 16-bit samples at 16 kHz. */
export function levelsOf(samples: Buffer): number[] {
  const count = Math.floor(samples.length / 2 / PER_LEVEL);
  return Array.from({ length: count }, (_, level) => {
    let sum = 0;
    for (let at = 0; at < PER_LEVEL; at += 1)
      sum += samples.readInt16LE((level * PER_LEVEL + at) * 2) ** 2;
    return Math.sqrt(sum / PER_LEVEL);
  });
}

export function createKnownRecordings() {
  const known: { levels: readonly number[]; phrases: readonly Phrase[] }[] = [];
  return {
    add: (recording: (typeof known)[number]): void => void known.push(recording),
    isEmpty: (): boolean => known.length === 0,
    /** The phrases in a chunk, by its own time. Null for a recording that nobody told of. */
    find(samples: Buffer): Phrase[] | null {
      const heard = levelsOf(samples);
      for (const { levels, phrases } of known) {
        const at = placeOf(heard, levels);
        if (at === null) continue;
        const [from, to] = [at / 100, (at + heard.length) / 100];
        return phrases
          .filter(({ start, end }) => (start + end) / 2 >= from && (start + end) / 2 < to)
          .map(({ text, start, end }) => ({
            text,
            start: Math.max(0, start - from),
            end: Math.min(to, end) - from,
          }));
      }
      return null;
    },
  };
}

export type KnownRecordings = ReturnType<typeof createKnownRecordings>;

/** What is said in a chunk: as the gateway was told, or else as a recogniser hears it. */
export async function phrasesIn(
  samples: Buffer,
  recordings: KnownRecordings,
  hear: () => Promise<string>,
  heard?: WeakMap<Buffer, Phrase[]>,
): Promise<Phrase[]> {
  const known = recordings.find(samples);
  if (known) return known;
  const text = await hear();
  const whole = text ? [{ text, start: 0, end: samples.length / 2 / RATE }] : [];
  return heard?.get(samples) ?? whole;
}

function placeOf(heard: readonly number[], levels: readonly number[]): number | null {
  const step = Math.ceil(heard.length / COMPARED);
  let best = { at: 0, match: 0 };
  for (let at = 0; at + heard.length <= levels.length + FILLED_LEVELS; at += 1) {
    let [both, own, other] = [0, 0, 0];
    for (let i = 0; i < heard.length; i += step) {
      const level = heard[i] ?? 0;
      const there = levels[at + i] ?? 0;
      both += level * there;
      own += level * level;
      other += there * there;
    }
    const match = own > 0 && other > 0 ? both / Math.sqrt(own * other) : 0;
    if (match > best.match) best = { at, match };
  }
  return best.match >= ALIKE ? best.at : null;
}
