/**
 * NAME     wire: gives every turn the user's skills
 * PURPOSE  A skill that was just switched on applies to the next turn, without a restart.
 * SCOPE    The `skills` feature.
 */
import { join } from "node:path";
import { attempt } from "#main/shared/errors.ts";
import { systemName } from "#main/shared/system.ts";
import { createAppSkills } from "#main/skills/apps/index.ts";
import { registerSkillsIpc } from "#main/skills/ipc/skills.ts";
import { listLearnedSkills, saveLearnedSkill } from "#main/skills/learned.ts";
import { activeSkillsInput, appSkillInput } from "#main/skills/prompt-input.ts";
import { SkillRegistry } from "#main/skills/registry.ts";
import type { Core } from "../core/contract.ts";
import { createParts } from "../core/parts.ts";
import type { Needs } from "../wires.ts";
import type { Skills, SkillsParts } from "./contract.ts";

export const needs = ["talk", "walkthrough"] as const;

/**
 * One registry serves the prompts, the walkthrough and the IPC handlers, so a skill learned in a
 * walkthrough can reach the next prompt. `talk` and `walkthrough` are needed because their parts
 * are filled here.
 */
export function wire(core: Core, { talk, walkthrough }: Needs<typeof needs>): Skills {
  const { channels, fromTrustedFrame, clock, settings, dataFolder: userDataPath } = core;
  // Parked is the default, so guides leave video editing out unless another feature contributes a
  // different answer.
  const parts = createParts<SkillsParts>("skills", { videoEditingParked: () => true });
  const registry = new SkillRegistry({ userDataPath });
  const appSkills = createAppSkills({
    userFolder: join(userDataPath, "app-skills"),
    system: systemName,
    videoEditingParked: parts.videoEditingParked,
  });

  talk.parts.contribute({
    activeSkillsInput: (slugs) => activeSkillsInput(registry, slugs),
    appSkillInput: (front) => appSkillInput(appSkills, front),
  });
  walkthrough.parts.contribute({
    learnedSkills: {
      saveLearnedSkill(session, folder) {
        const path = saveLearnedSkill(session, folder, clock.now());
        // The reload lets the running registry pick up the skill just written. Without a path
        // there is nothing new to load.
        if (path) registry.reload();
        return path;
      },
      listLearnedSkills,
    },
  });
  registerSkillsIpc({
    channels,
    fromTrustedFrame,
    registry,
    appSkills,
    saveSettings: (patch) => settings.setSettings(patch),
    userDataPath,
  });
  return {
    registry,
    appSkills,
    // Settings are read on every call, so the text follows the skills that are switched on at that
    // moment. If reading or building it throws, the result is "" and the prompt goes on without
    // skills.
    activeSkillBlock: () =>
      attempt(() => registry.activeBlock(settings.getSettings().activeSkills)) ?? "",
    parts,
  };
}
