/**
 * NAME     delivery: how a finished edit gets into DaVinci Resolve
 * PURPOSE  An edit that can't go in is refused in words, before anything is offered.
 * SCOPE    planDelivery. Pure: it opens, presses and scripts nothing.
 */
import { dirname, isAbsolute, resolve } from "node:path/posix";
import type { EditorCatalog } from "#main/editing/catalog/record/index.ts";
import { resolveStatus } from "#main/editing/catalog/resolve/status.ts";
import { liveCommand } from "#main/editing/operator-flows/reach.ts";
import { isRecord } from "#main/shared/values.ts";
import { nameTakenLine, timelineName } from "./names.ts";

/** The walkthroughs of the app's own guide to Resolve. */
export const FLOWS = { import: "Flow D", render: "Flow E" } as const;

export type TimelineFormat = "fcpxml" | "fcp7xml";
export interface DeliveryRequest {
  catalog: EditorCatalog | null;
  /** The edit's folder. */
  dir: unknown;
  /** What the job wrote. */
  files: readonly string[];
  timeline: unknown;
  /** The edit plays a separate recording, which only FCPXML carries. */
  companion?: boolean;
  /** The last check of this edit's render. */
  previous?: { status: string; why: string | null; format: string | null } | null;
  /** The user lets Moxel work in other apps. */
  agent: boolean;
  /** The timelines that the open project has, where they are known. */
  existing?: readonly string[];
}
export type DeliveryPlan =
  | {
      ok: true;
      format: TimelineFormat;
      file: string;
      timeline: string;
      route: "operator" | "walkthrough";
      recipe: "resolve.import-timeline" | null;
      flow: typeof FLOWS.import;
      verify: "render";
      renderFlow: typeof FLOWS.render;
    }
  | { ok: false; why: string; line: string; flow?: typeof FLOWS.import };

export function planDelivery(request: DeliveryRequest): DeliveryPlan {
  const { catalog, dir, files, companion = false, previous, agent, existing = [] } = request;
  const refuse = (why: string, line: string): DeliveryPlan => ({ ok: false, why, line });
  const status = resolveStatus(catalog);
  if (!status.installed) {
    return refuse(status.why === "lookup-failed" ? "unchecked" : "not-installed", status.line);
  }
  if (typeof dir !== "string" || !isAbsolute(dir)) {
    return refuse("no-folder", "I couldn't find the edit's folder.");
  }
  const timeline = timelineName(request.timeline);
  if (timeline === null) {
    return refuse("no-timeline", "The edit has no timeline name I can use.");
  }
  if (existing.some((name) => name.normalize("NFC").trim() === timeline)) {
    return refuse("name-taken", nameTakenLine(timeline));
  }
  const own = files.filter((file) => dirname(resolve(file)) === resolve(dir));
  const fcpxml = own.find((file) => /\.fcpxml$/i.test(file));
  const fcp7xml = own.find((file) => /\.xml$/i.test(file));
  const isSoundLost =
    previous?.status === "failed" && previous.why === "no-sound" && previous.format === "fcpxml";
  if (isSoundLost && companion) {
    return {
      ...refuse(
        "sound-lost",
        "Resolve brought the edit in without the separate recording's sound, and the other format cannot carry it; add that sound by hand.",
      ),
      flow: FLOWS.import,
    };
  }
  if (isSoundLost && !fcp7xml) {
    return {
      ...refuse(
        "no-fcp7xml",
        "Resolve brought the edit in without its sound, and there is no FCP7 XML version of it to try.",
      ),
      flow: FLOWS.import,
    };
  }
  const format: TimelineFormat = fcpxml && !isSoundLost ? "fcpxml" : "fcp7xml";
  const file = format === "fcpxml" ? fcpxml : companion ? undefined : fcp7xml;
  if (!file)
    return refuse("no-project", "There is no project file for Resolve in the edit's folder.");
  const isReached = agent && isImportSeen(catalog);
  return {
    ok: true,
    format,
    file,
    timeline,
    route: isReached ? "operator" : "walkthrough",
    recipe: isReached ? "resolve.import-timeline" : null,
    flow: FLOWS.import,
    verify: "render",
    renderFlow: FLOWS.render,
  };
}

function isImportSeen(catalog: EditorCatalog | null): boolean {
  const command = catalog?.commands?.find((one) => isRecord(one) && one.id === "ImportTimeline");
  return Boolean(liveCommand(command)?.keys);
}
