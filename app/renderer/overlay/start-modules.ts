/**
 * NAME     start-modules: starts a page's modules in order
 * PURPOSE  A module that throws or rejects is logged and disables only its own feature.
 * SCOPE    startModules, for `boot.ts`
 */
import { createLog } from "#page/lib/common/log.ts";

const log = createLog("overlay");

export type PageModule = readonly [name: string, start: () => void | Promise<void>];

/** Does not wait for an async start, so every module has subscribed when this returns. */
export function startModules(modules: readonly PageModule[]): void {
  for (const [name, start] of modules) {
    void (async () => start())().catch((error: unknown) =>
      log.error(`${name} did not start:`, error),
    );
  }
}
