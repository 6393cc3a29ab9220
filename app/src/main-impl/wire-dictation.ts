/**
 * NAME     wire-dictation: the main window's door to dictation
 * PURPOSE  a window starts and stops what the dictation chord does, sees how long each step takes, and what was learned
 * SCOPE    services.dictationPerf, into which every run records; services.dictationLearner, which every run asks and
 *          teaches; services.dictation, which does the dictating
 */
import { join } from "node:path";
import type { DictationLearner } from "#main/dictation/dictation-learner.ts";
import { registerDictationIpc } from "#main/dictation/ipc/dictation.ts";
import { registerDictationLearnerIpc } from "#main/dictation/ipc/dictation-learner.ts";
import { PerfTelemetry } from "#main/dictation/perf-telemetry.ts";
import { openLearner } from "./dictation/learner-file.ts";
import type { Root } from "./root.ts";

declare module "./state.ts" {
  interface Services {
    /** Absent while there is no recogniser: nothing starts. */
    dictation: {
      /** What it answers goes to the window as it is. */
      startDictation: () => Promise<unknown>;
      /** With `discard`, what is still being said is dropped. */
      stopDictation: (options?: { discard?: boolean }) => unknown;
    };
    dictationPerf: PerfTelemetry;
    dictationLearner: DictationLearner;
    /** After whatever changed the learner. */
    saveLearnerState: () => void;
  }
}

const LEARNER_FILE = "dictation-learner.json";

export function onReady({ channels, fromTrustedFrame, services, dataFolder }: Root): void {
  const perf = new PerfTelemetry();
  services.dictationPerf = perf;
  registerDictationIpc({
    channels,
    fromTrustedFrame,
    startDictation: () =>
      services.dictation?.startDictation() ?? { ok: false, reason: "unavailable" },
    stopDictation: () => services.dictation?.stopDictation(),
    perf,
  });

  const { learner, saveLearnerState } = openLearner(join(dataFolder, LEARNER_FILE));
  services.dictationLearner = learner;
  services.saveLearnerState = saveLearnerState;
  registerDictationLearnerIpc({ channels, fromTrustedFrame, learner, saveLearnerState });
}
