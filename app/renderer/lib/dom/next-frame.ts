/**
 * NAME     next-frame: waits until the page's latest changes are on screen
 * PURPOSE  A hidden window draws nothing, and a busy computer draws late.
 * SCOPE    Exports nextFrame.
 */
import { sleep } from "./sleep.ts";

/** Resolves once the next frame has been drawn, or after `maxMs`. */
export async function nextFrame(maxMs: number): Promise<void> {
  const drawn = new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done)));
  await Promise.race([drawn, sleep(maxMs)]);
}
