/**
 * NAME     arm-records: records each walkthrough
 * PURPOSE  Keeps the user's pace, a log of the steps, and a skill if the walkthrough was completed.
 * SCOPE    Exports armRecords.
 */
import type { CompanionSession } from "#main/moxel/walkthrough/index.ts";
import type { PacingProfile } from "#main/moxel/walkthrough/pacing.ts";
import { ReplayLog } from "#main/moxel/walkthrough/replay.ts";
import type { Clock } from "#main/shared/clock.ts";
import { errorMessage } from "#main/shared/errors.ts";

/** Stores completed walkthroughs as skills. */
export interface LearnedSkills {
  /** Returns the skill's path, or null if it was not saved. */
  saveLearnedSkill(session: CompanionSession, userDataPath: string): string | null;
  listLearnedSkills(userDataPath: string): readonly { slug: string; path: string }[];
}

export interface RecordDeps {
  clock: Pick<Clock, "now">;
  userDataPath: string;
  getPacingProfile: () => PacingProfile;
  learnedSkills: () => LearnedSkills | null;
  log: (line: string) => void;
}

/** Call before the session starts. */
export function armRecords(session: CompanionSession, deps: RecordDeps): void {
  _armSkillCuration(session, deps);
  _armReplayLog(session, deps);
  _armPacing(session, deps);
}

/**
 * Measures a step as the gap between two "advance" events. The first gap runs from the moment of
 * arming, so arming long before the start would make the first step look slow.
 */
function _armPacing(
  session: CompanionSession,
  { clock, getPacingProfile }: Pick<RecordDeps, "clock" | "getPacingProfile">,
): void {
  const profile = getPacingProfile();
  const app = (): string => session.lastObservation?.app ?? "";
  let last = clock.now();
  session.on("advance", () => {
    const now = clock.now();
    profile.recordStepCompletion(now - last, app());
    last = now;
  });
  session.once("end", () => {
    const { goal, stepsCompleted: steps } = session;
    const [first, final] = [steps[0], steps.at(-1)];
    // An average needs two completed steps. With one, `first` and `final` are the same entry and
    // the division below would be by zero. This return also skips `save()`, so the step times of
    // such a short session are not saved from here.
    if (!first || !final || first === final) return;
    // Steps completed at 1,000, 4,000 and 8,000 ms span 7,000 ms over two gaps, which gives 3,500.
    // The time before the first completion is not counted.
    const avgStepMs = Math.round((final.at - first.at) / (steps.length - 1));
    profile.recordSession({ goal, app: app(), stepCount: steps.length, avgStepMs });
    profile.save();
  });
}

function _armReplayLog(
  session: CompanionSession,
  { clock, log }: Pick<RecordDeps, "clock" | "log">,
): void {
  const replay = new ReplayLog(clock);
  replay.init(session.id, session.goal);
  session.replayLog = replay;
  session.on("advance", ({ scene, index }) => {
    const observationHash = session.lastObservation?.hash ?? null;
    replay.record({ stepIndex: index, action: "advance", scene, observationHash });
  });
  session.on("restate", ({ scene }) => {
    // A restated step is not completed yet, so its index is the number of completed ones: 2 after
    // two steps.
    replay.record({ stepIndex: session.stepsCompleted.length, action: "restate", scene });
  });
  session.once("end", () => {
    if (replay.length > 0) log(`[replay] session ${session.id} recorded ${replay.length} entries`);
  });
}

function _armSkillCuration(
  session: CompanionSession,
  { userDataPath, learnedSkills, log }: Pick<RecordDeps, "userDataPath" | "learnedSkills" | "log">,
): void {
  // Decides only at the end, when the reason and the number of steps are known. Quitting the app
  // or stopping by voice saves nothing, nor do fewer than two steps.
  session.once("end", ({ reason }) => {
    const wasCutShort = reason === "app-quit" || reason === "voice-stop";
    if (wasCutShort || session.stepsCompleted.length < 2) return;
    try {
      // The store is looked up at this point, not when arming. If there is none, or it returns
      // null, nothing is logged. An exception is logged and goes no further than this listener.
      const path = learnedSkills()?.saveLearnedSkill(session, userDataPath);
      if (path) log(`[skill-curate] saved: ${path}`);
    } catch (error) {
      log(`[skill-curate] save failed: ${errorMessage(error)}`);
    }
  });
}
