/**
 * NAME     conversation-contract: the hands-free voice conversation
 * PURPOSE  Other features can ask whether one is live. The page starts it, since it owns the microphone.
 * SCOPE    Types only; the `conversation` feature, implemented by `wire-conversation.ts`.
 */
import type { VoiceConversation } from "#main/moxel/talk/conversation/voice-conversation.ts";
import type { TtsTiming } from "#main/tts/timing.ts";

export interface Conversation extends Pick<VoiceConversation, "live"> {
  /** Times to first audio, of conversation replies and of the vendor's lines. */
  readonly timing: TtsTiming;
}
