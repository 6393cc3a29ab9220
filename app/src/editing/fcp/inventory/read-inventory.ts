/**
 * NAME     read-inventory: one read of what Final Cut Pro has open
 */
import { KNOWN_IDS, type ToolDeps } from "#main/jobs/editor-app.ts";
import { platform } from "#main/platform/index.ts";
import { INVENTORY_SCRIPT } from "./inventory-script.ts";
import { acceptedName, libraryNameOf, plainPath } from "./names.ts";
import { classifyScriptError, type FinalCutInventory, parseInventory } from "./parse-inventory.ts";

/** A given library, event or project narrows the read to it. */
export interface InventoryTarget {
  bundleId: string;
  library?: string | null | undefined;
  event?: string | null | undefined;
  project?: string | null | undefined;
  /** Leaves the projects out, which is much faster in large libraries. */
  eventsOnly?: boolean;
}

export const CALL_MS = 30_000;
const MAX_OUTPUT = 32 * 1024 * 1024;

export async function readInventory(
  target: InventoryTarget,
  { apps = platform().apps, timeoutMs }: ToolDeps & { timeoutMs?: number } = {},
): Promise<FinalCutInventory> {
  const args = inventoryArgs(target);
  if (!args) return { ok: false, why: "bad-target" };
  try {
    const options = { timeout: timeoutMs || CALL_MS, maxBuffer: MAX_OUTPUT };
    return parseInventory((await apps.script("jxa", INVENTORY_SCRIPT, args, options)).stdout);
  } catch (error) {
    return { ok: false, ...classifyScriptError(error) };
  }
}

/** Returns null for a target that can't be looked for. */
export function inventoryArgs(target: InventoryTarget): string[] | null {
  if (!KNOWN_IDS.finalcut.includes(target.bundleId)) return null;
  const library = libraryArgs(target.library || "");
  const names = [target.event, target.project].map((name) => (name ? acceptedName(name) : ""));
  const extent = target.eventsOnly ? ["events-only"] : [];
  const args = [target.bundleId, ...(library ?? [null]), ...names, ...extent];
  return args.every((arg) => arg !== null) ? args : null;
}

/** The library's path, if known, and its name. */
function libraryArgs(library: string): string[] | null {
  if (!library) return ["", ""];
  if (library.startsWith("/")) {
    const path = plainPath(library);
    return path ? [path, libraryNameOf(path)] : null;
  }
  const name = acceptedName(library);
  return name ? ["", name] : null;
}
