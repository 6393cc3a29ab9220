/**
 * NAME     conversation-ask: the model call of a conversational turn
 * PURPOSE  The gateway writes the prompt from the words, the reply language and the earlier turns.
 * SCOPE    createConversationAsk
 */
import type { ProviderHandle } from "#main/providers/index.ts";
import type { TurnResult } from "#main/speech/stt-session.ts";
import type { ReplyLanguage } from "../talk-mode/types.ts";
import type { ConversationAsk } from "./session.ts";

const MAX_TOKENS = 400;

interface Deps {
  /** Called for every turn, so that changed settings apply at once. */
  provider: () => Pick<ProviderHandle, "stream">;
  replyLanguage: (meta?: TurnResult) => ReplyLanguage;
}

export function createConversationAsk({ provider, replyLanguage }: Deps): ConversationAsk {
  return function conversationAsk({ text, turnId, history, signal, onDelta, meta }) {
    const reply = replyLanguage(meta);
    return provider().stream({
      prompt: {
        id: "talk.conversation",
        input: { words: text, ...(reply.language && { replyLanguage: reply }) },
        history: history.map((line) => ({ role: line.role, content: line.text })),
      },
      feature: "moxel",
      meterFeature: "conversation",
      turnId,
      maxTokens: MAX_TOKENS,
      effort: "medium", // with less, the model does not think and gets arithmetic wrong
      signal,
      onToken: onDelta,
    });
  };
}
