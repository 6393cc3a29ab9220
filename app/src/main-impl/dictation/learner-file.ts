/**
 * NAME     learner-file: what dictation has learned, kept on disk
 * PURPOSE  learned words and snippets outlive a restart, however the app ended
 * SCOPE    openLearner, called once by wire-dictation
 * NOTES    the file belongs to the computer, not to an account
 */
import { existsSync, readFileSync, renameSync } from "node:fs";
import { DictationLearner } from "#main/dictation/dictation-learner.ts";
import { attempt } from "#main/shared/attempt.ts";
import { messageOf } from "#main/shared/message-of.ts";
import { parseRecord } from "#main/shared/record.ts";
import { writeFileWhole } from "#main/shared/write-file.ts";

export interface KeptLearner {
  learner: DictationLearner;
  /** After every change. */
  saveLearnerState: () => void;
}

export function openLearner(file: string, now: () => number = Date.now): KeptLearner {
  const learner = new DictationLearner();
  if (existsSync(file)) {
    const record = attempt(() => parseRecord(readFileSync(file, "utf8")));
    if (record) learner.loadJSON(record);
    else attempt(() => renameSync(file, `${file}.corrupt-${now()}`));
  }
  return {
    learner,
    saveLearnerState() {
      try {
        writeFileWhole(file, JSON.stringify(learner));
      } catch (error) {
        console.error(`[dictation] what was learned could not be saved: ${messageOf(error)}`);
      }
    },
  };
}
