/**
 * NAME     wire: speaking instead of typing, in any app
 * PURPOSE  the chord, the shortcut and the main window start and stop the same dictation
 * SCOPE    services.dictation, dictationChord and dictationLearner; the channels of the main window
 */
import { join } from "node:path";
import type { DictationLearner } from "#main/dictation/dictation-learner.ts";
import { registerDictationIpc } from "#main/dictation/ipc/dictation.ts";
import { registerDictationLearnerIpc } from "#main/dictation/ipc/dictation-learner.ts";
import { synthesize } from "#main/dictation/keys.ts";
import { PerfTelemetry } from "#main/dictation/perf-telemetry.ts";
import { openLearner } from "./learner-file.ts";
import { createDictation, type Dictation } from "./session.ts";
import { _tellRefusal } from "../answer/failure-telling.ts";
import { createDictationChord } from "../input/dictation-chord.ts";
import type { Root } from "../root.ts";
import type {} from "../input/wire.ts";

declare module "../state.ts" {
  interface Services {
    dictation: Dictation;
    /** Words that recognisers may expect. */
    dictationLearner: DictationLearner;
  }
}

const LEARNER_FILE = "dictation-learner.json";

export function onReady(root: Root): void {
  const { channels, fromTrustedFrame, services, dataFolder, clock, send } = root;
  const tellRefusal = (error: unknown): void => _tellRefusal(error, root);
  const perf = new PerfTelemetry();
  const kept = openLearner(join(dataFolder, LEARNER_FILE));
  const dictation = createDictation({ services, clock, send, synthesize, tellRefusal }, kept, perf);
  services.dictationLearner = kept.learner;
  services.dictation = dictation;
  services.dictationChord = createDictationChord(root, dictation);
  services.onShortcut?.("dictation", () =>
    dictation.dictating() ? dictation.stopDictation() : dictation.startDictation(),
  );
  registerDictationIpc({ channels, fromTrustedFrame, ...dictation, perf });
  registerDictationLearnerIpc({ channels, fromTrustedFrame, ...kept });
  root.onQuit("speech", () => dictation.stopDictation({ discard: true }));
}
