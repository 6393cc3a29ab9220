/**
 * NAME     contract: skills, which tell Moxel how to go about a task or an app
 * PURPOSE  Prompts of other features include the skills that apply.
 * SCOPE    Types only; the `skills` feature.
 */
import type { AppSkills } from "#main/skills/apps/index.ts";
import type { SkillRegistry } from "#main/skills/registry.ts";
import type { Parts } from "../core/parts.ts";

export interface Skills {
  readonly registry: SkillRegistry;
  /** Notes about the app or site in front. */
  readonly appSkills: AppSkills;
  /** The text of the skills that are switched on now, or "". */
  readonly activeSkillBlock: () => string;
  readonly parts: Parts<SkillsParts>;
}

export interface SkillsParts {
  /** Whether this build edits no videos. Guides then leave out what they say about it. */
  videoEditingParked: () => boolean;
}
