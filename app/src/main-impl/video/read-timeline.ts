/**
 * NAME     read-timeline: reads the timeline that the user changed in their own editor
 */
import { commandIn } from "#main/editing/operator-flows/index.ts";
import type { OperatorWiring } from "#main/editing/operator-wiring/index.ts";
import { createReadback, type Readback, type ReadOutcome } from "#main/editing/readback/index.ts";
import type { OfferWalkthrough } from "#main/editing/readback/walkthrough.ts";
import { createResolveReadback } from "#main/editing/resolve/readback.ts";
import { createLog } from "#main/shared/log.ts";
import type { EditorId } from "#main/shared/video-wire.ts";
import type { Agent } from "../agent/contract.ts";
import type { Core } from "../core/contract.ts";
import type { Catalogs } from "./catalogs.ts";
import { learnFromTimeline } from "./timeline-seen.ts";

const log = createLog("timeline");

export interface TimelineRequest {
  editor: EditorId;
  project: string;
  dir: string;
  signal: AbortSignal;
}

interface ReaderDeps {
  agent: Agent;
  catalogs: Catalogs;
  operator: Pick<OperatorWiring, "offerPlan">;
  /** Says a line that the user must not miss. */
  say: (line: string) => void;
}

/**
 * Turns the walkthrough into a single line. It reports "shown" as soon as the line is handed over,
 * and does not wait until the user has followed it.
 */
const walkthroughOf =
  (say: ReaderDeps["say"]): OfferWalkthrough =>
  async ({ line }) => {
    say(line);
    return { status: "shown" };
  };

/** Reads the user's export in Final Cut Pro or Premiere Pro. */
export function createExportReader(
  { clock, settings }: Core,
  { agent, catalogs, operator, say }: ReaderDeps,
): Readback {
  return createReadback({
    clock,
    offerWalkthrough: walkthroughOf(say),
    // Looked up at each call, so a switch of the setting counts without a new reader.
    agentMode: () => settings.getSettings().cua.enabled === true,
    async caps() {
      const answer = await agent.helper.caps();
      return answer.ok ? answer : null;
    },
    // Searches the catalog as it is at the time of the call for the menu command that exports XML,
    // not a copy taken at the start.
    command: async () => commandIn({ catalog: await catalogs.liveFinalCut() }, "ExportXML"),
    offerPlan: (plan, signal) => operator.offerPlan(plan, signal),
  });
}

/**
 * Chooses the way to read by editor: Resolve has a readback of its own, while Final Cut and
 * Premiere go through `read`, the export reader. Both ways can tell the user what to do through
 * the same `say`.
 */
export function createTimelineReader(
  core: Pick<Core, "clock" | "dataFolder">,
  {
    catalogs,
    say,
    read,
  }: Pick<ReaderDeps, "say"> & {
    catalogs: Parameters<typeof learnFromTimeline>[1];
    read: Readback;
  },
): (request: TimelineRequest) => Promise<ReadOutcome> {
  const offerWalkthrough = walkthroughOf(say);
  const readResolve = createResolveReadback({ clock: core.clock, offerWalkthrough });
  return async ({ editor, ...request }) => {
    if (editor === "resolve") return readResolve(request);
    // The editor is named for Premiere alone. A request for Final Cut carries no `editor`, which
    // leaves the readback at its default.
    const outcome = await read({ ...request, ...(editor === "premiere" && { editor }) });
    // A failed read has nothing to teach, and the templates concern Final Cut alone. The promise
    // is not awaited, so its errors must be caught here; they end in the log and leave the outcome
    // as it is.
    if (outcome.ok && editor === "finalcut")
      // The edit goes on meanwhile: looking for new templates takes seconds, and reading them a minute.
      learnFromTimeline(core, catalogs, outcome.fact).catch((error: unknown) =>
        log.warn("nothing was learned from a timeline:", error),
      );
    return outcome;
  };
}
