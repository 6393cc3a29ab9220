/**
 * NAME     browser-window: the ids of windows on Windows
 * PURPOSE  A window's id may name the user's profile as well as the browser, and the Start menu may list a program
 *          by another id than its windows have.
 * SCOPE    Exports browserWindowId and startWindowId.
 */
/** Strips the suffix that a per-user install or another profile adds to a Chromium browser's id. */
export function browserWindowId(id: string): string {
  const window = /^(chrome|brave|msedge)(?:\.[a-z2-7]{26})?(?:\.userdata\.[a-z0-9]+)?$/i;
  return window.exec(id)?.[1] ?? id;
}

/** The id of an app's windows, from its id in the Start menu. A program without an id of its own is listed by its path. */
export function startWindowId(id: string): string {
  return /\\([^\\]+\.exe)$/i.exec(id)?.[1] ?? id;
}
