/**
 * NAME     unfinished: tells that a sentence can't end where the speaker stopped
 * PURPOSE  Recognisers write a full stop for every breath: "Could you bring the. Keys."
 * SCOPE    isUnfinished. Pure.
 * NOTES    Left out is what also ends sentences, if only a few: "Come in.", "Ich rufe dich an." At most places where a
 *          recording ends, so does a sentence, so a word that ends one in a hundred isn't worth its place here.
 */
import { detectLanguage } from "./language-session.ts";

/** German verbs that leave a part of themselves at the end: "Ich lade dich ein." */
const TAKES_EIN =
  "lad|läd|kauf|steig|stell|schlaf|schläf|schlag|schläg|richt|trag|träg|schalt|geb|gib|fall|fäll|setz|bring|pack|räum|führ|" +
  "logg|bau|tret|tritt|reich|halt|hält|lenk|brech|brich|seh|sieh|zahl|nehm|nimm|zieh|zog|tipp|lud|schlief|stieg|gab|fiel|trat|nahm|saug";
const TAKES_MIT =
  "komm|nehm|nimm|bring|mach|geh|teil|fahr|fähr|spiel|helf|hilf|red|schreib|hör|lauf|läuf|les|lies|denk|sing|wirk|zähl|" +
  "reis|zieh|halt|hält|arbeit|kam|nahm|ging|fuhr|half";

/** The last words of what is no whole sentence. A word that begins the sentence is written small here, too. */
const LAST_WORDS = {
  en: [
    "the|an|my|your|our|their|its|every|of|and|or|but|because|when|if|whether|than|as|which|\\p{L}+[’'](?:m|re|ll|ve)",
    "(?<!(?:plan|vitamin|type|option|grade|group|part|hepatitis) )a",
  ],
  de: [
    "die|der|das|de[mns]|ins?|im|am|beim|vo[mn]|zu[mr]|eine[mnrs]?|[mdk]ein|[mds]eine[mnrs]?|ihre[mnrs]?|unsere?[mnrs]?",
    "eure[mnrs]?|diese[mnrs]|jede[mns]?|einige|mehrere|deren|dessen|und|oder|aber|sondern|weil|wenn|dass|ob|als|wie|für",
    "ohne|wegen|seit|gegen|bis|zwischen|bei|über",
    `(?<!(?:${TAKES_EIN})\\p{L}* (?:.* )?)ein|(?<!(?:${TAKES_MIT})\\p{L}* (?:.* )?)mit`,
    // An adjective without its noun, which would have a capital: "ein neues". But not "nach dem anderen", "zum ersten".
    `(?:${[
      "(?:[mdk]?ein|ihr|unser|euer) \\p{Ll}{3,}e[rs]",
      "(?:im|vom|beim|zu[mr]|de[ms]|(?:[mdsk]?ein|ihr|unser|eur)e[mrs]) \\p{Ll}{3,}en",
      "(?:die|diese|(?:[mdsk]?ein|ihr|unser|eur)e) \\p{Ll}{3,}e",
    ].join("|")})(?<!ander\\p{L}+|[ai]?t?ste[nrm]?|en[rl]n)`,
  ],
  fr: [
    "les?|la|un|(?<!\\ben \\S+ )une|du|des?|à|aux?|ce|cette|ces|mon|ma|mes|ton|ta|tes|son|sa|ses|notre|votre|nos|vos|leurs?",
    "et|ou|mais|parce que|que|qui|quand|si|pour|par|dans|sur|chez|sans|en",
  ],
  es: [
    "el|las?|los|un|(?<!a la )una|un[oa]s|del?|al?|en|con|por|para|sin|sobre|entre|hasta|desde|y|e|o|u|ni|pero|que|porque",
    "cuando|si|como|mis?|tus?|sus?|est[ea]|muy",
  ],
  it: [
    "il|lo|la|i|gli|le|un|d[ei]|a|da|in|con|su|per|tra|fra|(?:d[ae]|ne|a|su)(?:l|i|gli|ll[aeo])|ed?|o|ma|che|quando|se|come",
  ],
  pt: [
    "os?|as?|um|d[eoa]s?|em|n[oa]s?|aos?|às?|por|pel[oa]s?|para|com|e|ou|mas|que|porque|quando|se|como|meus?|minhas?|seus?|suas?",
  ],
  hi: ["और|या|का|की|के|को|में|से|ने|कि|लेकिन|अगर|क्योंकि|मेरा|मेरी|मेरे|आपका|आपकी|आपके"],
  ja: ["を|に|へ|(?<!こんにち|こんばん|で)は"],
  zh: ["因为|但是|如果|虽然|而且|或者|以及|对于|关于|为了"],
};
const UNSPACED: ReadonlySet<string> = new Set(["ja", "zh"]);
const PATTERNS: ReadonlyMap<string, RegExp> = new Map(
  Object.entries(LAST_WORDS).map(([language, words]) => {
    const start = UNSPACED.has(language) ? "" : "(?<![\\p{L}\\p{M}\\p{N}’'-])";
    return [language, new RegExp(`${start}(?:${words.join("|")})$`, "u")];
  }),
);
/** These end sentences, too, but hardly one after which a figure or a day begins the next: "The meeting is at. 5." */
const BEFORE_FIGURE =
  /(?<![\p{L}’'-])(?:at|on|in|by|from|to|for|until|about|with|first|last|next|is|are|was|costs?|um|ab|auf|an|vor|nach|zu|ist|sind|war|kostet|est|sont|coûte|avec|es|son|cuesta)$/u;
const FIGURE = /^(?:[$€£+(]?\p{N}|(?:Mon|Tues|Wednes|Thurs|Fri|Satur|Sun)day(?!\p{L}))/u;
/** Where a sentence begins, its first letter says nothing of the word. */
const FIRST_LETTER = /(?:^|[.!?…]\s+|\n)\p{Lu}/gu;
const MARKS = /[.…?。।]+$/u;
const REACH = 200;

/** `text` may end in the recogniser's marks, and `next` was said after it. `language`: null if unknown. */
export function isUnfinished(text: string, next: string, language: string | null): boolean {
  const said = text.slice(-REACH).replace(MARKS, "");
  if (FIGURE.test(next) && BEFORE_FIGURE.test(said)) return true;
  const pattern = PATTERNS.get(language ?? detectLanguage(text) ?? "");
  return pattern?.test(said.replace(FIRST_LETTER, (first) => first.toLowerCase())) === true;
}
