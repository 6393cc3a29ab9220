/**
 * NAME     final-cut-import: adds a finished edit to the user's Final Cut library, after a yes
 * NOTES    The import is saved as sent before Final Cut opens anything, so that a restart looks for
 *          the project instead of adding it twice.
 */
import { importCard, linesFor } from "#main/editing/cards/index.ts";
import { checkFcpxml } from "#main/editing/fcp/check-fcpxml.ts";
import { findFinalCut } from "#main/editing/fcp/find-final-cut.ts";
import {
  importFcpxml,
  type ImportResult,
  type ImportVia,
} from "#main/editing/fcp/import-fcpxml/index.ts";
import { libraryNameOf, waitForProject } from "#main/editing/fcp/inventory/index.ts";
import { rationalText } from "#main/editing/fcp/media-time.ts";
import { EVENT_NAME } from "#main/editing/intake/library.ts";
import type { Refused, Yes } from "#main/jobs/runner/types.ts";
import { dropCards, showCard } from "../cards/card-queue.ts";
import { ask, dropQuestions, tell } from "../cards/questions.ts";
import type { Lane } from "../context.ts";
import type { Delivery, EditRun } from "../run/run-record.ts";
import { persist, record, step } from "../run/run-steps.ts";
import { afterImport } from "./after-import.ts";
import { addGap } from "../export/finish.ts";
import { storyImportAnswer } from "../story/film.ts";
import type { ProjectFacts } from "./project-facts.ts";

/** Checks the file, and fills in where it goes. Returns a gap when Final Cut can't take it. */
export async function readTarget(
  lane: Lane,
  run: EditRun,
  { file, facts }: { file: string; facts: ProjectFacts },
): Promise<string | null> {
  const { delivery, finalCut, library = null } = run;
  const tools = lane.deps.finalCut;
  if (!tools || !finalCut || !delivery) return "import-not-run";
  const app = await findFinalCut({ ...tools, ids: [finalCut] });
  const verdict = await checkFcpxml(file, { ...tools, appPath: app?.appPath });
  const { ok } = verdict;
  const { version, why } = verdict.ok ? { ...verdict, why: undefined } : verdict;
  record(lane, run, { type: "xmllint", xmllint: { ok, version, why } });
  if (!verdict.ok) return why === "invalid" ? "dtd-invalid" : "dtd-unchecked";
  const place = facts.library ?? library;
  if (!place || !facts.frameDuration || !facts.duration) return "import-not-run";
  Object.assign(delivery, {
    verdict,
    library: place,
    event: facts.event ?? EVENT_NAME,
    expect: {
      frameDuration: rationalText(facts.frameDuration),
      duration: rationalText(facts.duration),
    },
  } satisfies Partial<Delivery>);
  return null;
}

/** Puts up the question, or imports at once, as the plan's card said. */
export function offerImport(lane: Lane, run: EditRun, { project, projects }: ProjectFacts): void {
  if (run.state !== "delivering") return;
  // The setting may have been switched off since the plan was approved.
  if (run.importStep === "setting" && lane.deps.flags().importWithoutAsking) {
    void importNow(lane, run, "setting");
    return;
  }
  step(lane, run, { type: "import-ask" });
  const library = libraryNameOf(run.delivery?.library ?? "");
  const lines = linesFor(run.lang);
  showCard(lane, run, "import", importCard({ project, library, more: projects - 1 }));
  ask(lane, run, "import", lines.importAsk(project, library), lines.importNotice(project), {
    later: true,
  });
}

/** Returns at once. How the import went is said when it has ended. */
export function importAnswer(
  lane: Lane,
  { runId, yes, via }: { runId: string; yes: boolean; via: Yes },
): { ok: true; imported: false | null } | Refused {
  const run = lane.runs.get(runId);
  if (run?.film) return storyImportAnswer(lane, { runId, yes, via });
  if (!run?.delivery?.verdict || run.state !== "waiting-for-you") {
    return { ok: false, error: "not-asked" };
  }
  dropQuestions(lane, runId, "import");
  dropCards(lane, runId, "import");
  if (via === "click") {
    record(lane, run, { type: "answer", kind: "import", choice: yes ? "yes" : "no", via });
  }
  if (yes) {
    void importNow(lane, run, via);
    return { ok: true, imported: null };
  }
  run.delivery.import = { status: "declined", via };
  step(lane, run, { type: "import-no" });
  void afterImport(lane, run);
  return { ok: true, imported: false };
}

interface ImportOptions {
  /** The edit was delivered before, into the app's own editor. */
  later?: boolean;
  /** Called once, with how the import ended, or with null when it never ran. */
  told?: (status: string | null) => void;
}

export async function importNow(
  lane: Lane,
  run: EditRun,
  via: ImportVia,
  { later = false, told }: ImportOptions = {},
): Promise<void> {
  const { delivery, outDir = "", finalCut } = run;
  const event = later
    ? { type: "import-later", via, editor: run.importStep === "editor" }
    : { type: "import-yes", via };
  if (!delivery?.verdict || !step(lane, run, event).ok) {
    told?.(null);
    return;
  }
  const { verdict, library = "", event: place = EVENT_NAME, project = "", expect = {} } = delivery;
  delivery.import = { status: "sent", via };
  await persist(lane, run);
  if (via === "voice") tell(lane, run, linesFor(run.lang).importing);
  const request = {
    library,
    event: place,
    project,
    expect,
    file: verdict.file,
    jobDir: outDir,
    verdict,
    approval: { via },
    bundleId: finalCut,
  };
  const result = await importFcpxml(request, {
    ...lane.deps.finalCut,
    clock: lane.deps.clock,
  }).catch(() => null);
  if (result?.opened) {
    const opened = { verb: "open", bundle: finalCut, sha256: verdict.sha256 };
    record(lane, run, { type: "apple-event", apple_event: opened });
  }
  const { why = "error", by = null } = result ? { by: null, ...result } : {};
  const status = statusOf(result);
  record(lane, run, { type: "inventory", inventory: { status, why, by, ...readsOf(result) } });
  delivery.import = { status, via, by, ...(why && { why }) };
  told?.(status);
  if (run.state === "stopping") {
    step(lane, run, { type: "stopped" });
    return;
  }
  if (!step(lane, run, { type: "import-result" }).ok) return;
  if (status === "refused" || status === "failed") addGap(delivery, `import-${status}`);
  const isDenied =
    why === "automation-denied" ||
    (result !== null && "inventory" in result && result.inventory === "automation-denied");
  if (isDenied) addGap(delivery, "automation-off");
  await afterImport(lane, run);
}

/** What never reached Final Cut was refused. A failure is a project there that isn't the edit. */
function statusOf(result: ImportResult | null): ImportResult["status"] {
  return result?.opened ? result.status : "refused";
}

function readsOf(result: ImportResult | null) {
  if (!result || !("polls" in result)) return {};
  const { polls } = result;
  if (!("evidence" in result)) return { polls };
  const { frameDuration, duration, framesApart } = result.evidence;
  return { polls, frame_duration: frameDuration, duration, frames_apart: framesApart };
}

/**
 * Looks once for a project that was being added when the app quit. Returns false when it is not
 * there, and can be offered again.
 */
export async function findSent(lane: Lane, run: EditRun): Promise<boolean> {
  const { delivery, finalCut } = run;
  const { library, event, expect, project = "", import: sent } = delivery ?? {};
  const tools = lane.deps.finalCut;
  if (!delivery || sent?.status !== "sent" || !library || !event || !tools || !finalCut)
    return false;
  const seen = await waitForProject(
    { bundleId: finalCut, library, event, project, expect: expect ?? {}, timeoutMs: 0 },
    { ...tools, clock: lane.deps.clock },
  );
  if (seen.by === null && seen.last === "not-seen") return false;
  const status = seen.status === "verified" ? "verified" : "unverified";
  delivery.import = { ...sent, status, by: seen.by, ...(seen.why && { why: seen.why }) };
  return true;
}
