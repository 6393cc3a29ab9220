/**
 * NAME     old-encodings: reads a text in one of the encodings that Windows used before Unicode
 * PURPOSE  Such a file doesn't name its encoding. The right one gives words of a real language.
 * SCOPE    decodeOldText
 * NOTES    About three lines of text are enough.
 */
import { fromWindows1252 } from "#main/knowledge/ingest/plain-text.ts";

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
/** Of the Latin alphabet, beside Western Europe's. */
const LATIN: readonly Encoding[] = [
  { name: "windows-1250", languages: ["cs", "pl", "hu", "ro", "hr", "sk", "sl"] },
  { name: "windows-1254", languages: ["tr"] },
  { name: "windows-1257", languages: ["lt", "lv", "et"] },
];

const MIN_SCORE = 0.5;
const MAX_SAMPLE = 4000;
/** In a Latin text, an accented letter stands between others. */
const MIN_BESIDE = 0.7;
const WORD = /[A-Za-z\P{ASCII}]+/gu;
const BEYOND_ASCII = /\P{ASCII}/u;
/** No word begins with a mark that stands over a letter. */
const STRAY_MARK = /(?<![\p{L}\p{M}])\p{M}/u;

export async function decodeOldText(bytes: Buffer): Promise<string> {
  const { eld } = await import("eld/extrasmall");
  const detector = eld.newInstance(); // the shared one knows only the languages that Moxel speaks

  function bestOf(encodings: readonly Encoding[], isWanted: (word: string) => boolean) {
    const read = encodings.flatMap(({ name, languages }) => {
      const text = decodeStrictly(bytes, name);
      if (text === null || STRAY_MARK.test(text)) return [];
      const words = (text.match(WORD) ?? []).filter(isWanted).join(" ");
      const found = detector.detect(words.slice(0, MAX_SAMPLE));
      const score = found.getScores()[found.language] ?? 0;
      return languages.includes(found.language) && score >= MIN_SCORE ? [{ text, score }] : [];
    });
    return read.toSorted((a, b) => b.score - a.score)[0]?.text;
  }

  const isForeign = (word: string) => BEYOND_ASCII.test(word);
  const foreign = isOtherScript(bytes)
    ? (bestOf(STRICT, isForeign) ?? bestOf(OTHER_SCRIPTS, isForeign))
    : undefined;
  return foreign ?? bestOf(LATIN, () => true) ?? fromWindows1252(bytes);
}

function decodeStrictly(bytes: Buffer, encoding: string): string | null {
  try {
    return new TextDecoder(encoding, { fatal: true }).decode(bytes);
  } catch {
    return null; // the bytes are no text in this encoding
  }
}

function isOtherScript(bytes: Buffer): boolean {
  const isHigh = (byte = 0) => byte >= 0x80;
  let [high, beside] = [0, 0];
  for (const [at, byte] of bytes.entries()) {
    if (!isHigh(byte)) continue;
    high++;
    if (isHigh(bytes[at - 1]) || isHigh(bytes[at + 1])) beside++;
  }
  return beside >= high * MIN_BESIDE;
}
