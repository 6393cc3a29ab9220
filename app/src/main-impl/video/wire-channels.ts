/**
 * NAME     wire-channels: the main window's calls about video edits
 * PURPOSE  They are answered in every build, also where the feature itself is never loaded.
 */
import { registerEditingIpc } from "#main/editing/ipc/editing.ts";
import { registerStudioIpc } from "#main/editing/ipc/studio.ts";
import { parkedIpc } from "#main/editing/park.ts";
import { styleAsk } from "#main/jobs/gates/style-ask.ts";
import { registerJobsIpc } from "#main/jobs/ipc/jobs.ts";
import type { Core } from "../core/contract.ts";
import type { Needs } from "../wires.ts";

export const needs = ["routing"] as const;
export const optional = ["video"] as const;

export function wire(core: Core, features: Needs<typeof needs, typeof optional>): void {
  const { routing, video } = features;
  const { fromTrustedFrame, issuedPaths } = core;
  const channels = parkedIpc(core.channels, !video);
  registerEditingIpc({ channels, fromTrustedFrame, calls: video ?? null });
  registerJobsIpc({ channels, fromTrustedFrame, issuedPaths, calls: video?.jobs ?? null });
  registerStudioIpc({ channels, calls: video?.studio ?? null });
  if (video) return;
  routing.steps.contribute({
    learnStyle({ transcript, scene, turnId }) {
      if (!styleAsk(transcript)) return null;
      routing.toVideoTeam(transcript, { scene, turnId }); // tells that videos can't be edited
      return { route: "video-parked" };
    },
  });
}
