/**
 * NAME     inventory: what Final Cut Pro has open
 * PURPOSE  Reads its libraries, events and projects without changing anything or launching it.
 * NOTES    Nothing here rejects.
 */
export { INVENTORY_SCRIPT, READ_VERBS } from "./inventory-script.ts";
export { acceptedName, libraryNameOf, plainPath } from "./names.ts";
export type * from "./parse-inventory.ts";
export { inventoryArgs, type InventoryTarget, readInventory } from "./read-inventory.ts";
export * from "./verify-project.ts";
export * from "./wait-for-project.ts";
