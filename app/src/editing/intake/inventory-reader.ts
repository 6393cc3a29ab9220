/**
 * NAME     inventory-reader: lists what the Final Cut Pro that the user works in has open
 */
import { findFinalCut } from "#main/editing/fcp/find-final-cut.ts";
import {
  type FinalCutInventory,
  type InventoryTarget,
  readInventory,
} from "#main/editing/fcp/inventory/index.ts";
import type { ToolDeps } from "#main/jobs/editor-app.ts";

/** `place` narrows the read. Without it, a library with years of projects can take longer than there is time. */
export type InventoryReader = (
  place?: Omit<InventoryTarget, "bundleId">,
) => Promise<FinalCutInventory | null>;

/** The reader returns null without a Final Cut Pro. It launches nothing. */
export function inventoryReader(tools: ToolDeps = {}): InventoryReader {
  return async (place) => {
    const app = await findFinalCut(tools);
    return app && readInventory({ ...place, bundleId: app.bundleId }, tools);
  };
}
