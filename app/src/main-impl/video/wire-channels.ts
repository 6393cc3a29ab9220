/**
 * NAME     wire-channels: the main window's calls about video edits
 * PURPOSE  They are answered in every build, also where the feature itself is never loaded.
 */
import { registerEditingIpc } from "#main/editing/ipc/editing.ts";
import { parkedIpc } from "#main/editing/park.ts";
import type { Core } from "../core/contract.ts";
import type { Needs } from "../wires.ts";

export const needs = [] as const;
export const optional = ["video"] as const;

export function wire(core: Core, { video }: Needs<typeof needs, typeof optional>): void {
  const { fromTrustedFrame } = core;
  const channels = parkedIpc(core.channels, !video);
  registerEditingIpc({ channels, fromTrustedFrame, calls: video ?? null });
  channels.handle("jobs:status", fromTrustedFrame, (_event, jobId) =>
    video ? video.jobs.status(jobId) : { ok: false, error: "unavailable" },
  );
}
