/**
 * NAME     voice-video: builds the lane that edits a recording by voice alone
 * NOTES    Requests for an edit go to the editing lane, which shows its plan on a card. This lane gets the commands about
 *          an edit while the editing lane has none, so that "stop the edit" doesn't become a task in an app.
 */
import { dirname } from "node:path";
import { findEditorApp } from "#main/jobs/editor-app.ts";
import type { JobRunner } from "#main/jobs/runner/index.ts";
import type { RunnerDeps } from "#main/jobs/runner/types.ts";
import type { VideoOptionPicks } from "#main/moxel/routing/ixo-routes/index.ts";
import { createVoiceVideoLane, type VoiceVideoDeps } from "#main/jobs/voice-video/index.ts";
import type { Core } from "../core/contract.ts";
import type { JobFiles } from "./job-files.ts";

export type VoiceVideo = ReturnType<typeof createVoiceVideoLane>;

export function createVoiceVideo(
  { clock }: Pick<Core, "clock">,
  {
    jobs,
    jobFiles,
    backendNow,
    resultsFolder,
    decide,
    say,
  }: Pick<VoiceVideoDeps, "say"> & {
    decide: (words: string) => Promise<VideoOptionPicks | null>;
    jobs: JobRunner;
    jobFiles: Pick<JobFiles, "pickers" | "openResult">;
    backendNow: RunnerDeps["backendNow"];
    resultsFolder: () => string;
  },
): VoiceVideo {
  return createVoiceVideoLane({
    clock,
    say,
    jobs: {
      ready: () => !("reason" in backendNow()),
      pickRecording: (options) => jobFiles.pickers.onPickRecording(options),
      openResult: jobFiles.openResult,
      planVideo: jobs.planVideo,
      start: jobs.start,
      budgetAnswer: async (given) => jobs.budgetAnswer(given),
      stop: async (jobId) => jobs.stop(jobId),
      status: async (jobId) => jobs.status(jobId),
    },
    decideOptions: async (words) => (await decide(words))?.picks ?? null,
    resultFolder(file) {
      const dir = resultsFolder();
      return { dir, own: dir === dirname(file) };
    },
    editorApp: findEditorApp,
  });
}
