/**
 * NAME     fine-tuning: the Developer page's rows that train the on-device voice model
 * PURPOSE  One line says how many samples there are and what still prevents training.
 * SCOPE    bindTraining, refreshTrainingStatus. Development builds only.
 */
import type { TrainingPrerequisites, TrainingStatus } from "#bridge/types/speech.ts";
import { createLog, noAnswerIn } from "#page/lib/common/log.ts";
import { byId } from "../elements.ts";

const noAnswer = noAnswerIn(createLog("training"));

const say = (text: string) => (byId("training-status").textContent = text);

export function bindTraining(): void {
  const { ov } = window;
  byId("training-run").addEventListener("click", () => void train());
  byId("training-wipe").addEventListener(
    "click",
    () => void ov.trainingWipe().finally(refreshTrainingStatus),
  );
}

export async function refreshTrainingStatus(): Promise<void> {
  const { ov } = window;
  const status = await ov.trainingStatus().catch(noAnswer);
  byId("training").hidden = !status;
  if (!status) return;
  say(statusLine(status));
  say(statusLine(status, await ov.trainingPrereqs().catch(noAnswer)));
}

function statusLine(
  { samples, threshold, enabled, envArmed, ready }: TrainingStatus,
  prerequisites?: TrainingPrerequisites | null,
): string {
  const armed = envArmed ? "collecting" : "needs QRX_ENABLE_TRAINING_COLLECTION=1";
  return [
    `${samples}/${threshold} samples`,
    enabled ? armed : "collection off",
    ready && "ready to train",
    prerequisites?.ok === false && prerequisites.errors[0],
  ]
    .filter(Boolean)
    .join(" · ");
}

async function train(): Promise<void> {
  say("Training…");
  const result = await window.ov.trainingRun().catch(noAnswer);
  if (result?.ok) say("Training complete.");
  else say(`Training not started: ${result ? result.reason || "unknown" : "failed"}`);
}
