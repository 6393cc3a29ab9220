/**
 * NAME     speech: channels of the microphone, the remote side of a call, and dictation
 * PURPOSE  The page captures audio and the main process transcribes it.
 * SCOPE    merged into `#bridge/channels.ts`
 */
import type {
  DictationInjected,
  DictationState,
  DictationStats,
  LearnerChanged,
} from "../types/dictation.ts";
import type {
  ListenPush,
  ListenState,
  SpeechStatus,
  TrainingPrerequisites,
  TrainingRun,
  TrainingStatus,
} from "../types/speech.ts";
import { message, request, toMain } from "./kinds.ts";

export const speechChannels = {
  "audio:mic": message<[frame: unknown]>("ov.micFrame"),
  "audio:system": message<[frame: unknown]>("ov.systemFrame"),
  "audio:hold": message<[id: unknown, frame: unknown]>("ov.holdFrame"),
  "audio:hold-failed": message<[id: unknown]>("ov.holdFailed"),
  "audio:far-side": request<[], "loopback" | "native">("ov.audioFarSide"),
  "audio:far-side-arm": request<[], boolean>("ov.audioFarSideArm"),
  "listen:state": request<[], ListenState>("ov.captureState"),
  "listen:toggle": request<[wanted: boolean], boolean>("ov.listenToggle"),
  /**
   * Answered once the last words of every ended recording have been sent to the page, or after a while with false.
   */
  "listen:last-words": request<[], boolean>("ov.lastWords"),
  "speech:status": request<[], SpeechStatus>("ov.sttStatus"),
  "dictation:start": request("ov.dictationStart"),
  "dictation:stop": request<[], { ok: boolean }>("ov.dictationStop"),
  "dictation:perf-stats": request<[], { ok: boolean; stats?: DictationStats }>(
    "ov.dictationPerfStats",
  ),
  "dictation:vocabulary": request<[], { ok: boolean; terms?: string[] }>("ov.dictationVocabulary"),
  "dictation:add-vocab": request<[entry: { term: string }], LearnerChanged>("ov.dictationAddVocab"),
  "dictation:remove-vocab": request<[entry: { term: string }], LearnerChanged>(
    "ov.dictationRemoveVocab",
  ),
  "dictation:snippets": request<[], { ok: boolean; snippets?: Record<string, string> }>(
    "ov.dictationSnippets",
  ),
  "dictation:add-snippet": request<
    [snippet: { trigger: string; expansion: string }],
    LearnerChanged
  >("ov.dictationAddSnippet"),
  "dictation:remove-snippet": request<[snippet: { trigger: string }], LearnerChanged>(
    "ov.dictationRemoveSnippet",
  ),
  "training:status": request<[], TrainingStatus | null>("ov.trainingStatus"),
  "training:prereqs": request<[], TrainingPrerequisites | null>("ov.trainingPrereqs"),
  "training:run": request<[], TrainingRun>("ov.trainingRun"),
  "training:wipe": request<[], { ok: boolean; samples?: number; reason?: string }>(
    "ov.trainingWipe",
  ),
};

export const speechPushes = {
  /** Opens the microphone for that hold, or closes it. */
  "audio:hold-mic": toMain<{ id: number; on: boolean }>(),
  /** Warms the microphone for a possible hold. */
  "audio:hold-warm": toMain<{ on: boolean }>(),
  "audio:them-level": toMain<number>(),
  "listen:state": toMain<ListenPush>(),
  "dictation:state": toMain<DictationState>(),
  "dictation:injected": toMain<DictationInjected>(),
  /** A typed text, or "Backspace". */
  "compose:key": toMain<{ key: string }>(),
  "compose:state": toMain<{ active: boolean }>(),
  "compose:submit": toMain(),
};
