/**
 * NAME     voice: channels of the hands-free conversation
 * PURPOSE  The main window owns the microphone and the controls; the main process owns the conversation.
 * SCOPE    registerVoiceIpc
 */
import type { VoiceAnswer } from "#bridge/types/speech.ts";
import type { ChannelRegistry, SenderCheck } from "#main/app/channel-registry.ts";
import { errorMessage } from "#main/shared/errors.ts";
import type { ConversationSession } from "../talk/conversation/session.ts";
import type { VoiceConversation } from "../talk/conversation/voice-conversation.ts";
import { field, refused } from "./requests.ts";

/** One frame is 2560 characters. The cap keeps a runaway page from flooding the socket. */
const MAX_FRAME_CHARS = 65_536;

/**
 * The conversation outlasts its sessions: live() gives the current session, or nothing between two
 * of them.
 */
interface Deps {
  channels: ChannelRegistry;
  fromTrustedFrame: SenderCheck;
  conversation: VoiceConversation;
}

export function registerVoiceIpc({ channels, fromTrustedFrame, conversation }: Deps): void {
  // Runs act on the live session and turns each outcome into an answer. The catch covers only what
  // act throws before it returns, so an act that started asynchronous work would need its own
  // handling.
  function withSession(
    failure: string,
    act: (session: ConversationSession) => VoiceAnswer | void,
  ): VoiceAnswer {
    // Looked up for every request, since the session may have ended after the page's last one.
    const session = conversation.live();
    if (!session) return refused("no-session");
    try {
      // A refusal returned by act passes through unchanged; returning nothing counts as success.
      return act(session) ?? { ok: true };
    } catch (error) {
      return { ...refused(failure), detail: errorMessage(error) };
    }
  }

  // Starting does not go through withSession, because no session need be live yet.
  channels.handle("voice:start", fromTrustedFrame, () => conversation.start());

  channels.handle("voice:send-text", fromTrustedFrame, (_event, asked) =>
    withSession("send-failed", (session) => session.sendText(field(asked, "text"))),
  );

  channels.handle("voice:send-audio", fromTrustedFrame, (_event, asked) =>
    withSession("send-failed", (session) => {
      const b64 = field(asked, "b64");
      // field gives an empty string for a missing or non-string value, so those are refused here
      // too.
      if (!b64) return refused("no-audio");
      // The cap counts base64 characters, not bytes: 65,536 pass and 65,537 are refused before the
      // session sees them.
      return b64.length > MAX_FRAME_CHARS ? refused("oversize") : session.sendAudio(b64);
    }),
  );

  channels.handle("voice:cancel", fromTrustedFrame, () =>
    withSession("cancel-failed", (session) => session.cancelResponse()),
  );

  // Ending twice is no failure: without a session the answer is still ok, and only the reason
  // tells the difference.
  channels.handle("voice:end", fromTrustedFrame, () =>
    conversation.endVoiceSession(null) ? { ok: true } : { ok: true, reason: "no-session" },
  );

  channels.handle("voice:chord-result", fromTrustedFrame, (_event, result) => {
    // Sent to the conversation as received, with no live session required.
    conversation.tellChordResult(result);
    return { ok: true };
  });
}
