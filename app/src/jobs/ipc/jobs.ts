/**
 * NAME     jobs: the main window's way to its video jobs
 * PURPOSE  A page plans and opens only what the user handed over, and starts nothing without a price.
 * SCOPE    registerJobsIpc, once, with a registry from `parkedIpc`
 */
import type { ChannelRegistry, SenderCheck } from "#main/app/channel-registry.ts";
import type { IssuedPaths } from "#main/services/security/issued-paths.ts";
import { createLog } from "#main/shared/log.ts";
import { errorMessage } from "#main/shared/errors.ts";
import { toText } from "#main/shared/values.ts";
import type { JobRunner } from "../runner/index.ts";
import type { OpenResult } from "../runner/open-result.ts";
import type { Pickers } from "../runner/pickers.ts";
import type { createStyleLearner } from "../runner/styles/learn-style.ts";
import { onStyles, onRemoveStyle } from "../runner/styles/saved-styles.ts";
import { refused } from "../runner/types.ts";
import { budgetAnswerOf, confirmAnswerOf, resumeOf, startOf } from "./page-calls.ts";
import type { RecordStore } from "../store/file-store.ts";

const log = createLog("jobs");

/**
 * What the channels below may reach. Each `Pick` names the methods in use, so a new channel that
 * needs another one has to add it here.
 */
export interface JobCalls {
  runner: Pick<
    JobRunner,
    "planForWindow" | "start" | "resume" | "stop" | "budgetAnswer" | "confirmAnswer" | "status"
  >;
  pickers: Pick<Pickers, "onPickRecording" | "onPickFolder" | "onPickMusic" | "onPickCameras">;
  openResult: OpenResult;
  learnStyle: ReturnType<typeof createStyleLearner>;
  styles: RecordStore;
}

/**
 * Registers every channel even when `calls` is null, so a page that asks while the feature is off
 * gets a refusal as its answer. `calls` is read from `deps` once, and replacing it there later
 * doesn't reach the handlers.
 */
export function registerJobsIpc(deps: {
  channels: ChannelRegistry;
  fromTrustedFrame: SenderCheck;
  issuedPaths: Pick<IssuedPaths, "has">;
  /** Null while the feature is off. */
  calls: JobCalls | null;
}): void {
  const { channels, fromTrustedFrame, issuedPaths, calls } = deps;

  // Puts the same frame around each channel: the sender check goes to the registry, and a failure
  // becomes a refusal that the page can show. The channel's type lets through names that begin
  // with `jobs:` and that the registry knows.
  const handle = (
    channel: Parameters<ChannelRegistry["handle"]>[0] & `jobs:${string}`,
    answer: (calls: JobCalls, given: unknown) => unknown,
  ) =>
    channels.handle(channel, fromTrustedFrame, async (_event, given) => {
      if (!calls) return refused("unavailable");
      try {
        // The `await` is needed inside the `try`. Without it, a promise that rejects later would
        // get past the `catch`, unlogged, and reach the page as an error.
        return await answer(calls, given);
      } catch (error) {
        log.warn(`${channel} failed:`, error);
        return refused(errorMessage(error));
      }
    });

  // The params go on as the page sent them, along with the `has` of `issuedPaths`, by which the
  // runner can ask whether a path was issued.
  handle("jobs:plan-video", ({ runner }, params) => runner.planForWindow(params, issuedPaths));
  handle("jobs:start", ({ runner }, given) => {
    // When `startOf` makes nothing of the message, the runner isn't called. The refusal is
    // returned, not thrown, so it leaves no warning in the log.
    const start = startOf(given);
    return start ? runner.start(start) : refused("the plan needs your approval");
  });
  handle("jobs:resume", ({ runner }, given) => {
    const resume = resumeOf(given);
    return resume ? runner.resume(resume) : refused("resuming needs your click");
  });
  // The page can send anything as the id, so `toText` comes before the runner.
  handle("jobs:stop", ({ runner }, jobId) => runner.stop(toText(jobId)));
  handle("jobs:budget-answer", ({ runner }, given) => runner.budgetAnswer(budgetAnswerOf(given)));
  handle("jobs:status", ({ runner }, jobId) => runner.status(toText(jobId)));
  handle("jobs:confirm-answer", ({ runner }, given) =>
    runner.confirmAnswer(confirmAnswerOf(given)),
  );
  handle("jobs:open-result", ({ openResult }, given) => openResult(given));
  // The four pickers take nothing from the page, so what it sends along can't change which panel
  // opens or what it offers.
  handle("jobs:pick-recording", ({ pickers }) => pickers.onPickRecording());
  handle("jobs:pick-folder", ({ pickers }) => pickers.onPickFolder());
  handle("jobs:pick-music", ({ pickers }) => pickers.onPickMusic());
  handle("jobs:pick-cameras", ({ pickers }) => pickers.onPickCameras());
  handle("jobs:styles", ({ styles }) => onStyles(styles));
  handle("jobs:learn-style", ({ learnStyle }, given) => learnStyle(given));
  // Works on the same store that `jobs:styles` lists from. The id goes on unconverted, unlike a
  // job's id, so `onRemoveStyle` has to take an unknown value.
  handle("jobs:remove-style", ({ styles }, id) => onRemoveStyle(styles, id));
}
