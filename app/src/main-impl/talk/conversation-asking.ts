/**
 * NAME     conversation-asking: what a hands-free question is asked with
 * PURPOSE  It knows as much of the user as one that is typed, or asked with held keys.
 * SCOPE    createAsking and replyLanguage, for wire-conversation.ts
 */
import { createConversationAsk } from "#main/moxel/talk/conversation/conversation-ask.ts";
import { turnReplyLanguage } from "#main/moxel/talk/reply-language.ts";
import { withTimeout } from "#main/shared/async.ts";
import type { TurnResult } from "#main/speech/stt-session.ts";
import type { Core } from "../core/contract.ts";
import { workOf } from "../screen/work.ts";
import type { Needs } from "../wires.ts";

type Features = Needs<["answer", "stt", "talk"]>;

/** The skill for the app in front is left out if the app takes longer to read. */
const FRONT_WAIT_MS = 300;

export function replyLanguage({ settings }: Core, stt: Features["stt"], meta?: TurnResult) {
  return turnReplyLanguage({
    pin: settings.getSettings().moxelLanguage,
    heard: meta && stt.spokenLanguage.turnLanguage(meta),
  });
}

export function createAsking(core: Core, { answer, stt, talk }: Features) {
  const { clock, models, questions, screen, settings } = core;
  return createConversationAsk({
    questions,
    replyLanguage: (meta) => replyLanguage(core, stt, meta),
    provider: () => models.createProvider(settings.getSettings()),
    work: () => workOf(core, { scene: screen.sceneReads.read() }),
    questionEnded: answer.parts.questionEnded,
    async userFacts(question) {
      const { work } = question;
      const front = work && (await withTimeout(clock, FRONT_WAIT_MS, work.scene));
      return talk.userFacts(question, front);
    },
  });
}
