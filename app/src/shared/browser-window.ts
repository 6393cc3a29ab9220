/**
 * NAME     browser-window: the ids of browser windows on Windows
 * PURPOSE  A window's id may name the user's profile as well as the browser.
 * SCOPE    Exports browserWindowId.
 */
/** Strips the suffix that a per-user install or another profile adds to a Chromium browser's id. */
export function browserWindowId(id: string): string {
  const window = /^(chrome|brave|msedge)(?:\.[a-z2-7]{26})?(?:\.userdata\.[a-z0-9]+)?$/i;
  return window.exec(id)?.[1] ?? id;
}
