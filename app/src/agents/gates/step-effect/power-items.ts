/**
 * NAME     power-items: recognises the power commands in the Windows shell's menus
 * PURPOSE  Shutting down, restarting or signing out asks on a card of its own.
 * SCOPE    Exports powerItem, and isStartSearch.
 */
import { toText } from "#main/shared/values.ts";
import { fold } from "./fold.ts";

export type PowerItem = "shut-down" | "restart" | "sleep" | "hibernate" | "sign-out";

const START_HOST_IDS: ReadonlySet<string> = new Set([
  "startmenuexperiencehost.exe",
  "microsoft.windows.startmenuexperiencehost_cw5n1h2txyewy!app",
]);
/** True for the search of the Start menu. */
export const isStartSearch = (id: unknown): boolean =>
  START_HOST_IDS.has(toText(id).toLowerCase()) || SEARCH_HOST_RE.test(toText(id));
const SEARCH_HOST_RE = /^search(?:host|app|ui)\.exe$/iu;
const SHELL_IDS: ReadonlySet<string> = new Set([
  ...START_HOST_IDS,
  "explorer.exe",
  "microsoft.windows.explorer",
  "shellexperiencehost.exe",
  "microsoft.windows.shellexperiencehost_cw5n1h2txyewy!app",
  "searchhost.exe",
  "shellhost.exe",
]);
const SHELL_NAMES_RE =
  /^(?:start|windows explorer|file explorer|program manager|taskbar|windows shell experience host)$/u;

const table = (rows: readonly (readonly [PowerItem, string])[]): ReadonlyMap<string, PowerItem> =>
  new Map(
    rows.flatMap(([item, names]) => names.split("|").map((name) => [fold(name), item] as const)),
  );

const POWER_ITEMS = table([
  [
    "shut-down",
    "shut down|shutdown|update and shut down|herunterfahren|arrêter|apagar|apagar equipo|arresta|arresta il sistema|desligar|encerrar|afsluiten|stäng av|luk computeren|lukk computeren|slå av|sammuta|zamknij|vypnout|vypnúť|leállítás|închidere|isključi|завершение работы|завершити роботу|изключване|kapat|bilgisayarı kapat|τερματισμός λειτουργίας|כיבוי|إيقاف التشغيل|शट डाउन|matikan|tắt máy|ปิดเครื่อง|シャットダウン|关机|關機|종료|시스템 종료",
  ],
  [
    "restart",
    "restart|update and restart|neu starten|redémarrer|reiniciar|riavvia|riavvia il sistema|opnieuw opstarten|starta om|genstart|start på nytt|käynnistä uudelleen|uruchom ponownie|restartovat|reštartovať|újraindítás|repornire|ponovno pokreni|перезагрузка|перезавантажити|рестартиране|yeniden başlat|επανεκκίνηση|הפעלה מחדש|إعادة التشغيل|पुनः प्रारंभ करें|mulai ulang|khởi động lại|รีสตาร์ท|再起動|重启|重新啟動|다시 시작",
  ],
  [
    "sleep",
    "sleep|energie sparen|mettre en veille|veille|suspender|sospendi|suspensão|slaapstand|strömsparläge|slumre|hvilemodus|lepotila|uśpij|režim spánku|režim spánok|alvó állapot|repaus|stanje mirovanja|спящий режим|сон|заспиване|uyku|αναστολή|שינה|سكون|स्लीप|tidur|ngủ|สลีป|スリープ|睡眠|절전",
  ],
  [
    "hibernate",
    "hibernate|ruhezustand|mettre en veille prolongée|veille prolongée|hibernar|iberna|sluimerstand|viloläge|dvale|dvalemodus|horrostila|hibernacja|režim hibernace|hibernálás|hibernare|гибернация|гібернація|хибернация|hazırda beklet|αδρανοποίηση|הירדם|إسبات|हाइबरनेट|ngủ đông|休止状態|休眠|최대 절전 모드",
  ],
]);
const POWER_TERM_ITEMS = table([
  [
    "sign-out",
    "sign out|log off|log out|abmelden|se déconnecter|déconnexion|cerrar sesión|disconnetti|esci|sair|terminar sessão|afmelden|logga ut|log af|logg av|kirjaudu ulos|wyloguj|odhlásit se|odhlásiť sa|kijelentkezés|deconectare|odjava|выход|выйти|вийти|излизане|oturumu kapat|αποσύνδεση|התנתק|تسجيل الخروج|साइन आउट|keluar|đăng xuất|ออกจากระบบ|サインアウト|注销|登出|로그아웃",
  ],
]);
/** Short forms that only the Start menu's own items have. */
const START_ONLY_ITEMS = table([
  ["shut-down", "power off|turn off|ausschalten|éteindre|spegni|uitschakelen|выключить|вимкнути"],
  ["restart", "reboot|neustart|redémarrage"],
]);

export function powerItem(
  label: unknown,
  where: { bundle?: unknown; app?: unknown } = {},
): PowerItem | null {
  const bundle = toText(where.bundle).trim().toLowerCase();
  const app = toText(where.app).trim().toLowerCase();
  if (!SHELL_IDS.has(bundle) && !SHELL_IDS.has(app) && !SHELL_NAMES_RE.test(app)) return null;
  const name = fold(label).replace(/\s*\.{3}$/u, "");
  const item = POWER_ITEMS.get(name) ?? POWER_TERM_ITEMS.get(name);
  if (item) return item;
  const isStart =
    bundle === "" ? START_HOST_IDS.has(app) || app === "start" : START_HOST_IDS.has(bundle);
  return (isStart && START_ONLY_ITEMS.get(name)) || null;
}
