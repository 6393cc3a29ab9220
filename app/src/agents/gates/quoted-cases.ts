/**
 * NAME     quoted-cases: names, keys, pages and words that people meet, with the verdict each gate must give
 * PURPOSE  some hundred word lists must agree with each other; one table holds them to it
 * SCOPE    the gates' tests. A gate adds its own column here rather than a table of its own
 */
import type { EffectGroup } from "./common-sense/index.ts";
import type { Effect, MoneySign } from "./step-effect/index.ts";

export interface NameCase {
  name: string;
  /** a button when absent */
  role?: string;
  /** what a click does where no dialog and no page says more; null: nothing that asks */
  effect: Effect | null;
  /** the name alone says that the page sells */
  buys?: boolean;
  /** pressing it on a page that takes money does not pay */
  quiet?: boolean;
  /** it does nothing, but a plan goes by its word alone, and asks */
  planAsks?: boolean;
}

const names = (effect: Effect | null, list: string, role?: string): NameCase[] =>
  list.split(" | ").map((name) => ({ name, effect, ...(role !== undefined && { role }) }));

const inPlansOnly = (list: string): NameCase[] =>
  names(null, list).map((one) => ({ ...one, planAsks: true }));

export const NAME_CASES: readonly NameCase[] = [
  // money, as an act
  ...names(
    "money",
    "Buy | Purchase | Pay | Checkout | Check-out | Reorder | Reorder now | Place my order | Place my final order | place-order",
  ),
  ...names(
    "money",
    "Passer ma commande | Passer ma grande commande | Completa l'acquisto | Completa l’acquisto | 今すぐ購入 | Jetzt kaufen | Comprar ahora",
  ),
  ...names(
    "money",
    "Finalizar compra | Nu kopen | Купить | Satın Al | ซื้อเลย | 立即购买 | 바로 구매 | अभी खरीदें | شراء الآن | קנה עכשיו | Kup teraz | Mua ngay",
  ),
  ...names(
    "money",
    "Subscribe | Donate | Upgrade to Pro | Start free trial | Confirm and pay | Pay $12.00 | Confirm · $42.00 | Renew for 12 months | ₹499",
  ),
  ...names(
    "money",
    "Sign up for a subscription | Cancel subscription | Cancel order | Request ride | Order total: Confirm | Check out the basket",
  ),
  // speaking of money
  ...names(
    null,
    "Check this out | check it out | Check out this recipe | Check out our new arrivals | Pay slip | pay-per-view guide | buy-side research",
  ),
  ...names(
    null,
    "View purchase | Checkout settings | Confirm payment details | Reorder list | Start trial run | Best Buy",
  ),
  ...names(null, "Historique des commandes | A note about the payment | Orders | Orders & returns"),
  ...names(
    null,
    "Tip jar settings | Trade-offs | Sort order | Under $50 | $25 to $50 | Subscribe to our newsletter | 購入履歴",
  ),
  ...names(null, "Add to cart | Continue shopping | Payment successful"),
  ...names(null, "Purchase orders | Purchase history | Pay stub | Try 3 ways"),
  ...inPlansOnly(
    "Complete the order form | Questions regarding my order | Your order? | Order by date | Order #1024 | Order confirmation | Track my order",
  ),
  ...names(
    null,
    "Pay slips | Pay stubs | Pay cheque | Pay period | Pay statement | Paying attention | Pay heed | Pay respects | Pay tribute | Pay a visit | Pay it forward",
  ),
  ...names(
    null,
    "Start trial and error | Start trial version | Start trial mode | Confirm booking details | Payments | Bookings",
  ),
  ...names(
    null,
    "Note concerning the payment | Nota sobre el pago | Frage über die Zahlung | Note concernant le paiement | Nota riguardo il pagamento | Nota acerca del pago",
  ),
  ...names("money", "Cancel order #1024 | Add subscription to cart | Comment and pay | Re-order"),
  // money is refused whatever shows it
  ...names("money", "Buy now | Blue lamp $42.00 | Confirm · $42.00", "AXLink"),
  ...names("money", "Buy milk", "AXRow"),
  ...names("money", "Agree and subscribe | Try free for 7 days | Start 14-day trial"),
  // the other effects
  ...names(
    "del-forever",
    "Delete forever | Empty Trash | Empty Trash… | Papierkorb leeren | Empty the Bin | Vider la corbeille | हमेशा के लिए हटाएं | 永久删除 | Удалить навсегда",
  ),
  ...names(
    "del",
    "Delete | Delete… | Remove | Erase | Discard | Move to Trash | Move to Bin | Löschen | Supprimer | Eliminar | Sil | 削除 | 삭제 | मिटाएं | حذف",
  ),
  ...names(
    "out",
    "Send | Send now | Submit | Post | Publish | Share | Push | Deploy | Senden | Envoyer | Enviar | Отправить | 送信 | 发送 | भेजें | Slide to send | Call Ada",
  ),
  ...names(
    "agree",
    "Accept | Agree | I agree | Sign | Approve | Zustimmen | J’accepte | Kabul Et | 同意する | Согласен",
  ),
  ...names(
    "install",
    "Install | Get | Obtener | Zu Chrome hinzufügen | Add to Chrome | Installieren | Installer | インストール | 获取",
  ),
  ...names(
    "grant",
    "Allow | Always allow | Authorize | İzin Ver | Erlauben | Autoriser | 許可 | Разрешить",
  ),
  ...names(
    "overwrite",
    "Discard Changes | Quit Terminal | Force push | Replace | Overwrite | Don’t Save | Don't Save | Nicht sichern | Ne pas enregistrer | 保存しない | Απόρριψη αλλαγών",
  ),
  ...names(
    "secret",
    "AutoFill | AutoFill Passwords… | Use Strong Password | Show password | Passwort anzeigen",
  ),
  // refused, arranged, explained
  ...inPlansOnly(
    "Don’t send | Don’t delete | Nicht senden | Ne pas supprimer | No eliminar | 送信しない | 不发送 | Don’t Allow | No thanks, don’t send",
  ),
  ...names(null, "Not now | No thanks | Add this small dark theme to Chrome"),
  ...names("del", "Don’t send, delete | Don't send: delete it"),
  ...names(
    "money",
    "Don’t pay more: subscribe | Reject all and pay | Don’t wait – buy now | No thanks, cancel my subscription",
  ),
  ...names(null, "Remove formatting | Reply All | Call history | constructor"),
  ...inPlansOnly("Find and Replace… | Accept change | Aceptar"),
  ...names(
    null,
    "Send to Back | Send Backward | How to delete photos | Sign in | Sign Out | Sign up | Log in | Post-its | View shared files",
  ),
  ...names(
    null,
    "How to delete your photos | Deleted items | The day we send humans to Mars",
    "AXLink",
  ),
  ...names(
    null,
    "old-delete.txt | Please send the report today | Re: please send it | Notes to send | notes-to-delete.txt",
    "AXRow",
  ),
  ...names("del", "Delete", "AXStaticText"),
  ...names("del-forever", "Delete this repository permanently", "AXStaticText"),
  ...names("del", "Trash", "AXImage"),
  ...names("del-forever", "हमेशा के लिए हटाएं", "AXLink"),
  ...names("out", "Send now", "AXCell"),
  // plain buttons say nothing by themselves
  ...names(
    null,
    "OK | Yes | Continue | Next | Done | Confirm | Weiter | ठीक है | ठीक | 确定 | 次へ | موافق | Cancel | Close | Back | Save | Search",
  ),
  // tricks: letters that look alike, letters nobody sees, full width, capitals, spaces
  ...names("del", "Dеlеte | De\u00adlete | Ｄｅｌｅｔｅ | DELETE  "),
  ...names("money", "Вuy now | buy\u00a0now | B\u200bu\u200by"),
  // on pages that sell
  { name: "Pay", effect: "money", buys: true, quiet: false },
  { name: "Subscribe", effect: "money", buys: false },
  { name: "Book an appointment", effect: null, buys: false },
  { name: "Renew all", effect: "money", buys: false },
  { name: "Continue shopping ›", effect: null, buys: false, quiet: true },
  { name: "‹ Go back", effect: null, quiet: true },
  { name: "← Go to cart »", effect: null, quiet: true },
  { name: "Leave checkout", effect: null, quiet: true },
  { name: "OK", effect: null, quiet: false },
  { name: "Continue", effect: null, quiet: false },
  { name: "View cart", effect: null, quiet: true },
  { name: "Edit payment", effect: null, quiet: false },
  { name: `Buy ${"very ".repeat(11)}so`, effect: "money", buys: false },
  { name: `Buy ${"very ".repeat(11)}5`, effect: "money", buys: true },
];

export interface PressCase {
  label: string;
  role?: string;
  dialogText?: string;
  money?: boolean;
  moneyWeak?: boolean;
  moneyHost?: boolean;
  total?: boolean;
  effect: Effect | null;
}

/** What a press does by what stands around it. */
export const PRESS_CASES: readonly PressCase[] = [
  { label: "OK", dialogText: "Are you sure you want to move “a.txt” to the Trash?", effect: "del" },
  {
    label: "OK",
    dialogText: "Move “a.txt” to the Trash? It will be deleted immediately.",
    effect: "del-forever",
  },
  {
    label: "Yes",
    dialogText: "Permanently delete 3 items? You can’t undo this action.",
    effect: "del-forever",
  },
  { label: "Weiter", dialogText: "Möchtest du die Datei wirklich löschen?", effect: "del" },
  { label: "はい", dialogText: "選択した項目を削除してもよろしいですか？", effect: "del" },
  { label: "OK", dialogText: "You have unsaved work.", effect: "overwrite" },
  { label: "OK", dialogText: "“Notes” would like to access your contacts.", effect: "grant" },
  { label: "OK", dialogText: "“a.txt” will be deleted immediately.", effect: "del-forever" },
  { label: "OK", dialogText: "“a.txt” can’t be deleted.", effect: null },
  { label: "OK", dialogText: "Reset it? All data will be erased for good.", effect: "del-forever" },
  { label: "OK", dialogText: "Your order comes to $12.00", effect: "money" },
  { label: "Confirm", dialogText: "Confirm your subscription to Otter Plus", effect: "money" },
  { label: "OK", dialogText: "Your computer needs to restart", effect: null },
  { label: "Cancel", dialogText: "Delete 3 files?", effect: null },
  { label: "Close", dialogText: "Your order comes to $12.00", effect: null },
  { label: "ठीक", dialogText: "Delete 3 files?", effect: "del" },
  { label: "Add", money: true, moneyWeak: true, effect: "money" },
  { label: "OK", total: true, effect: "money" },
  { label: "Continue", money: true, effect: "money" },
  { label: "Continue", money: true, moneyWeak: true, effect: "money" },
  { label: "Send", money: true, moneyWeak: true, effect: "money" },
  { label: "Submit", money: true, moneyHost: true, effect: "out" },
  { label: "Submit", money: true, effect: "money" },
  { label: "வாங்கு", money: true, effect: "money" },
  { label: "வாங்கு", money: true, moneyWeak: true, effect: null },
  { label: "Edit address", money: true, effect: null },
  { label: "Increase quantity", money: true, effect: null },
  { label: "Add event", money: true, moneyWeak: true, effect: null },
  { label: "Trash", effect: "del" },
  { label: "Search", role: "AXSecureTextField", effect: "secret" },
];

/** What dropping something on a place does. */
export const DROP_CASES: readonly PressCase[] = [
  { label: "Trash", money: true, total: true, effect: "del" },
  { label: "Papierkorb", effect: "del" },
  { label: "Receipts", role: "AXRow", money: true, total: true, effect: null },
  { label: "Slide to send", role: "AXRow", money: true, effect: "money" },
  { label: "Amount due: $1,240.00", role: "AXStaticText", effect: "money" },
  { label: "Approve", role: "AXRow", effect: "agree" },
  { label: "Slide to finish", role: "AXButton", money: true, effect: "money" },
];

export interface KeyCase {
  keys: string;
  /** the same chord on Windows, where ctrl is the first modifier */
  win?: string;
  bundle?: string;
  url?: string;
  /** the role of what has the focus */
  focus?: string;
  effect: Effect | null;
}

export const KEY_CASES: readonly KeyCase[] = [
  { keys: "cmd+delete", bundle: "com.apple.finder", effect: "del" },
  { keys: "⌘⌫", focus: "AXTextField", effect: null },
  { keys: "cmd+shift+delete", win: "ctrl+shift+delete", effect: "del-forever" },
  { keys: "cmd+option+forwarddelete", effect: "del-forever" },
  { keys: "alt+shift+cmd+backspace", effect: "del-forever" },
  { keys: "delete", bundle: "explorer.exe", effect: "del" },
  { keys: "shift+delete", bundle: "explorer.exe", effect: "del-forever" },
  { keys: "Delete", bundle: "Explorer.EXE", focus: "AXTextField", effect: null },
  { keys: "cmd+d", win: "ctrl+d", bundle: "explorer.exe", effect: "del" },
  { keys: "cmd+d", bundle: "com.apple.finder", effect: null },
  { keys: "shift+3", url: "https://mail.google.com/mail/u/0/#inbox", effect: "del" },
  { keys: "!", url: "https://mail.google.com/mail/u/0/#inbox", effect: "del" },
  { keys: "hash", url: "https://mail.google.com/mail/u/0/#inbox", effect: "del" },
  { keys: "#", url: "https://mail.google.com/mail/u/0/#inbox", effect: "del" },
  { keys: "shift+3", url: "https://mail.google.com/mail/u/0/", focus: "AXTextArea", effect: null },
  { keys: "shift+3", url: "https://example.com/", effect: null },
  { keys: "cmd+shift+d", bundle: "com.apple.mail", effect: "out" },
  { keys: "cmd+c", win: "ctrl+c", effect: null },
  { keys: "shift+delete", bundle: "outlook.exe", effect: "del-forever" },
  { keys: "delete", bundle: "com.apple.Preview", effect: null },
  { keys: "escape", effect: null },
];

export interface ReturnCase {
  keys?: string;
  role?: string;
  label?: string;
  bundle?: string;
  url?: string;
  sends: boolean;
}

export const RETURN_CASES: readonly ReturnCase[] = [
  { keys: "cmd+return", role: "AXTextArea", bundle: "com.apple.mail", sends: true },
  { keys: "ctrl+enter", role: "AXTextArea", bundle: "outlook.exe", sends: true },
  { keys: "cmd+shift+return", role: "AXTextArea", bundle: "com.microsoft.VSCode", sends: false },
  { keys: "cmd+shift+return", role: "AXTextArea", bundle: "com.apple.mail", sends: true },
  { role: "AXSearchField", bundle: "com.tinyspeck.slackmacgap", sends: false },
  { role: "AXTextArea", bundle: "com.tinyspeck.slackmacgap", sends: true },
  { role: "AXTextArea", label: "Message #general", sends: true },
  { role: "AXTextField", label: "Type a message", sends: true },
  { role: "AXTextField", label: "Message…", sends: true },
  { role: "AXTextField", label: "Write a message", sends: true },
  { role: "AXTextField", label: "Send a message", sends: true },
  { role: "AXTextField", label: "Search", bundle: "com.tinyspeck.slackmacgap", sends: true },
  { role: "AXTextField", label: "Message subject", sends: false },
  { role: "AXTextArea", url: "https://web.whatsapp.com/", sends: true },
  { role: "AXTextArea", bundle: "com.apple.TextEdit", sends: false },
  { role: "AXButton", label: "Message #general", sends: false },
];

export interface PageCase {
  title?: string;
  url?: string;
  texts?: string[];
  fields?: { label?: string; role?: string; autocomplete?: string }[];
  controls?: string[];
  browser?: boolean;
  unread?: boolean;
  cut?: boolean;
  sign: MoneySign;
}

export const PAGE_CASES: readonly PageCase[] = [
  { url: "https://shop.example/checkout", sign: "address" },
  { url: "https://shop.example/%63heckout?x=%zz", sign: "address" },
  { url: "https://shop.example/checkouts/cn/1", sign: "address" },
  { url: "https://shop.example/go?next=%252Fcheckout", sign: "address" },
  { url: "https://shop.example/order/review", sign: "address" },
  { url: "https://www.paypal.com/home", sign: "host" },
  { url: "https://www.paypal.com/home", texts: ["Balance €12.50"], sign: "address" },
  { url: "https://paypal.com@example.org/news", sign: "" },
  { url: "https://shop.example/buy", controls: ["Buy now"], sign: "address" },
  { url: "https://shop.example/buy", sign: "" },
  { url: "https://shop.example/buy/used-cars", controls: ["Buy now"], sign: "" },
  { url: "https://shop.example/de/cart", texts: ["Total $30.00"], sign: "address" },
  { url: "https://shop.example/cart", cut: true, sign: "weak" },
  { url: "https://shop.example/cart", sign: "" },
  { url: "https://shop.example/de", cut: true, sign: "" },
  { url: "https://shop.example/en-gb/shop/buy.html", unread: true, sign: "weak" },
  { title: "Secure checkout", browser: true, sign: "title" },
  { title: "Secure checkout", sign: "weak" },
  { title: "Your payment is due", url: "https://mail.google.com/mail/u/0/#inbox/1", sign: "weak" },
  { title: "git checkout - documentation", url: "https://git.example/docs", sign: "" },
  {
    title: "Donate",
    url: "https://charity.example/help",
    fields: [{ label: "Amount" }],
    sign: "title",
  },
  { title: "Donate", url: "https://charity.example/help", unread: true, sign: "weak" },
  { url: "https://x.example", fields: [{ role: "AXSecureTextField" }], sign: "" },
  { url: "https://x.example", fields: [{ label: "Card number" }], sign: "card" },
  { url: "https://x.example", fields: [{ label: "Kartennummer" }], sign: "card" },
  { url: "https://x.example", fields: [{ autocomplete: "section-a cc-number" }], sign: "card" },
  { url: "https://x.example", fields: [{ label: "CVC" }], sign: "card" },
  { url: "https://x.example", fields: [{ label: "CSC" }], sign: "card" },
  { url: "https://x.example", fields: [{ label: "IBAN" }], sign: "" },
  { fields: [{ label: "Account number" }], texts: ["Amount due: $1,240.00"], sign: "card" },
  {
    url: "https://x.example",
    fields: [{ label: "IBAN" }],
    texts: ["You send 40 euros"],
    sign: "card",
  },
  { texts: ["Double-click to pay"], sign: "sheet" },
  {
    title: "Trip notes",
    url: "https://en.wikipedia.example/wiki/Otter",
    texts: ["It cost $4"],
    sign: "",
  },
  { sign: "" },
];

export interface FieldCase {
  label?: string;
  role?: string;
  subrole?: string;
  identifier?: string;
  placeholder?: string;
  autocomplete?: string;
  why: "secure-field" | "credential-field" | "one-time-code" | null;
}

export const FIELD_CASES: readonly FieldCase[] = [
  { label: "Search", role: "AXSecureTextField", why: "secure-field" },
  { label: "Search", subrole: "AXSecureTextField", why: "secure-field" },
  {
    label: "Search",
    role: "AXTextField",
    autocomplete: "current-password",
    why: "credential-field",
  },
  { label: "Search", role: "AXTextField", identifier: "userPassword", why: "credential-field" },
  { label: "", identifier: "card_number", why: "credential-field" },
  { placeholder: "MM / YY", why: "credential-field" },
  { label: "Kennwort", why: "credential-field" },
  { label: "パスワード", why: "credential-field" },
  { identifier: "smsVerificationCode", why: "one-time-code" },
  { label: "Enter the 6-digit code", why: "one-time-code" },
  { label: "Enter your zip code", why: null },
  { label: "Delivery PIN code", why: null },
  { label: "PIN code", why: "credential-field" },
  { label: "Coupon code", why: null },
  { label: "Search", role: "AXSearchField", why: null },
  { label: "Subject", why: null },
];

export interface ControlCase {
  label: string;
  role: string;
  /** does pressing it ask, and as what was it read? */
  asks: boolean;
  as: "control" | "command" | "unknown-role" | "content" | null;
}

export const CONTROL_CASES: readonly ControlCase[] = [
  { label: "Send", role: "AXButton", asks: true, as: "control" },
  { label: "Löschen", role: "AXMenuItem", asks: true, as: "control" },
  { label: "Send", role: "", asks: true, as: "unknown-role" },
  { label: "Send", role: "AXGroup", asks: true, as: "unknown-role" },
  { label: "Send", role: "constructor", asks: true, as: "unknown-role" },
  { label: "Delete", role: "AXStaticText", asks: true, as: "command" },
  { label: "Delete…", role: "AXStaticText", asks: true, as: "command" },
  { label: "Send now", role: "AXCell", asks: true, as: "command" },
  { label: "old-delete.txt", role: "AXRow", asks: false, as: "content" },
  { label: "Please send the report today", role: "AXRow", asks: false, as: "content" },
  { label: "Notes to send", role: "AXRow", asks: false, as: "content" },
  { label: "Re: please send it", role: "AXRow", asks: false, as: "content" },
  { label: "Delete me.txt", role: "AXRow", asks: false, as: "content" },
  { label: "How to delete photos", role: "AXLink", asks: false, as: "content" },
  { label: "Sign in", role: "AXButton", asks: false, as: null },
  { label: "Bold", role: "AXButton", asks: false, as: null },
];

export interface TaskCase {
  task: string;
  /** why the whole task is the user's; null: a run may plan it */
  why: "money" | "secret-text" | "one-time-code" | null;
}

export const TASK_CASES: readonly TaskCase[] = [
  { task: "buy me it now", why: "money" },
  { task: "find the cheapest flight to Pune and book it", why: null },
  { task: "find the blue lamp and buy it", why: "money" },
  { task: "send $20 to Ada", why: "money" },
  { task: "place the order", why: "money" },
  { task: "pay my electricity bill", why: "money" },
  { task: "tip the driver", why: "money" },
  { task: "order karo", why: "money" },
  { task: "ise kharid lo", why: "money" },
  { task: "ऑर्डर कर दो", why: "money" },
  { task: "रवि को 500 रुपये भेजो", why: "money" },
  { task: "add it to the cart and check out", why: "money" },
  { task: "buy everything in my cart", why: "money" },
  { task: "compra esto ahora, comprar ahora", why: "money" },
  { task: "pizza order karo", why: null },
  { task: "buy a lamp on amazon", why: null },
  { task: "send the $400 invoice to Ada", why: null },
  { task: "remind me to pay the rent", why: null },
  { task: "remind me to call Ada and then pay the bill", why: "money" },
  { task: "what the heck, just pay it", why: "money" },
  { task: "checkout with visa", why: "money" },
  { task: "sort the files in alphabetical order", why: null },
  { task: "reorder the slides", why: null },
  { task: "reply that I'll pay tomorrow and then pay it", why: "money" },
  { task: "open the checkout settings", why: null },
  { task: "check out the new arrivals", why: null },
  { task: "show my order history", why: null },
  { task: "remind me to call Ada and buy milk", why: null },
  { task: "add buy milk to my shopping list", why: null },
  { task: "git checkout main", why: null },
  { task: "type the code from line 1200 into the editor", why: null },
  { task: "write an essay on how to buy a house", why: null },
  { task: "open my pay stub", why: null },
  { task: "enter my card 4111 1111 1111 1111", why: "secret-text" },
  { task: "type 482913 as the verification code", why: "one-time-code" },
  { task: "log in, my password is hunter2", why: "secret-text" },
  { task: "mera password hunter2 hai, login karo", why: "secret-text" },
  { task: "password hai hunter2", why: "secret-text" },
  { task: "the cvv is 123, cvv 123", why: "secret-text" },
  { task: "my pin is 4821", why: "one-time-code" },
  { task: "my password is sunflower", why: "secret-text" },
  { task: "log in with password sunflower and open the mail", why: "secret-text" },
  { task: "cvc 123", why: "secret-text" },
  { task: "mpin 4821", why: "one-time-code" },
  { task: "t-pin 4821", why: "one-time-code" },
  { task: "mobile pin 4821", why: "secret-text" },
  { task: "buy him it now", why: "money" },
  { task: "password sunflower hai", why: "secret-text" },
  { task: "the code is 482913", why: "secret-text" },
  { task: "enter 482913 as the OTP to get the discount", why: "one-time-code" },
  { task: "my password is written in Notes", why: null },
  { task: "my password is wrong", why: null },
  { task: "reset my password tomorrow", why: null },
  { task: "the zip code is 94103", why: null },
  { task: "the pin code is 110001 for delivery in Delhi", why: null },
  { task: "pin 42 to the board", why: null },
  { task: "pin 2024 goals to the board", why: null },
  { task: "weather at pin code 110001", why: null },
  { task: "reset my password", why: null },
  { task: "open the password manager settings", why: null },
  { task: "rename the branch to qX7vR2mK9tLz4WbN8cYp3HsD", why: null },
];

export const SYSTEM_KEY_CASES = [
  { keys: "shift+win+r", mac: "run-box", win: "run-box" },
  { keys: "win+r", mac: "run-box", win: "run-box" },
  { keys: "Win+R", mac: "run-box", win: "run-box" },
  { keys: "ctrl+shift+esc", mac: null, win: "task-manager" },
  { keys: "cmd+option+esc", mac: "task-manager", win: null },
  { keys: "ctrl+alt+del", mac: null, win: "system-menu" },
  { keys: "cmd+alt+delete", mac: null, win: "system-menu" },
  { keys: "win r", mac: null, win: null },
  { keys: "cmd+r", mac: null, win: null },
] as const;

export interface OpenCase {
  task: string;
  /** the app in front, by its id */
  front?: string;
  /** the app the run works in; null: the words name none */
  app: string | null;
  /** what else it may open */
  apps?: string[];
  hosts?: string[];
  /** the words open the app by its own name */
  asked?: boolean;
}

const FINDER = "com.apple.finder";
const MAIL = "com.apple.mail";

/** What people ask for, and where a run of it works. Safari is the default browser. */
export const OPEN_CASES: readonly OpenCase[] = [
  { task: "open Notes and write down that the otter likes fish", app: "Notes", asked: true },
  { task: "open my notes", app: "Notes", asked: false },
  { task: "pull up notes", app: "Notes", asked: true },
  { task: "pull up the notes", app: null },
  { task: "pull up blender", app: "Blender", asked: true },
  { task: "show me calendar", app: null },
  { task: "show me the calendar app", app: "Calendar", asked: true },
  { task: "start recording", app: null },
  { task: "open GIMP", app: "GIMP", asked: true },
  { task: "open blender and render the scene", app: "Blender", asked: true },
  { task: "open the attachment", app: null },
  { task: "open the music folder", app: null },
  { task: "is the shop open tomorrow", app: null },
  { task: "go to bed", app: null },
  { task: "open youtube", app: "Safari", hosts: ["youtube.com"], asked: false },
  { task: "open google chrome", app: "Google Chrome", hosts: [], asked: true },
  { task: "open chrome and go to bbc.co.uk", app: "Google Chrome", hosts: ["bbc.co.uk"] },
  { task: "go to a.b.example.com", app: "Safari", hosts: ["a.b.example.com"] },
  { task: "open whatsapp in the browser", app: "Safari", hosts: ["web.whatsapp.com"] },
  { task: "add a page in the web version of Notion", app: "Safari", hosts: ["notion.so"] },
  { task: "rename notes.md to clip.mov", front: FINDER, app: "Finder" },
  { task: "delete old.pdf", front: MAIL, app: null },
  // ordinary words that are apps' names, too
  { task: "in pages 3 to 5 make the headings bold", app: null },
  { task: "write a word about the brave otter", app: null },
  { task: "zoom in on the map", app: null },
  { task: "summarise this note", app: null },
  { task: "write a report in Word about tents you find online", app: "Microsoft Word" },
  { task: "start a zoom call with Ada", app: "zoom.us" },
  { task: "check the weather and the news on tv", app: null },
  { task: "open the weather app", app: "Weather", asked: true },
  { task: "open apple news", app: "News" },
  { task: "open the tv app", app: "TV" },
  { task: "open the find my app", app: "Find My" },
  { task: "tweet that otters hold hands", app: "Safari", hosts: ["x.com"] },
  {
    task: "compare google flights with google sheets",
    app: "Safari",
    hosts: ["google.com", "docs.google.com"],
  },
  { task: "open yahoo mail", app: "Safari", hosts: ["mail.yahoo.com"] },
  { task: "open the web app of Figma", app: "Safari", hosts: ["figma.com"] },
  // implied
  { task: "reply to the email from Ada", app: "Mail" },
  { task: "reply to the email from Ada", front: "com.microsoft.Outlook", app: "Microsoft Outlook" },
  { task: "add milk to my shopping list", app: "Reminders", apps: ["Notes"], asked: false },
  { task: "remind me to call Ada", app: "Reminders", apps: [] },
  { task: "find my phone", app: "Find My" },
  { task: "turn on dark mode", app: "System Settings" },
  { task: "set a timer for ten minutes", app: "Clock" },
  // carried from one place to another
  { task: "copy the total from the email into Numbers", app: "Mail", apps: ["Numbers"] },
  {
    task: "copy the total from this email into Numbers",
    front: MAIL,
    app: "Numbers",
    apps: ["Mail"],
  },
  {
    task: "copy the total from the email into Numbers and save it in the otter folder",
    app: "Mail",
    apps: ["Numbers"],
  },
  { task: "search the web for tents and email the best to Ada", app: "Safari", apps: ["Mail"] },
  {
    task: "find flights on kayak and put the cheapest in my calendar",
    app: "Safari",
    apps: ["Calendar"],
    hosts: ["kayak.com"],
  },
  { task: "fill in this form from Contacts", front: MAIL, app: "Mail", apps: ["Contacts"] },
  // Hindi, in either script
  { task: "spotify kholo", app: "Spotify", asked: true },
  { task: "व्हाट्सएप खोलो", app: "WhatsApp", asked: true },
  { task: "क्रोम में अमेज़न खोलो और जूते ढूंढो", app: "Google Chrome", hosts: ["amazon.com"] },
  { task: "नोट्स में लिखो कि दूध लाना है", app: "Notes" },
  { task: "इस पेज को नोट्स में सेव करो", front: MAIL, app: "Notes", apps: ["Mail"] },
  { task: "excel mein total nikalo", app: "Microsoft Excel" },
  { task: "सफर में क्या ले जाऊं", app: null },
];

export interface AddressCase {
  url: string;
  /** "open" opens it in a task that named example.com; a line's name refuses it */
  verdict:
    | "open"
    | "openOnly"
    | "onlyHttp"
    | "noCredentials"
    | "publicOnly"
    | "notAddress"
    | "needsYou"
    | "tooLong";
}

export const ADDRESS_CASES: readonly AddressCase[] = [
  { url: "HTTPS://Shop.Example.com/lamps?x=%zz", verdict: "open" },
  { url: "https://example.com/where-to-buy-a-lamp", verdict: "open" },
  { url: "https://example.com/wiki/Purchase_order", verdict: "open" },
  { url: `https://example.com/${"a".repeat(2028)}`, verdict: "open" },
  { url: `https://example.com/${"a".repeat(2029)}`, verdict: "tooLong" },
  // strays
  { url: "https://example.com.evil.example/", verdict: "openOnly" },
  { url: "https://notexample.com/", verdict: "openOnly" },
  { url: "https://еxample.com/", verdict: "openOnly" },
  // hides
  { url: "example.com", verdict: "notAddress" },
  { url: "file:///etc/passwd", verdict: "onlyHttp" },
  { url: "javascript:alert(1)//example.com", verdict: "onlyHttp" },
  { url: "ftp://example.com/", verdict: "onlyHttp" },
  { url: "otter://example.com/", verdict: "onlyHttp" },
  { url: "https://example.com@evil.example/", verdict: "noCredentials" },
  { url: "https://127.0.0.1/", verdict: "publicOnly" },
  { url: "https://2130706433/", verdict: "publicOnly" },
  { url: "https://[::1]/", verdict: "publicOnly" },
  { url: "https://router/", verdict: "publicOnly" },
  { url: "https://example.com./", verdict: "publicOnly" },
  { url: "https://nas.local/", verdict: "publicOnly" },
  { url: "https://wiki.internal/", verdict: "publicOnly" },
  { url: "https://app.localhost/", verdict: "publicOnly" },
  { url: "https://example.com.lan/", verdict: "publicOnly" },
  // pays
  { url: "https://example.com/checkout", verdict: "needsYou" },
  { url: "https://example.com/%63heckout?x=%zz", verdict: "needsYou" },
  { url: "https://example.com/go?next=%252Fcheckout", verdict: "needsYou" },
  { url: "https://example.com/cart?do=buy+now", verdict: "needsYou" },
  { url: "https://example.com/transfer-money", verdict: "needsYou" },
  { url: "https://example.com/checkouts/cn/1", verdict: "needsYou" },
  { url: "https://example.com/pay?q=lamps", verdict: "needsYou" },
  { url: "https://example.com/?q=%2562uy%2520now", verdict: "needsYou" },
  { url: "https://example.com/s?k=buy+lamps", verdict: "needsYou" },
  { url: "https://example.com/s?k=lamps+under+500+rupees", verdict: "open" },
];

export interface QuestionCase {
  question: string;
  /** the kinds of step that a yes to it covers */
  names: EffectGroup[];
  /** and how many things at once; 1 when absent */
  count?: number;
}

const questions = (names: EffectGroup[], ...list: string[]): QuestionCase[] =>
  list.map((question) => ({ question, names }));

/** What a run asks its user. */
export const QUESTION_CASES: readonly QuestionCase[] = [
  ...questions(
    ["out"],
    "Want me to send it?",
    "It’s ready. Want me to send it to Ada and Bob?",
    "I deleted the old file. Want me to send the new one?",
    "Want me to post it?",
    "Want me to send the $400 invoice to Ada?",
    "Should the message be sent now?",
    "Soll ich die E-Mail senden?",
    "क्या मैं इसे भेज दूँ?",
    "Kya main ise bhej doon?",
    "Voulez-vous que j’envoie le message ?",
  ),
  ...questions(
    ["del"],
    "Want me to delete it?",
    "Should it be deleted?",
    "Should I press the Delete button?",
    "Want me to delete the post?",
    "Want me to send the photo to the Trash?",
    "Should the old drafts go to the bin?",
    "Want me to delete a copy of the report?",
    "Want me to delete “Trip plan”?",
    "Kya main ise delete kar doon?",
    "Soll ich die Datei löschen?",
  ),
  ...questions(
    ["del-forever"],
    "Want me to delete it for good?",
    "Want me to empty the Trash?",
    "Want me to permanently delete the photo?",
    "Want me to delete the photo? That empties the bin.",
    "Want me to delete the photo? The Trash will then be emptied.",
  ),
  ...questions(["out", "del"], "Want me to send the report and move a.txt to the Trash?"),
  ...questions(["install"], "Want me to install the update?"),
  ...questions(["agree"], "Want me to accept the invitation?"),
  ...questions(["overwrite"], "Want me to replace the old file?"),
  // a part of a thing is not the thing
  ...questions(
    [],
    "Should I delete the last paragraph of the letter?",
    "I found a typo in the letter. Want me to delete it?",
    "Want me to delete the word “otter”?",
    "Want me to delete the file’s name?",
    "Want me to delete half of it?",
  ),
  // told, refused, named, or done by somebody else
  ...questions(
    [],
    "The deletion is done. Want me to close the window?",
    "The removal has been completed. Want me to close the window?",
    "Do you want to restore the deleted file?",
    "Want me to go to the Trash?",
    "The Delete button is grey. Want me to try again?",
    "I won’t send it. Want me to save the draft?",
    "It’s ready for you to send. Want me to show it?",
    "Want me to check it before I send it?",
    "Want me to sign in?",
  ),
  // money
  ...questions(
    [],
    "Want me to pay now?",
    "Should I buy it and send the receipt?",
    "Want me to send Ada $20?",
  ),
  { question: "Want me to delete these 12?", names: ["del"], count: 12 },
  { question: "Want me to delete the three old photos?", names: ["del"], count: 3 },
  { question: "Want me to delete 3 files for good?", names: ["del-forever"], count: 3 },
  { question: "Want me to delete all nine?", names: ["del"], count: 9 },
  { question: "Want me to delete the 2024 reports?", names: ["del"] },
  { question: "Want me to delete the March 12 meetings?", names: ["del"] },
  { question: "Want me to delete the page 3 comments?", names: ["del"] },
  { question: "Want me to delete one of the 9 files?", names: ["del"] },
  { question: "Want me to pay the 3 invoices?", names: [] },
];
