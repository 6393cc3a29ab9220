/**
 * NAME     one-time-code: distinguishes a one-time code from other numbers by its context
 * PURPOSE  Six digits are a secret after "Enter the code we sent you", and a quantity in a spreadsheet.
 * SCOPE    Exports oneTimeCode and codeContext.
 */
import { toText } from "#main/shared/values.ts";
import { isPlacePin } from "./words.ts";

const WHOLE_CODE_RE =
  /^(?:\d{4,8}|\d{2,4}[ -]\d{2,4}|\d(?: \d){3,7}|[A-Z]{1,2}-\d{4,8}|(?=[A-Z]*\d)(?=\d*[A-Z])[A-Z0-9]{5,8})$/u;
const CODE_INSIDE_RE =
  /(?<![\p{L}\p{N}.,/-])(?:\d{4,8}|\d{3}[ -]\d{3,4})(?![\p{L}\p{N}]|[.,/-]\d)/gu;

/** Words that ask for a one-time code, in the languages the system shows its own prompts in. */
const ASKS_CODE_RE = new RegExp(
  `(?<!\\p{L})(?:${[
    "(?:verification|security|one[- ]?time|single[- ]use|log[- ]?in|sign[- ]?in|authenticat(?:ion|or)|auth|2fa|mfa|two[- ](?:factor|step)|sms|text message|backup|recovery|confirmation|\\d[- ]digit|(?:four|five|six|seven|eight)[- ]digit|device|pairing|access|unlock) (?:pass)?codes?|verification (?:box|field|prompt)",
    "(?:enter|type|input|use|submit|paste|fill in|put in)(?: in)? (?:(?:the|this|that|your|a|my) )?(?:pass)?codes?(?! ?(?:block|snippet|review|editor|base|sample|example|file|line|cell|name|from (?:line|file)))",
    "(?:pass)?codes? (?:that )?(?:(?:we|i|they) (?:just )?(?:sent|texted|emailed)|(?:was )?(?:sent|texted|emailed) to|from (?:your|the|my) (?:phone|text|sms|email|authenticator|app))",
    "otp|one[- ]time[- ]pass(?:word|code)|totp|passcode|2fa|mfa|m-?pin|t-?pin|(?:your|my|enter|card|sim) pin(?: code| number)?|pin (?:is|number)|cvv2?|cvc2?",
  ].join("|")})(?!\\p{L})|^\\s*(?:code|pin)\\s*(?::\\s*)?$|${[
    "(?:bestätigungs|sicherheits|einmal|anmelde|verifizierungs)code|code eingeben|code de (?:vérification|sécurité|confirmation|connexion)|saisi\\p{L}* (?:le|votre) code",
    "código de (?:verificación|seguridad|confirmación|acceso|verificação|segurança|confirmação)|(?:introduc|ingres|digit|insir)\\p{L}* (?:el|o|su|seu) código",
    "codice di (?:verifica|sicurezza|conferma)|inserisci il codice|verificatiecode|beveiligingscode|(?:verifierings|säkerhets|bekræftelses|bekreftelses|sikkerheds|sikkerhets)kod|vahvistuskoodi",
    "код (?:подтверждения|безопасности|проверки|підтвердження|из смс)|kod (?:weryfikacyjny|z sms)|ověřovací kód|overovací kód|ellenőrző kód|cod de verificare|doğrulama kodu|κωδικός επαλήθευσης|קוד (?:אימות|חד)|رمز (?:التحقق|الأمان)",
    "mã (?:xác (?:minh|nhận)|otp)|kode (?:verifikasi|otp)|kod pengesahan|ओटीपी|सत्यापन कोड|認証コード|確認コード|ワンタイム|验证码|驗證碼|校验码|动态码|인증 ?(?:번호|코드)|รหัส(?:ยืนยัน|otp)",
  ].join("|")}`,
  "iu",
);

/** Names that always mean a one-time code, as in "the verification code for your gift". */
const NAMES_CODE_RE =
  /(?<!\p{L})(?:verification code|one[- ]?time pass(?:word|code)|t?otp|2fa|mfa|cvv2?|cvc2?)(?!\p{L})/iu;

/** Other kinds of code. Next to one of these, a plain "code" is not a secret. */
const OTHER_CODE_RE =
  /(?<!\p{L})(?:zip|postal|postcode|post code|area code|country code|dial(?:l?ing)? code|promo\p{L}*|coupon|voucher|discount|gift|referral|invite|invitation code|tax code|colou?r code|error code|status code|exit code|http|source code|qr code|bar ?code|sort code|swift|ifsc|sku|product code|code postal|código postal|postleitzahl|plz|gutschein\p{L}*|rabatt\p{L}*|codice (?:postale|fiscale)|code promo|cupón|cupom|kortingscode|индекс|промокод|邮政编码|優惠碼|优惠码|郵便番号|クーポン|우편번호|쿠폰)(?!\p{L})/iu;

export function codeContext(words: unknown): boolean {
  if (!Array.isArray(words)) return false;
  return words.some((word) => {
    const read = toText(word).normalize("NFKC");
    if (!ASKS_CODE_RE.test(read)) return false;
    return NAMES_CODE_RE.test(read) || (!OTHER_CODE_RE.test(read) && !isPlacePin(read));
  });
}

/** A bare code is judged by its context. A longer text must itself mention a code. */
export function oneTimeCode(text: unknown, context: unknown): boolean {
  const read = toText(text).normalize("NFKC").trim();
  if (WHOLE_CODE_RE.test(read)) return codeContext(context);
  return read.search(CODE_INSIDE_RE) !== -1 && codeContext([read]);
}
