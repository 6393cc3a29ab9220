/**
 * NAME     apps: the kinds of front app that change how words are read
 * PURPOSE  "Tighten this up" is a video edit over an editor, and "sum this column" an act in a spreadsheet.
 * SCOPE    VIDEO_APP_RE, READER_BUNDLES, videoApp, notVideoApp, watchingApp, sheetApp, docApp
 * NOTES    Ids are macOS bundle ids, and on Windows the app's own id or else its program. Compared without case.
 */
import type { FrontApp } from "./verdict.ts";

export type AppId = FrontApp["app"];

export const VIDEO_APP_RE =
  /finalcut|imovie|premiere|davinci|\bresolve\.exe|capcut|lvoverseas|descript|screenflow|camtasia|clipchamp|filmora|quicktimeplayer/i;

export const READER_BUNDLES: readonly string[] = [
  "com.apple.Preview",
  "com.apple.Notes",
  "com.apple.TextEdit",
  "com.apple.iBooksX",
  "com.adobe.Reader",
  "acrord32.exe",
  "Microsoft.WindowsNotepad_8wekyb3d8bbwe!App",
  "notepad.exe",
];
const SHEET_BUNDLES = [
  "com.apple.iWork.Numbers",
  "com.microsoft.Excel",
  "Microsoft.Office.EXCEL.EXE.15",
  "excel.exe",
  "scalc.exe",
];
const DOC_BUNDLES = [
  "com.apple.iWork.Pages",
  "com.apple.iWork.Keynote",
  "com.apple.TextEdit",
  "com.microsoft.Word",
  "com.microsoft.Powerpoint",
  "Microsoft.Office.WINWORD.EXE.15",
  "winword.exe",
  "Microsoft.Office.POWERPNT.EXE.15",
  "powerpnt.exe",
  "swriter.exe",
];
const TEXT_APP_RE =
  /\.mail$|outlook|mobilesms|slack|whatsapp|\.ical$|terminal|iterm|vscode|visualstudiocode|xcode|^code\.exe|notion|obsidian|spotify|\.music$/i;
const WATCHING_APP_RE = /safari|chrome|firefox|edge|brave|opera|vivaldi|vlc|iina|netflix|\.tv$/i;

export function videoApp(app: AppId): boolean {
  return VIDEO_APP_RE.test(app ?? "");
}

/** True for an app known to hold no recording. A browser or a file manager may hold one. */
export function notVideoApp(app: AppId): boolean {
  return (
    isAmong(READER_BUNDLES, app) || sheetApp(app) || docApp(app) || TEXT_APP_RE.test(app ?? "")
  );
}

/** True for an app that plays videos and changes none. */
export function watchingApp(app: AppId): boolean {
  return WATCHING_APP_RE.test(app ?? "");
}

export function sheetApp(app: AppId): boolean {
  return isAmong(SHEET_BUNDLES, app);
}

export function docApp(app: AppId): boolean {
  return isAmong(DOC_BUNDLES, app);
}

function isAmong(ids: readonly string[], app: AppId): boolean {
  const wanted = app?.toLowerCase();
  return ids.some((id) => id.toLowerCase() === wanted);
}
