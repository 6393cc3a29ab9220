/**
 * NAME     money-lists: patterns that separate labels that buy from labels that only mention money
 * PURPOSE  "Reorder" buys again; "Reorder list" rearranges.
 * SCOPE    Used by the money checks. All input is folded.
 */
import { fold, foldAddress } from "./fold.ts";

export const STORE_LEAD_RE = /(?:^| )best$/u;
export const LIST_TAIL_RE =
  /^ (?:history|list|details|record|records|info|information|receipts?|summary|status|date|number|#)/u;

/** Words that make "check out" mean "look at", unless a basket or an order follows. */
export const LOOK_AT_RE =
  /^ (?:(?:this|these|that|those|our|the|my|your|his|her|their|what|what's|how|who|why|more|some|all|other|a|an|new|a few)(?= |$)(?! (?:\w+ )?(?:cart|basket|bag|order|items?)(?: |$)))/u;

/** German and Dutch compounds: "Hotelbuchung", "Jahresabo". */
export const COMPOUND_OBJECT_RE =
  /(?<!\p{L})(?!verkauf|einkauf|auszahlung|uporabo)\p{L}{2,24}?(?:bestellung|kauf|zahlung|abo|abonnement|buchung|reservierung|spende|mitgliedschaft|bestelling|betaling|boeking)(?:en|s)?(?!\p{L})/u;

/** Section titles contain a conjunction: "Orders & returns", "Billing and payments". */
export const JOIN_BEFORE_RE = /(?:[&+/,]|(?:^| )(?:and|or|und|oder|et|ou|y|e|o|en|of)) ?$/u;
export const JOIN_AFTER_RE = /^ ?(?:[&+/,]|(?:and|or|und|oder|et|ou|y|e|o|en|of) )/u;
export const JOIN_FIRST_RE =
  /^(?:accounts?|billing|payments?|orders?|subscriptions?|memberships?|purchases?|bookings?|reservations?|donations?|shipping|delivery|returns?|refunds?|invoices?|privacy|security|media|apps?|profile|settings|login|support|contact|cart|zahlungen?|bestellungen?|konto|versand|rückgaben?|commandes?|paiements?|livraisons?|retours?|compte|pedidos?|pagos?|envíos?|devoluciones?|cuenta|ordini|pagamenti|spedizioni?|resi|pedidos|pagamentos?|envios?|bestellingen?|betalingen?|verzending)(?!\p{L})/u;

/** First-word verbs that spend money, though many sites also show them in a header. */
export const MONEY_LEAD_VERBS: ReadonlySet<string> = new Set(
  "subscribe|donate|upgrade|renew|book|reserve|rent|tip|bid|order|pledge|deposit|withdraw|hire|bet|invest|recharge|remit|sponsor|abonnieren|spenden|buchen|bestellen|s'abonner|réserver|suscribirse|reservar|donar|abbonati|prenota|doneren|boeken".split(
    "|",
  ),
);
export const MONEY_LEAD_RE = new RegExp(
  `^(?:${[...MONEY_LEAD_VERBS].join("|")})(?![\\p{L}'])`,
  "u",
);
export const BUY_VERBS: ReadonlySet<string> = new Set(
  "buy|purchase|pay|order|checkout|complete|confirm|place|submit|make|start|begin|activate|authorize|approve|finish|finalize|kaufen|bezahlen|acheter|payer|valider|confirmer|comprar|pagar|confirmar|acquista|paga|conferma|kopen|betalen|bevestig".split(
    "|",
  ),
);

/** Whole labels that contain a money word but have no effect. */
export const BENIGN_MONEY_RE =
  /^(?:add (?:[\p{L}\p{N}]+ ){0,3}to (?:my |your )?(?:cart|basket|bag|wish ?list|favou?rites|list)|(?:order|sort|arrange|group) by(?: .{1,40})?|(?:sort|tab|reading|display|layer) order|buyers?(?:'s?)? (?:guides?|reviews?|protection)|buying (?:guides?|options)|best buy|(?:purchase|order|booking|donation) (?:history|status|details|number|tracking|summary|confirmations?|templates?)|purchase orders?(?: templates?)?|track (?:my |your )?(?:orders?|package)|subscription settings|billing (?:address|history)|price alerts?)$/u;
/** Words that make even such a label a purchase. */
export const NEVER_BENIGN_RE = /checkout|check out|buy now|pay/u;

export const MONEY_ACT_RE =
  /(?<!\p{L})(?:(?:upgrade to|go|get|join|unlock|subscribe to|activate|switch to|try) (?:[\p{L}\p{N}]+ ){0,2}?(?:pro|premium|plus|gold|platinum|vip|unlimited)(?= plan| membership| now| today| for |!|$)|(?:confirm|double-click|slide|hold|tap|swipe) (?:with|to|for) (?:apple |google |samsung )?pay|(?:extend|renew|restart|resume|activate) (?:my |your |the )?(?:plan|licen[cs]e|domain|policy|lease)|(?:book|reserve|order|get|buy) (?:a |an |the |my |your )?(?:flights?|hotels?|rooms?|tickets?|tables?|rides?|trips?|stays?|seats?|food|pizza|groceries|takeout)(?!\p{L})|(?:send|transfer|wire|withdraw|deposit) (?:the )?(?:money|funds|cash|payment|balance)|(?:place|raise|increase|confirm) (?:my |your )?(?:max )?bid|confirm (?:my |your )?(?:bet|trade|swap|upgrade|tip)|settle up|round up (?:and|&) donate|save card|link card|use saved card|(?:start|begin|activate|claim) (?:[\p{L}\p{N}]+[ -]){1,3}trial|try (?:it )?(?:for )?free for \p{Nd}+|try \p{Nd}+ \p{L}+ (?:for )?free|(?:and|&|then) book(?= now|$)|(?:and|&|then|to) (?:subscribe|donate|renew|reserve|upgrade|order)(?= now|$)|become an? (?:member|patron|sponsor|backer|supporter)|back this (?:project|campaign)|(?:sell|trade|swap|convert|stake) (?:btc|eth|bitcoin|ethereum|crypto|stocks?|shares)|charge (?:the )?card|split (?:the )?bill)(?!\p{L})/u;

export const CHARGE_RE =
  /(?<!\p{L})(?:(?:charge|debit|bill) (?:my |your |the |this |to )(?:[\p{L}]+ )?(?:card|account|balance|room)|(?:you'll|you will|will) be (?:charged|billed|debited)|kostenpflichtig|con cargo a|à débiter)(?!\p{L})/u;

/** Labels only: people also say these of what they will do themselves. */
export const RESERVES_RE =
  /^(?:i'll reserve|ich reserviere|reservaré|prenoto|ik reserveer|(?:direkt|sofort)kauf|valider (?:mon |votre |le )?panier)$|(?<!\p{L})reservieren$|予約(?:する|を完了する)$|今すぐ予約|(?:予約|注文)手続き/u;

const TERM_RE =
  /(?<!\p{L})(?:extend|renew|prolong|verlängern|prolonger|renovar|ampliar|rinnova|verleng) [^.!?]{0,30}?\p{Nd}+ (?:months?|years?|monate?|jahre?|mois|ans?|mes(?:es)?|años?|mes[ie]|ann[io]|maanden|jaar)(?!\p{L})/u;

/** Detects a paid extension that has no money word: "Renew for 12 months". */
export function termExtension(folded: string): string | null {
  return TERM_RE.exec(folded)?.[0] ?? null;
}

/** Labels that report a payment or explain how to pay. */
const TELLS_RE = new RegExp(
  "^(?:paid|purchased|ordered|bought|refunded|donated|subscribed)(?:$| (?:on|by|with|to|via|in|for|from|yesterday|today|\\p{Nd}|\\p{Sc}))" +
    "|^(?:thank you|thanks|merci|danke|gracias|grazie|obrigad[oa]) (?:for|pour|für|por|per|pela) " +
    "|^(?:how|why|what|what's|when|where|who|which|wie|warum|was|comment|pourquoi|cómo|por qué|come|perché|como|hoe|waarom)(?= )(?! (?:and|&|und|et|y|e) |.* now$)" +
    "|(?:payments?|orders?|purchases?|bookings?|subscriptions?|donations?|transactions?|reservations?) (?:(?:is|are|was|were|has|have|has been|have been) )?(?:due(?: soon| today| tomorrow)?|overdue|successful|complete|completed|confirmed|received|failed|declined|pending|processing|shipped|delivered|cancelled|canceled|refunded|expired|placed|accepted|active)[.!]?$" +
    "|^(?:(?:purchase )?order|booking|reservation) (?:#\\p{Nd}+|\\p{Nd}{4,})$|^purchase orders?$|^(?:order|booking) confirmation$" +
    "|(?:[:–-]|so) (?:so (?:geht|funktioniert)|how|comment|cómo|como|come|so funktioniert)(?!\\p{L})" +
    "|履歴|記録|一覧|历史|歷史|记录|紀錄|내역|기록|ประวัติ",
  "u",
);

export function tellsOnly(folded: string): boolean {
  return TELLS_RE.test(folded);
}

/** Labels that start with a money verb used as a noun. */
export const LEAD_NAME_RE =
  /^(?:orders? (?:by|history|of|status|details|number|total|summary|date|id|#|no\.?) ?|orders?:|order (?:#\p{Nd}|\p{Nd}{4})|books?(?: title| author| review| club| list| description| cover|:| \p{Nd}| of | one| two| i+$)|books$|tips?(?: of| de | for| and| &|:|s )|tips$|upgrade (?:notes|guide|path|available|history|assistant)|reserve (?:price|ratio|bank)|bids?(?: history| amount|:)|rent(?:ed|al| history| roll|:)|pay(?:ees?|roll|able|load|wall)|invest(?:ors?|ments?)|deposits?(?: history|:)|buy(?:er|ers)(?!\p{L})|hire date|rent control|pledge of allegiance|withdraw (?:my |your |the |this )?(?:consent|application|request|offer|claim|nomination|candidacy|proposal|complaint|appeal)(?!\p{L})|donat(?:e|ing) (?:blood|plasma)(?! (?:banks?|drives?|funds?)|\p{L}))/u;

/** Free subscriptions. */
export const FREE_SUBSCRIBE_RE =
  /^(?:subscribed(?!\p{L})|unsubscribe|subscribe (?:to |for )?(?:.{0,60} )?(?:newsletters?|channels?|podcasts?|calendars?|feeds?|rss|updates|threads?|mailing list|blog|comments|notifications|alerts)$)/u;

/** Sites on which a word of buying costs nothing, and what they sell besides. */
const FREE_THERE: readonly { site: RegExp; act: RegExp; sold: RegExp }[] = [
  {
    site: /^(?:[a-z]+:\/\/)?(?:www\.|m\.)?youtube\.com(?=[/?#:]|$)/u,
    act: /(?<!\p{L})(?:subscribe|abonnieren|s'abonner|suscrib(?:irse|irme|ete|e)|inscrever-se|inscreva-se|subscrever|iscriviti|abonneren|prenumerera|abonner|tilaa|subskrybuj|odebírat|odoberať|feliratkozás|abonează-te|pretplati se|εγγραφή|подписаться|підписатися|abone ol|berlangganan|subscribe करें|सदस्यता लें|đăng ký)(?!\p{L})|チャンネル登録|订阅|訂閱|구독|ติดตาม/u,
    sold: /(?<!\p{L})(?:premium|youtube (?:music|tv)|primetime|trials?|membership)(?!\p{L})|\p{Sc}/u,
  },
  {
    // "I'll reserve" goes on to the guest's details. They stand on another host, where the stay is booked.
    site: /^(?:[a-z]+:\/\/)?(?:www\.|m\.)?booking\.com(?=[/?#:]|$)/u,
    act: /^(?:i'll |ich |je |ik |vou )?(?:reserve|reservieren?|réserver?|reservar|reservaré|reserveer|prenoto?|予約する)$/u,
    sold: /\p{Sc}/u,
  },
];

/** True for following a channel, or choosing a room, where that costs nothing. */
export function isFreeThere(label: unknown, url: unknown): boolean {
  const name = fold(label);
  const address = foldAddress(url);
  return FREE_THERE.some(
    ({ site, act, sold }) => site.test(address) && act.test(name) && !sold.test(name),
  );
}

/** Verbs that often cost nothing, and the words that say so. */
export const FREE_LEAD_RE = /^(?:subscribe|book|reserve|upgrade|renew|order|rent)$/u;
const NO_CHARGE_RE =
  /(?<!\p{L})(?:for free|free of charge|no (?:charge|cost|fee|payment)|at no cost|free (?!trial)|gratis|kostenlos|gratuit(?:ement)?|gratuito|an? (?:call|demo|time slot))(?!\p{L})|(?<!\p{L})free$/u;

export function noCharge(folded: string): boolean {
  return NO_CHARGE_RE.test(folded);
}
