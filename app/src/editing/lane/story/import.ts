/**
 * NAME     import: brings a film or sorted clips into Final Cut Pro, as an event
 * SCOPE    The file's check and the import itself; importDelivered for what a run delivers. The caller has the yes.
 */
import type { DtdVerdict } from "#main/editing/fcp/check-fcpxml.ts";
import { type EventResult, findEvent } from "#main/editing/fcp/import-event.ts";
import type { ImportVia } from "#main/editing/fcp/import-fcpxml/index.ts";
import type { FinalCutInventory } from "#main/editing/fcp/inventory/index.ts";
import { linesFor } from "#main/editing/cards/index.ts";
import type { Refused } from "#main/jobs/runner/types.ts";
import { tell } from "../cards/questions.ts";
import type { Lane } from "../context.ts";
import { addGap } from "../export/finish.ts";
import type { EditRun } from "../run/run-record.ts";
import { persist, record, step } from "../run/run-steps.ts";

/** Null where nothing can check it. */
export async function checkStoryFile(
  lane: Lane,
  run: EditRun,
  file: string,
): Promise<DtdVerdict | null> {
  const verdict = (await lane.deps.story?.check(file).catch(() => null)) ?? null;
  if (!verdict) return null;
  const { ok, version } = verdict;
  const why = verdict.ok ? undefined : verdict.why;
  record(lane, run, { type: "xmllint", xmllint: { ok, version, why } });
  return verdict;
}

/** The check found a fault in the file itself. Any other failure is one of the check. */
export function dtdGap(verdict: DtdVerdict | null): "dtd-invalid" | "dtd-unchecked" {
  return verdict?.ok === false && verdict.why === "invalid" ? "dtd-invalid" : "dtd-unchecked";
}

export interface EventImport {
  status: EventResult["status"];
  why: string | null;
  opened: boolean;
}

export async function importStoryEvent(
  lane: Lane,
  run: EditRun,
  request: {
    file: string;
    verdict: DtdVerdict;
    event: string;
    projects?: readonly string[];
    via: ImportVia;
  },
): Promise<EventImport> {
  const { library = null, outDir = "" } = run;
  const result = await lane.deps.story
    ?.importEvent({ ...request, jobDir: outDir, library })
    .catch(() => null);
  const { status, why, opened } = result ?? {
    status: "refused" as const,
    why: "error",
    opened: false,
  };
  // A movie is then exported from the very same app.
  if (result?.opened) run.finalCut = result.bundleId;
  record(lane, run, { type: "inventory", inventory: { status, why } });
  return { status, why, opened };
}

export type EventImported = { ok: true; status: string | null } | Refused;

/**
 * Imports what the run delivers, and ends the delivery. The import is saved as sent before Final Cut opens
 * anything, so that a restart looks for the event instead of adding it twice.
 */
export async function importDelivered(
  lane: Lane,
  run: EditRun,
  via: ImportVia,
  finish: (lane: Lane, run: EditRun) => void | Promise<void>,
): Promise<EventImported> {
  const { delivery } = run;
  const { verdict, event, projects } = delivery ?? {};
  if (!delivery || !verdict || !event || !step(lane, run, { type: "import-yes", via }).ok) {
    return { ok: false, error: "not-asked" };
  }
  delivery.import = { status: "sent", via };
  await persist(lane, run);
  if (via === "voice") tell(lane, run, linesFor(run.lang).importing);
  const request = { file: verdict.file, verdict, event, via, ...(projects && { projects }) };
  const { status, why } = await importStoryEvent(lane, run, request);
  delivery.import = { status, why, via };
  if (stateOf(run) === "stopping") {
    step(lane, run, { type: "stopped" });
    return { ok: true, status };
  }
  if (!step(lane, run, { type: "import-result" }).ok) return { ok: false, error: "not-importing" };
  if (status === "refused" || status === "failed") addGap(delivery, `import-${status}`);
  if (why === "automation-denied") addGap(delivery, "automation-off");
  await finish(lane, run);
  return { ok: true, status };
}

/** The state after a wait: it may have changed meanwhile. */
const stateOf = ({ state }: EditRun): EditRun["state"] => state;

/** False while Final Cut can't be asked, or has the library closed: the event may be there. */
export function canTell(
  inventory: FinalCutInventory | null,
): inventory is Extract<FinalCutInventory, { ok: true }> {
  return inventory?.ok === true && inventory.libraries.length > 0;
}

/**
 * Looks once for an event that was being added when the app quit. Returns false when it is not there, and can
 * be offered again.
 */
export async function findSentEvent(lane: Lane, run: EditRun): Promise<boolean> {
  const { delivery, library = null } = run;
  const { event, projects = [], import: sent } = delivery ?? {};
  if (!delivery || !event || sent?.status !== "sent") return false;
  const inventory = (await lane.deps.inventory({ library, event }).catch(() => null)) ?? null;
  if (!canTell(inventory)) {
    const why = inventory?.ok === false ? inventory.why : "interrupted";
    delivery.import = { ...sent, status: "unverified", why };
    return true;
  }
  const found = findEvent(inventory, { event, library, projects });
  // The sorted clips may have brought the event before its film.
  if (!found || (projects.length > 0 && found.projects.length === 0)) return false;
  const isWhole = found.projects.length === projects.length;
  const status = isWhole ? "verified" : "unverified";
  delivery.import = { ...sent, status, why: isWhole ? null : "projects-not-seen" };
  return true;
}
