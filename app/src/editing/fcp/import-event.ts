/**
 * NAME     import-event: opens a story's or an organised event in Final Cut Pro, and confirms that it arrived
 * NOTES    An event of that name may exist already. Only what was not there before the open counts.
 */
import { findEditorApp, KNOWN_IDS, openWithApp, type ToolDeps } from "#main/jobs/editor-app.ts";
import { sleep } from "#main/shared/async.ts";
import { type Clock, systemClock } from "#main/shared/clock.ts";
import { checkImportable, IMPORT_VIAS, type Importable } from "./import-fcpxml/index.ts";
import type { ImportRefusal, ImportVia } from "./import-fcpxml/index.ts";
import {
  acceptedName,
  type FinalCutInventory,
  type InventoryFailure,
  plainPath,
  POLL_MS,
  readInventory,
} from "./inventory/index.ts";

/**
 * What to open and what counts as its arrival. With `projects`, those names must newly appear in
 * the event; without them, the event itself must be new.
 */
export interface EventRequest extends Importable {
  via: ImportVia | null;
  event: string;
  /** The package's path. Anything else means any library. */
  library?: string | null | undefined;
  projects?: readonly string[] | undefined;
  bundleId?: string | undefined;
  timeoutMs?: number | undefined;
  intervalMs?: number | undefined;
}
interface Target {
  bundleId: string;
  via: ImportVia;
  event: string;
}
/**
 * What the latest read came to. "not-seen" stays internal: it is told as "timeout" once the wait
 * is over.
 */
type LastRead = InventoryFailure | "projects-not-seen" | "event-existed" | "not-seen";
export type EventResult =
  | { status: "refused"; why: ImportRefusal; opened: false }
  | ({ status: "failed"; why: "open-failed"; opened: false } & Target)
  | ({ status: "unverified"; why: Exclude<LastRead, "not-seen">; opened: true } & Target)
  | ({ status: "verified"; why: null; opened: true; projects: string[] } & Target);

export const WAIT_MS = 90_000;
const MAX_PROJECTS = 8;
const BEFORE_MS = 15_000;
const MIN_CALL_MS = 3000;
const MAX_CALL_MS = 30_000;
/**
 * Answers that waiting would not change, so the first of them ends the polling even with time
 * left.
 */
const FINAL: ReadonlySet<InventoryFailure> = new Set([
  "automation-denied",
  "no-osascript",
  "not-installed",
  "bad-target",
]);

/**
 * Refuses first, then takes a reading of the event, opens the file and polls until something new
 * shows. The earlier reading is what tells this import from an event or a project of the same name
 * that was there before.
 */
export async function importEvent(
  request: EventRequest,
  { clock = systemClock, ...tools }: ToolDeps & { clock?: Clock },
): Promise<EventResult> {
  const refused = (why: ImportRefusal) => ({
    status: "refused" as const,
    why,
    opened: false as const,
  });
  const { via, event, timeoutMs = WAIT_MS, intervalMs = POLL_MS } = request;
  if (!via || !IMPORT_VIAS.includes(via)) return refused("not-approved");
  if (!acceptedName(event)) return refused("no-target");
  const checked = await checkImportable(request);
  if (!checked.ok) return refused(checked.why);
  if (request.bundleId && !KNOWN_IDS.finalcut.includes(request.bundleId))
    return refused("not-final-cut");
  const bundleId = request.bundleId ?? (await findEditorApp("finalcut", checked.file, tools));
  if (!bundleId) return refused("no-final-cut");

  // Unusable names are dropped and at most eight are waited for. If none is left, the event's own
  // newness decides.
  const projects = (request.projects ?? []).filter(acceptedName).slice(0, MAX_PROJECTS);
  const path = plainPath(request.library);
  // Only a path ending in .fcpbundle narrows the search. A library given by its bare name is
  // looked for among all of them.
  const library = /\.fcpbundle$/i.test(path) ? path : null;
  // The other events of a large library would take longer to read than there is time.
  const place = { bundleId, library, event };
  const read = (ms: number) => readInventory(place, { ...tools, timeoutMs: ms });
  const wanted = { event, library, projects };
  // Has to come before the open, or the imported projects would count as old ones.
  const before = findEvent(await read(BEFORE_MS), wanted);

  const target: Target = { bundleId, via, event };
  if (await openWithApp(bundleId, checked.file, tools))
    return { status: "failed", why: "open-failed", opened: false, ...target };

  // Started after the open, so neither the first reading nor the launch uses up the wait.
  const start = clock.monotonic();
  const left = () => timeoutMs - (clock.monotonic() - start);
  for (;;) {
    let last: LastRead = "not-seen";
    // A call gets the time that is left, held between 3 and 30 seconds: 90 seconds left gives 30,
    // and a timeout of 0 still gives one read of 3.
    const inventory = await read(Math.min(MAX_CALL_MS, Math.max(MIN_CALL_MS, left())));
    if (inventory.ok) {
      const found = findEvent(inventory, wanted);
      const added = (found?.projects ?? []).filter((name) => !before?.projects.includes(name));
      // All wanted projects must be new. If "Cut" and "Long" are wanted and only "Cut" has come
      // up, 1 of 2 keeps the loop going; a "Cut" that was there before never counts.
      const hasArrived = projects.length > 0 ? added.length === projects.length : !before;
      if (found && hasArrived)
        return { status: "verified", why: null, opened: true, projects: added, ...target };
      if (found) last = projects.length > 0 ? "projects-not-seen" : "event-existed";
    } else {
      last = inventory.why;
    }
    const isFinal = !inventory.ok && FINAL.has(inventory.why);
    if (isFinal || left() <= 0) {
      const why = last === "not-seen" ? "timeout" : last;
      return { status: "unverified", why, opened: true, ...target };
    }
    // Cut to the time left, so that a long interval doesn't overrun the wait.
    await sleep(clock, Math.min(intervalMs, left()));
  }
}

/** `projects` in the answer are those of the wanted ones that the event holds. */
export function findEvent(
  inventory: FinalCutInventory,
  wanted: { event: string; library?: string | null; projects?: readonly string[] },
): { library: string; libraryPath: string | null; event: string; projects: string[] } | null {
  const name = acceptedName(wanted.event);
  if (!inventory.ok || !name) return null;
  const wantedPath = plainPath(wanted.library);
  for (const { name: library, path, events } of inventory.libraries) {
    // Skipped only when both paths are known and differ. A library whose path is unknown is still
    // searched, and the first one that holds the event is the answer.
    if (wantedPath && path && path !== wantedPath) continue;
    const event = events.find((one) => one.name === name);
    if (!event) continue;
    const held = new Set(event.projects.map((project) => project.name));
    // Compared in NFC but returned in the caller's spelling, so that two answers for the same
    // request can be compared name by name.
    const projects = (wanted.projects ?? []).filter((project) =>
      held.has(project.normalize("NFC")),
    );
    return { library, libraryPath: path || null, event: event.name, projects };
  }
  return null;
}
