/**
 * NAME     offer-event: asks whether a film or sorted clips go into Final Cut Pro, once their file has passed its check
 */
import type { Lane } from "../context.ts";
import { addGap } from "../export/finish.ts";
import type { EditRun } from "../run/run-record.ts";
import { persist, step } from "../run/run-steps.ts";
import { checkStoryFile, dtdGap, importDelivered } from "./import.ts";

interface Offer {
  /** Ends the delivery. */
  finish: (lane: Lane, run: EditRun) => void | Promise<void>;
  /** What follows an import. */
  afterImport?: (lane: Lane, run: EditRun) => void | Promise<void>;
  /** Puts the question up. */
  show: () => void;
}

export async function offerEvent(
  lane: Lane,
  run: EditRun,
  { finish, afterImport = finish, show }: Offer,
): Promise<void> {
  const { delivery } = run;
  if (!delivery?.file) return;
  const verdict = await checkStoryFile(lane, run, delivery.file);
  if (run.state !== "delivering") return;
  if (!verdict?.ok) {
    addGap(delivery, dtdGap(verdict));
    return finish(lane, run);
  }
  delivery.verdict = verdict;
  await persist(lane, run);
  if (run.state !== "delivering") return;
  if (lane.deps.flags().importWithoutAsking) {
    await importDelivered(lane, run, "setting", afterImport);
  } else if (step(lane, run, { type: "import-ask" }).ok) show();
}
