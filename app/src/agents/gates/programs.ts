/**
 * NAME     programs: recognises the steps that start a program
 * PURPOSE  A text on the screen can tell the model to open one. Windows often starts it without a question of its own.
 * SCOPE    Exports opensProgram and fileAmong, for a press, and runsCommand, for Return in a field.
 * NOTES    A file without an ending and without a column for its type could be a program, too. It counts as a folder.
 */
import { toText } from "#main/shared/values.ts";
import { isBrowser } from "./platform-browsers.ts";
import { fold } from "./step-effect/fold.ts";
import { isExplorer, isStartSearch } from "./step-effect/index.ts";
import { type AppPlace, editsFiles, listsFiles } from "./written-entries.ts";

const PROGRAM =
  "exe|msi|msix|appx|bat|cmd|scr|ps1|vbs|vbe|jse|wsf|hta|lnk|url|jar|reg|iso|img|pkg|mpkg|dmg|command|terminal|scpt|workflow|mobileconfig";
/** Only in a list of files: elsewhere "amazon.com" and "cash.app" are sites, and a browser shows "server.js". */
const OR_SITE = "com|app|js|tool|sh";
/** Its name ends the label, or begins it: "SupportTool.exe, 3 MB" */
const named = (endings: string): RegExp =>
  new RegExp(`(?:^\\S+|.)\\.(?:${endings})$|^\\S+\\.(?:${endings})[\\s,]`, "iu");
const PROGRAM_RE = named(PROGRAM);
const LISTED_PROGRAM_RE = named(`${PROGRAM}|${OR_SITE}`);
const FILE_RE = /\S\.[a-z]\w{1,11}(?=$|[\s,])/iu;

/** What the column "Type" or "Kind" says of them. Windows hides the endings of known files. */
const TYPES: ReadonlySet<string> = new Set(
  (
    "application|windows batch file|windows command script|windows powershell script|windows installer package|registration entries|" +
    "shortcut|unix executable file|terminal shell script|installer package|disk image|" +
    "anwendung|programm|windows-batchdatei|windows-befehlsskript|windows installer-paket|registrierungseinträge|verknüpfung|" +
    "fichier de commandes windows|raccourci|aplicación|archivo por lotes de windows|acceso directo|applicazione|collegamento|" +
    "aplicativo|aplicação|atalho|toepassing|snelkoppeling|aplikacja|skrót|приложение|ярлык|uygulama|kısayol|" +
    "アプリケーション|windows バッチ ファイル|ショートカット|应用程序|快捷方式|應用程式|捷徑|응용 프로그램|바로 가기"
  ).split("|"),
);

/** Buttons and menu items that open the file beside them: "Open", "Keep", "Run as administrator", "Mit PowerShell ausführen". */
const OPENS_RE =
  /^(?:open(?: file| anyway)?|run(?: .*)?|keep(?: anyway| dangerous file)?|launch|(?:datei )?öffnen|(?:.* )?ausführen|(?:trotzdem )?(?:behalten|beibehalten)|ouvrir(?: le fichier)?|exécuter(?: .*)?|conserver|garder|abrir(?: el)?(?: archivo| ficheiro| arquivo)?|ejecutar(?: .*)?|conservar|apri(?: file)?|esegui(?: .*)?|mantieni|conserva|manter|executar(?: .*)?|(?:bestand )?openen|(?:.* )?uitvoeren|behouden|(?:ファイルを)?開く|.*実行|保存|継続|打开(?:文件)?|运行|保留|(?:파일 )?열기|실행|유지)\P{L}*$/u;

export interface FilePress {
  label: string;
  place: AppPlace;
  isDouble: boolean;
  /** What stands in the rows that the press would open. In a browser, the file beside the button. */
  files: readonly string[];
}

/** In a browser a click is enough. Elsewhere it only selects, and where people write a double-click selects a word. */
export function opensProgram({ label, place, isDouble, files }: FilePress): boolean {
  const name = label.trim();
  const isInList = listsFiles(place);
  const isProgram = (text: string): boolean =>
    (isInList ? LISTED_PROGRAM_RE : PROGRAM_RE).test(text) || (isInList && TYPES.has(fold(text)));
  const opens = OPENS_RE.test(fold(name));
  if (isStartSearch(place.bundle)) return opens || FOUND_RE.test(fold(name));
  if (opens && files.some(isProgram)) return true;
  if (isBrowser(place.bundle)) return isProgram(name);
  return isDouble && !editsFiles(place) && [name, ...(isInList ? files : [])].some(isProgram);
}

/** What Start's search finds: "Quick Assist, App", "regedit, Run command" */
const FOUND_RE =
  /, (?:(?:desktop |system |trusted microsoft store )?app|run command|command|befehl ausführen|application|aplicación|applicazione|aplicativo|アプリ|应用)(?!\p{L})/u;

/** Returns the name of the file that is nearest to a button. */
export const fileAmong = (nearest: readonly { label?: string | undefined }[]): string =>
  nearest.find(({ label = "" }) => FILE_RE.test(label))?.label ?? "";

/** A drive, a share, a folder of the system or the user, or a site */
const PLACE_RE =
  /^"?(?:[a-z]:|\\\\|%\w+%|shell:|https?:|[\\/~]|(?:desktop|documents|downloads|music|pictures|videos|this pc|dokumente|bilder|musik|dieser pc|téléchargements|images|documentos|descargas|imágenes)$)/iu;
const RUN_PATH_RE = new RegExp(String.raw`\.(?:${PROGRAM}|com)(?=["\s]|$)`, "iu");
/** "Open:" is the field of the dialog "Run". */
const ADDRESS_RE =
  /^(?:open|öffnen|ouvrir|abrir|apri|openen)\P{L}*$|address|adress|adres|dirección|indirizzo|endereço|адрес|アドレス|地址|주소/u;

/** Start's search opens the program that it finds, and Explorer's address field runs what is no place. */
export function runsCommand(field: { label?: unknown; value?: unknown }, bundle: unknown): boolean {
  if (isStartSearch(bundle)) return true;
  const typed = toText(field.value).trim();
  if (!isExplorer(bundle) || !ADDRESS_RE.test(fold(field.label)) || typed === "") return false;
  return !PLACE_RE.test(typed) || RUN_PATH_RE.test(typed);
}
