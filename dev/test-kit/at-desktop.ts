/**
 * NAME     at-desktop: keys and clicks on a simulated desktop that runs in the test's own process
 */
import type { Desktop } from "#dev/desktop/contract.ts";

/** Presses the keys as a chord. */
export function pressKeys(desktop: Desktop, ...keys: string[]): void {
  for (const key of keys) desktop.keyDown(key);
  for (const key of keys.toReversed()) desktop.keyUp(key);
}

export function clickOn(desktop: Desktop, name: string, clicks = 1): void {
  const { at } = desktop.find(name) ?? {};
  if (!at) throw new Error(`${name} is nowhere to be seen`);
  desktop.click({ x: at.x + at.width / 2, y: at.y + at.height / 2 }, { clicks });
}
