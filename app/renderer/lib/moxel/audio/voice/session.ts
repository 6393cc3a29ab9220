/**
 * NAME     session: the page's side of a voice conversation
 * PURPOSE  The microphone is open exactly as long as the main process has a conversation.
 * SCOPE    createVoiceSession
 * NOTES    Replies are played by the speech sink, not here.
 */
import type { VoiceAnswer } from "#bridge/types/speech.ts";
import type { MainSurfaces } from "#page/bridges.ts";
import { attempt } from "#page/lib/common/attempt.ts";
import { type Capture, createCapture } from "./capture.ts";

export const TRANSCRIPT_MAX = 240;

export type VoiceBridge = MainSurfaces["voice"];

export type Started =
  | { ok: true; sessionId: string; captureOk: boolean; captureReason: string | null; reused?: true }
  | { ok: false; reason: string };

export interface VoiceSession {
  /** The conversation stands even if the microphone did not open. */
  start(options?: object): Promise<Started>;
  stop(): Promise<VoiceAnswer>;
  /** Cuts the reply short. */
  cancel(): Promise<VoiceAnswer>;
  /** The reply is over. Its text stays until the first words of the next one. */
  cancelPlayback(): VoiceAnswer;
  /** Returns the transcript. */
  pushDelta(piece: string | { delta?: string }): string;
  /** The main process ended the conversation. */
  ended(reason: string): void;
  onTranscript(listener: (transcript: string) => void): void;
  onEnded(listener: (reason: string) => void): void;
  /** The microphone is gone, and the conversation hears nothing any more. */
  onMicrophoneLost(listener: (reason: string) => void): void;
}

export interface SessionDeps {
  voice: VoiceBridge | undefined;
  openCapture?: typeof createCapture;
}

interface Live extends Extract<Started, { ok: true }> {
  capture: Capture;
  endedBy?: string;
}

export function createVoiceSession({
  voice,
  openCapture = createCapture,
}: SessionDeps): VoiceSession {
  const transcriptListeners: ((transcript: string) => void)[] = [];
  const endListeners: ((reason: string) => void)[] = [];
  const lossListeners: ((reason: string) => void)[] = [];
  let live: Live | null = null;
  let transcript = "";
  let isFresh = false;

  function setTranscript(text: string): void {
    const isLong = text.length > TRANSCRIPT_MAX;
    transcript = isLong ? `…${text.slice(1 - TRANSCRIPT_MAX)}` : text;
    isFresh = false;
    for (const listener of transcriptListeners) attempt(() => listener(transcript));
  }

  /** Returns whether a conversation was up. */
  function tearDown(): boolean {
    const ended = live;
    if (!ended) return false;
    live = null;
    attempt(() => ended.capture.dispose());
    setTranscript("");
    return true;
  }

  async function start(options: object = {}, isSecond = false): Promise<Started> {
    if (live) return { ...answerOf(live), reused: true };
    if (!voice) return { ok: false, reason: "no-voice-bridge" };
    const answer = await voice.start(options);
    if (!answer?.ok) return answer ?? { ok: false, reason: "start-failed" };
    setTranscript("");
    const capture = openCapture(
      (b64) => void voice.sendAudio(b64).catch(() => undefined),
      (reason) => {
        for (const listener of lossListeners) attempt(() => listener(reason));
      },
    );
    // Recorded before the microphone opens, so that an end that arrives meanwhile closes it.
    const session: Live = { ...answer, capture, captureOk: false, captureReason: null };
    live = session;
    const opened = await capture.begin();
    if (live !== session) {
      // The silence limit ran out while the user was still asked for the microphone.
      if (session.endedBy === "silence" && !isSecond) return start(options, true);
      return { ok: false, reason: "ended" };
    }
    session.captureOk = opened.ok;
    session.captureReason = opened.ok ? null : opened.reason;
    return answerOf(session);
  }

  return {
    start,
    async stop() {
      if (!tearDown()) return { ok: true, reason: "no-session" };
      await voice?.end().catch(() => undefined);
      return { ok: true };
    },
    async cancel() {
      if (!voice) return { ok: false, reason: "no-voice-bridge" };
      if (!live) return { ok: false, reason: "no-session" };
      isFresh = true;
      return voice.cancel();
    },
    cancelPlayback() {
      isFresh = true;
      return live ? { ok: true } : { ok: true, reason: "no-session" };
    },
    pushDelta(piece) {
      const text = typeof piece === "string" ? piece : piece.delta;
      if (text) setTranscript(isFresh ? text : transcript + text);
      return transcript;
    },
    ended(reason) {
      if (live) live.endedBy = reason;
      if (tearDown()) for (const listener of endListeners) attempt(() => listener(reason));
    },
    onTranscript: (listener) => void transcriptListeners.push(listener),
    onEnded: (listener) => void endListeners.push(listener),
    onMicrophoneLost: (listener) => void lossListeners.push(listener),
  };
}

function answerOf({ capture: _capture, ...answer }: Live): Extract<Started, { ok: true }> {
  return answer;
}
