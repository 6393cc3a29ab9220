/**
 * NAME     wire-channels: the main window's calls about video edits
 * PURPOSE  They are answered in every build, also where the feature itself is never loaded.
 */
import { registerEditingIpc } from "#main/editing/ipc/editing.ts";
import { registerStudioIpc } from "#main/editing/ipc/studio.ts";
import { parkedIpc } from "#main/editing/park.ts";
import { styleAsk } from "#main/jobs/gates/style-ask.ts";
import { registerJobsIpc } from "#main/jobs/ipc/jobs.ts";
import { ROUTING_LINES } from "#main/moxel/routing/lines.ts";
import { noVideoStep } from "#main/moxel/routing/steps/no-video.ts";
import type { Core } from "../core/contract.ts";
import type { Needs } from "../wires.ts";

export const needs = ["knowledge", "routing", "talk"] as const;
/**
 * This one may be missing from `features`, so the code below has to work with `video` undefined.
 */
export const optional = ["video"] as const;

/**
 * Registers the three sets of calls in both cases, handing `null` as `calls` where `video` is
 * absent. What follows the early return is for that case alone: with the feature loaded, its own
 * wiring contributes the `video` step to routing.
 */
export function wire(core: Core, features: Needs<typeof needs, typeof optional>): void {
  const { knowledge, routing, talk, video } = features;
  const { fromTrustedFrame, issuedPaths, screen } = core;
  const channels = parkedIpc(core.channels, !video);
  registerEditingIpc({ channels, fromTrustedFrame, calls: video ?? null });
  registerJobsIpc({ channels, fromTrustedFrame, issuedPaths, calls: video?.jobs ?? null });
  registerStudioIpc({ channels, calls: video?.studio ?? null });
  if (video) return;
  const { noVideo } = ROUTING_LINES;
  const say = (line: string): void => talk.sayTurnLine(line, "en");
  const declineEdit = noVideoStep(say);
  routing.steps.contribute({
    video(turn) {
      // A request about style gets the fixed line and ends on its own route. Other turns go to
      // `declineEdit`, which speaks through the same `say`.
      if (!styleAsk(turn.question.words)) return declineEdit(turn);
      say(noVideo);
      return { route: "video-parked" };
    },
  });
  knowledge.parts.contribute({
    // The same fixed line, given as knowledge when the words ask for video work in the app last
    // seen.
    parkedVideo: (words) =>
      routing.parts.video.asks(words, screen.sceneReads.peek()?.app ?? "") ? noVideo : null,
  });
}
