/**
 * NAME     training: the main window's channels for fine-tuning the on-device decoder
 * PURPOSE  A run needs both the setting and the environment variable.
 * SCOPE    Exports registerTrainingIpc. Development runs only.
 */
import type { TrainingRun } from "#bridge/types/speech.ts";
import type { ChannelRegistry, SenderCheck } from "#main/app/channel-registry.ts";
import { errorMessage } from "#main/shared/errors.ts";
import type { FineTuner } from "../on-device/fine-tuner.ts";
import {
  DEFAULT_SAMPLE_THRESHOLD,
  isTrainingArmed,
  type TrainingCollector,
} from "../on-device/training-collector.ts";

export function registerTrainingIpc(deps: {
  channels: Pick<ChannelRegistry, "handle">;
  fromTrustedFrame: SenderCheck;
  /** Its `enabled` follows the `collectTraining` setting. */
  collector: () => TrainingCollector;
  fineTuner: Pick<FineTuner, "checkPrerequisites" | "run">;
}): void {
  const { channels, fromTrustedFrame, collector, fineTuner } = deps;

  // Asks for the collector on each call instead of keeping one from registration. The setting and
  // the environment variable are reported apart, so the page can tell which of the two is holding
  // a run back.
  function status() {
    const current = collector();
    const samples = current.sampleCount();
    const threshold = DEFAULT_SAMPLE_THRESHOLD;
    return {
      enabled: current.enabled,
      envArmed: isTrainingArmed(),
      samples,
      threshold,
      ready: samples >= threshold,
    };
  }

  // A failure to delete comes back as a reason instead of a rejection, so the page can show it.
  function wipe() {
    try {
      collector().clearSamples();
      return { ok: true, samples: 0 };
    } catch (error) {
      return { ok: false, reason: errorMessage(error) };
    }
  }

  // The setting is tested first, so with both switches off the reason is "training-disabled". The
  // `ready` flag of the status is not tested here: the tuner applies its own minimum.
  async function run(): Promise<TrainingRun> {
    if (!collector().enabled) return { ok: false, reason: "training-disabled" };
    if (!isTrainingArmed()) return { ok: false, reason: "not-armed" };
    try {
      // Called without options, so the run uses the tuner's defaults and adds no public datasets.
      // A second run during the first rejects, and its message becomes the reason below.
      return { ok: true, ...(await fineTuner.run()) };
    } catch (error) {
      return { ok: false, reason: errorMessage(error) };
    }
  }

  const prerequisites = () =>
    fineTuner
      .checkPrerequisites()
      .catch(() => ({ ok: false, errors: ["prerequisite check failed"] }));

  channels.handle("training:status", fromTrustedFrame, status, null);
  channels.handle("training:wipe", fromTrustedFrame, wipe, { ok: false });
  channels.handle("training:prereqs", fromTrustedFrame, prerequisites, null);
  channels.handle("training:run", fromTrustedFrame, run);
}
