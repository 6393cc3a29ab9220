/**
 * NAME     fail-words: why an edit failed, as one plain clause
 */
import type { FailReason } from "#main/editing/gates/run/fail-reason.ts";

type Words = Readonly<Record<FailReason, string>>;

const ENGLISH: Words = {
  "dev-key-refused": "the development key was refused",
  "dev-key-missing": "there's no development key",
  "speech-refused": "the recording's sound couldn't be understood",
  "speech-unavailable": "listening isn't working right now",
  offline: "there's no internet connection",
  "service-unavailable": "the service isn't answering right now",
  "out-of-credits": "this month's credits are used up",
  "out-of-allowance": "this month's limit for agent work is reached",
  "out-of-listening": "this month's listening hours are used up",
  "signed-out": "you're signed out",
  "update-required": "Ottervale needs an update first",
  "not-saved": "its files couldn't be saved in their folder",
};
const HINGLISH: Words = {
  "dev-key-refused": "development key nahi chali",
  "dev-key-missing": "development key nahi hai",
  "speech-refused": "recording ki awaaz samajh nahi aayi",
  "speech-unavailable": "sunna abhi kaam nahi kar raha",
  offline: "internet nahi hai",
  "service-unavailable": "service abhi jawab nahi de rahi",
  "out-of-credits": "is mahine ke credits khatam ho gaye",
  "out-of-allowance": "is mahine ki agent limit poori ho gayi",
  "out-of-listening": "is mahine ke sunne ke ghante khatam ho gaye",
  "signed-out": "aap signed out hain",
  "update-required": "pehle Ottervale ko update karna hoga",
  "not-saved": "iski files folder mein save nahi ho paayi",
};
const HINDI: Words = {
  "dev-key-refused": "डेवलपमेंट की नहीं चली",
  "dev-key-missing": "डेवलपमेंट की नहीं है",
  "speech-refused": "रिकॉर्डिंग की आवाज़ समझ नहीं आई",
  "speech-unavailable": "सुनना अभी काम नहीं कर रहा",
  offline: "इंटरनेट नहीं है",
  "service-unavailable": "सर्विस अभी जवाब नहीं दे रही",
  "out-of-credits": "इस महीने के क्रेडिट खत्म हो गए",
  "out-of-allowance": "इस महीने की एजेंट सीमा पूरी हो गई",
  "out-of-listening": "इस महीने के सुनने के घंटे खत्म हो गए",
  "signed-out": "आप साइन आउट हैं",
  "update-required": "पहले Ottervale को अपडेट करना होगा",
  "not-saved": "इसकी फ़ाइलें फ़ोल्डर में सेव नहीं हो पाईं",
};
const TABLES: ReadonlyMap<string | undefined, Words> = new Map([
  ["hi-Latn", HINGLISH],
  ["hi", HINDI],
]);

/** Returns "" when there is no reason that the user would understand. */
export function failWords(reason: FailReason | null, language?: string): string {
  return reason ? (TABLES.get(language) ?? ENGLISH)[reason] : "";
}
