/**
 * NAME     later-import: sends an edit that stays in the app's own editor on to Final Cut Pro
 * NOTES    The edit is delivered already. Only the user's click or voice sends it.
 */
import type { Yes } from "#main/jobs/runner/types.ts";
import { dropCards } from "../cards/card-queue.ts";
import type { Lane } from "../context.ts";
import { importNow } from "../delivery/final-cut-import.ts";
import type { EditRun } from "../run/run-record.ts";
import { record, step } from "../run/run-steps.ts";
import { isDelivered } from "./versions.ts";

const LATER_IMPORT_GAPS: ReadonlySet<string> = new Set([
  "import-refused",
  "import-failed",
  "automation-off",
]);

export type LaterImport =
  | { ok: true; imported: string | null }
  | {
      ok: false;
      error: "not-in-editor" | "not-delivered" | "not-approved" | "no-final-cut" | "already-sent";
    };

/** `wait`: answers only once Final Cut has. The check can take a minute. */
export async function openInFinalCut(
  lane: Lane,
  runId: string,
  via: Yes,
  { wait = false }: { wait?: boolean } = {},
): Promise<LaterImport> {
  const run = lane.runs.get(runId);
  if (run?.importStep !== "editor") return { ok: false, error: "not-in-editor" };
  if (!isDelivered(run)) return { ok: false, error: "not-delivered" };
  if (via !== "click" && via !== "voice") return { ok: false, error: "not-approved" };
  const { delivery, importable, finalCut } = run;
  if (!delivery?.verdict || !importable || !finalCut) return { ok: false, error: "no-final-cut" };
  if (delivery.import) {
    if (delivery.import.status !== "refused") return { ok: false, error: "already-sent" };
    delivery.gaps = delivery.gaps.filter((gap) => !LATER_IMPORT_GAPS.has(gap));
    dropCards(lane, runId, "done-file");
  }
  dropCards(lane, runId, "done-editor");
  record(lane, run, { type: "answer", kind: "import", choice: "yes", via });
  const answered = new Promise<string | null>((resolve) => {
    void importNow(lane, run, via, { later: true, told: resolve });
  });
  return { ok: true, imported: wait ? await answered : null };
}

/** Delivered already: a stop leaves it alone. */
export function isLaterImport({ state, importStep }: EditRun): boolean {
  return state === "importing" && importStep === "editor";
}

/** Cut short by a quit. Final Cut may have the project, so that it is never sent twice. */
export function settleLaterImport(lane: Lane, run: EditRun): void {
  const delivery = (run.delivery ??= { gaps: [] });
  const via = delivery.import?.via;
  delivery.import = { status: "unverified", why: "interrupted", ...(via && { via }) };
  if (!step(lane, run, { type: "import-result" }).ok) return;
  step(lane, run, { type: "finish", gaps: delivery.gaps.length, unverified: 1 });
}
