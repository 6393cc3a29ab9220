/**
 * NAME     talk: channels of typed and spoken turns, the voice conversation, spoken replies and guidance
 * PURPOSE  Carries a turn's text and audio between the main window and the main process.
 * SCOPE    merged into `#bridge/channels.ts`
 */
import type {
  TalkStatus,
  Transcribed,
  TtsChunk,
  TtsDone,
  TtsPlaying,
  VoiceAnswer,
  VoiceEndReason,
  VoiceStarted,
} from "../types/speech.ts";
import { message, request, toMain } from "./kinds.ts";

export const talkChannels = {
  "answer:ask": message<[ask: { feature?: string; text: string }]>("ov.answerAsk"),
  /** There is text in the question box, and the user is in this window. */
  "answer:typing": message<[isTyping: boolean]>("ov.askTyping"),
  cancel: message("ov.cancel"),
  "talk:status": request<[], TalkStatus>("ov.talkStatus", "app"),
  "voice:start": request<[start?: unknown], VoiceStarted>("voice.start"),
  "voice:send-text": request<[{ text: string }], VoiceAnswer>("voice.sendText"),
  /** Base64 of mono 16-bit PCM at 24 kHz. */
  "voice:send-audio": request<[{ b64: string }], VoiceAnswer>("voice.sendAudio"),
  "voice:cancel": request<[], VoiceAnswer>("voice.cancel"),
  "voice:end": request<[], VoiceAnswer>("voice.end"),
  "voice:chord-result": request<[result: unknown]>("voice.chordResult"),
  /** A Float32Array of mono samples at 16 kHz. */
  "voice:moxel-transcribe": request<[{ pcm: unknown }], Transcribed>("ov.moxelTranscribe"),
  /** Attaches a document to the next question. */
  "moxel:ingest-drop": request<[drop: unknown]>("moxel.ingestDrop"),
  "attached:list": request<[], AttachedFile[]>("ov.attachedList"),
  "attached:remove": message<[id: string]>("ov.attachedRemove"),
  "moxel:tts:stop": request<[], { ok: boolean; stopped?: boolean }>("moxel.ttsStop"),
  "moxel:tts:playback": message<[report: { state: string; gen: number }]>("moxel.ttsPlayback"),
  "moxel:tts:envelope": message<[envelope: unknown]>("moxel.ttsEnvelope"),
  "moxel:team-welcome": request("moxel.teamWelcome"),

  "moxel:refresh-target": request<[target: unknown]>("ov.moxelRefreshTarget", "app"),
  "moxel:learned-skills": request("ov.moxelLearnedSkills"),
  "moxel:pacing-context": request<[{ goal?: string; app?: string }]>("ov.moxelPacingContext"),
  "moxel:pacing-profile": request("ov.moxelPacingProfile"),
  "moxel:recordings:list": request("ov.moxelRecordingsList"),
  "moxel:recordings:load": request<[{ file: string }]>("ov.moxelRecordingsLoad"),
  "moxel:session:start": request<[start: unknown]>("ov.moxelSessionStart"),
  "moxel:session:undo": request<[session: unknown]>("ov.moxelSessionUndo"),
  "moxel:session:end": request<[session: unknown]>("ov.moxelSessionEnd"),
  "moxel:session:pause": request<[session: unknown]>("ov.moxelSessionPause"),
  "moxel:session:resume": request<[session: unknown]>("ov.moxelSessionResume"),
  "moxel:session:list": request("ov.moxelSessionList"),
  "moxel:session:replay-log": request<[{ sessionId: string }]>("ov.moxelSessionReplayLog"),
  "moxel:session:export-recording": request<[{ sessionId: string; format?: string }]>(
    "ov.moxelSessionExportRecording",
  ),
  "moxel:workflow-start": request<[workflow: unknown]>("ov.moxelWorkflowStart"),
  "moxel:workflow-observe": request<[workflow: unknown]>("ov.moxelWorkflowObserve"),
  "moxel:workflow-confirm": request<[workflow: unknown]>("ov.moxelWorkflowConfirm"),
  "moxel:workflow-state": request<[workflow: unknown]>("ov.moxelWorkflowState"),
  "moxel:workflow-end": request<[workflow: unknown]>("ov.moxelWorkflowEnd"),
};

/** A document that waits for the next question. */
export interface AttachedFile {
  id: string;
  kind: "file" | "url";
  /** The path or the address. */
  payload: string;
}

export interface AnswerStart {
  feature: string;
  /** The user's question, unless the page has already shown it. */
  userMoxel: string | null;
  /** The id to use in a later request to read the answer aloud. */
  turnId?: string | null;
  /** The question was queued during the previous answer, whose ink has not been seen yet. */
  waited?: true;
  /** The Notetaker started this answer without being asked. */
  unprompted?: true;
}

/**
 * The payload of a failed question. The fields after `message` are present for a gateway refusal.
 */
export interface AnswerError {
  message: string;
  /** What has failed, if it is not the typed answer: a spoken question, or something else such as the voice. */
  of?: "spoken" | "other";
  code?: string | null;
  action?: string | null;
  bucket?: string | null;
  resetsAt?: unknown;
  /** Seconds. */
  retryAfter?: number | null;
  /** The oldest version the gateway still serves. */
  minClient?: string | null;
}

export const talkPushes = {
  "answer:start": toMain<AnswerStart>(),
  "answer:token": toMain<{ text: string }>(),
  "answer:done": toMain<{ text?: string; aborted?: boolean; lane?: string }>(),
  "answer:error": toMain<AnswerError>(),
  /** A question from this page that a sign-out left unanswered. Its account is signed in again. */
  "answer:left": toMain<{ question: string }>(),
  /** The documents that wait for the next question. */
  "attached:changed": toMain<{ files: AttachedFile[] }>(),
  "moxel:talk:transcript": toMain(),
  "moxel:talk:answer:token": toMain<{ text: string }>(),
  "moxel:talk:answer:point": toMain(),
  /** `text`: all that Moxel says for the question. Missing if the answer was stopped or has failed. */
  "moxel:talk:answer:done": toMain<{ text?: string; lint?: unknown }>(),
  "moxel:talk:audio-chunk": toMain(),
  /** A line is on its way, so a sleeping audio output should start to wake. */
  "moxel:tts:wake": toMain(),
  "moxel:tts:audio-chunk": toMain<TtsChunk>(),
  "moxel:tts:playing": toMain<TtsPlaying>(),
  "moxel:tts:done": toMain<TtsDone>(),
  "voice:text-delta": toMain<{ text: string }>("voice.onTextDelta"),
  "voice:chord-start": toMain("voice.onChordStart"),
  "voice:ended": toMain<{ reason: VoiceEndReason }>("ov.on, voice.onEnded"),
};
