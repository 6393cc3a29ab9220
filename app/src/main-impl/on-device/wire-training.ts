/**
 * NAME     wire-training: registers the fine-tuning channels
 * PURPOSE  A packaged build trains nothing, but can still wipe samples that a development run collected.
 * SCOPE    The `training` feature. The fine-tuner is loaded at its first use.
 */
import { isRealPackaged } from "#main/shared/build-policy.ts";
import { createLog } from "#main/shared/log.ts";
import { registerTrainingIpc } from "#main/speech/ipc/training.ts";
import type { FineTuner } from "#main/speech/on-device/fine-tuner.ts";
import { TrainingCollector } from "#main/speech/on-device/training-collector.ts";
import { devOnlyTrainingIpc } from "#main/tts/ipc/dev-training.ts";
import type { Core } from "../core/contract.ts";

const log = createLog("training");

export function wire(core: Core): void {
  const settings = () => core.settings.getSettings();
  let loading: Promise<FineTuner> | undefined;
  const fineTuner = () =>
    (loading ??= import("#main/speech/on-device/fine-tuner.ts").then(
      ({ FineTuner }) =>
        new FineTuner({
          trainingDir: settings().trainingDir,
          modelDir: settings().whisperModelDir,
          onStatus: (message) => core.send("notice", { message }),
          onProgress: (text) => log.info(text),
        }),
    ));

  registerTrainingIpc({
    channels: isRealPackaged() ? devOnlyTrainingIpc(core.channels) : core.channels,
    fromTrustedFrame: core.fromTrustedFrame,
    collector: () =>
      new TrainingCollector({ enabled: settings().collectTraining, dir: settings().trainingDir }),
    fineTuner: {
      checkPrerequisites: async () => (await fineTuner()).checkPrerequisites(),
      run: async () => (await fineTuner()).run(),
    },
  });
}
