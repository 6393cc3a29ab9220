/**
 * NAME     conversation: a recogniser, a model and a voice that a test plays by hand
 * PURPOSE  Tests of the voice conversation decide the order of every event.
 * SCOPE    createConversationKit
 */
import { EventEmitter } from "node:events";
import { vi } from "vitest";
import type { AskRequest } from "#main/moxel/talk/conversation/loop.ts";
import type { ReplyVoice } from "#main/moxel/talk/conversation/reply-voice.ts";
import { type Deferred, deferred } from "#main/shared/async.ts";
import type { SttEvents } from "#main/speech/stt-session.ts";
import type { VoiceTokenOps } from "#main/speech/talk-stt/stream.ts";

/** What the voice was given to say, and its `onDone`. */
type Said = Parameters<ReplyVoice["begin"]>[0] & {
  said: string;
  isEnded: boolean;
  isSilenced: boolean;
};

export function createConversationKit() {
  const calls: (AskRequest & Deferred<string>)[] = [];
  const replies: Said[] = [];
  /** Set it while the test's Moxel can be heard. */
  const room = { isAudible: false };
  const stt = Object.assign(new EventEmitter<SttEvents>(), {
    connect: vi.fn(async () => {}),
    sendAudio: vi.fn<(pcm: Uint8Array) => void>(),
    close: vi.fn<() => void>(),
  });
  const voice: ReplyVoice = {
    begin(reply) {
      const own = { ...reply, said: "", isEnded: false, isSilenced: false };
      replies.push(own);
      return {
        add: (text) => void (own.said += text),
        end: () => void (own.isEnded = true),
        hold: () => void (own.isSilenced = true),
        cancel: () => void (own.isSilenced = true),
      };
    },
  };
  const voiceToken = {
    mint: vi.fn<VoiceTokenOps["mint"]>(async () => ({ token: "t", tokenId: "id", expiresIn: 60 })),
    heartbeat: vi.fn<VoiceTokenOps["heartbeat"]>(async () => ({ continue: true })),
    release: vi.fn<VoiceTokenOps["release"]>(async () => null),
    abort: vi.fn(async () => ({ aborted: true })),
  };
  function ask(request: AskRequest): Promise<string> {
    const answer = deferred<string>();
    calls.push({ ...request, ...answer });
    return answer.promise;
  }
  return {
    calls,
    replies,
    room,
    stt,
    voice,
    ask,
    voiceToken,
    sessionOptions: {
      ask,
      voice,
      isAudible: () => room.isAudible,
      sttFactory: () => stt,
      managed: { voiceToken },
    },
  };
}
