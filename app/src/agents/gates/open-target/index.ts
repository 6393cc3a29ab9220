/**
 * NAME     open-target: determines which app a task works in and what its run may open
 * PURPOSE  The permit comes from the user's words. The model is refused anything that they do not name.
 * SCOPE    Used by the computer-use agent and turn routing.
 */
export { APPS } from "./apps.ts";
export { checkOpen, OPEN_MAX, OPEN_TOOL_NAME, SETTINGS_PANES } from "./check-open.ts";
export type { OpenVerdict, SettingsPane } from "./check-open.ts";
export { appIds, canonShown, knownApp, sameApp } from "./known-app.ts";
export { REFUSED_APP_RE } from "./lists.ts";
export { OPEN_LINES } from "./open-lines.ts";
export type { OpenLines } from "./open-lines.ts";
export { askedApp, openPermit, unlistedApp } from "./permit.ts";
export type { OpenContext, OpenPermit } from "./permit.ts";
export { buildFace, face } from "./platform-face.ts";
export { normalizeTask } from "./read-task.ts";
export { hostOf, hostsIn, isHostOf, SITES } from "./sites.ts";
