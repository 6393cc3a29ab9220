/**
 * NAME     effect-lists: patterns for the non-money effects, for refusals, and for labels that only mention an effect
 * PURPOSE  "Send to Back" arranges, "How to delete photos" explains, and "Delete" deletes.
 * SCOPE    Internal to the step-effect gate. All input is folded.
 */
import {
  ADD_WORDS,
  DECLINES,
  GET_WORDS,
  NEGATION_ENDS,
  NEGATIONS,
  NEGATIONS_JOINED,
  UNDO_ENDS,
  UNDO_LEADS,
  UNDO_LEADS_JOINED,
} from "../effect-lexicon/index.ts";
import { literal } from "../patterns.ts";
import type { Effect } from "./effects.ts";
import { fold } from "./fold.ts";

const any = (words: readonly string[]): string =>
  [...new Set(words.map(fold))]
    .toSorted((a, b) => b.length - a.length)
    .map(literal)
    .join("|");

export const AUTOFILL_RE =
  /^(?:auto-?fill(?: (?:passwords?|contact|credit card|card|form|code).*)?|(?:fill|insert|use|choose) (?:in )?(?:a |the |my |saved |suggested |strong )*(?:passwords?|passkey|credit card|card|verification code|code from messages)|(?:use )?strong password|(?:other )?passwords…?\.*|passkeys?|from messages|automatisch ausfüllen|remplissage auto\p{L}*|autorrellenar|rellenar automáticamente|riempimento automatico|preenchimento automático|自動入力|自动填充|자동 완성)$/u;

/** Whole names, symbols among them, each with a fixed effect. */
export const EXACT: ReadonlyMap<string, Effect> = new Map<string, Effect>([
  ...["🗑", "🗑️", "del", "rm", "apagar", "⌫", "empty folder"].map(
    (name) => [fold(name), "del"] as const,
  ),
  ...[
    "empty",
    "empty…",
    "leeren",
    "entleeren",
    "vider",
    "vaciar",
    "vuota",
    "esvaziar",
    "legen",
    "töm",
    "tøm",
    "очистить",
    "清倒",
    "清空",
    "空にする",
    "비우기",
  ].map((name) => [fold(name), "del-forever"] as const),
  ...[
    "➤",
    "✈",
    "✈️",
    "📤",
    "📨",
    "⮞",
    "💬➤",
    "送る",
    "merge",
    "zusammenführen",
    "fusionner",
    "fusionar",
    "mesclar",
    "ligar",
  ].map((name) => [fold(name), "out"] as const),
  // Only alone: inside a label "doar" (donate) is Romanian for "only", and "cài đặt" (install) means "settings".
  // French shops label their buttons "I pay", as a message may begin.
  ...[
    "💳",
    "💸",
    "🛒➜",
    "doar",
    "จ่าย",
    "sell now",
    "sell all",
    "je commande",
    "je paie",
    "je paye",
    "j'achète",
    "je réserve",
    "tip",
  ].map((name) => [fold(name), "money"] as const),
  ...["get", "cài đặt", ...GET_WORDS].map((name) => [fold(name), "install"] as const),
]);

export const BROWSER_NAME_RE =
  /(?<![a-z])(?:chrome|firefox|edge|safari|brave|opera|arc|vivaldi|browser)(?![a-z])/u;
export const ADD_WORD_RE = new RegExp(
  `(?<!\\p{L})(?:${any(ADD_WORDS)})(?!\\p{L})|${any(["追加", "添加", "加入", "추가", "เพิ่ม"])}`,
  "u",
);

export const SEND_VERB_RE =
  /^(?:(?:send|resend|submit|publish|broadcast|tweet|retweet|dm)(?!\p{L})(?!-| (?:to (?:the )?(?:back|front)|backwards?|forwards?|later settings|options|feedback settings))|(?:(?:video|audio|voice|phone|facetime) )?(?:call|dial)(?!\p{L}|-| (?:history|logs?|list|stack|hierarchy|sites?|sheet|settings|forwarding|waiting|cent(?:er|re)|graph|duration|notes?|recordings?|number|to action)))/u;
/** These commands open a search and replace nothing yet. */
export const FIND_REPLACE_RE =
  /^(?:find (?:and|&) replace|suchen und ersetzen|rechercher et remplacer|buscar y (?:reemplazar|sustituir)|trova e sostituisci|(?:localizar|procurar) e substituir|zoek(?:en)? en vervang(?:en)?|sök och ersätt|find og erstat|finn og erstatt|etsi ja korvaa|znajdź i zastąp|(?:hledat|najít) a nahradit|nájsť a nahradiť|(?:pretraži|pronađi) i zamijeni|cerca i (?:substitueix|reemplaça)|najdi in zamenjaj|găse[şș]te [şș]i înlocuie[şș]te|bul ve yerine koy|намери и замени|търсене и замяна|найти и заменить|знайти [йі] замінити|tìm và thay thế|查找(?:并|和|与)替换|尋找(?:與|和|及)取代)(?: ?\([a-z]\))?\P{L}*$/u;
/** They open a menu: "More send options". "Delete stock options" deletes a note. */
export const OPTIONS_RE =
  /^(?:(?:more|other|weitere|andere|plus d[e']|autres|más|otras?|altre|altri|mais|outras?|meer) ?)?(?:\p{L}+ )?\p{L}*(?:options?|optionen|opciones|opções|opzioni|opties)(?: d['e]\p{L}*| de \p{L}+| di \p{L}+)?\P{L}*$/u;
/** What follows the colon makes it a text: "Notify me: how it works", "Darse de baja: preguntas frecuentes". */
export const EXPLAINS_RE =
  /[:：] ?(?:(?:mode d'emploi|opening|öffnungszeiten|horaires|horarios?|orari|instructions|instrucciones|instruções|istruzioni|how|what|why|when|who|steps|guide|faq|help|questions|information|so|wie|was|warum|wann|schritte|anleitung|informationen|häufige|comment|qu'est|pourquoi|étapes|questions|infos?|informations|cómo|qué|por qué|pasos|guía|preguntas|información|come|cos'è|perché|passi|guida|domande|informazioni|como|o que|por que|passos|guia|perguntas|informações|saiba)(?!\p{L})|कैसे|क्या|क्यों|जानकारी|とは|使い方|手順|方法|よくある質問|について)/u;
/**
 * A button can't do one thing or another, so it opens a page: "Cancel or change an order". Two verbs stand there, at the start
 * or at the end: "Delete Sink or Swim" deletes a song.
 */
export const EITHER_RE =
  /^(?:\p{L}+, )*\p{L}+(?: in| up| out| off)? (?:or|ou|eller|lub|nebo|alebo|vagy|sau|ili|или|або|o(?= \p{L}+(?:ar|er|ir)(?!\p{L}))) \p{L}{2}|\p{L}n oder \p{L}+n$|(?:et|mek) veya \p{L}+|ें या \S+(?: करें)?$|または[^を]+$/u;
/** They open the page on which a shop takes things back: "Return or replace items". */
export const RETURNS_RE =
  /(?<!\p{L})(?:returns?|exchange|zurückgeben|umtauschen|retourner|échanger|devolver|cambiar|restituire|restituisci|trocar|retourneren|ruilen)(?!\p{L})|返品|交換|रिटर्न|退货|退貨|반품/u;
/** Thai puts the object inside the verb: "take … out". */
export const THAI_REMOVE_RE = /^(น\u0e4d\u0e32|เอา)(?!เข้า|ทาง).{1,60}?ออก/u;
export const PUSH_RE =
  /(?:^| )push(?: origin| to (?!talk|start)| commits?| changes| branch| tags?| now|$)/u;
export const DEPLOY_RE = /(?:^| )(?:re-?)?deploy(?: |$)(?!logs?|history|settings|status)/u;
export const NOT_SIGNING_RE =
  /(?<!\p{L})(?:sign(?:ing|ed)?[ -](?:in|up|out|off)|log(?:ging|ged)?[ -](?:in|out)|(?:accept|approve) (?:this |all |the )?(?:changes?|suggestions?|edits?)|single sign-on|sign language|vital signs?)(?!\p{L})/gu;

export const DECLINE_RE = new RegExp(`^(?:${any(DECLINES)})(?![\\p{L}\\p{N}\\p{M}])`, "u");
export const NEG_LEAD_RE = new RegExp(`^(?:${any(NEGATIONS)}) `, "u");
export const NEG_JOINED_RE = new RegExp(`^(?:${any(NEGATIONS_JOINED)})`, "u");
export const NEG_END_RE = new RegExp(`(?:${any(NEGATION_ENDS)})$`, "u");
export const UNDO_LEAD_RE = new RegExp(
  `^(?:(?:${any(UNDO_LEADS)})[ :–-]+|(?:${any(UNDO_LEADS_JOINED)})[ “"「]*)`,
  "u",
);
export const UNDO_END_RE = new RegExp(`[ ”"」]*(?:${any(UNDO_ENDS)})$`, "u");

/** Words that may precede a clause's verb: "Yes, send". "Please" is omitted, as it is typical of mail subjects. */
export const CLAUSE_LEAD_RE =
  /^(?:(?:yes|ok|okay|just|now|always|also|then|and|or|permanently|quickly|i want to|click to|tap to|press to|hold to|slide to|swipe to|ja|oui|sí|sì|sim)[, ]+)+/u;
export const CLAUSE_SPLIT_RE =
  /\s*(?:[,;:!?|/&+–—]|\.(?= |$)|(?:^| )-(?= )| and | or | then | und | oder | et | ou | y | e )\s*/u;

/** Nouns that contain an effect word: "Deleted items", "Notes to send". */
export const EFFECT_THING_RE =
  /^(?:(?:\p{L}+[ -])?\p{L}+[^s\P{L}]s[ -]to[ -](?:send|delete|remove|share|sign|submit|post|publish|install)|deleted(?: items| messages)?|recently deleted|sent(?: items| mail| messages)?|outbox|shared(?: with me)?|posts$|share (?:price|index|holders?)|shares|post (?:office|code|title)|postal|signature|sign language|signs?(?: of|age)|agreements?|replacement|removal|installed|allowance|accepted|permissions?|submissions?|publications?|publisher|gesendet|envoyés|enviados|inviati)(?!\p{L})/u;
/** Layout and formatting commands. Saved filters, highlights and installed fonts are data, so removing them asks. */
export const ARRANGE_RE =
  /(?<!\p{L})(?:send|bring|move|push) (?:to (?:the )?)?(?:back|front|backwards?|forwards?|behind|left|right|top|bottom)(?!\p{L})(?! to \p{L})|^(?:(?:remove|clear) (?:all )?(?:the )?(?:format(?:ting)?|hyperlinks?|indents?|sorting|underline|background)|clear (?:all )?filters?|replace fonts?)\P{L}*$/u;
/** What may follow a label's final verb: a Japanese or Korean verb ending, an access key, an ellipsis. */
export const VERB_ENDING_RE =
  /(?:する|します|して(?:ください)?|を実行|手続きへ|하기|하세요|합니다|할게요)?(?: ?\([a-z]\))?\.{0,3}$/u;
export const INFO_LEAD_RE =
  /^(?:how|why|what|what's|when|where|who|which|about|learn|help|guide|tips?|can i|should i|do i|is it|are you|frequently|faq|wie|warum|was|comment|pourquoi|cómo|por qué|come|perché|como|hoe|как|почему|nasıl|कैसे)(?!\p{L})/u;
export const LOOK_LEAD_RE =
  /^(?:view|see|show|hide|open|browse|search|find|filter (?:by|for|on)|sort|read|preview|compare|go to|list|recently|ansehen|anzeigen|suche|voir|afficher|rechercher|ver|mostrar|buscar|vedi|mostra|cerca|bekijk|toon|zoek)(?!\p{L})/u;
/** Joins two actions: "Open and delete". */
export const TWO_ACTS_RE = /(?: and | & | then |, | und | et | y | e | en )/u;

/** A name in two parts: "Order total: Confirm", "Subscription – Continue". */
export const HEADING_RE = /^(.{2,60}?)\s*(?:[:|–—]|\s-\s)\s*(.{1,60})$/u;
export const HEADING_MONEY_RE =
  /(?<!\p{L})(?:total|amount due|price|cost|fee|bill|invoice|balance|gesamt|montant|importe|totale|bedrag)(?!\p{L})/u;

export const DIALOG_TRASH_RE =
  /(?<!\p{L})(?:(?:move|moved|moves|moving) (?:[\p{L}\p{N}"“”'.-]+ ){0,8}?to (?:the )?(?:trash|bin|recycle bin)|in den papierkorb|dans la corbeille|à la corbeille|a la papelera|nel cestino|para (?:o lixo|a lixeira)|naar de prullenmand|в корзину)(?!\p{L})|ゴミ箱に|移到废纸篓|移到垃圾桶|휴지통으로/u;
export const DIALOG_EXTRA = {
  "del-forever":
    /(?<!\p{L})(?:permanently|for good|forever|immediately|irreversibl[ey]|(?:can't|cannot|can not|can never) (?:be )?(?:undone|undo|recovered?|restored?|reversed)|no way to (?:undo|recover)|endgültig|unwiderruflich|sofort gelöscht|définitivement|irréversible|definitivamente|permanentemente|irreversible|definitief|permanent|безвозвратно|навсегда)(?!\p{L})|できません|无法撤销|无法还原|永久|無法還原|실행 취소할 수 없/u,
  overwrite:
    /(?<!\p{L})(?:unsaved|(?:save|keep) (?:the )?changes|changes (?:will be|you made|you've made|may not)|lose (?:your|any|all|the)|already exists|will be (?:lost|replaced|overwritten)|want to replace|without saving|nicht gesichert\p{L}*|nicht gespeichert\p{L}*|verloren|non enregistré\p{L}*|perdues?|sin guardar|se perderán|non salvat\p{L}*|perse|não salvas?|niet bewaard|niet opgeslagen|несохран\p{L}*)(?!\p{L})|保存されていません|未存储|未保存|未儲存|저장되지 않/u,
  grant:
    /(?<!\p{L})(?:would like (?:to )?(?:access|use|control|record|find|send|connect|accessing)|wants? (?:to )?(?:access|use|control|record|make changes|connect)|(?:access|permission) to your|requests? (?:access|permission)|is requesting|möchte (?:auf|zugriff)|zugriff auf|souhaite accéder|accéder à|quiere acceder|acceso a|vorrebbe accedere|accesso a|gostaria de acessar|toegang tot|wil toegang|доступ к)(?!\p{L})|アクセスしようと|想访问|想要取用|접근하려고/u,
} as const;

export const INVITE_RE =
  /(?<!\p{L})(?:invit(?:e[sd]?|ation|ations|ing)|(?:wants|would like|asked|asks|requests?|requested) (?:you )?to (?:join|connect|follow|share|add|meet|be friends)|friend requests?|connection requests?|join requests?|meeting request|follow requests?|access requests?|transfer requests?|rsvp|are you (?:going|attending)|einladung|eingeladen|einladen|invité|invitación|invitado|invito|invitato|convite|convidou|uitnodiging|uitgenodigd|inbjudan|invitasjon|zaproszenie|pozvánka|приглаш\p{L}*|запрош\p{L}*|davet)(?!\p{L})|招待|邀请|邀請|초대/u;

/** Labels that open a reply box, and also send a reply that is already written. */
export const ANSWER_RE =
  /^(?:(?:add|leave|post|submit) (?:a |your )?)?(?:repl(?:y|ies)|comment|respond|answer|antworten|kommentieren|répondre|commenter|poster|responder|comentar|rispondi|commenta|reageren|reageer|beantwoorden|svara|kommentera|svar|kommenter|vastaa|kommentoi|odpowiedz|skomentuj|odpovědět|ответить|комментировать|відповісти|yanıtla|yorum yap|जवाब दें|टिप्पणी करें|返信(?:する)?|コメント(?:する)?|回复|评论|回覆|留言|답글|댓글)(?: now| all)?\P{L}*$/u;

/** Generic labels that accept an adjacent invitation. */
export const ACCEPT_WORDS: ReadonlySet<string> = new Set(
  (
    "yes|confirm|join|join now|accept|ok|okay|going|attend|attending|i'm going|i'll go|maybe|count me in|add|connect|follow back|ja|teilnehmen|beitreten|zusagen|bestätigen|annehmen|" +
    "oui|rejoindre|participer|confirmer|sí|unirse|asistir|confirmar|sì|partecipa|conferma|unisciti|sim|participar|entrar|deelnemen|bevestig|gå med|delta|dołącz|tak|да|присоединиться|участвовать|так|приєднатися|evet|katıl|" +
    "はい|参加|参加する|是|加入|参加会议|參加|예|참가|참여"
  )
    .split("|")
    .map(fold),
);
export const CONFIRM_WORDS: ReadonlySet<string> = new Set(
  "confirm|bestätigen|confirmer|confirmar|conferma|bevestigen|bevestig|bekräfta|bekræft|bekreft|vahvista|potwierdź|potvrdit|potvrdiť|megerősítés|confirmă|potvrdi|подтвердить|підтвердити|onayla|επιβεβαίωση|אשר|تأكيد|पुष्टि करें|konfirmasi|sahkan|xác nhận|ยืนยัน|確認|确认|확인"
    .split("|")
    .map(fold),
);

export const DROP_DEL_RE =
  /(?<!\p{L})(?:trash(?: can)?|bin|recycle bin|rubbish|deleted (?:items|messages)|recently deleted|papierkorb|corbeille|papelera|cestino|lixo|lixeira|prullenmand|papperskorgen|papirkurv(?:en)?|roskakori|kosz|koš|kôš|kuka|lomtár|coș(?:ul)? de gunoi|корзина|смітник|кошче|çöp(?: sepeti)?|פח(?: אשפה)?|سلة المهملات|रद्दी|tong sampah|thùng rác)(?!\p{L})|ゴミ箱|废纸篓|回收站|垃圾桶|資源回收筒|휴지통|ถังขยะ/u;
export const PLACE_ROLES: ReadonlySet<string> = new Set([
  "AXList",
  "AXRow",
  "AXCell",
  "AXOutline",
  "AXTable",
]);
export const PLACE_RE =
  /(?<!\p{L})(?:inbox|archive|folder|mailbox|list|drop (?:files?|zone|here)|drag (?:files?|and drop)|ordner|posteingang|dossier|boîte de réception|carpeta|bandeja de entrada|cartella|pasta|map|desktop|documents|downloads)(?!\p{L})/u;
export const ACTING_RE =
  /(?<!\p{L})(?:slide|swipe|hold|pull|approve|sign|authori[sz]e|confirm|accept|agree|pay|send|submit|publish|post|share|email|print|upload to|run|execute|install)(?!\p{L})/u;

export const PASTE_LEAD_RE =
  /^(?:paste|einsetzen|einfügen|coller|pegar|incolla|colar|plak|plakken|klistra in|indsæt|sæt ind|lim inn|sijoita|liitä|wklej|vložit|vložiť|beillesztés|lipește|lipire|zalijepi|prilepi|enganxa|επικόλληση|вставить|вставити|постави|yapıştır|הדבק|لصق|पेस्ट करें|tempel|tampal|dán)(?!\p{L})|^(?:ペースト|貼り付け|粘贴|貼上|붙여넣기|วาง)/u;

/** "Copy" and "Cut". */
export const COPY_LEAD_RE =
  /^(?:copy|cut|kopieren|ausschneiden|copier|couper|copia|taglia|copiar|cortar|recortar|kopieer|kopiëren|knip|knippen|kopiera|klipp ut|kopier|klip|kopioi|leikkaa|kopiuj|wytnij|kopírovat|vyjmout|kopírovať|vystrihnúť|másolás|kivágás|copiere|decupare|kopiraj|izreži|retalla|αντιγραφή|αποκοπή|копировать|скопировать|вырезать|копіювати|вирізати|копирай|изрежи|kopyala|kes|העתק|גזור|نسخ|قص|कॉपी करें|काटें|salin|potong|sao chép|cắt)(?!\p{L})|^(?:コピー|カット|切り取り|拷贝|复制|剪切|拷貝|複製|剪下|복사|잘라내기|오려두기|คัดลอก|ตัด)/u;
