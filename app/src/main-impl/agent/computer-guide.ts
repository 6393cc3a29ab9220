/**
 * NAME     computer-guide: what the user's skills say about the app that screen control works in
 * PURPOSE  The gateway holds the built-in guides, so only the user's own travel with their text.
 * SCOPE    computerGuide
 */
import { guideText } from "#main/agents/cua/computer-prompt/index.ts";
import { remember } from "#main/agents/cua/screen-control/said.ts";
import { attempt } from "#main/shared/errors.ts";
import type { Core } from "../core/contract.ts";
import type { Skills } from "../skills/contract.ts";
import { agentSkillsInput } from "./plan-account.ts";

/** Returns the guide's block, or an empty text. */
export function computerGuide(
  { bundle }: { bundle: string },
  core: Pick<Core, "settings">,
  skills: Skills,
): string {
  const front = { bundle, url: "" };
  const guide = attempt(() => skills.appSkills.pickAppSkill(front))?.body ?? "";
  const text = guideText(guide, skills.activeSkillBlock());
  return remember(text, { f: "guide", a: [{ skills: agentSkillsInput(core, skills, front) }] });
}
