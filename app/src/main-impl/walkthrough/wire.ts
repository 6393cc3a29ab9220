/**
 * NAME     wire: sets up guided walkthroughs, their planner and their records
 * PURPOSE  A user who asks to be shown how is led through the task on their own screen.
 * SCOPE    The `walkthrough` feature. on-screen.ts wires what is drawn.
 * NOTES    Quitting ends every session.
 */
import { createSessionRegistry } from "#main/moxel/walkthrough/index.ts";
import { registerWalkthroughRecordsIpc } from "#main/moxel/ipc/walkthrough-records.ts";
import { PacingProfile } from "#main/moxel/walkthrough/pacing.ts";
import { logDebugLine } from "#main/shared/log.ts";
import type { Core } from "../core/contract.ts";
import { createParts } from "../core/parts.ts";
import { onAccountLeft } from "../account/account-left.ts";
import type { Needs } from "../wires.ts";
import type { Planning, Walkthrough, WalkthroughParts } from "./contract.ts";
import { armRecords } from "./arm-records.ts";
import { createMoxelAsk, noteRefusals } from "./ask.ts";
import { createHealingPlanner } from "./healing-planner.ts";
import { guideOnScreen } from "./on-screen.ts";

export const needs = ["answer", "knowledge", "tts", "talk"] as const;

export function wire(
  core: Core,
  { answer, knowledge, tts, talk }: Needs<typeof needs>,
): Walkthrough {
  const { settings, models, channels, fromTrustedFrame, clock, dataFolder: userDataPath } = core;
  const log = logDebugLine;
  const parts = createParts<WalkthroughParts>("walkthrough", {
    runTapeUp: () => false,
  });
  const registry = createSessionRegistry();
  let pacing: PacingProfile | null = null;
  const getPacingProfile = (): PacingProfile => {
    if (!pacing) {
      pacing = new PacingProfile({ userDataPath, clock });
      pacing.load(); // or the next save would overwrite the stored profile
    }
    return pacing;
  };
  const learnedSkills = () => parts.learnedSkills ?? null;
  const records = { clock, userDataPath, getPacingProfile, learnedSkills, log };

  const ask = createMoxelAsk({
    settings: () => settings.getSettings(),
    createProvider: models.createProvider,
    talkTurnId: () => core.questions.current()?.id ?? null,
    clock,
  });
  const routerModel = () => (models.routerModel.isEnabled() ? models.routerModel : null);
  const steps = noteRefusals(ask, core);
  const planStep = createHealingPlanner({ ask: steps.ask, routerModel, log });
  const sessions: Planning["sessions"] = {
    ...registry,
    enrol(session) {
      armRecords(session, records);
      registry.add(session);
    },
  };
  core.onQuit("walkthroughs", () => registry.endAll("app-quit"));
  registerWalkthroughRecordsIpc({
    ...registry,
    channels,
    fromTrustedFrame,
    userDataPath,
    getPacingProfile,
    listLearnedSkills: (folder) => learnedSkills()?.listLearnedSkills(folder) ?? [],
  });

  const planning = { sessions, planStep, moxelAsk: ask, parts };
  const onScreen = guideOnScreen(core, {
    ...planning,
    tellRefusal: steps.tellRefusal,
    answer,
    talk,
    speech: tts.speech,
    documentsFor(goal) {
      const { text, sources } = knowledge.material.excerptsFor(goal);
      return text ? { text, sources: sources.map((path) => ({ path })) } : null;
    },
    log,
  });
  onAccountLeft(core, () => {
    registry.endAll("account-changed");
    for (const workflow of onScreen.workflows.listWorkflows()) {
      onScreen.workflowTape.hide(workflow);
      onScreen.workflows.endWorkflow(workflow.id);
    }
    onScreen.spokenWalk.over(); // or the next account's questions would be asked as follow-ups to it
  });
  return { ...planning, ...onScreen };
}
