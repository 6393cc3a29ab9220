/**
 * NAME     lists: the apps, field labels and chords that the common-sense gate treats as routine
 * PURPOSE  Copying, formatting and navigating need no confirmation in any app.
 * SCOPE    Internal to the gate. Labels are folded, and chords are in the key parser's spelling.
 */
import { isBrowser } from "../platform-browsers.ts";

const keys = (list: string): ReadonlySet<string> => new Set(list.trim().split(/\s+/u));

/** Apps in whose text Return makes a new line. */
export const DOC_APPS_RE =
  /^(?:pages|keynote|numbers|textedit|notes|freeform|journal|stickies|microsoft word|word|microsoft powerpoint|powerpoint|onenote|microsoft onenote|wordpad|notepad|notion|obsidian|bear|craft|scrivener|ulysses|google docs|libreoffice writer)$/u;
/** Apps in which Return finishes one entry and begins the next. */
export const LIST_APPS_RE =
  /^(?:reminders|things|todoist|microsoft to do|to do|ticktick|omnifocus|google tasks|any\.do|numbers|microsoft excel|excel|google sheets|libreoffice calc)$/u;
/** Those of them in which the focus is on a cell, and Return goes on to the next one. */
export const SHEET_APPS_RE = /^(?:numbers|microsoft excel|excel|google sheets|libreoffice calc)$/u;

export const SEARCH_LABEL_RE =
  /(?<!\p{L})(?:search|find|filter|look up|such(?:e|en)|suchleiste|rechercher?|buscar|búsqueda|cerca|ricerca|pesquisar|procurar|zoek(?:en)?|sök|søg|søk|etsi|haku|szukaj|wyszukaj|wyszukiwanie|hledat|hľadať|nájsť|pretraži|iskanje|keresés|căutare|caută|traži|išči|поиск|найти|пошук|търсене|ara|αναζήτηση|חיפוש|بحث|ابحث|खोजें|ढूंढें|cari|tìm kiếm)(?!\p{L})|検索|搜索|搜尋|검색|ค้นหา/u;
export const BODY_LABEL_RE =
  /(?<!\p{L})(?:(?:message|mail|email|e-mail|text|page|document) body|body|document(?: content)?|editor|editable|description|notes?|compose|nachrichtentext|nachricht|corps du message|cuerpo del mensaje|corpo del messaggio|corpo da mensagem|berichttekst|текст письма)(?!\p{L})|本文|正文|본문/u;
export const POSTS_LABEL_RE =
  /(?<!\p{L})(?:comments?|reply|replies|posts?|status|chat|tweet|message|messages|what's (?:happening|on your mind|new)|ask|prompt|kommentar\p{L}*|antwort\p{L}*|commentaires?|répondre|comentarios?|responder|commenti?|rispondi|reactie|комментар\p{L}*|ответ\p{L}*)(?!\p{L})|コメント|返信|评论|回复|댓글|답글/u;

/** Chords that copy, format, save or open an empty window. They send nothing and lose nothing. */
export const ROUTINE_CHORDS = keys(`
  cmd+c cmd+a cmd+f cmd+g cmd+shift+g cmd+n cmd+s cmd+b cmd+i cmd+u cmd+plus cmd+minus cmd+equal cmd+0
  cmd+shift+down alt+down alt+shift+down ctrl+a ctrl+e`);
/** Down is excluded, because Command-Down opens the selection in the Finder. */
export const NAV_KEYS = keys("up left right home end pageup pagedown");

const BROWSER_CHORDS = keys("cmd+l cmd+t cmd+r cmd+bracketleft cmd+bracketright");
const WRITING_CHORDS = keys(
  "cmd+x cmd+e cmd+j cmd+k cmd+l cmd+r cmd+shift+x cmd+shift+z cmd+bracketleft cmd+bracketright",
);
const FILE_CHORDS = keys("cmd+t cmd+y cmd+shift+n cmd+1 cmd+2 cmd+3 cmd+4");
const CALENDAR_CHORDS = keys("cmd+t cmd+1 cmd+2 cmd+3 cmd+4");

const APP_CHORDS: ReadonlyMap<string, ReadonlySet<string>> = new Map([
  ["finder", FILE_CHORDS],
  ["calendar", CALENDAR_CHORDS],
]);

/** Is the chord routine in that app, by its folded name? */
export function appRoutineChord(app: string, chord: string): boolean {
  if (isBrowser(app)) return BROWSER_CHORDS.has(chord);
  return (DOC_APPS_RE.test(app) ? WRITING_CHORDS : APP_CHORDS.get(app))?.has(chord) === true;
}

/** Dialog buttons that quit, restart or discard work. */
export const LOSES_WORK_RE =
  /^(?:leave|quit|exit|force|restart|reboot|shut down|turn off|log out|log off|sign out|reload|refresh|reset|stop|abort|end|undo|revert|proceed|go ahead|do it|verlassen|beenden|abbrechen und|neu starten|quitter|redémarrer|salir|reiniciar|esci|riavvia|sair|stoppen|afsluiten|avsluta|afslut|avslutt|lopeta|zakończ|ukončit|выйти|завершить|вийти|çık)(?!\p{L})|(?<!\p{L})(?:without|anyway|trotzdem|ohne zu|quand même|sans enregistrer|de todos modos|sin guardar|comunque|mesmo assim|toch)(?!\p{L})|終了|退出|종료/u;
