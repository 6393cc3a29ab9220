/**
 * NAME     conversation: a recogniser, a model and a voice that a test plays by hand
 * PURPOSE  Tests of the voice conversation decide the order of every event.
 * SCOPE    createConversationKit; createVoiceRig, with the channels of the page and all that the user is told
 */
import { EventEmitter } from "node:events";
import { vi } from "vitest";
import { registerVoiceIpc } from "#main/moxel/ipc/voice.ts";
import type { AskRequest } from "#main/moxel/talk/conversation/loop.ts";
import type { ReplyVoice } from "#main/moxel/talk/conversation/reply-voice.ts";
import { ConversationSession } from "#main/moxel/talk/conversation/session.ts";
import { createVoiceConversation } from "#main/moxel/talk/conversation/voice-conversation.ts";
import { type Deferred, deferred } from "#main/shared/async.ts";
import type { SttEvents } from "#main/speech/stt-session.ts";
import type { VoiceTokenOps } from "#main/speech/talk-stt/stream.ts";
import { isTalkUnsupportedRefusal } from "#main/speech/talk-support.ts";
import { createTestChannels } from "./channels.ts";
import { createTestClock } from "./clock.ts";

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

export function createVoiceRig() {
  const kit = createConversationKit();
  const clock = createTestClock();
  const page = createTestChannels();
  const facts = { isEnabled: true, isRunning: false, isMicShown: false };
  /** Everything that the user or the page is told. */
  const told: string[] = [];
  const conversation = createVoiceConversation({
    clock,
    send: (channel: string, payload?: unknown) =>
      void told.push([channel, ...Object.values(payload ?? {})].join(" ")),
    isEnabled: () => facts.isEnabled,
    hasMainWindow: () => true,
    platform: () => "mac",
    createSession: () => new ConversationSession({ ...kit.sessionOptions, clock }),
    talkSupport: { noteRefusal: isTalkUnsupportedRefusal },
    residentFeed: { heard: () => true, turn: () => true },
    stopRuns: (words) => facts.isRunning && words === "stop",
    notice: (text, _icon, how) => told.push(how?.once ? `${text} (now or never)` : text),
    showMicrophone: (isOpen) => void (facts.isMicShown = isOpen),
    reportRefusal: () => told.push("refusal card"),
    tellSpokenFailure: (_error, fallback) => told.push(fallback),
  });
  registerVoiceIpc({ ...page, channels: page.registry, conversation });
  return { ...kit, clock, page, facts, told, conversation };
}
