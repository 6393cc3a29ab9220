/**
 * NAME     system-surface: refuses steps that land on a surface of the operating system
 * PURPOSE  Only the user operates system settings, prompts, password apps and file panels.
 * SCOPE    Used by both lanes at every step. makeSurfaceCheck builds the screen lane's check.
 * NOTES    It only refuses, and never overrides another gate. A failed read never clears a surface.
 */
export { axSheetsOf } from "./ax-sheets.ts";
export type { AxSheetRead } from "./ax-sheets.ts";
export type { SurfaceElement, SurfaceScene } from "./scene.ts";
export {
  HARMLESS_SETTINGS_PANES,
  harmlessPaneJump,
  harmlessSettingsPane,
} from "./settings-panes.ts";
export {
  FORM_SHEET_REFUSED,
  FORM_SHEET_ROLES,
  formSheet,
  sheetFromScene,
  sheetRolesFromScene,
  SIMPLE_SHEET_MAX,
  SIMPLE_SHEET_ROLES,
  simpleAlertSheet,
} from "./sheets.ts";
export { makeSurfaceCheck } from "./surface-check.ts";
export type { SurfaceReads } from "./surface-check.ts";
export { promptOwner, SYSTEM_APPS, systemApp, systemOwner } from "./system-apps.ts";
export { suggestionList, typingKey, typingOnly } from "./typing-only.ts";
export type { SurfaceAct } from "./typing-only.ts";
export {
  coveredFront,
  desktopFront,
  LOOKED_THROUGH_LAYER,
  MENU_BAR_LAYER,
  MENU_BAR_OWNER,
  pointSurface,
  SAME_WINDOW_SHARE,
  seenWindow,
  sheetOnTop,
} from "./windows.ts";
export type { ListedWindow, SurfaceVerdict } from "./windows.ts";
