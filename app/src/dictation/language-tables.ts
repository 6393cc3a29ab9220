/**
 * NAME     language-tables: script ranges and function words for language detection
 * PURPOSE  Keeps the detection data apart from the logic.
 * SCOPE    SCRIPT_RANGES, REFINEMENTS and FUNCTION_WORDS, for language-session.
 * NOTES    Order breaks ties. Norwegian and Danish share their words, as do Indonesian and Malay.
 */

/** Each pattern matches one character of the script. */
export const SCRIPT_RANGES: readonly (readonly [code: string, character: RegExp])[] = [
  ["zh", /[\u4e00-\u9fff\u3400-\u4dbf]/g],
  ["ja", /[\u3040-\u30ff]/g],
  ["ko", /[\uac00-\ud7af\u1100-\u11ff]/g],
  ["ar", /[\u0600-\u06ff\u0750-\u077f]/g],
  ["he", /[\u0590-\u05ff]/g],
  ["hi", /[\u0900-\u097f]/g],
  ["bn", /[\u0980-\u09ff]/g],
  ["ta", /[\u0b80-\u0bff]/g],
  ["te", /[\u0c00-\u0c7f]/g],
  ["kn", /[\u0c80-\u0cff]/g],
  ["ml", /[\u0d00-\u0d7f]/g],
  ["gu", /[\u0a80-\u0aff]/g],
  ["pa", /[\u0a00-\u0a7f]/g],
  ["th", /[\u0e00-\u0e7f]/g],
  ["ru", /[\u0400-\u04ff]/g],
];

const HINDI = new Set("है हैं और नहीं में का की के क्या मैं आप".split(" "));
const MARATHI = new Set("आहे आहेत आणि नाही मी तुम्ही आम्ही काय होते करा पाहिजे".split(" "));

type Refine = (text: string) => string;

/** Languages that share another's script. */
export const REFINEMENTS: ReadonlyMap<string, Refine> = new Map<string, Refine>([
  // nearly every Japanese sentence has Chinese characters as well
  ["zh", (text) => (/[\u3040-\u30ff][^]*?[\u3040-\u30ff]/.test(text) ? "ja" : "zh")],
  ["ru", (text) => (/[іїєґ]/i.test(text) ? "uk" : "ru")],
  ["hi", (text) => (isMarathi(text) ? "mr" : "hi")],
]);

function isMarathi(text: string): boolean {
  const words = text.split(/[\s.,!?\u0964]+/);
  const hasMarker = text.includes("ळ") || words.some((word) => MARATHI.has(word));
  // "का?" asks in both languages, but is a Hindi word too
  return hasMarker && !words.some((word) => HINDI.has(word));
}

export const FUNCTION_WORDS: readonly (readonly [code: string, words: readonly string[]])[] = [
  ["en", ["the", "is", "and", "that", "have", "for", "with"]],
  ["es", ["que", "los", "las", "una", "del", "por", "como"]],
  ["fr", ["les", "des", "une", "que", "dans", "est", "pour"]],
  ["de", ["der", "die", "das", "und", "ein", "ist", "den"]],
  ["pt", ["que", "uma", "dos", "das", "por", "como", "mais"]],
  ["it", ["che", "una", "del", "per", "sono", "della", "questo"]],
  ["nl", ["het", "een", "van", "dat", "zijn", "niet", "voor"]],
  ["sv", ["det", "att", "och", "som", "jag", "har", "inte"]],
  ["no", ["det", "som", "har", "jeg", "ikke", "med", "til"]],
  ["da", ["det", "som", "har", "jeg", "ikke", "med", "til"]],
  ["pl", ["nie", "jest", "sie", "jak", "ale", "tak", "jeszcze"]],
  ["tr", ["bir", "olan", "gibi", "daha", "kadar", "sonra"]],
  ["vi", ["không", "một", "được", "những", "này", "cho", "các"]],
  ["id", ["yang", "dan", "ini", "itu", "dengan", "untuk", "tidak"]],
  ["ms", ["yang", "dan", "ini", "itu", "dengan", "untuk", "tidak"]],
  ["fi", ["on", "ei", "ja", "oli", "mutta", "hän", "ovat"]],
  ["ro", ["este", "sunt", "acest", "care", "dar", "pentru", "mai"]],
  ["cs", ["je", "na", "jako", "ale", "byl", "jsou", "jeho"]],
  ["hu", ["egy", "nem", "hogy", "van", "volt", "meg", "már"]],
];
