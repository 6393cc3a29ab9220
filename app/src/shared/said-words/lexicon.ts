/**
 * NAME     lexicon: the words that rules over Hindi speech use, grouped by kind
 * PURPOSE  A rule can say "a negated verb of stopping" and match every way to say it.
 * SCOPE    Exports wordOf and verbForm, used through `saidTokens`.
 * NOTES    A word that a rule compares literally heads its own group. Never list an English word as Hindi: English
 *          sentences would then count as Hindi. Devanagari is listed where its romanisation has a different key.
 */
import { foldDevanagari, hasDevanagari, saidKey } from "./roman.ts";

/**
 * Groups between commas: the head, then its other spellings and forms. A star marks English words. A word of several kinds
 * counts as the first of them.
 */
const GROUPS = {
  no: "nahi nahin nai naheen, *not",
  na: "na naa",
  mat: "mat",
  stop: `ruk ruko rukna rukne rukni rukiye rukie rukein rukoge rukte, rok roko rokna rokne rokni rokiye rokie rokein
    rokte, band bandh, bas, khatam khatm samapt, thehro thahro thehar thahar thehriye tehro tehriye, *stop stopped stopping स्टॉप स्टाप,
    *pause पॉज पॉज़, *cancel कैंसल कैंसिल, *finish फिनिश, *off ऑफ`,
  go: "chalne chalney, *continue कंटिन्यू",
  on: "chalu chaalu, jaari jari, chalte chalta chalti, *on ऑन",
  keep: "raho rahiye rahiyega, rakho rakh rakhna rakhne rakhiye rakhie rakhein rakhoge, *keep",
  leave: "rehne rahne rehna, chhodo chhod chhodna chhodiye chhodie, jane jaane",
  rec: `*recording recordings रिकॉर्डिंग रिकार्डिंग, *record recorded रिकॉर्ड रिकार्ड, *notes नोट्स, *note नोट,
    *notetaker, *notetaking, *transcript ट्रांसक्रिप्ट, *transcription, *transcribe, *minutes मिनट्स`,
  post: `ka, ke, ki, ko, ne, se, mein में, me मे, par, pe, tak, liye लिए, saath sath, aur और, ya, jo, jab, bhi, hi, wala
    waala, wale waale, wali waali, bina, ek, koi, kuch kuchh, thoda thodi thode, itna itni itne, yahan yahaan yaha,
    yahin yaheen, wahan wahaan, agar, lekin magar, kyunki kyonki, *the, *a, *an, *for, *in, *and`,
  do: `kar karo kariye karie kijiye kijie kijiyega karoge karogi karenge karlo kardo, karna, karne, karni, karte, karta,
    karti, karein, karen, karke, kiya`,
  give: `do dijiye dijie dijiyega dedo, de, dena, dene, deni, doge, dogi, denge, dete deta deti, diya diye, doon dun doonga dunga`,
  be: `ho, hai, hain, he, h, hoon hun, hona, hone, honi, hota hote hoti, hoga hogi honge, hua, hue, hui, gaya, gaye, gayi
    gai, jao jaao jaiye jaaiye jaie जाइए, ja, jana jaana, jata jaata jate jaate jati jaati, jayega jaayega, raha, rahe,
    rahi, tha, thi, lag laga lagta lagti, chuka chuke chuki`,
  take: "lo lijiye lijie lijiyega, le, lena, lene, leni, lete leta leti, loge logi, lenge, loon lun loonga lunga, liya, *take taking",
  make: `bana banao banaao banaiye banaie banado banaoge, banana, banane, banani, banate banata banati, dal daal dalo
    daalo daalna dalna daliye, *make making`,
  write:
    "likh likho likhna likhne likhni likhte likhta likhti likhiye likhie likhein likhoge likhlo, *write writing",
  listen: "sun suno sunna sunne sunni sunte sunta sunti suniye sunie, *listen listening",
  start: "shuru shuroo suru, *start started starting स्टार्ट, *begin",
  want: `chahiye chahie chaahiye चाहिए, chahta chahte chahti chaahta chaahte chaahti, zaroorat zarurat jarurat, *want,
    *need`,
  can: "sakte sakta sakti sakoge sakogi",
  this: `ye yeh yah, is, isko, ise isse, iska iske iski, inhe inhein, us, usko, use, uska uske uski, wo woh vo वह,
    *this, *that, *it`,
  fill: `yaar yar, bhai bhaiya, ji, *please pls plz प्लीज प्लीज़, kripya, *sir सर, *moxel मॉक्सेल मोक्सेल मॉक्सल,
    *ottervale ऑटरवेल, are arre arrey, accha acha achha, theek thik, zara jara, jaldi, turant, to toh, chalo chaliye,
    bilkul, sirf, waise, matlab, sahi, shukriya, dhanyavaad dhanyavad, *ok okay ओके, *hey, *just, *sorry सॉरी,
    *thanks`,
  time: `abhi, ab, aaj, kal, phir fir, kabhi, baad, pehle pahle, baar, der, din, raat, subah, shaam, baje, hamesha,
    *later, *now, *today, *tomorrow, *minute मिनट, *second सेकंड सेकेंड`,
  say: `bol bolo bolna bolne bolni bolte bolta bolti boliye bolie bolein, keh kaho kehna kahna kehne kahne kehte kahte
    kahiye, bata batao bataao batana batane bataiye bataie batate`,
  ask: `kya kyaa, kaise kaisa kaisi, kahan kahaan, kaun, kaunsa kaunsi kaunse, kab, kyun kyon kyu, kitna kitne kitni,
    kis kisko`,
  person: `main मैं, mujhe mujhko, mera, mere, meri, hum, hamara hamare hamari humara humare humari, hamein humein humko
    hamko, aap, aapko, aapka aapke aapki, tum, tumhe tumhein tumko, tumhara tumhare tumhari, tu, apna apne apni, log
    logon, sab sabko sabhi, unko unhe unhein, inko, *you, *i, *we, *my`,
  thing: `*video वीडियो विडियो, *videos, *email ईमेल, *emails, *mail मेल, *mails, *file फाइल फ़ाइल, *files, *folder फोल्डर,
    *folders, *photo फोटो फ़ोटो, *photos, *picture, *pictures, *image, *images, *document डॉक्यूमेंट, *documents,
    *message मैसेज मेसेज, *messages, *song, *songs, gaana gaane, *link लिंक, *links, *list लिस्ट, *lists, *report रिपोर्ट,
    *reports, *form फॉर्म, *forms, *letter, *letters, *screenshot स्क्रीनशॉट, *screenshots, *presentation,
    *presentations, *page पेज, *pages, *app ऐप एप, *apps`,
  talk: `*meeting मीटिंग, *meetings, *call कॉल, *calls, *class क्लास, *lecture लेक्चर, *conversation, *discussion डिस्कशन,
    *interview इंटरव्यू, *session सेशन, *standup, *webinar वेबिनार, *seminar सेमिनार, baithak, baat, baatein baaten, baatcheet
    batcheet`,
  gist: `*action एक्शन, *items आइटम्स, *item आइटम, *points पॉइंट्स प्वाइंट्स, *point, *summary समरी, *decisions,
    *takeaways, *highlights, saaransh saransh, mudde mudda`,
  over: "*over ओवर, *ended, *finished, *done डन",
  yes: "haan haa ha, hanji haanji, zaroor zarur jarur, *yes yeah yep यस",
  consent: `manzoor manjoor, ijazat ijaazat, anumati, sehmat sahmat, *consent, *permission परमिशन, *agree, *allow`,
};
export type Kind = keyof typeof GROUPS;

/** Words in both languages. They are read as Hindi in a Hindi sentence, but do not make a sentence Hindi. */
const SHARED_WITH_ENGLISH = words(
  `do to me he is us main hum ha are ya band sun log pe par use h ja ho tu ye hi mat banana dal hone jane lag mere jo
  karen fir hue yah`,
);

const VERB_STEMS = words(
  `khol chala bhej dhoondh dhundh dhoond dhund khoj dikha bata laga hata mita daal dal nikaal nikal kaat kat jod bana
  likh padh sun dekh bol rakh chhod bhool utha bula band ruk rok kar de le badha ghata chalu sambhal bheij sudhar badal
  hila karwa karva baja suna kharid manga samjha sikha bhar`,
);
/** Hindi verb endings that do not produce English words. */
const HINDI_ENDINGS = words("o na ni ne iye ie ijiye ijie ein oge ogi enge iyega");
const VERB_ENDINGS = ["", ...HINDI_ENDINGS, ...words("en e te ta ti do de")];

export interface WordEntry {
  readonly head: string;
  readonly kind: Kind;
  readonly isHindi: boolean;
}

/** Words that stay English as typed, although their key matches a Hindi word: "off" as ऑफ, "aap". */
const AS_TYPED: ReadonlyMap<string, WordEntry> = new Map([
  ["of", { head: "of", kind: "post", isHindi: false }],
  ["app", { head: "app", kind: "thing", isHindi: false }],
]);
const byKey = new Map<string, WordEntry>();
const byDevanagari = new Map<string, WordEntry>();
const hindiSpellings = new Set<string>();
/** Built on first use: 1,500 keys would delay the app's start. */
let verbKeys: ReadonlySet<string> | null = null;

for (const kind of Object.keys(GROUPS) as Kind[]) {
  for (const group of GROUPS[kind].split(",")) {
    const isHindi = !group.includes("*");
    const spellings = words(group.replace("*", ""));
    const [head = ""] = spellings;
    const entry = { head, kind, isHindi };
    for (const word of spellings) {
      claim(byKey, saidKey(word), entry);
      if (hasDevanagari(word)) claim(byDevanagari, foldDevanagari(word), entry);
      else if (isHindi) hindiSpellings.add(word);
    }
  }
}

/** The group that a word belongs to, if any; Devanagari is looked up as written first. */
export function wordOf(word: string): WordEntry | undefined {
  const exact = hasDevanagari(word) ? byDevanagari.get(foldDevanagari(word)) : AS_TYPED.get(word);
  return exact ?? byKey.get(saidKey(word));
}

/** True if the spelling is Hindi and not English. A word matched only by key may be English ("bad", "baad"). */
export function isHindiSpelling(roman: string, entry = wordOf(roman)): boolean {
  if (SHARED_WITH_ENGLISH.includes(roman)) return false;
  if (entry) return entry.isHindi && hindiSpellings.has(roman);
  return HINDI_ENDINGS.some((ending) => roman.endsWith(ending)) && verbForm(roman);
}

/** True for a form of one of the Hindi verbs above, in either script. */
export function verbForm(word: string): boolean {
  verbKeys ??= listVerbKeys();
  return verbKeys.has(saidKey(word));
}

function listVerbKeys(): ReadonlySet<string> {
  const keys = new Set<string>();
  for (const stem of VERB_STEMS) {
    for (const ending of VERB_ENDINGS) {
      keys.add(saidKey(stem + ending));
      if (stem.endsWith("a") && /^[ie]/.test(ending)) keys.add(saidKey(`${stem}y${ending}`));
    }
  }
  return keys;
}

function claim(index: Map<string, WordEntry>, key: string, entry: WordEntry): void {
  if (!index.has(key)) index.set(key, entry);
}

function words(text: string): string[] {
  return text.split(/\s+/).filter(Boolean);
}
