/**
 * NAME     system-input: the account's half of a question's data
 * PURPOSE  Built for every question, so that an edited persona, skill or setting applies to the next one.
 * SCOPE    userFacts, for every way of asking; talkSystemInput, which adds what only a talk turn tells. A piece that cannot
 *          be read is left out, and the call still goes.
 */
import { accountInput } from "#main/answer/prompt.ts";
import { turnCaptioned } from "#main/moxel/gates/caption-band.ts";
import type { UserFacts } from "#main/moxel/question/question.ts";
import type { Settings } from "#main/services/settings/types.ts";
import { attempt } from "#main/shared/errors.ts";
import type { UnknownRecord } from "#main/shared/values.ts";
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

/** `spoken`: whether the turn will be heard. */
export function talkSystemInput(
  { account, skills }: UserFacts,
  { settings, spoken }: Pick<Sources, "settings"> & { spoken: boolean },
): UnknownRecord {
  return {
    account,
    captioned: turnCaptioned({ spoken }),
    acting: settings.cua.enabled === true,
    skills,
  };
}
