/**
 * NAME     plan-account: what the agent's prompts carry about the user
 * PURPOSE  The gateway writes the prompt, and knows the user only from this record.
 * SCOPE    agentPlanAccount for plans; agentSkillsInput also for screen control's guide
 */
import type { PlanAccount, PlanObservation } from "#main/agents/cua/plans/plan-ask.ts";
import { attempt } from "#main/shared/errors.ts";
import {
  activeSkillsInput,
  type ActiveSkillInput,
  appSkillInput,
  type AppSkillInput,
} from "#main/skills/prompt-input.ts";
import type { Core } from "../core/contract.ts";
import type { Skills } from "../skills/contract.ts";

export function agentPlanAccount(
  { app, url }: PlanObservation,
  core: Pick<Core, "settings">,
  skills: Skills,
): PlanAccount {
  const { userName, resume, memoryProfile } = core.settings.getSettings();
  const front = app ? { bundle: app, url: url ?? "" } : null;
  return {
    profile: { userName, resume, memoryProfile },
    skills: { ...agentSkillsInput(core, skills, front) },
  };
}

interface AgentSkillsInput {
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
