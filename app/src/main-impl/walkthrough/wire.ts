/**
 * NAME     wire: guided walkthroughs, their plans and their records
 * PURPOSE  whoever wants to be shown how is led through it on their own screen
 * SCOPE    services.walkthroughs, planStep and moxelAsk; the channels of the records. What stands on the screen is wired
 *          in walkthrough/on-screen.ts
 * NOTES    a quit ends every session
 */
import {
  type CompanionSession,
  createSessionRegistry,
  type PlanNext,
  type SessionRegistry,
} from "#main/moxel/walkthrough/index.ts";
import { registerWalkthroughRecordsIpc } from "#main/moxel/ipc/walkthrough-records.ts";
import { PacingProfile } from "#main/moxel/walkthrough/pacing.ts";
import type { Ask } from "#main/moxel/walkthrough/planner.ts";
import { isRealPackaged } from "#main/shared/build-policy.ts";
import type { Root } from "../root.ts";
import { armRecords, type LearnedSkills } from "./arm-records.ts";
import { createMoxelAsk } from "./ask.ts";
import { createHealingPlanner } from "./healing-planner.ts";
import { guideOnScreen } from "./on-screen.ts";
import type {} from "../models/wire.ts";
import type {} from "../settings/wire.ts";
import type {} from "../tts/wire.ts";

declare module "../state.ts" {
  interface Services {
    walkthroughs: SessionRegistry & {
      /** Lists the session, and keeps its pace, its log and what it taught. Before it starts. */
      enrol(session: CompanionSession): void;
    };
    /** A session's `planNext`. */
    planStep: PlanNext;
    /** One short question with a prompt of the gateway's. */
    moxelAsk: Ask;
    learnedSkills: LearnedSkills;
  }
}

export function onReady(root: Root): void {
  const { services, channels, fromTrustedFrame, clock, dataFolder: userDataPath } = root;
  const log = isRealPackaged() ? () => {} : (line: string) => console.log(line);
  const { settings, createProvider } = services;
  if (!settings || !createProvider) throw new Error("no settings, or no models");

  const registry = createSessionRegistry();
  let pacing: PacingProfile | null = null;
  const getPacingProfile = (): PacingProfile => {
    if (!pacing) {
      pacing = new PacingProfile({ userDataPath, clock });
      pacing.load(); // or the next save would wipe what it knows
    }
    return pacing;
  };
  const learnedSkills = () => services.learnedSkills ?? null;
  const records = { clock, userDataPath, getPacingProfile, learnedSkills, log };

  const ask = createMoxelAsk({
    settings: () => settings.getSettings(),
    createProvider,
    talkTurnId: () => services.talkTurnId?.() ?? null,
    clock,
  });
  const routerModel = () => (services.routerModel?.isEnabled() ? services.routerModel : null);
  services.moxelAsk = ask;
  services.planStep = createHealingPlanner({ ask, routerModel, log });
  services.walkthroughs = {
    ...registry,
    enrol(session) {
      armRecords(session, records);
      registry.add(session);
    },
  };
  root.onQuit("walkthroughs", () => registry.endAll("app-quit"));
  registerWalkthroughRecordsIpc({
    ...registry,
    channels,
    fromTrustedFrame,
    userDataPath,
    getPacingProfile,
    listLearnedSkills: (folder) => learnedSkills()?.listLearnedSkills(folder) ?? [],
  });

  const { overlays, scenes, axReader, walkthroughs, planStep, moxelAsk } = services;
  if (!overlays || !scenes || !axReader) throw new Error("no overlays, or no reader");
  guideOnScreen(root, { overlays, scenes, axReader, walkthroughs, planStep, moxelAsk, log });
}
