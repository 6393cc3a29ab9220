/**
 * NAME     readback: what the user's Final Cut or Premiere timeline holds now
 * PURPOSE  The engine changes an edit on top of the user's own changes.
 * SCOPE    createReadback. Final Cut's export is made on a card of its own where the keyboard can reach it,
 *          else by the user. The file is the truth, whatever the run said.
 */
import type { Dirent } from "node:fs";
import { readdir } from "node:fs/promises";
import { plain } from "#main/editing/catalog/record/index.ts";
import {
  compile,
  exportXmlName,
  liveCommand,
  type OperatorPlan,
} from "#main/editing/operator-flows/index.ts";
import type { ToolDeps } from "#main/jobs/editor-app.ts";
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";
import { finalCutReader } from "./final-cut-export.ts";
import { findExports } from "./find-exports.ts";
import { premiereReader } from "./premiere-walkthrough.ts";
import {
  type ExportReader,
  openFolder,
  type ReadDeps,
  readByHand,
  type ReadFolder,
  type ReadOutcome,
  type ReadRequest,
  readResumed,
} from "./walkthrough.ts";
import { WAIT_MS, watch } from "./watch.ts";

export { type TimelineFact, unpackFact } from "./pack-timeline.ts";
export type { OfferWalkthrough, ReadOutcome, ReadRequest } from "./walkthrough.ts";
export { xmlExported } from "./xml-exported.ts";

export interface ReadbackDeps extends ReadDeps, ToolDeps {
  /** The user lets Moxel work in other apps. */
  agentMode: () => Promise<boolean> | boolean;
  /** What the input helper can do. */
  caps: () => Promise<unknown>;
  /** Final Cut's export command, as its live menus show it. */
  command: () => Promise<unknown>;
  /** Runs a plan on a card of its own. */
  offerPlan:
    | ((plan: OperatorPlan & { args: UnknownRecord }, signal: AbortSignal) => Promise<unknown>)
    | null;
}

const MAX_LIBRARY = 60;

export type Readback = (request: ReadRequest & { editor?: "premiere" }) => Promise<ReadOutcome>;

/** Rejects only when a card or a walkthrough can't be offered. */
export function createReadback(deps: ReadbackDeps): Readback {
  return async ({ editor, ...request }) => {
    const reader = editor === "premiere" ? premiereReader(deps.clock) : finalCutReader(deps);
    const folder = await openFolder(request, reader.lines);
    if ("route" in folder) return folder;
    const since = deps.clock.now();
    const resumed = await readResumed(deps, reader, folder, request.since);
    if (resumed) return resumed;
    const project = plain(request.project, 120) || "your project";
    const library = plain(request.library, MAX_LIBRARY) || null;
    const byHand = () => readByHand(deps, reader, folder, { project, library, since });
    if (editor === "premiere") return byHand();
    const keyed = await readByKeyboard(deps, reader, folder, { project, since });
    if (typeof keyed !== "string" && keyed) return keyed;
    return { ...(await byHand()), fell_back: keyed };
  };
}

/** Returns why the keyboard was given up, or null when it was never an option. */
async function readByKeyboard(
  { clock, agentMode, caps: readCaps, command: readCommand, offerPlan }: ReadbackDeps,
  { lines, finish }: ExportReader,
  folder: ReadFolder,
  { project, since }: { project: string; since: number },
): Promise<ReadOutcome | string | null> {
  const { dir, signal } = folder;
  if (!(await agentMode())) return null; // the user is asked at once, without a look at the menus
  const caps = await readCaps().catch(() => null);
  const command = await readCommand().catch(() => null);
  if (!caps || !liveCommand(command)) return null;

  const name = exportXmlName(project, since);
  const entries = await readdir(dir, { withFileTypes: true }).catch(() => []);
  const existing = findExports(entries).map(({ stem }) => stem);
  const args = { dir, name, project };
  const plan = compile("fcp.export-xml", args, { command, caps, existing, now: since });
  if (!plan.ok) return plan.why;
  if (!offerPlan) return "no-operator";

  const run = await offerPlan({ ...plan, args }, signal);
  const status = isRecord(run) && typeof run["status"] === "string" ? run["status"] : "failed";
  const refuse = (why: string, line: string): ReadOutcome => ({
    ok: false,
    why,
    route: "keyboard",
    line,
  });
  if (status === "declined") return refuse(status, lines.declined);
  if (status === "stopped" || signal.aborted) return refuse("stopped", lines.stopped);
  const waitMs = status === "ok" ? WAIT_MS.keyboard : WAIT_MS.check;
  const find = (listed: readonly Dirent[]) => findExports(listed, name);
  const seen = await watch(clock, { dir, find, since, waitMs, signal });
  if (seen === "stopped") return refuse(seen, lines.stopped);
  if (seen === "timeout") return status === "ok" ? "not-seen" : status;
  return finish(seen, "keyboard", { ...folder, since });
}
