/**
 * NAME     prompt-input: names the skills of a turn for prompts that the gateway writes
 * PURPOSE  The gateway holds the built-in skills, so only the user's own travel with their text.
 * SCOPE    activeSkillsInput, appSkillInput
 */
import type { SkillSource } from "#bridge/types/skills.ts";
import type { AppContext, AppSkills, UserAppSkill } from "./apps/index.ts";
import { nameOf } from "./loader.ts";
import type { SkillRegistry } from "./registry.ts";

export type ActiveSkillInput = {
  slug: string;
  source: SkillSource;
  name?: string;
  body?: string;
};

export function activeSkillsInput(
  registry: Pick<SkillRegistry, "get" | "sourceOf">,
  slugs: readonly string[],
): ActiveSkillInput[] {
  return slugs.flatMap((slug) => {
    const record = registry.get(slug);
    if (!record) return [];
    const source = registry.sourceOf(record);
    if (source === "bundled") return { slug, source };
    return { slug, source, name: nameOf(record), body: record.body ?? "" };
  });
}

export type AppSkillInput = {
  /** The front app's identifier. */
  bundle: string;
  /** The front tab's address. */
  url: string;
  /** The user's own skill for this app or site. */
  user?: UserAppSkill;
};

export function appSkillInput(
  appSkills: Pick<AppSkills, "userAppSkillFor">,
  { bundle = "", url = "" }: Partial<AppContext>,
): AppSkillInput {
  const user = appSkills.userAppSkillFor({ bundle, url });
  return { bundle, url, ...(user && { user }) };
}
