/**
 * NAME     conversation-contract: the hands-free voice conversation
 * PURPOSE  Other features can ask whether one is live. The page starts it, since it owns the microphone.
 * SCOPE    Types only; the `conversation` feature, implemented by `wire-conversation.ts`.
 */
import type { VoiceConversation } from "#main/moxel/talk/conversation/voice-conversation.ts";

export type Conversation = Pick<VoiceConversation, "live">;
