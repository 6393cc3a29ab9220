/**
 * NAME     user-facts: what the gateway is told about the user with a question
 * PURPOSE  Built for every question, so that an edited persona, skill or setting applies to the next one.
 * SCOPE    userFacts, for every way of asking. A piece that cannot be read is left out, and the call still goes.
 */
import { accountInput } from "#main/answer/prompt.ts";
import type { UserFacts } from "#main/moxel/question/question.ts";
import type { Settings } from "#main/services/settings/types.ts";
import { attempt } from "#main/shared/errors.ts";
import type { Knowledge } from "../knowledge/contract.ts";
import type { About, TalkParts } from "./contract.ts";

interface Sources extends Pick<TalkParts, "activeSkillsInput" | "appSkillInput">, About {
  settings: Settings;
  knowledge: Pick<Knowledge, "context" | "parts">;
}

export function userFacts(sources: Sources): UserFacts {
  const { settings, knowledge, front, documents } = sources;
  const active = attempt(() => sources.activeSkillsInput(settings.activeSkills)) ?? [];
  const { app: bundle, url = "" } = front ?? {};
  const app = bundle && attempt(() => sources.appSkillInput({ bundle, url }));
  return {
    account: accountInput(settings, {
      knowledge: documents,
      persona: attempt(() => knowledge.context.persona().text),
      meetingContext: attempt(knowledge.parts.getMeetingContext),
    }),
    skills: { active, ...(app && { app }) },
  };
}
