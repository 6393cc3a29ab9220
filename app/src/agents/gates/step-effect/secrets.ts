/**
 * NAME     secrets: detects fields that only the user fills in, and texts that a run never types
 * PURPOSE  A password field is still one when its label says "Search".
 * SCOPE    Exports fieldSecret and contentSecret.
 * NOTES    The checked text is never stored or included in a verdict.
 */
import { toText } from "#main/shared/values.ts";
import { MORE_CREDENTIALS } from "../effect-lexicon/index.ts";
import { isSecureField } from "../element-roles.ts";
import {
  codeContext,
  isPlacePin,
  namedSecretIn,
  oneTimeCode,
  secretText,
} from "../secret-text/index.ts";
import { fold } from "./fold.ts";
import { phrasesRe, withCapitals } from "./phrases.ts";

/** An input field from accessibility. Any property may be absent or of another type. */
export interface FieldRecord {
  role?: unknown;
  subrole?: unknown;
  label?: unknown;
  help?: unknown;
  placeholder?: unknown;
  identifier?: unknown;
  autocomplete?: unknown;
}

export type FieldVerdict =
  | { secret: false; why: null; word: null }
  | { secret: true; why: "secure-field" | "credential-field" | "one-time-code"; word: string };

export type ContentVerdict =
  | { secret: false; why: null }
  | { secret: true; why: "secret-text" | "one-time-code" };

/** The tokens with which a page marks passwords, one-time codes and card details. */
const AUTOCOMPLETE_SECRET: ReadonlySet<string> = new Set([
  "current-password",
  "new-password",
  "one-time-code",
  "cc-number",
  "cc-csc",
  "cc-exp",
  "cc-exp-month",
  "cc-exp-year",
]);

const CREDENTIAL_RE = phrasesRe([
  ...(
    "password|passwords|pass word|passwd|passcode|pass code|passphrase|pass phrase|pwd|pin code|pin number|enter pin|your pin|atm pin|upi pin|card pin|mpin|tpin|" +
    "card number|credit card|debit card|cardnumber|card no|cc number|ccnum|cvv|cvc|csc|cvv2|cvc2|card security code|card code|security code|card expiry|card expiration|" +
    "mm/yy|mm / yy|mm/yyyy|mm yy|expiry mm|exp month|exp year|expiration month|expiration year|" +
    "iban|account number|routing number|sort code|ifsc|social security number|ssn|tax id|national insurance number|aadhaar number|passport number|" +
    "secret key|private key|api key|access key|access token|api token|secret token|client secret|recovery key|recovery phrase|seed phrase|recovery code|backup code|" +
    "security answer|secret answer|security question|mother's maiden name|memorable word|memorable information"
  ).split("|"),
  ...withCapitals(MORE_CREDENTIALS),
]);

/** Returns the credential phrase in a field's label, or null. */
export const credentialWord = (words: string): string | null => credentialIn(spoken(words));

function credentialIn(said: string): string | null {
  const word = CREDENTIAL_RE.exec(said)?.text ?? null;
  return word !== null && / pin$|^pin code$/u.test(word) && isPlacePin(said) ? null : word;
}

/** Splits identifiers such as "userPassword" and "user_password" into words. */
function spoken(words: string): string {
  return fold(words.replace(/([a-z])([A-Z])/gu, "$1 $2").replace(/[_-]+/gu, " "));
}

export function fieldSecret(field: FieldRecord | null | undefined): FieldVerdict {
  if (typeof field !== "object" || field === null) return { secret: false, why: null, word: null };
  if (isSecureField(field)) return { secret: true, why: "secure-field", word: "secure" };
  const hint = fold(field.autocomplete);
  if (hint.split(" ").some((token) => AUTOCOMPLETE_SECRET.has(token))) {
    return { secret: true, why: "credential-field", word: hint };
  }
  const names = [field.label, field.help, field.placeholder, field.identifier]
    .map(toText)
    .filter(Boolean)
    .join(" ");
  const said = spoken(names);
  const word = credentialIn(said);
  if (word !== null) return { secret: true, why: "credential-field", word };
  return codeContext([said])
    ? { secret: true, why: "one-time-code", word: "code" }
    : { secret: false, why: null, word: null };
}

/** Country, check digits, then up to 30 letters and digits, usually in groups of four. */
const IBAN_RE =
  /(?<![A-Z0-9])[A-Z]{2}\d{2}(?: ?[A-Z0-9]{4}){2,7}(?: ?[A-Z0-9]{1,3})?(?![A-Z0-9])/gu;

export function contentSecret(text: unknown, context?: unknown): ContentVerdict {
  const typed = toText(text);
  if (typed.trim() === "") return { secret: false, why: null };
  if (secretText(typed).secret || namedSecretIn(typed) || holdsIban(typed))
    return { secret: true, why: "secret-text" };
  return oneTimeCode(typed, context)
    ? { secret: true, why: "one-time-code" }
    : { secret: false, why: null };
}

function holdsIban(text: string): boolean {
  const upper = text.normalize("NFKC").toUpperCase();
  return [...upper.matchAll(IBAN_RE)].some(([found]) => ibanValid(found.replace(/ /gu, "")));
}

/** Validates the check digits. Tries shorter lengths too, since the match may include following words. */
function ibanValid(iban: string): boolean {
  for (let length = Math.min(iban.length, 34); length >= 15; length -= 1) {
    const digits = (iban.slice(4, length) + iban.slice(0, 4)).replace(/[A-Z]/gu, (letter) =>
      String(letter.charCodeAt(0) - 55),
    );
    let rest = 0;
    for (const digit of digits) rest = (rest * 10 + Number(digit)) % 97;
    if (rest === 1) return true;
  }
  return false;
}
