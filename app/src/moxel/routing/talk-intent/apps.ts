/**
 * NAME     apps: the kinds of front app that change how words are read
 * PURPOSE  "Sum this column" is an act in a spreadsheet.
 * SCOPE    sheetApp, docApp
 * NOTES    Ids are macOS bundle ids, and on Windows the app's own id or else its program. Compared without case.
 */
import type { FrontApp } from "./verdict.ts";

export type AppId = FrontApp["app"];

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
