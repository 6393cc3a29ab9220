/**
 * NAME     call-talk: the sound of a call of several people, and a recogniser for it
 * PURPOSE  People answer each other within half a second, and loudspeakers play them into the microphone.
 * SCOPE    converse, for tests and benchmarks of the notes of a call.
 * NOTES    The low byte of each sample numbers its word, which is inaudible. The recogniser times its sentences only
 *          roughly, and mishears words of the loudspeakers' copy.
 */
import type { Heard, TranscribeRequest } from "#main/speech/engine/types.ts";

export interface Line {
  /** "You" speaks into the microphone. */
  speaker: string;
  text: string;
}

interface Word {
  speaker: string;
  text: string;
  /** Milliseconds from the beginning. */
  from: number;
  to: number;
}

interface Options {
  /** The same seed gives the same pauses and faults. */
  seed?: number;
  /** The share of the user's lines that begin before the other has finished. */
  interruptions?: number;
  /** The microphone hears the others, too. */
  hasLoudspeakers?: boolean;
  /** The share of wrong or missing words in what the microphone hears of the others. */
  misheard?: number;
}

const PER_MS = 16;
const FRAME_BYTES = 960;
const LEAD_MS = 1000;
/** After the last word, so that its utterance ends. */
const TAIL_MS = 2000;
/** From one person's last word to the next one's first. */
const PAUSE_MS = { shortest: 80, longest: 620 };
const BREATH_MS = 250;
/** How long before the other's end the user interrupts, at most. */
const OVERLAP_MS = 1800;
/** How far off the recogniser's times are. */
const JITTER_MS = 150;
const ECHO = { delayMs: 50, loudness: 0.3 };
/** Word numbers start again after this many. */
const NUMBERS = 250;

export function converse(
  lines: readonly Line[],
  { seed = 1, interruptions = 0.3, hasLoudspeakers = false, misheard = 0 }: Options = {},
) {
  const chance = createChance(seed);
  const words = timed(lines, interruptions, chance);
  const ms = (words.at(-1)?.to ?? 0) + TAIL_MS;
  const isOwn = ({ speaker }: Word) => speaker === "You";
  const them = words.filter((word) => !isOwn(word));
  const copies = them.map((word) => ({
    ...word,
    from: word.from + ECHO.delayMs,
    to: word.to + ECHO.delayMs,
  }));
  const you = [...words.filter(isOwn), ...(hasLoudspeakers ? copies : [])].sort(
    (a, b) => a.from - b.from,
  );
  const sides = { you, them };
  const voices = [...new Set(lines.map(({ speaker }) => speaker))];
  const sound = { you: soundOf(you, ms, voices), them: soundOf(them, ms, voices) };

  return {
    ms,
    words,
    /** Of 30 ms. */
    frames: { you: framesOf(sound.you), them: framesOf(sound.them) },
    /** Whom the call's window shows. */
    speakerAt: (atMs: number): string | null =>
      them.findLast(({ from, to }) => from <= atMs && atMs < to + BREATH_MS)?.speaker ?? null,
    /** `began`: the wall time of the first frame. */
    hear(pcm: Buffer, { channel, startedAt }: TranscribeRequest, began: number): Heard {
      const found = wordsIn(pcm, sides[channel], startedAt - began);
      const heard = found.flatMap((one) => {
        const isCopy = channel === "you" && !isOwn(one.word);
        const text = isCopy && chance() < misheard ? mishear(one.word.text, chance) : one.word.text;
        return text ? [{ ...one, text }] : [];
      });
      const sentences: (typeof heard)[] = [];
      for (const one of heard) {
        const last = sentences.at(-1)?.at(-1);
        const isNew = !last || /[.?!]$/.test(last.word.text) || one.fromMs - last.toMs > 600;
        if (isNew) sentences.push([one]);
        else sentences.at(-1)?.push(one);
      }
      const near = (atMs: number) => Math.max(0, atMs + (2 * chance() - 1) * JITTER_MS) / 1000;
      return {
        text: heard.map(({ text }) => text).join(" "),
        segments: sentences.map((said) => ({
          start_s: near(said[0]?.fromMs ?? 0),
          end_s: near(said.at(-1)?.toMs ?? 0),
          text: said.map(({ text }) => text).join(" "),
        })),
      };
    },
  };
}

function timed(lines: readonly Line[], interruptions: number, chance: () => number): Word[] {
  const words: Word[] = [];
  let at = LEAD_MS;
  /** When the last line began. */
  let begun = at;
  let latest = 0;
  for (const { speaker, text } of lines) {
    const said = text.split(" ");
    const own = said.map(lettersOf);
    // The user says some things while somebody else still speaks, but repeats nothing before hearing it.
    if (speaker === "You" && chance() < interruptions) {
      const repeated = words.findLast((word) => own.includes(lettersOf(word.text)));
      const earliest = Math.max(at - OVERLAP_MS, begun, (repeated?.to ?? 0) + PAUSE_MS.shortest);
      at -= chance() * Math.max(0, at - earliest);
    }
    begun = at;
    for (const word of said) {
      const from = at;
      const to = from + 90 + 45 * word.length;
      at = to + (/[.?!]$/.test(word) ? BREATH_MS : word.endsWith(",") ? 120 : 15);
      words.push({ speaker, text: word, from, to });
    }
    latest = Math.max(at, latest);
    at = latest - BREATH_MS;
    at += PAUSE_MS.shortest + chance() * (PAUSE_MS.longest - PAUSE_MS.shortest);
  }
  return words;
}

function framesOf(sound: Buffer): Buffer[] {
  return Array.from({ length: sound.length / FRAME_BYTES }, (_, at) =>
    sound.subarray(at * FRAME_BYTES, (at + 1) * FRAME_BYTES),
  );
}

function soundOf(words: readonly Word[], ms: number, voices: readonly string[]): Buffer {
  const samples = new Int16Array(Math.ceil((ms * PER_MS * 2) / FRAME_BYTES) * (FRAME_BYTES / 2));
  const hasOwn = words.some(({ speaker }) => speaker === "You");
  // The user is louder than the loudspeakers.
  const inOrder = [...words.entries()].sort(
    ([, a], [, b]) => Number(a.speaker === "You") - Number(b.speaker === "You"),
  );
  for (const [at, { speaker, from, to }] of inOrder) {
    const isCopy = hasOwn && speaker !== "You";
    const period = 60 + 17 * voices.indexOf(speaker);
    const start = Math.round(from * PER_MS);
    const length = Math.round((to - from) * PER_MS);
    for (let i = 0; i < length; i += 1) {
      const loudness =
        (600 + 6000 * Math.sin((Math.PI * i) / length)) * (isCopy ? ECHO.loudness : 1);
      const sample = i % period < period / 2 ? loudness : -loudness;
      samples[start + i] = (sample & ~0xff) | ((at % NUMBERS) + 1);
    }
  }
  return Buffer.from(samples.buffer);
}

/** Returns the words of which at least half is in the sound, in order, and where they lie in it. */
function wordsIn(pcm: Buffer, words: readonly Word[], aboutMs: number) {
  const found = new Map<number, { from: number; to: number; count: number }>();
  let near = words.findIndex(({ to }) => to > aboutMs);
  for (let at = 0; at < pcm.length / 2; at += 1) {
    const number = pcm.readInt16LE(2 * at) & 0xff;
    if (number === 0 || near < 0) continue;
    const ahead = (number - 1 - (near % NUMBERS) + 1.5 * NUMBERS) % NUMBERS;
    near += ahead - NUMBERS / 2;
    const place = found.get(near) ?? { from: at, to: at, count: 0 };
    found.set(near, { from: place.from, to: at, count: place.count + 1 });
  }
  return [...found]
    .sort(([a], [b]) => a - b)
    .flatMap(([index, { from, to, count }]) => {
      const word = words[index];
      const isHeard = word && 2 * count >= (word.to - word.from) * PER_MS;
      return isHeard ? [{ word, fromMs: from / PER_MS, toMs: to / PER_MS }] : [];
    });
}

/** A third of the words are missed, the others are taken for a similar one. */
function mishear(word: string, chance: () => number): string {
  const [letters = ""] = /^[\p{L}\p{M}\p{N}’']+/u.exec(word) ?? [];
  if (chance() < 0.33) return "";
  return `${letters.slice(0, -1)}${letters.endsWith("s") ? "d" : "s"}${word.slice(letters.length)}`;
}

function lettersOf(word: string): string {
  return word.toLowerCase().replaceAll(/[^\p{L}\p{N}]/gu, "");
}

function createChance(seed: number): () => number {
  let state = seed * 7919 + 1;
  return () => {
    state = (state * 48_271) % 2_147_483_647;
    return state / 2_147_483_647;
  };
}
