/**
 * NAME     inventory-reader: lists what the Final Cut Pro that the user works in has open
 */
import { findFinalCut } from "#main/editing/fcp/find-final-cut.ts";
import { type FinalCutInventory, readInventory } from "#main/editing/fcp/inventory/index.ts";
import type { ToolDeps } from "#main/jobs/editor-app.ts";

/** The reader returns null without a Final Cut Pro. It launches nothing. */
export function inventoryReader(tools: ToolDeps = {}): () => Promise<FinalCutInventory | null> {
  return async () => {
    const app = await findFinalCut(tools);
    return app && readInventory({ bundleId: app.bundleId }, tools);
  };
}
