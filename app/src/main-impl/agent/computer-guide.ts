/**
 * NAME     computer-guide: what the user's skills say about the app that the agent works in
 * PURPOSE  The gateway holds the built-in guides, so only the user's own travel with their text.
 * SCOPE    agentSkillsInput for every prompt of the agent, and createComputerGuide for screen control
 */
import { guideText } from "#main/agents/cua/computer-prompt/index.ts";
import { remember } from "#main/agents/cua/screen-control/said.ts";
import { attempt } from "#main/shared/errors.ts";
import {
  activeSkillsInput,
  type ActiveSkillInput,
  appSkillInput,
  type AppSkillInput,
} from "#main/skills/prompt-input.ts";
import type { Core } from "../core/contract.ts";
import type { Skills } from "../skills/contract.ts";

export interface AgentSkillsInput {
  active: ActiveSkillInput[];
  app?: AppSkillInput;
}

/** `front`: the app that the agent works in, if it is known. */
export function agentSkillsInput(
  { settings }: Pick<Core, "settings">,
  { registry, appSkills }: Skills,
  front: { bundle: string; url: string } | null,
): AgentSkillsInput {
  const { activeSkills } = settings.getSettings();
  const app = front && attempt(() => appSkillInput(appSkills, front));
  return {
    active: attempt(() => activeSkillsInput(registry, activeSkills)) ?? [],
    ...(app && { app }),
  };
}

/** Returns the guide's block, or an empty text. */
export function createComputerGuide(
  core: Pick<Core, "settings">,
  skills: Skills,
): (target: { bundle: string }) => string {
  return ({ bundle }) => {
    const front = { bundle, url: "" };
    const guide = attempt(() => skills.appSkills.pickAppSkill(front))?.body ?? "";
    const text = guideText(guide, skills.activeSkillBlock());
    return remember(text, { f: "guide", a: [{ skills: agentSkillsInput(core, skills, front) }] });
  };
}
