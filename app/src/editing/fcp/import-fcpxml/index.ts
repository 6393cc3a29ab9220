/**
 * NAME     import-fcpxml: opens an edit in Final Cut Pro after the user's yes, and confirms that it arrived
 * PURPOSE  All that can be refused is refused before Final Cut opens anything.
 * NOTES    The project is read back from Final Cut. Where the user has not allowed that, its folder
 *          in the library and the timeline on the screen serve instead.
 */
import { findEditorApp, KNOWN_IDS, openWithApp, type ToolDeps } from "#main/jobs/editor-app.ts";
import { sleep } from "#main/shared/async.ts";
import { type Clock, systemClock } from "#main/shared/clock.ts";
import {
  acceptedName,
  type FoundProject,
  type MissingProject,
  plainPath,
  POLL_MS,
  type ProjectPlace,
  WAIT_MS,
  waitForProject,
} from "../inventory/index.ts";
import { type Expectation, expectedDuration, expectedFrameDuration } from "../media-time.ts";
import { checkImportable, type Importable, type NotImportable } from "./check-importable.ts";
import { type FolderMissing, waitForProjectFolder } from "./project-folder.ts";
import {
  type Timeline,
  type TimelineEvidence,
  timelineVerdict,
  type TimelineVerdict,
} from "./timeline-verdict.ts";

export { checkImportable, type Importable, type NotImportable } from "./check-importable.ts";
export { type Timeline, timelineVerdict } from "./timeline-verdict.ts";

/** How the user said yes: on the card, aloud, or once for all in Settings. */
export const IMPORT_VIAS = ["click", "voice", "setting"] as const;
export type ImportVia = (typeof IMPORT_VIAS)[number];

export interface ImportRequest extends Importable, ProjectPlace {
  approval: { via: ImportVia } | null;
  expect: Expectation;
  /** Looked up when absent. With two Final Cuts installed, pass the one that checked the file. */
  bundleId?: string | undefined;
  timeoutMs?: number | undefined;
  intervalMs?: number | undefined;
}
export interface ImportDeps extends ToolDeps {
  clock?: Clock;
  /** Reads Final Cut's timeline from the screen. */
  readTimeline?: (() => Promise<Timeline | null>) | undefined;
  home?: string;
}

export type ImportRefusal =
  | NotImportable
  | "not-approved"
  | "no-target"
  | "no-expected-rate"
  | "no-expected-duration"
  | "not-final-cut"
  | "no-final-cut";
interface Target extends ProjectPlace {
  bundleId: string;
  via: ImportVia;
}
interface FolderRoute {
  inventory: Fallback;
  polls: number;
  waitedMs: number;
}
export type ImportResult =
  | { status: "refused"; why: ImportRefusal; opened: false }
  | ({ status: "failed"; why: "open-failed"; line: string; opened: false } & Target)
  | ((FoundProject | MissingProject) & { opened: true } & Target)
  | ({ status: "unverified"; why: `folder-${FolderMissing}`; by: "project-folder" } & {
      opened: true;
    } & Target &
      FolderRoute)
  | (Omit<TimelineVerdict, "evidence"> & {
      by: "project-folder+timeline";
      evidence: { folder: true; store: boolean } & TimelineEvidence;
      opened: true;
    } & Target &
      FolderRoute);

type Fallback = "automation-denied" | "no-osascript";
/** Where Final Cut can't be asked, the project's folder is looked for. */
export const FALLBACK: ReadonlySet<string | null> = new Set<Fallback>([
  "automation-denied",
  "no-osascript",
]);
/** Final Cut may not have brought the project up yet, nor have filled it. */
export const TIMELINE_AGAIN: ReadonlySet<string | null> = new Set<TimelineVerdict["why"]>([
  "no-timeline-read",
  "timeline-project-unread",
  "timeline-shows-another-project",
  "timeline-duration-unread",
  "timeline-empty",
  "duration-mismatch",
]);

export async function importFcpxml(
  request: ImportRequest,
  deps: ImportDeps,
): Promise<ImportResult> {
  const refused = (why: ImportRefusal) => ({
    status: "refused" as const,
    why,
    opened: false as const,
  });
  const { approval, library, event, project, expect, timeoutMs = WAIT_MS, intervalMs } = request;
  const { clock = systemClock } = deps;
  if (!approval || !IMPORT_VIAS.includes(approval.via)) return refused("not-approved");
  if (!isLibrary(library) || !acceptedName(event) || !acceptedName(project))
    return refused("no-target");
  const frame = expectedFrameDuration(expect);
  if (!frame) return refused("no-expected-rate");
  if (!expectedDuration(expect, frame)) return refused("no-expected-duration");
  const checked = await checkImportable(request);
  if (!checked.ok) return refused(checked.why);
  if (request.bundleId && !KNOWN_IDS.finalcut.includes(request.bundleId))
    return refused("not-final-cut");
  const bundleId = request.bundleId ?? (await findEditorApp("finalcut", checked.file, deps));
  if (!bundleId) return refused("no-final-cut");

  const target: Target = { bundleId, via: approval.via, library, event, project };
  const since = clock.now();
  const start = clock.monotonic();
  const line = await openWithApp(bundleId, checked.file, deps);
  if (line) return { status: "failed", why: "open-failed", line, opened: false, ...target };

  const place = { library, event, project };
  const wait = { ...place, bundleId, expect, timeoutMs, intervalMs };
  const seen = await waitForProject(wait, { ...deps, clock });
  if (seen.status !== "unverified" || !isFallback(seen.why))
    return { ...seen, opened: true, ...target };

  const left = () => Math.max(0, timeoutMs - (clock.monotonic() - start));
  const folder = await waitForProjectFolder(
    { ...place, since, timeoutMs: left(), intervalMs },
    { ...deps, clock },
  );
  const route = (reads: number) => ({
    inventory: seen.why as Fallback,
    polls: seen.polls + folder.polls + reads,
    waitedMs: clock.monotonic() - start,
    opened: true as const,
    ...target,
  });
  if (!folder.found) {
    const why = `folder-${folder.why}` as const;
    return { status: "unverified", why, by: "project-folder", ...route(0) };
  }
  for (let reads = 1; ; reads += 1) {
    const timeline = (await deps.readTimeline?.().catch(() => null)) ?? null;
    const { evidence, ...verdict } = timelineVerdict(timeline, { project, expect });
    const canChange = deps.readTimeline && TIMELINE_AGAIN.has(verdict.why) && left() > 0;
    if (!canChange) {
      const by = "project-folder+timeline" as const;
      const shown = { folder: true as const, store: folder.store, ...evidence };
      return { ...verdict, by, evidence: shown, ...route(deps.readTimeline ? reads : 0) };
    }
    await sleep(clock, Math.min(intervalMs ?? POLL_MS, left()));
  }
}

function isFallback(why: string | null): why is Fallback {
  return FALLBACK.has(why);
}

const MAX_PATH = 1024;

function isLibrary(library: string): boolean {
  if (!library.startsWith("/")) return acceptedName(library) !== null;
  return library.length <= MAX_PATH && plainPath(library) !== "";
}
