/**
 * NAME     index: the composition root
 * PURPOSE  builds every part once and hands each its collaborators
 * SCOPE    boot(shell), called by the entry and by the development shell
 */
import type { Shell } from "#main/shell/contract.ts";

export async function boot(shell: Shell): Promise<void> {
  await shell.app.whenReady();
}
