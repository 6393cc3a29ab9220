/**
 * NAME     old-encodings: reads a text in one of the encodings that Windows used before Unicode
 * PURPOSE  Such a file doesn't name its encoding. The right one gives words of a real language.
 * SCOPE    decodeOldText
 * NOTES    About three lines of text are enough.
 */
import { decodeUtf8 } from "../folder-read/text-checks.ts";
import { fromWindows1252 } from "./plain-text.ts";

interface Encoding {
  name: string;
  /** What people write in it. */
  languages: readonly string[];
}

/** Text in these can pass for Thai or Russian, but hardly the other way round. So they are tried first. */
const STRICT: readonly Encoding[] = [
  { name: "shift_jis", languages: ["ja"] },
  { name: "gb18030", languages: ["zh"] },
  { name: "big5", languages: ["zh"] },
  { name: "euc-kr", languages: ["ko"] },
  { name: "windows-1255", languages: ["he"] },
];
const OTHER_SCRIPTS: readonly Encoding[] = [
  { name: "windows-1251", languages: ["ru", "uk", "be", "bg", "sr"] },
  { name: "windows-1253", languages: ["el"] },
  { name: "windows-1256", languages: ["ar", "fa", "ur"] },
  { name: "windows-874", languages: ["th"] },
];
/** Encodings of the Latin alphabet, beside Western Europe's. */
const LATIN: readonly Encoding[] = [
  { name: "windows-1250", languages: ["cs", "pl", "hu", "ro", "hr", "sk", "sl"] },
  { name: "windows-1254", languages: ["tr"] },
  { name: "windows-1257", languages: ["lt", "lv", "et"] },
];

const WESTERN = "windows-1252";

const MIN_SCORE = 0.5;
/** "Naïve résumé" has too few accents to tell a language by. */
const MIN_HIGH_BYTES = 4;
/** From the first letter beyond ASCII on. */
const SAMPLE_BYTES = 32 * 1024;
const SAMPLE_LEAD = 256;
const MAX_WORDS = 4000;
/** In a Latin text, an accented letter stands between others. */
const MIN_BESIDE = 0.7;
const WORD = /[A-Za-z\P{ASCII}]+/gu;
const BEYOND_ASCII = /\P{ASCII}/u;
/** No word begins with a mark that stands over a letter. */
const STRAY_MARK = /(?<![\p{L}\p{M}])\p{M}/u;

/** Returns null for Unicode, and for data without words. The end can be cut off. */
export async function decodeOldText(bytes: Buffer): Promise<string | null> {
  const first = bytes.findIndex(isHigh);
  const sample = bytes.subarray(Math.max(0, first - SAMPLE_LEAD), first + SAMPLE_BYTES);
  if (sample.some(isControl) || decodeUtf8(sample) !== null) return null;
  const isTelling = sample.filter(isHigh).length >= MIN_HIGH_BYTES;
  const encoding = isTelling ? await encodingOf(sample) : WESTERN;
  if (encoding === WESTERN) return fromWindows1252(bytes);
  return encoding && new TextDecoder(encoding).decode(bytes, { stream: true });
}

async function encodingOf(sample: Buffer): Promise<string | null> {
  const { eld } = await import("eld/extrasmall");
  const detector = eld.newInstance(); // the shared one knows only the languages that Moxel speaks

  function scoreOf(text: string, isWanted: (word: string) => boolean) {
    const words = (text.match(WORD) ?? []).filter(isWanted).join(" ");
    const found = detector.detect(words.slice(0, MAX_WORDS));
    return { language: found.language, score: found.getScores()[found.language] ?? 0 };
  }

  function bestOf(
    encodings: readonly Encoding[],
    isWanted: (word: string) => boolean,
    least = MIN_SCORE,
  ): string | null {
    const read = encodings.flatMap(({ name, languages }) => {
      const text = decodeStrictly(sample, name);
      if (text === null || STRAY_MARK.test(text)) return [];
      const { language, score } = scoreOf(text, isWanted);
      return languages.includes(language) && score >= least ? [{ name, score }] : [];
    });
    return read.toSorted((a, b) => b.score - a.score)[0]?.name ?? null;
  }

  if (isOtherScript(sample)) {
    const isForeign = (word: string) => BEYOND_ASCII.test(word);
    const found = bestOf(STRICT, isForeign) ?? bestOf(OTHER_SCRIPTS, isForeign);
    if (found) return found;
  }
  const { language, score } = scoreOf(fromWindows1252(sample), () => true);
  const isWestern =
    score >= MIN_SCORE && !LATIN.some(({ languages }) => languages.includes(language));
  const other = bestOf(LATIN, () => true, isWestern ? score : MIN_SCORE);
  return other ?? (isWestern ? WESTERN : null);
}

const isHigh = (byte = 0): boolean => byte >= 0x80;

/** Except tabs, ends of lines and pages, and the end of a file from DOS. */
const isControl = (byte: number): boolean =>
  byte < 0x20 && !(byte >= 0x09 && byte <= 0x0d) && byte !== 0x1a;

function decodeStrictly(bytes: Buffer, encoding: string): string | null {
  try {
    return new TextDecoder(encoding, { fatal: true }).decode(bytes, { stream: true });
  } catch {
    return null; // the bytes are no text in this encoding
  }
}

function isOtherScript(bytes: Buffer): boolean {
  let [high, beside] = [0, 0];
  for (const [at, byte] of bytes.entries()) {
    if (!isHigh(byte)) continue;
    high++;
    if (isHigh(bytes[at - 1]) || isHigh(bytes[at + 1])) beside++;
  }
  return beside >= high * MIN_BESIDE;
}
