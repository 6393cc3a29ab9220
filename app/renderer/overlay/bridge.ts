/**
 * NAME     bridge: the overlay page's access to the main process
 * PURPOSE  Without a bridge, the page draws nothing and does not throw.
 * SCOPE    api; sendToMain, for reports that may fail without harm
 * NOTES    The page is one script, so every module subscribes before the first push can arrive.
 */
import type { MainSurfaces } from "#page/bridges.ts";

export type Ov = MainSurfaces["ov"];

export function api(): Ov | null {
  return "ov" in window ? window.ov : null;
}

/** A report that cannot be sent is dropped. */
export function sendToMain(send: (ov: Ov) => void): void {
  try {
    const ov = api();
    if (ov) send(ov);
  } catch {
    // the main process keeps the previous report
  }
}
