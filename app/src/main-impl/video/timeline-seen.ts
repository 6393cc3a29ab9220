/**
 * NAME     timeline-seen: learns from a timeline that the user exported which keys Final Cut writes
 */
import { join } from "node:path";
import { dayOf } from "#main/editing/catalog/record/index.ts";
import { seenKeys } from "#main/editing/catalog/seen-keys.ts";
import { readSeenCustomLut } from "#main/editing/fcp/proof/read-back/index.ts";
import { createProofStore } from "#main/editing/fcp/proof/store.ts";
import { unpackFact } from "#main/editing/readback/index.ts";
import type { Core } from "../core/contract.ts";
import type { Catalogs } from "./catalogs.ts";

/** Stores nothing from a timeline that it can't read. */
export async function learnFromTimeline(
  { clock, dataFolder }: Pick<Core, "clock" | "dataFolder">,
  catalogs: Pick<Catalogs, "checkedFinalCut" | "markVerified">,
  fact: unknown,
): Promise<void> {
  const text = unpackFact(fact);
  if (text === null) return;
  const now = () => clock.now();
  const lut = readSeenCustomLut(text);
  if (lut.ok) {
    const folder = join(dataFolder, "editing");
    createProofStore({
      file: join(folder, "fcp-proof.json"),
      harvestFile: join(folder, "story-harvest.json"),
      now,
    }).keepCustomLutSeen(null, lut.entry);
  }
  const catalog = await catalogs.checkedFinalCut();
  for (const record of catalog ? seenKeys(text, catalog, dayOf(now())) : [])
    catalogs.markVerified(record);
}
