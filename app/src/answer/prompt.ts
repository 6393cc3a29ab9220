/**
 * NAME     prompt: builds the prompt data that a typed lane sends to the gateway
 * PURPOSE  The app sends only data; the gateway supplies the prompt text.
 * SCOPE    answerPrompt and accountInput, for the typed answers, spoken turns, the Notetaker's lanes and the warm-up
 */
import type { AccountProfile } from "#bridge/types/settings.ts";
import type { UserFacts } from "#main/moxel/question/question.ts";
import type { GatewayPrompt } from "#main/providers/types.ts";
import type { Settings } from "#main/services/settings/types.ts";
import { profileName } from "#page/lib/settings/settings-nav/account.ts";
import { FEATURES, TRANSCRIPT_TURNS, type AnswerFeature } from "./features.ts";

export type AccountSettings = Pick<
  Settings,
  | "userName"
  | "account"
  | "resume"
  | "jobDescription"
  | "memoryProfile"
  | "memoryVolatile"
  | "plainCode"
>;

/** Account data included in every prompt. Missing texts are empty. */
export interface AccountMaterial {
  /** Empty when it is sent as excerpts instead. */
  knowledge?: string | null | undefined;
  persona?: string | null | undefined;
  meetingContext?: string | null | undefined;
}

export interface PromptMaterial extends Omit<AccountMaterial, "knowledge"> {
  /** The plan that a typed lesson follows. */
  lessonPlan?: string | null | undefined;
  /** True if Moxel may act in the user's apps. */
  acting?: boolean;
}

export interface PromptTurn {
  settings: Partial<AccountSettings>;
  /** What every question tells about the user. The Notetaker's lanes tell less. */
  user?: UserFacts | null;
  knowledgeText?: string | null;
  /** The current conversation. */
  transcript?: { format(turns?: number): string } | null;
  namedTranscript?: string | null;
  userText?: string;
  context?: string;
  /** Content read from a folder that the user named. */
  folder?: Readonly<Record<string, unknown>> | null;

  /** For the Notetaker's lanes. */
  conversation?: string | null;
  meeting?: unknown;
  urgent?: boolean;
  ask?: string | null;
}

export function accountInput(settings: Partial<AccountSettings>, material: AccountMaterial) {
  return {
    knowledge: text(material.knowledge),
    persona: {
      text: text(material.persona),
      userName: text(settings.userName) || profileName(settings),
    },
    meetingContext: text(material.meetingContext),
    background: {
      resume: text(settings.resume),
      jobDescription: text(settings.jobDescription) || jobOf(settings.account),
      memoryProfile: text(settings.memoryProfile),
      memoryVolatile: text(settings.memoryVolatile),
    },
    plainCode: !!settings.plainCode,
  };
}

export function answerPrompt(
  feature: string,
  turn: PromptTurn,
  material: PromptMaterial = {},
): GatewayPrompt {
  if (!isAnswerFeature(feature)) {
    throw new Error(`answerPrompt: no gateway prompt for ${feature}`);
  }
  const id = `answer.${feature}` as const;
  const account =
    turn.user?.account ??
    accountInput(turn.settings, { ...material, knowledge: turn.knowledgeText });
  const recent = (): string => turn.transcript?.format(TRANSCRIPT_TURNS[feature]) ?? "";
  const context = text(turn.context);
  if (feature === "cue" || feature === "brief") {
    const transcript = turn.conversation ?? recent();
    const about = feature === "cue" ? { urgent: turn.urgent === true } : { ask: turn.ask ?? "" };
    return { id, input: { account, transcript, meeting: turn.meeting ?? "", ...about, context } };
  }
  const { lessonPlan, acting } = feature === "moxel" ? material : {};
  return {
    id,
    input: {
      account,
      ...(turn.user && { skills: turn.user.skills }),
      request: text(turn.userText),
      transcript: turn.namedTranscript ?? recent(),
      context,
      ...(turn.folder && { folder: turn.folder }),
      ...(lessonPlan && { lessonPlan }),
      ...(acting === true && { acting }),
    },
  };
}

const isAnswerFeature = (feature: string): feature is AnswerFeature => FEATURES.has(feature);

/** From the profile, in the form "Editor, Keller & Sons". */
const jobOf = ({ role, company }: AccountProfile = {}): string =>
  [role?.trim(), company?.trim()].filter(Boolean).join(", ");

const text = (value: unknown): string => (typeof value === "string" ? value : "");
