/**
 * NAME     system-input: the account's half of a talk turn's data
 * PURPOSE  Built for every turn, so that an edited persona or setting reaches the next hold.
 * SCOPE    talkSystemInput. A piece that cannot be read is left out, and the call still goes.
 */
import { accountInput } from "#main/answer/prompt.ts";
import { turnCaptioned } from "#main/moxel/gates/caption-band.ts";
import type { Settings } from "#main/services/settings/types.ts";
import { attempt } from "#main/shared/errors.ts";
import type { UnknownRecord } from "#main/shared/values.ts";
import type { Knowledge } from "../knowledge/contract.ts";
import type { TalkParts } from "./contract.ts";

interface Sources extends Pick<TalkParts, "activeSkillsInput" | "appSkillInput"> {
  settings: Settings;
  knowledge: Pick<Knowledge, "context" | "material" | "parts">;
  /** Whether the turn will be heard. */
  spoken: boolean;
  /** The app in front during the hold. */
  front: { app?: string; url?: string } | null;
  /** Empty before the question is known. */
  question: string;
  /** The passages of files that were attached for this question. */
  attached: string;
}

export function talkSystemInput(sources: Sources): UnknownRecord {
  const { settings, knowledge, spoken, front, question, attached } = sources;
  const active = attempt(() => sources.activeSkillsInput(settings.activeSkills)) ?? [];
  const { app: bundle, url = "" } = front ?? {};
  const app = bundle && attempt(() => sources.appSkillInput({ bundle, url }));
  return {
    account: accountInput(settings, {
      knowledge: [attached, attempt(() => knowledge.material.forQuestion(question))]
        .filter(Boolean)
        .join("\n\n"),
      persona: attempt(() => knowledge.context.persona().text),
      meetingContext: attempt(knowledge.parts.getMeetingContext),
    }),
    captioned: turnCaptioned({ spoken }),
    acting: settings.cua.enabled === true,
    skills: { active, ...(app && { app }) },
  };
}
