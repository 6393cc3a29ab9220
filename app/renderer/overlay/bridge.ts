/**
 * NAME     bridge: the page's way to the main process
 * PURPOSE  a page without a bridge draws nothing and fails at nothing
 * SCOPE    api; tell, for reports that may fail without harm
 * NOTES    the page is one script, so every piece listens before the first push can arrive
 */
import type { MainSurfaces } from "#page/bridges.ts";

export type Ov = MainSurfaces["ov"];

export function api(): Ov | null {
  return "ov" in window ? window.ov : null;
}

/** A report that cannot be sent is dropped. */
export function tell(send: (ov: Ov) => void): void {
  try {
    const ov = api();
    if (ov) send(ov);
  } catch {
    // the main process keeps what it heard last
  }
}
