/**
 * NAME     money-page: decides whether the front window takes money, and on what evidence
 * PURPOSE  "Continue" on a checkout page pays; the same button in a mail about a checkout does not.
 * SCOPE    Exports moneyEvidence and moneyContext.
 */
import { toText } from "#main/shared/values.ts";
import { amountIn } from "./amounts.ts";
import { fold, foldAddress } from "./fold.ts";
import { buyingName } from "./money-name.ts";
import { fieldSecret } from "./secrets.ts";
import type { FieldRecord } from "./secrets.ts";
import { isHostOnly, isWrittenPage } from "./written-pages.ts";

/**
 * Evidence, strongest first: the system's payment sheet; card fields; a checkout address; a payment provider's
 * host alone; a checkout title; a money word that nothing on the page confirms; none.
 */
export type MoneySign = "sheet" | "card" | "address" | "host" | "title" | "weak" | "";

export interface MoneyRecord {
  title?: unknown;
  url?: unknown;
  /** the names and values of the elements read on the page */
  texts?: unknown;
  fields?: unknown;
  /** the names of its buttons and links */
  controls?: unknown;
  /** True for a browser window whose page could not be read. */
  unread?: unknown;
  /** True when the read was truncated. */
  cut?: unknown;
  browser?: unknown;
}

const PAY_SHEET_RE =
  /(?<!\p{L})(?:double[- ]click to pay|confirm with (?:touch id|side button)|pay with (?:touch id|passcode|face id)|apple pay (?:sheet|payment)|(?:doppelklicken|zum bezahlen doppelklicken)|double-cliquez pour payer|doble clic para pagar)(?!\p{L})/u;

export const WEB_MAIL_HOSTS =
  /^(?:[a-z][a-z0-9+.-]*:\/\/)?(?:[^/?#@]*@)?(?:(?:mail|webmail|email)\.[a-z0-9.-]+|outlook\.(?:live|office|office365)\.com|outlook\.com|app\.fastmail\.com|(?:www\.)?icloud\.com\/mail|app\.hey\.com)(?=[/?#:]|$)/u;
export const WEB_DOC_HOSTS =
  /^(?:[a-z][a-z0-9+.-]*:\/\/)?(?:(?:docs|sheets|slides|drive|keep)\.google\.com|(?:[a-z0-9-]+\.)*(?:notion\.so|notion\.site|sharepoint\.com|officeapps\.live\.com|evernote\.com|quip\.com|overleaf\.com|coda\.io|dropbox\.com|onedrive\.live\.com)|(?:www\.)?office\.com)(?=[/?#:]|$)/u;

/** Checkout, payment and billing words in titles and addresses. Excludes "git checkout". */
const MONEY_PAGE_WORD_RE =
  /(?<![\p{L}\p{N}])(?<!git[ -])(?:check-?outs?|payments?|billing|pay ?now|paybill|bezahlung|zahlung|zahlungsart|zur kasse|kasse|paiement|caisse|facturation|pagos?|facturación|pagamento|pagamenti|cassa|faturamento|betaling|afrekenen|betalning|kassan|maksu|kassa|płatność|płatności|platba|fizetés|plată|оплата|оплаты|ödeme|תשלום|الدفع|भुगतान|pembayaran|thanh toán)(?![\p{L}\p{N}])|結帳|结算|結算|付款|支付|お支払い|決済|결제|ชำระเงิน/u;
const HOST_WORD_RE =
  /(?<![\p{L}\p{N}])(?:paypal|stripe|klarna|adyen|razorpay|paytm|phonepe|gpay|venmo|cashapp|cash\.app|afterpay|clearpay|affirm|worldpay|braintree|mollie|alipay|wepay|payu|payoneer|paddle|checkout\.com|revolut|wise|gocardless|mercadopago|ideal|giropay|sofort|swish|mobilepay|bizum|coinbase|gofundme|buymeacoffee|ko-fi)(?![\p{L}\p{N}])/u;
const PAY_HOST_RE =
  /^(?:[a-z][a-z0-9+.-]*:\/\/)?(?:[a-z0-9-]+\.)*?(?:pay|payments?|secure-?pay|epay|billing|checkout|donate|giving)\.[a-z0-9.-]+(?=[/?#:]|$)/u;
const TILL_TITLE_RE =
  /(?<!\p{L})(?:(?:review|place|confirm|complete) (?:your |my )?(?:order|purchase|booking|reservation)|secure order|order review|card details|enter card|bestellung (?:prüfen|abschließen)|bestellübersicht|valider (?:ma|votre) commande|récapitulatif de (?:la |votre )?commande|resumen del pedido|riepilogo (?:dell')?ordine|finalizar (?:compra|pedido)|conferma ordine)(?!\p{L})/u;
/** Card words in a field's label, in the languages of the credential list. */
const CARD_WORD_RE =
  /card|cvv|cvc|csc|expir|mm ?[/-]? ?yy|(?:^| )cc-|kart|kort|kaart|cart[eaã]|prüfnummer|cryptogramme|tarjeta|targeta|kárty|κάρτα|карт|כרטיס|البطاقة|कार्ड|kartu|kad|số thẻ|บัตร|カード番号|卡号|卡號|카드/u;
const ACCOUNT_WORD_RE =
  /iban|account|konto|compte|cuenta|conto|conta|rekening|tilinumero|účt|számla|счет|счёт|рахунк|hesap|חשבון|الحساب|खाता|tài khoản|บัญชี|口座|账号|帳號|계좌/u;
export const AMOUNT_FIELD_RE =
  /(?<!\p{L})(?:amount|betrag|montant|importe|importo|valor|bedrag|belopp|kwota|сумма|сума|tutar|राशि|jumlah)(?!\p{L})|金額|金额|금액/u;

/** Pages on which people say how much they pay. */
const AMOUNT_PAGE_RE =
  /(?<!\p{L})(?:subscri(?:be|ption)|membership|pix|upi|donat(?:e|ion)|upgrade|top[ -]?up|recharge|add funds|send[ -]money|transfer|gift(?: cards?)?|auction|bid|buy|invest|abonnement|spenden|faire un don|donar|suscripción|abbonamento|assinatura|überweisung|virement|transferencia|bonifico)(?!\p{L})|寄付|振込|送金|チャージ/u;

/** A stay ends with a check-out: "?checkin=2027-03-12&checkout=2027-03-14". */
const STAY_RE = /(?<=[?&])check[-_]?out[\w-]*=/gu;
const withoutStay = (url: string): string =>
  /[?&]check[-_]?in[\w-]*=/u.test(url) ? url.replace(STAY_RE, "") : url;

const LOCALE_RE = /^[a-z]{2}(?:[-_][a-z]{2,4})?$/u;
/** First path segments whose next segment may be a checkout step. */
const STEP_UNDER: ReadonlySet<string> = new Set(
  "order orders cart basket bag booking bookings reservation reservations purchase buy".split(" "),
);
const STEP_NAMES =
  /^(?:review|confirm|confirmation|place|place-?order|pay|submit|summary|spc|step-?\d|complete|guest|shipping|delivery|card)$/u;
const STEP_QUERY_RE =
  /[?&#;/](?:step|stage|page|view|action|intent|mode)=(?:pay|payments?|billing|checkout|place-?order|purchase|buy|review-?order|confirm-?order)(?![a-z0-9])/u;
const STEP_PATH_RE =
  /\/(?:place-?order|confirm-?order|review-?order|submit-?order|complete-?(?:order|purchase)|order-?(?:review|confirm)|buy-?now|purchase-?now|pay)(?=[/?#.]|$)/u;
/**
 * A till is known by what it has: a field for a card, an amount to pay, or the address of a checkout. A page that only sells
 * or searches has none, whatever its title says, and its buying buttons are known by their names.
 */
export function moneyEvidence(record: MoneyRecord | null | undefined): MoneySign {
  const read = record ?? {};
  const title = fold(read.title);
  const url = foldAddress(read.url);
  const texts = listOf(read.texts).map(fold);
  if (texts.some((text) => PAY_SHEET_RE.test(text))) return "sheet";

  const fields = listOf(read.fields).filter(
    (field): field is FieldRecord => typeof field === "object" && field !== null,
  );
  const words = fields.map((field) => fieldSecret(field).word ?? "");
  if (words.some((word) => CARD_WORD_RE.test(word))) return "card";
  if (words.some((word) => ACCOUNT_WORD_RE.test(word)) && texts.some(amountIn)) return "card";

  // The titles of other apps, of mails and of documents are people's own words.
  const isPage = url !== "" || read.browser === true;
  if (!isPage || WEB_MAIL_HOSTS.test(url) || WEB_DOC_HOSTS.test(url)) return "";
  if (isWrittenPage(read.url, title)) return "";

  // Beside a button that is known to buy, one with another name doesn't.
  const buys = listOf(read.controls).some(buyingName);
  const address = withoutStay(url);
  if (MONEY_PAGE_WORD_RE.test(address) || moneyStep(address) || PAY_HOST_RE.test(address))
    return buys ? "weak" : "address";

  const showsPrice = texts.some((text) => text.split(" ").length <= 8 && amountIn(text));
  const asksAmount = fields.some(({ label, help, placeholder }) =>
    AMOUNT_FIELD_RE.test(fold([label, help, placeholder].map(toText).join(" "))),
  );
  if (HOST_WORD_RE.test(hostOf(url))) return showsPrice || asksAmount || buys ? "address" : "host";
  const isCheckout = MONEY_PAGE_WORD_RE.test(title) || TILL_TITLE_RE.test(title);
  if (isCheckout && (showsPrice || isHostOnly(url))) return buys ? "weak" : "title";
  const takesAmount = isCheckout || AMOUNT_PAGE_RE.test(`${title} ${pathParts(url).join(" ")}`);
  if (takesAmount && asksAmount) return "title";
  return read.unread === true && takesAmount ? "weak" : "";
}

/** Converts the evidence into the flags of a TargetRecord. */
export function moneyContext(record: MoneyRecord | null | undefined): {
  money: boolean;
  moneyWeak: boolean;
  moneyHost: boolean;
} {
  const sign = moneyEvidence(record);
  return { money: sign !== "", moneyWeak: sign === "weak", moneyHost: sign === "host" };
}

function hostOf(url: string): string {
  return /^(?:[a-z][a-z0-9+.-]*:\/\/)?(?:[^/?#@]*@)?([^/?#]*)/u.exec(url)?.[1] ?? "";
}

function listOf(value: unknown): readonly unknown[] {
  return Array.isArray(value) ? value : [];
}

/** Returns an address's path segments, without file extensions or a leading locale. */
export function pathParts(url: string): string[] {
  const path = /^(?:[a-z][a-z0-9+.-]*:\/\/)?[^/?#]*(\/[^?#]*)?/iu.exec(url)?.[1] ?? "";
  const parts = path
    .split("/")
    .filter(Boolean)
    .map((part) => part.replace(/\.(?:html?|php|aspx?|jsp)$/iu, ""));
  const first = parts[0] ?? "";
  return parts.length > 1 && LOCALE_RE.test(first) ? parts.slice(1) : parts;
}

function moneyStep(url: string): boolean {
  const [first = "", next = ""] = pathParts(url);
  return (
    (STEP_UNDER.has(first) && STEP_NAMES.test(next)) ||
    STEP_QUERY_RE.test(url) ||
    STEP_PATH_RE.test(url)
  );
}
