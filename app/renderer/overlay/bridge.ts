/**
 * NAME     bridge: the overlay page's access to the main process
 * PURPOSE  Without a bridge, the page draws nothing and does not throw.
 * SCOPE    api; sendToMain, for reports that may fail without harm
 * NOTES    The page is one script, so every module subscribes before the first push can arrive.
 */
import type { MainSurfaces } from "#page/bridges.ts";
import { createLog } from "#page/lib/common/log.ts";

const log = createLog("overlay");

export type Ov = MainSurfaces["ov"];

/** A listener that throws is logged, and the channel's other listeners still run. */
export function api(): Ov | null {
  if (!("ov" in window)) return null;
  const { ov } = window;
  const on: Ov["on"] = (channel, listener) =>
    ov.on(channel, (payload) => {
      try {
        listener(payload);
      } catch (error) {
        log.error(`${channel} failed:`, error);
      }
    });
  // The bridge is frozen, so `on` is shadowed instead of replaced.
  return Object.create(ov, { on: { value: on } });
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
