/**
 * NAME     conversation: a recogniser, a model and a voice that a test plays by hand
 * PURPOSE  Tests of the voice conversation decide the order of every event.
 * SCOPE    createConversationKit
 */
import { EventEmitter } from "node:events";
import { vi } from "vitest";
import type { AskRequest } from "#main/moxel/talk/conversation/loop.ts";
import type { TranscriptLine } from "#main/moxel/talk/conversation/session.ts";
import { type Deferred, deferred } from "#main/shared/async.ts";
import type { SttEvents } from "#main/speech/stt-session.ts";
import type { VoiceTokenOps } from "#main/speech/talk-stt/stream.ts";
import type { ContextConfig, SpeechSocket } from "#main/tts/speech-socket.ts";

type Request = AskRequest & { history?: readonly TranscriptLine[] };

export function createConversationKit() {
  const calls: (Request & Deferred<string>)[] = [];
  const contexts: (ContextConfig & { said: string; isEnded: boolean })[] = [];
  const stt = Object.assign(new EventEmitter<SttEvents>(), {
    connect: vi.fn(async () => {}),
    sendAudio: vi.fn<(pcm: Uint8Array) => void>(),
    close: vi.fn<() => void>(),
  });
  const tts: SpeechSocket = {
    mime: "audio/mpeg",
    connect: async () => {},
    close() {},
    openContext(config) {
      const context = { ...config, said: "", isEnded: false };
      contexts.push(context);
      return {
        sendText: (text) => void (context.said += text),
        end: () => void (context.isEnded = true),
        cancel: () => config.onDone?.("cancelled"),
      };
    },
  };
  const voiceToken = {
    mint: vi.fn<VoiceTokenOps["mint"]>(async () => ({ token: "t", tokenId: "id", expiresIn: 60 })),
    heartbeat: vi.fn<VoiceTokenOps["heartbeat"]>(async () => ({ continue: true })),
    release: vi.fn<VoiceTokenOps["release"]>(async () => null),
    abort: vi.fn(async () => ({ aborted: true })),
  };
  function ask(request: Request): Promise<string> {
    const answer = deferred<string>();
    calls.push({ ...request, ...answer });
    return answer.promise;
  }
  return {
    calls,
    contexts,
    stt,
    tts,
    ask,
    voiceToken,
    sessionOptions: {
      ask,
      sttFactory: () => stt,
      ttsFactory: () => tts,
      managed: { voiceToken, speak: async () => null },
    },
  };
}
