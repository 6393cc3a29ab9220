/**
 * NAME     existing-events: the names that a Final Cut Pro library's events have already
 * PURPOSE  A new event gets a name of its own. Under an existing one, its clips would join the user's.
 */
import { readdir } from "node:fs/promises";
import type { ToolDeps } from "#main/jobs/editor-app.ts";
import { findFinalCut } from "./find-final-cut.ts";
import { readInventory } from "./inventory/index.ts";

/** Reads every open library if `library` is null. A closed one is read from its package's folders. */
export async function existingEvents(
  library: string | null,
  tools: ToolDeps = {},
): Promise<string[]> {
  const app = await findFinalCut(tools);
  const target = app && { bundleId: app.bundleId, library, eventsOnly: true };
  const inventory = target && (await readInventory(target, tools));
  const libraries = inventory?.ok ? inventory.libraries : [];
  if (libraries.length > 0 || !library)
    return libraries.flatMap(({ events }) => events.map(({ name }) => name));
  const entries = await readdir(library, { withFileTypes: true }).catch(() => []);
  return entries
    .filter((entry) => entry.isDirectory())
    .map(({ name }) => name.normalize("NFC").replaceAll(":", "/"));
}
