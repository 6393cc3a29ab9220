/**
 * NAME     system-surface: refuses steps that land on a surface of the operating system
 * PURPOSE  Only the user operates system settings, prompts, password apps and file panels.
 * SCOPE    Used by both lanes at every step. makeSurfaceCheck builds the screen lane's check.
 * NOTES    It only refuses, and never overrides another gate. A failed read never clears a surface.
 */
export { axSheetsOf } from "./ax-sheets.ts";
export type { AxSheetRead } from "./ax-sheets.ts";
export type { SurfaceElement, SurfaceScene } from "./scene.ts";
export { harmlessPaneJump, harmlessSettingsPane } from "./settings-panes.ts";
export {
  formSheet,
  sheetFromScene,
  sheetRolesFromScene,
  SIMPLE_SHEET_MAX,
  simpleAlertSheet,
} from "./sheets.ts";
export { makeSurfaceCheck } from "./surface-check.ts";
export { filePanelOwner, promptOwner, SYSTEM_APPS, systemApp, systemOwner } from "./system-apps.ts";
export { suggestionList, typingOnly } from "./typing-only.ts";
export type { SurfaceAct } from "./typing-only.ts";
export { coveredFront, desktopFront, pointSurface, sheetOnTop } from "./windows.ts";
export type { ListedWindow, SurfaceVerdict } from "./windows.ts";
