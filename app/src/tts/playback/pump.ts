/**
 * NAME     pump: speaks one line at a time in Moxel's voice
 * PURPOSE  A newer line or a stop cuts the current one, and the caller learns whether its line played
 *          and when it ended.
 * SCOPE    createPump: playTtsForText, stopTts, awaitPlaybackEnd, whenQuiet
 * NOTES    A line takes its generation before its first await, unless the speech hold delays it. It
 *          stays current until `finish`, which every way of ending passes through. Nothing here rejects.
 */
import type { Secrets } from "#main/moxel/question/secrets.ts";
import type { SpeakResult, SpeechEnd } from "#bridge/types/speech.ts";
import type { HeldPolicy, SpeechHold } from "#main/moxel/gates/speech-hold.ts";
import { isRegionHeld } from "#main/services/gateway/region.ts";
import { attempt } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";
import type { TtsRefusalGate } from "../gates/tts-failure.ts";
import type { PrefetchEntry } from "./rendered-audio.ts";
import { type Line, type LineDeps, type LineOptions, type Outcome, sayLine } from "./say-line.ts";
import type { SinkDoor } from "./sink-door.ts";

const log = createLog("speech");

export interface SpeakOptions extends LineOptions {
  /** What happens to the line while the user speaks. Defaults to "turn". */
  whenHeld?: HeldPolicy | undefined;
  /** Part of the answer to the current question, which the user can silence as a whole. */
  ofAnswer?: true;
  /** Puts the text on the clipboard if the speakers are muted. For a talk turn's whole answer. */
  copyWhenMuted?: boolean;
}

/** "meeting-live": a call is being recorded. "tts-off": the user has switched the voice off. */
type StopReason = "stopped" | "superseded" | "meeting-live" | "tts-off";
/** The user still wants the line, so it counts as unheard, and its words are shown. */
const STILL_WANTED = new Set<StopReason>(["meeting-live", "tts-off"]);

export interface Pump {
  /** Resolves when the playback page has all of the audio, or the system voice has finished. */
  playTtsForText(
    text: unknown,
    pre?: PrefetchEntry | null,
    options?: SpeakOptions,
  ): Promise<SpeakResult>;
  /** Returns whether there was anything to stop. */
  stopTts(reason?: StopReason): boolean;
  /** Resolves when the line has finished playing or was cut off. The sink door ends every line. */
  awaitPlaybackEnd(gen: number): Promise<void>;
  /** Resolves once no line is being synthesized or played. */
  whenQuiet(): Promise<void>;
  /** True from the start of a line until its sound has ended. */
  isSpeaking(): boolean;
  /** True while a line can be heard. */
  isAudible(): boolean;
  readonly state: Readonly<PumpState>;
}

export interface PumpState {
  /** Generation of the latest line. Read it after `playTtsForText` resolves: a held line starts late. */
  gen: number;
  /** Generation of the last line that a stop or a newer line cut off. */
  stoppedGen: number;
  /** Generation of the last line that went unheard although nobody stopped it. */
  unheardGen: number;
}

export interface PumpDeps extends LineDeps {
  door: SinkDoor;
  secrets: Pick<Secrets, "hide">;
  speechHold: Pick<SpeechHold, "isUserSpeaking" | "held">;
  /** The user has silenced the current answer. */
  isSilenced: () => boolean;
  /** Asks the playback page to wake the audio output. */
  wakeOutput: () => void;
  refusals: TtsRefusalGate;
  reportRefusal: (error: unknown) => void;
  /** `answer` is the text to put on the clipboard, if any. */
  tellMuted: (answer: string | null) => unknown;
  tellFailure: (reason: SpeechEnd) => void;
}

interface Current {
  line: Line & SpeakOptions;
  run: AbortController;
  waiters: Set<() => void>;
}

const IS_FAILURE: ReadonlySet<SpeechEnd> = new Set([
  "muted-output",
  "unknown-provider",
  "speak-failed",
  "stream-read-failed",
  "pump-failed",
]);
const STOPPED: SpeakResult = Object.freeze({ ok: true, reason: "stopped" });
/** Unlike a stopped line, a lesson's dropped line is still shown for its reading time. */
const DROPPED: SpeakResult = Object.freeze({ ok: true, reason: "superseded" });

export function createPump(deps: PumpDeps): Pump {
  const { report, overlaySpeech } = deps;
  const state: PumpState = { gen: 0, stoppedGen: -1, unheardGen: -1 };
  /** The result of the line of that generation. */
  let unheard: SpeakResult = STOPPED;
  let current: Current | null = null;

  const sink = deps.door.speaker({
    onHeard(gen) {
      if (current?.line.gen !== gen) return;
      current.line.isHeard = true;
      overlaySpeech("overlay:speech-start", gen);
    },
    onOver(gen, why) {
      if (current?.line.gen !== gen) return deps.fellSilent();
      if (why === "taken") cutOff(gen);
      else if (why === "lost" || !current.line.isHeard)
        noteUnheard(gen, { ok: false, reason: "speak-failed" });
      finish();
    },
    onUnplayable(gen) {
      if (gen !== state.gen) return;
      noteUnheard(gen, { ok: false, reason: "speak-failed" });
      sink.done(unheard);
      deps.tellFailure("speak-failed");
    },
    onStop: () => stopTts("stopped"),
  });

  const isSpeaking = (): boolean => current !== null;
  const isAudible = (): boolean => current?.line.isHeard === true;
  return { playTtsForText, stopTts, awaitPlaybackEnd, whenQuiet, isSpeaking, isAudible, state };

  async function playTtsForText(
    said: unknown,
    pre: PrefetchEntry | null = null,
    options: SpeakOptions = {},
  ): Promise<SpeakResult> {
    const { speechHold } = deps;
    const { whenHeld = "turn", ofAnswer = false } = options;
    const mayPlay = !speechHold.isUserSpeaking() || (await speechHold.held(whenHeld));
    if (!mayPlay || (ofAnswer && deps.isSilenced())) return whenHeld === "drop" ? DROPPED : STOPPED;

    const line = begin(deps.secrets.hide(said), pre, options);
    const outcome = await sayLine(line, sink, deps).catch((error: unknown): Outcome => {
      if (!line.signal.aborted) log.warn("a line broke off:", error);
      return { kind: "unheard", reason: "pump-failed" };
    });
    if (!line.signal.aborted) return conclude(line, outcome);
    return line.gen === state.unheardGen ? unheard : STOPPED;
  }

  function begin(text: string, pre: PrefetchEntry | null, options: SpeakOptions): Current["line"] {
    const replaced = current;
    const run = new AbortController();
    const line = { ...options, gen: ++state.gen, text, pre, signal: run.signal, isHeard: false };
    current = { line, run, waiters: new Set() };
    if (replaced) {
      state.stoppedGen = replaced.line.gen;
      release(replaced);
      if (!sink.gen()) deps.fellSilent();
    }
    report(line.gen, "asked");
    deps.wakeOutput();
    return line;
  }

  function conclude(line: Current["line"], outcome: Outcome): SpeakResult {
    if (outcome.kind === "sent") return { ok: true };
    if (sink.gen()) sink.clear(); // half of this line, or a replaced line that is still playing
    report(line.gen, "ended");
    const result = tell(line, outcome);
    finish();
    return result;
  }

  /** Informs the playback page and the user about a line that the page will not play. */
  function tell(line: Current["line"], outcome: Exclude<Outcome, { kind: "sent" }>): SpeakResult {
    if (outcome.kind === "native") {
      sink.done({ ok: true });
      return { ok: true, provider: "native" };
    }
    if (outcome.kind === "refused") {
      const { error } = outcome;
      sink.done({ ok: true, reason: "tts-off" }); // the page adds no sentence to the gateway's
      if (!isRegionHeld(error) && deps.refusals.take(error))
        attempt(() => deps.reportRefusal(error));
      return { ok: false, reason: "speak-failed" };
    }
    const { reason } = outcome;
    const result = { ok: !IS_FAILURE.has(reason), reason };
    sink.done(result);
    const answer = line.copyWhenMuted ? line.text : null;
    if (reason === "muted-output") attempt(() => deps.tellMuted(answer));
    else if (!result.ok) attempt(() => deps.tellFailure(reason));
    return result;
  }

  function stopTts(reason: StopReason = "stopped"): boolean {
    if (!current) return false;
    const { gen } = current.line;
    cutOff(gen);
    if (STILL_WANTED.has(reason)) noteUnheard(gen, { ok: true, reason });
    // The page takes "tts-off" for a line that never began.
    sink.done({ ok: true, reason: reason === "tts-off" ? "stopped" : reason });
    finish();
    return true;
  }

  function cutOff(gen: number): void {
    report(gen, "stopped");
    state.stoppedGen = gen;
  }

  function noteUnheard(gen: number, result: SpeakResult): void {
    state.unheardGen = gen;
    unheard = result;
  }

  function finish(): void {
    const ended = current;
    if (!ended) return;
    current = null;
    overlaySpeech("overlay:speech-end", ended.line.gen);
    release(ended);
  }

  function release({ run, waiters }: Current): void {
    run.abort();
    for (const waiter of waiters) waiter();
  }

  async function whenQuiet(): Promise<void> {
    for (let speaking = current; speaking; speaking = current) {
      const { waiters } = speaking;
      await new Promise<void>((resolve) => waiters.add(resolve));
    }
  }

  async function awaitPlaybackEnd(gen: number): Promise<void> {
    if (current?.line.gen !== gen) return;
    const { waiters } = current;
    await new Promise<void>((resolve) => waiters.add(resolve));
  }
}
