/**
 * NAME     echo: drops the microphone's copy of what the loudspeakers played
 * PURPOSE  Without headphones the far side of a call is transcribed twice, the second time as the user.
 * SCOPE    EchoFilter, for the Notetaker, and the text functions that it is built on.
 * NOTES    Compares runs of three words: two sentences on one topic share words, but only a copy shares their order.
 */
/** The two channels are transcribed independently and finish at different times. */
export const WINDOW_MS = 20_000;
/** Shorter turns ("okay thanks") are too common to compare. */
export const MIN_WORDS = 4;
export const MIN_CONTAINMENT = 0.5;
/** A turn needs twice this many trigrams before its first half is tested alone. */
export const MIN_PREFIX_GRAMS = 3;
const MAX_RECENT = 40;

export interface EchoTurn {
  channel: "you" | "them";
  text: string;
  ts: number;
  startedAt?: number;
  endedAt?: number;
}

interface Span {
  from: number;
  to: number;
}

export class EchoFilter {
  #recent: (Span & { grams: Set<string> })[] = [];

  /**
   * Returns whether the turn belongs in the transcript, and records a far-side turn. When only the opening of a
   * microphone turn is echo, `turn.text` is cut to the user's own words.
   */
  keep(turn: EchoTurn): boolean {
    if (turn.channel === "them") {
      this.#recent.push({ ...spanOf(turn), grams: trigrams(normalize(turn.text)) });
      this.#recent = this.#recent.slice(-MAX_RECENT);
      return true;
    }
    const own = this.#ownText(turn);
    if (own !== null) turn.text = own;
    return own !== null;
  }

  /** True when nothing of a microphone turn would be kept. Records nothing. */
  isEcho(turn: EchoTurn): boolean {
    return turn.channel === "you" && this.#ownText(turn) === null;
  }

  reset(): void {
    this.#recent = [];
  }

  #ownText(turn: EchoTurn): string | null {
    const words = normalize(turn.text);
    if (words.length < MIN_WORDS) return turn.text;
    const { from, to } = spanOf(turn);
    const near = this.#recent.filter(
      (far) => far.from <= to + WINDOW_MS && far.to >= from - WINDOW_MS,
    );
    const merged = new Set(near.flatMap((far) => [...far.grams]));
    const grams = trigrams(words);

    const mostlyEcho = containment(grams, merged) >= MIN_CONTAINMENT;
    const holdsFarTurn = near.some(
      (far) => far.grams.size > 1 && containment(far.grams, grams) >= MIN_CONTAINMENT,
    );
    const firstHalf = new Set([...grams].slice(0, Math.floor(grams.size / 2)));
    const opensWithEcho =
      firstHalf.size >= MIN_PREFIX_GRAMS && containment(firstHalf, merged) >= MIN_CONTAINMENT;
    if (!mostlyEcho && !holdsFarTurn && !opensWithEcho) return turn.text;

    // A sentence of the user's before the echo cannot be cut out cleanly. Saying something twice beats losing it.
    const firstEchoed = words.findIndex((_, at) => merged.has(gramAt(words, at)));
    if (firstEchoed >= 2 * MIN_WORDS) return turn.text;
    const tail = novelTail(words, merged, MIN_WORDS);
    return tail === null ? null : asWritten(turn.text, tail);
  }
}

/** Returns the words in lower case, without punctuation and without cues such as "(laughs)". */
export function normalize(text: string | null | undefined): string[] {
  return (text ?? "")
    .toLowerCase()
    .replace(/[([][^)\]]*[)\]]/g, " ")
    .split(/[^\p{L}\p{M}\p{N}']+/u)
    .filter(Boolean);
}

export function trigrams(words: readonly string[]): Set<string> {
  return new Set(words.slice(2).map((_, at) => gramAt(words, at)));
}

/** Returns the share of `a` that lies in `b`. */
export function containment(a: ReadonlySet<string>, b: ReadonlySet<string>): number {
  return a.size === 0 ? 0 : [...a].filter((gram) => b.has(gram)).length / a.size;
}

/** Returns the words after the last echoed trigram; null if nothing was echoed or too few words follow. */
export function novelTail(
  words: readonly string[],
  merged: ReadonlySet<string>,
  minWords: number,
): string | null {
  const lastEchoed = words.findLastIndex((_, at) => merged.has(gramAt(words, at)));
  const tail = words.slice(lastEchoed + 3);
  return lastEchoed < 0 || tail.length < minWords ? null : tail.join(" ");
}

function gramAt(words: readonly string[], at: number): string {
  return words.slice(at, at + 3).join(" ");
}

/** Returns the end of `text` that normalises to `tail`, so that capitals and punctuation survive. */
function asWritten(text: string, tail: string): string {
  const tokens = text.trim().split(/\s+/);
  for (let at = tokens.length - 1; at >= 0; at--) {
    const ending = tokens.slice(at).join(" ");
    if (normalize(ending).join(" ") === tail) return ending;
  }
  return tail;
}

function spanOf({ ts, startedAt, endedAt }: EchoTurn): Span {
  return { from: startedAt ?? ts, to: endedAt ?? ts };
}
