/**
 * NAME     hindi-names: transliterates a Hindi task, restoring the English spelling of app names and loanwords
 * PURPOSE  "व्हाट्सएप खोलो" opens WhatsApp by the same rules as "whatsapp kholo" and "open WhatsApp".
 * SCOPE    Exports romanWords and consonants for the gates that read a task.
 * NOTES    A name that shares its consonants with an ordinary word (Safari and सफर, "journey") matches only by its
 *          exact spelling.
 */
import { foldDevanagari, hasDevanagari, romanOf } from "#main/shared/said-words/roman.ts";
import { saidTokens } from "#main/shared/said-words/tokens.ts";

/** Returns a spelling-independent key: "whatsapp" and "vatsap" both give "vtsp". */
export function consonants(word: string): string {
  return word
    .toLowerCase()
    .replace(/g(?=[eiy])/gu, "j")
    .replaceAll("chr", "kr")
    .replaceAll("x", "ks")
    .replaceAll("q", "k")
    .replace(/c(?!h)/gu, "k")
    .replaceAll("ph", "f")
    .replaceAll("z", "j")
    .replaceAll("w", "v")
    .replace(/(?<=[bcdgjklmnprstv])h/gu, "")
    .replace(/[aeiou'’-]|(?!^)y/gu, "")
    .replace(/(.)\1+/gu, "$1");
}

const pairs = (list: string): (readonly [string, string])[] =>
  list
    .split(/\s*\|\s*/u)
    .filter(Boolean)
    .map((pair) => {
      const [heard = "", ...said] = pair.trim().split(" ");
      return [heard, said.join(" ")] as const;
    });
const bySound = (list: string): ReadonlyMap<string, string> =>
  new Map(pairs(list).map(([heard, said]) => [consonants(romanOf(heard)), said]));

/** Matched as an app name only before a word that typically follows one. */
const APP_SOUNDS = bySound(`
  व्हाट्सएप whatsapp | वॉट्सऐप whatsapp | टेलीग्राम telegram | स्पॉटिफाई spotify | डिस्कॉर्ड discord | कैलेंडर calendar
  | कैलकुलेटर calculator | पावरपॉइंट powerpoint | फाइंडर finder | फायरफॉक्स firefox | कॉन्टैक्ट्स contacts
  | रिमाइंडर्स reminders | सेटिंग्स settings | सेटिंग settings | फेसटाइम facetime | आउटलुक outlook | ओब्सीडियन obsidian
  | पॉडकास्ट podcasts | कीनोट keynote | टेक्स्टएडिट textedit | गैराजबैंड garageband
  | स्टीम steam | फोटोशॉप photoshop | वीएलसी vlc | ओबीएस obs | माइनक्राफ्ट minecraft | सिग्नल signal | ब्लेंडर blender`);

const HI_APP_NEXT_RE =
  /^(?:mein|me|par|pe|se|ko|ka|ki|ke|app|khol\p{L}*|open|opan|chal\p{L}*|start|shuru|launch|dikha\p{L}*|band|vala|wala)$/u;

const LOAN_EXACT: ReadonlyMap<string, string> = new Map(
  pairs(`
  क्रोम chrome | सफारी safari | सफ़ारी safari | एज edge | नोट्स notes | फोटोज photos | फोटोस photos | म्यूजिक music
  | मैप्स maps | मैप maps | एक्सेल excel | वर्ड word | स्लैक slack | जूम zoom | टीम्स teams | नोशन notion | फिगमा figma
  | प्रीव्यू preview | ऑर्डर order | आर्डर order | बिल bill | पे pay | बाय buy | सेंड send | ओपन open | टिप tip | ऐप app | एप app
  | गूगल google | बिंग bing | याहू yahoo | वेब web | साइट site | नेट net | टैब tab | फॉर्म form | कार्ट cart | बीबीसी bbc | रुपये rupaye | रुपए rupaye`).map(
    ([heard, said]) => [foldDevanagari(heard), said],
  ),
);

const LOAN_SOUNDS = bySound(`
  यूट्यूब youtube | इंस्टाग्राम instagram | फेसबुक facebook | ट्विटर twitter | लिंक्डइन linkedin | जीमेल gmail | अमेज़न amazon
  | फ्लिपकार्ट flipkart | जोमैटो zomato | स्विगी swiggy | मिंत्रा myntra | नेटफ्लिक्स netflix | विकिपीडिया wikipedia
  | हॉटस्टार hotstar | क्रिकबज़ cricbuzz | गिटहब github | वेबसाइट website | ब्राउज़र browser | इंटरनेट internet | ऑनलाइन online
  | नंबर number | पेमेंट payment | रिचार्ज recharge | ट्रांसफर transfer | सब्सक्राइब subscribe | डिलीट delete | डाउनलोड download | पासवर्ड password`);

/** Returns a task without Devanagari unchanged. */
export function romanWords(task: string): string {
  if (!hasDevanagari(task)) return task;
  const words = task.split(/\s+/u).filter(Boolean).map(wordOf);
  return words.map((word, at) => romanWord(word, words[at + 1]?.form ?? "")).join(" ");
}

interface HeardWord {
  /** Null for a word that was not written in Devanagari. */
  roman: string | null;
  form: string;
  bare: string;
}

function wordOf(text: string): HeardWord {
  const folded = foldDevanagari(text);
  // "५००" is a number, and has no sound to match.
  if (!hasDevanagari(folded)) return { roman: null, form: folded, bare: "" };
  const bare = folded.replace(/[^\u0900-\u0963\u0971-\u097f-]/gu, "");
  const roman = romanOf(bare.replaceAll("-", ""));
  const [token] = saidTokens(bare);
  return { roman, form: token && token.c !== null ? token.w : roman, bare };
}

function romanWord({ roman, form, bare }: HeardWord, next: string): string {
  if (roman === null) return form;
  const sound = consonants(roman);
  const app = HI_APP_NEXT_RE.test(next.toLowerCase()) ? APP_SOUNDS.get(sound) : undefined;
  return (
    app ?? LOAN_EXACT.get(bare) ?? (form === roman ? LOAN_SOUNDS.get(sound) : undefined) ?? form
  );
}
