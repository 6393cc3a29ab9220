/**
 * NAME     pump: synthesizes one line and streams it to the playback window
 * PURPOSE  One utterance plays at a time, and the caller learns whether it played and when it
 *          ended.
 * SCOPE    createPump: _playTtsForText, _stopTts, _awaitPlaybackEnd, whenQuiet; playbackLimit
 * NOTES    A line takes its generation number before the first await and checks it before every
 *          push, so that a superseded line stops by itself. Nothing here rejects.
 */
import type { SpeakResult, SpeechEnd } from "#bridge/types/speech.ts";
import type { Send } from "#main/app/channel-registry.ts";
import type { Clock } from "#main/shared/clock.ts";
import { createLog } from "#main/shared/log.ts";
import { ttsFailureRoute, type TtsRefusalGate } from "../gates/tts-failure.ts";
import type { LineVoice } from "../gates/tts-settings.ts";
import type { TtsHandle } from "../index.ts";
import type { SpeechLine } from "../managed.ts";
import { toSpeech } from "../speech-text.ts";
import { stripForStream } from "#page/lib/moxel/script/beats/index.ts";
import type { VoiceReport } from "#main/diagnostics/voice-report.ts";
import type { OverlaySpeech } from "./relay.ts";

const log = createLog("speech");

/** What happens to a line requested while the talk keys are held. */
export type HeldPolicy = "drop" | "keep" | "turn";

export interface SpeakOptions {
  language?: string | undefined;
  whenHeld?: HeldPolicy | undefined;
  /** The turn to meter on. Null starts a new turn; undefined uses the current talk turn. */
  turnId?: string | null | undefined;
  feature?: SpeechLine["feature"];
}

/** A line whose audio was prefetched. */
export interface PrefetchEntry {
  audio: Promise<{ type: string; bytes: Uint8Array } | null>;
}

export interface Pump {
  _playTtsForText(
    text: unknown,
    pre?: PrefetchEntry | null,
    options?: SpeakOptions,
  ): Promise<SpeakResult>;
  /** Returns whether there was anything to stop. */
  _stopTts(reason?: "stopped" | "superseded"): boolean;
  /** Resolves when the line finishes playing, or after the timeout. */
  _awaitPlaybackEnd(gen: number, timeoutMs: number): Promise<void>;
  /** Resolves once no line is being spoken. */
  whenQuiet(): Promise<void>;
  readonly state: PumpState;
}

export interface PumpState {
  /** Generation of the current line. Only increases. */
  gen: number;
  /** Generation of the line that is fully sent and still playing, or 0. */
  inSink: number;
  /** Generation of the last interrupted line. */
  stoppedGen: number;
  /** End-of-playback callbacks, by line generation. */
  readonly endWaiters: Map<number, () => void>;
}

export interface PumpDeps {
  send: Send;
  clock: Pick<Clock, "after">;
  report: VoiceReport;
  overlaySpeech: OverlaySpeech;
  /** Called again for every line. */
  settings: () => { tts?: LineVoice; moxelLanguage?: string };
  voiceFor: (settings: { tts?: LineVoice }) => TtsHandle;
  gateway: () => SpeechLine["gateway"];
  languageOf: (text: string, tag: string | undefined) => string;
  refusals: TtsRefusalGate;
  /** Shows the gateway's refusal message to the user. */
  tellRefusal: (sentence: string, error: unknown) => void;

  // The hooks below are optional: each is supplied by another feature.
  hold?: () => { isDown(): boolean; held(policy: HeldPolicy): Promise<boolean> } | null;
  /** True while a call is being recorded, where the microphone would pick up the speech. */
  inMeeting?: () => boolean;
  /** Resolves true if the output is muted, after telling the user. */
  isMuted?: (text: string) => Promise<boolean>;
  talkTurnId?: () => string | null;
  /** Speaks with the system voice. Resolves true if the line was spoken to its end. */
  speakNative?: (text: string, gen: number, signal: AbortSignal) => Promise<boolean>;
}

interface Line extends SpeakOptions {
  gen: number;
  text: string;
  signal: AbortSignal;
}

const IS_FAILURE: ReadonlySet<SpeechEnd> = new Set([
  "muted-output",
  "unknown-provider",
  "speak-failed",
  "stream-read-failed",
  "pump-failed",
]);

export function createPump(deps: PumpDeps): Pump {
  const { send, report, overlaySpeech } = deps;
  const state: PumpState = { gen: 0, inSink: 0, stoppedGen: -1, endWaiters: new Map() };
  let speaking: AbortController | null = null;
  let lineLength = 0;
  let chunks = 0;

  return { _playTtsForText, _stopTts, _awaitPlaybackEnd, whenQuiet, state };

  async function _playTtsForText(
    said: unknown,
    pre: PrefetchEntry | null = null,
    options: SpeakOptions = {},
  ): Promise<SpeakResult> {
    const hold = deps.hold?.();
    if (hold?.isDown() && !(await hold.held(options.whenHeld ?? "turn"))) return STOPPED;

    const gen = ++state.gen;
    speaking?.abort();
    const run = new AbortController();
    speaking = run;
    report(gen, "asked");
    const text = typeof said === "string" ? said : "";
    lineLength = text.length;
    try {
      return await say({ ...options, gen, text, signal: run.signal }, pre);
    } catch (error) {
      log.warn("a line broke off:", error);
      return over(gen, "pump-failed");
    } finally {
      if (speaking === run) speaking = null;
    }
  }

  async function say(line: Line, pre: PrefetchEntry | null): Promise<SpeakResult> {
    const { gen } = line;
    const text = toSpeech(stripForStream(line.text, { finished: true })); // a drawing is not read out
    if (!text) return over(gen, "empty-text");
    if (deps.inMeeting?.()) return over(gen, "meeting-live");
    if (await deps.isMuted?.(line.text)) return over(gen, "muted-output");
    if (isSuperseded(line)) return STOPPED;

    const settings = deps.settings();
    let voice: TtsHandle;
    try {
      voice = deps.voiceFor(settings);
    } catch {
      return over(gen, "unknown-provider");
    }
    if (voice.name === "off") return over(gen, "tts-off");

    const ready = await pre?.audio.catch(() => null);
    const rate = settings.tts?.rate;
    if (ready) return toSink(line, text, { mime: ready.type, rate, sound: [ready.bytes] });
    let sound: ReadableStream<Uint8Array> | null;
    try {
      sound = await voice.speak({
        text,
        signal: line.signal,
        feature: line.feature,
        language: deps.languageOf(line.text, line.language),
        gateway: deps.gateway(),
        turnId: line.turnId === undefined ? deps.talkTurnId?.() : line.turnId,
      });
    } catch (error) {
      return afterFailure(line, text, error, "speak-failed");
    }
    if (sound) return toSink(line, text, { mime: voice.mime, rate, sound });
    return over(gen, voice.name === "managed" ? "tts-off" : "speak-failed");
  }

  async function toSink(
    line: Line,
    text: string,
    {
      mime,
      rate,
      sound,
    }: { mime: string; rate: number | undefined; sound: AsyncIterable<Uint8Array> | Uint8Array[] },
  ): Promise<SpeakResult> {
    const { gen } = line;
    if (isSuperseded(line)) return STOPPED;
    send("moxel:tts:playing", { gen, mime, ...(rate !== undefined && { rate }) });
    overlaySpeech("overlay:speech-start", gen, false);
    report(gen, "sending");
    try {
      for await (const mp3 of sound) {
        if (isSuperseded(line)) return STOPPED;
        send("moxel:tts:audio-chunk", { seq: ++chunks, mp3 });
        report(gen, "chunk");
      }
    } catch (error) {
      return afterFailure(line, text, error, "stream-read-failed");
    }
    if (isSuperseded(line)) return STOPPED;
    state.inSink = gen;
    send("moxel:tts:done", { ok: true });
    return { ok: true };
  }

  async function afterFailure(
    line: Line,
    text: string,
    error: unknown,
    reason: "speak-failed" | "stream-read-failed",
  ): Promise<SpeakResult> {
    const { gen, signal } = line;
    if (isSuperseded(line)) return STOPPED;
    const route = ttsFailureRoute(error);
    if (route === "native") {
      const isSaid = await deps.speakNative?.(text, gen, signal);
      if (isSuperseded(line)) return STOPPED;
      return isSaid ? { ok: true, provider: "native" } : over(gen, reason);
    }
    const sentence = route === "refuse" ? deps.refusals.take(error) : null;
    if (sentence) deps.tellRefusal(sentence, error);
    return over(gen, "tts-off"); // already reported, or not worth reporting
  }

  /** Ends a line for which the playback page will send no end report. */
  function over(gen: number, reason: SpeechEnd): SpeakResult {
    if (gen !== state.gen) return STOPPED;
    const result = { ok: !IS_FAILURE.has(reason), reason };
    send("moxel:tts:done", result);
    overlaySpeech("overlay:speech-end", gen);
    report(gen, "ended");
    release(gen);
    return result;
  }

  function isSuperseded({ gen, signal }: Line): boolean {
    return signal.aborted || gen !== state.gen;
  }

  function _stopTts(reason: "stopped" | "superseded" = "stopped"): boolean {
    const { gen, endWaiters } = state;
    const isInSink = gen > 0 && state.inSink === gen;
    if (!speaking && !isInSink && !endWaiters.has(gen)) return false;
    report(gen, "stopped");
    state.inSink = 0;
    state.stoppedGen = gen;
    speaking?.abort();
    speaking = null;
    send("moxel:tts:done", { ok: true, reason });
    overlaySpeech("overlay:speech-end", gen);
    release(gen);
    return true;
  }

  function release(gen: number): void {
    const waiter = state.endWaiters.get(gen);
    state.endWaiters.delete(gen);
    waiter?.();
  }

  async function whenQuiet(): Promise<void> {
    for (let waited = 0; state.gen !== waited && (speaking || state.inSink === state.gen);) {
      waited = state.gen;
      await _awaitPlaybackEnd(waited, playbackLimit(lineLength));
    }
  }

  function _awaitPlaybackEnd(gen: number, timeoutMs: number): Promise<void> {
    return new Promise((done) => {
      const before = state.endWaiters.get(gen);
      const ended = (): void => {
        before?.();
        cancel();
        done();
      };
      const cancel = deps.clock.after(timeoutMs, () => {
        if (state.endWaiters.get(gen) === ended) state.endWaiters.delete(gen);
        done();
      });
      state.endWaiters.set(gen, ended);
    });
  }
}

/** The longest time to wait for a line of `length` characters to end. */
export function playbackLimit(length: number): number {
  return Math.max(5000, 2000 + 130 * length);
}

/**
 * Result for an interrupted or superseded line. The code that stopped it has already notified
 * listeners.
 */
const STOPPED: SpeakResult = Object.freeze({ ok: true, reason: "stopped" });
