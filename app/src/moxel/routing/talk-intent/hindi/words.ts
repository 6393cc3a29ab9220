/**
 * NAME     words: a Hindi or Hinglish turn in one Roman spelling
 * PURPOSE  Patterns name each word once, whichever script and spelling the recogniser chose.
 * SCOPE    hiWords, spelling, carriesHindi, hinglish, hiActStem, ordered, laneLanguage
 * NOTES    English words keep their spelling, also when heard in Devanagari. Small Hindi words take the
 *          lexicon's spelling; verbs and all others their `saidKey` ("kaato" is "kato", "chhota" is "chota").
 */
import type { Kind } from "#main/shared/said-words/lexicon.ts";
import { saidKey } from "#main/shared/said-words/roman.ts";
import { type SaidToken, saidTokens } from "#main/shared/said-words/tokens.ts";
import type { Transcript } from "../normalize.ts";
import { anyOf, wordSet } from "#main/shared/patterns.ts";

/** Hindi words that the shared lexicon does not know, by their keys. */
const HI_MARKERS =
  wordSet(`khol bhej hata jod kat nikal dhundh dikha badal badha ghata mita chala sikha sikhao
  sikhaiye sikhado samjha samjhao samjhaiye samjhado samajh chota choti chote tej dhire avaj tukde tukdon hison
  kidhar tarika karun karu namaste namaskar alvida shabash badhiya badiya sunao chutkula bajao kharido khud
  aya ayi ati bahut ganit vigyan gola`);

const LOANS: ReadonlyMap<string, string> = new Map(
  `एडिट edit, ट्रिम trim, कट cut, क्रॉप crop, क्लिप clip, क्लिप्स clips, फुटेज footage, फिल्म film, मूवी movie, रील reel,
  कैप्शन caption, कैप्शंस captions, कैप्शन्स captions, सबटाइटल subtitles, सबटाइटल्स subtitles, म्यूजिक music, टाइटल title,
  एपिसोड episode, पॉडकास्ट podcast, साइलेंस silences, वर्टिकल vertical, शॉर्ट्स shorts, सॉर्ट sort, ऐड add, सेव save,
  शेयर share, डिलीट delete, ओपन open, एक्सपोर्ट export, प्रिंट print, डाउनलोड download, इंस्टॉल install, कॉपी copy,
  ऑर्डर order, बुक book, बटन button, मेनू menu, सेटिंग setting, सेटिंग्स settings, आइकन icon, सर्कल circle,
  हाइलाइट highlight, अंडरलाइन underline, चार्ट chart, हेलो hello, हैलो hello, हाय hi, बाय bye, थैंक्स thanks, थैंक thank,
  यू you, जोक joke, गुड good, मॉर्निंग morning, नाइट night`
    .split(",")
    .map((pair) => {
      const [devanagari = "", english = ""] = pair.trim().split(" ");
      return [saidKey(devanagari), english];
    }),
);

/** The lexicon gives all forms of these one head, and the rules need the form. */
const INFLECTED: ReadonlySet<Kind> = new Set<Kind>([
  "do",
  "give",
  "take",
  "make",
  "write",
  "listen",
  "say",
  "stop",
  "keep",
  "leave",
  "can",
]);

export const ACT_STEM = anyOf`khol|chala|bhej|dhundh?|khoj|dikha|laga|hata|mita|dal|nikal|kat|jod|bana|likh|padh
  |rakh|rok|kar|badha|ghata|badal|sudhar|baja|suna|kharid|manga|dekh|bol|bata`;
const ACT_FORM_RE = new RegExp(
  `^(${ACT_STEM})(?:o|n[aie]|t[aie]|y?iy?e|y?ei?n|og[ei]|y?enge|d[oe])?$`,
);

/** A verb as an order or a request: "kholo", "khol do", "kholiye", "khol sakte ho", "kholna hai". */
export function ordered(stems: string): string {
  const irregular = stems.split("|").includes("kar") || stems === ACT_STEM ? "|kijiy?e" : "";
  return anyOf`(?:${stems})(?:o|do|y?iy?e|og[ei]|n[aie] hai
    | (?:do|de|dena|dijiy?e|lo|lijiy?e|dog[ei]|denge|(?:de )?sak(?:t[aei]|og[ei])))${irregular}`;
}

export function hiWords(transcript: Transcript): string[] {
  return saidTokens(transcript).map(spelling);
}

export function spelling(token: SaidToken): string {
  const key = saidKey(token.said);
  const loan = token.deva ? LOANS.get(key) : undefined;
  if (loan) return loan;
  if (!token.hi && !HI_MARKERS.has(key)) return token.said;
  return token.c && !INFLECTED.has(token.c) ? token.w : key;
}

export function carriesHindi(tokens: readonly SaidToken[]): boolean {
  return tokens.some((token, at) => isHindi(token) || isMatDo(tokens, at));
}

/** Plainly Hinglish, as opposed to English with one stray word that looks Hindi. */
export function hinglish(tokens: readonly SaidToken[]): boolean {
  const found = tokens.filter(isHindi);
  const hasVerb = found.some(
    ({ said, c }) =>
      said === "hai" || (said.length > 3 && (c === "do" || c === "be" || hiActStem(said))),
  );
  return hasVerb || found.length >= Math.max(2, tokens.length / 5);
}

/** "khol" for "khologe", "kar" for "karo"; null for any other word. */
export function hiActStem(word: string): string | null {
  return ACT_FORM_RE.exec(saidKey(word))?.[1] ?? null;
}

/** The language that a lane's fixed lines are said in. */
export function laneLanguage(words?: Transcript): "hi" | "hi-Latn" | "en" {
  const tokens = saidTokens(words);
  if (tokens.some(({ deva }) => deva)) return "hi";
  return hinglish(tokens) ? "hi-Latn" : "en";
}

/** "Search yoga mat, do it now" */
const ENGLISH_OBJECT = wordSet("a an it my not some that the these this those");

/** "Reply mat do", "share mat hone do": each word is also English, but not the two together. */
function isMatDo(tokens: readonly SaidToken[], at: number): boolean {
  const [next, object] = tokens.slice(at + 1, at + 3).map(({ said }) => said);
  if (at === 0 || tokens[at]?.said !== "mat") return false;
  return next === "hone" || (next === "do" && !ENGLISH_OBJECT.has(object ?? ""));
}

function isHindi({ hi, said }: SaidToken): boolean {
  return hi || HI_MARKERS.has(saidKey(said));
}
