/**
 * NAME     session: starts and stops dictation runs
 * PURPOSE  The chord, the shortcut and the main window control the same run, and no words are lost between runs.
 * SCOPE    createDictation, for dictation/wire.ts.
 */
import type { Send } from "#main/app/channel-registry.ts";
import { DictationEngine, type StopOptions } from "#main/dictation/dictation-engine/index.ts";
import { Dictated } from "#main/dictation/dictated.ts";
import { LanguageSession } from "#main/dictation/language-session.ts";
import type { PerfTelemetry } from "#main/dictation/perf-telemetry.ts";
import { HOLD_WORDS } from "#main/moxel/talk/hold/hold-words.ts";
import type { TalkMic } from "#main/moxel/talk/hold/talk-mic.ts";
import { wordPlatform } from "#main/platform/word-platform.ts";
import { GatewayError } from "#main/services/gateway/errors.ts";
import { scrubBuffer } from "#main/services/security/scrub-buffer.ts";
import { sleep } from "#main/shared/async.ts";
import { attempt } from "#main/shared/errors.ts";
import { Words } from "#page/lib/words/words.ts";
import { createCallbacks, type RunDeps, type RunServices } from "./callbacks.ts";
import { createEditWindow } from "./edit-window.ts";
import type { KeptLearner } from "./learner-file.ts";
import { isOnlyRead } from "./no-field.ts";
import { type Problem, PROBLEMS } from "./problems.ts";
import { hasMicrophone, isUnheard, newRun, noteHeard, type Run, step } from "./run.ts";
import { createUntyped, type UntypedDeps } from "./untyped.ts";

export type Started =
  | { ok: true }
  | { ok: false; reason: "signed-out" | "not-permitted" | "stopped" | "no-microphone" };

export interface Dictation {
  /** `onStopped` is called when the run that this call started ends, for whatever reason. */
  startDictation: (options?: { onStopped?: () => void }) => Promise<Started>;
  /**
   * With `interrupted`, the unfinished utterance is not typed, but kept and offered. The user is told if the
   * microphone delivered no sound.
   */
  stopDictation: (options?: StopOptions) => void;
  /** Stops the run. Resolves once everything that was said is typed; null if nothing is left to type. */
  lastWords: () => Promise<void> | null;
  /** Stops the run, and returns the speech that is not typed yet. Nothing more is typed until `forgetDictated`. */
  takeUntyped: () => Buffer[];
  /** Offers what `takeUntyped` returned before the speaker was away. Wipes the buffers. */
  offerUntyped: (utterances: readonly Buffer[]) => void;
  /** True while a run is active or starting. */
  dictating: () => boolean;
  /** Words are being spoken, transcribed or typed. Speech that is kept for later does not count. */
  hasUntyped: () => boolean;
  /** Words are being dictated or typed, and a task must not take the keyboard. Never true for longer than TASK_WAIT_MS. */
  holdsTasks: () => boolean;
  /** Ends the run, types nothing more of it, and forgets what was dictated: another user's "delete that" can't reach it. */
  forgetDictated: () => void;
}

interface Services extends RunServices {
  mic: TalkMic;
  /** What to tell the user if the system refuses the microphone, or typing into other apps; null if neither. */
  missingPermission: () => string | null;
  /** The speech route names the on-device decoder. */
  wantsDevice: () => boolean;
  inputTapAlive: () => boolean;
}

interface Deps
  extends
    DictationParts,
    Pick<RunDeps, "synthesize">,
    Omit<UntypedDeps, "services" | "tell" | "typeKept"> {
  services: Services;
  send: Send;
  /** Tells the user at once why words were not typed. */
  tell: (message: string) => void;
}

export interface DictationParts {
  /** Whether a task of Moxel's may be working in the app of this process. Null stands for any app. */
  taskWorksIn: (pid: number | null) => boolean;
}

/** A shorter run may end before the microphone has delivered any sound. */
const NO_SOUND_MIN_MS = 1000;

/** How long one dictation can keep a task waiting. With a television in the room it may never end by itself. */
const TASK_WAIT_MS = 300_000;

/** A task goes on after this much silence, unless the keys are held. A run that the shortcut started ends much later. */
const TASK_PAUSE_MS = 5000;

/** How long an app may take to show what was typed. */
const SHOWN_WAIT_MS = 1500;

export function createDictation(
  deps: Deps,
  { learner, learnFrom }: KeptLearner,
  perf: PerfTelemetry,
): Dictation {
  const { services, clock, send, synthesize, tell, taskWorksIn } = deps;
  const { axReader, mic } = services;
  /** The runs that are not over, in the order in which they were spoken. Only the last can still be listening. */
  const runs: Run[] = [];
  const language = new LanguageSession();
  let dictated = new Dictated();
  const { armDictationEditWindow, cancelDictationEditWindow, readText } = createEditWindow({
    readField: () => services.textInput.readFieldContext(),
    corrected: learnFrom,
    clock,
  });
  const tellOf = (problem: Problem) => tell(PROBLEMS[problem]);
  const untyped = createUntyped({ ...deps, tell: tellOf, typeKept: () => void typeKept() });

  const openRun = () => runs.find(hasMicrophone);

  const findDecoder = () =>
    (services.wantsDevice() && services.onDevice?.status().ready && services.onDevice) || null;

  async function startDictation({ onStopped }: { onStopped?: () => void } = {}): Promise<Started> {
    if (openRun()) return { ok: true };
    if (!findDecoder() && !services.lanes()) {
      deps.tellRefusal(new GatewayError(401, "auth_required", PROBLEMS.signedOut));
      return { ok: false, reason: "signed-out" };
    }
    const missing = services.missingPermission();
    if (missing) {
      tell(missing);
      return { ok: false, reason: "not-permitted" };
    }
    const run = newRun(clock);
    const isOpen = mic.startTalkMicTap({
      frame: (pcm) => (run.engine ? run.engine.push(pcm) : void run.frames.push(pcm)),
      lost(why) {
        closeMic(run);
        if (why === "failed") tell(services.missingPermission() ?? PROBLEMS.noMicrophone);
      },
    });
    if (!isOpen) {
      tellOf("noMicrophone");
      return { ok: false, reason: "no-microphone" };
    }
    await turnOf(run);
    const isStopped = !hasMicrophone(run);
    if (isStopped && (run.forgotten.signal.aborted || run.frames.length === 0)) {
      await finish(run);
      return { ok: false, reason: "stopped" };
    }
    begin(run);
    if (isStopped) await finish(run);
    else run.engine?.on("state", ({ active }) => active || onStopped?.());
    return { ok: true };
  }

  /** Resolves once the earlier runs have typed everything. */
  async function turnOf(run: Run): Promise<void> {
    const before = runs.at(-1);
    runs.push(run);
    await before?.typed.promise;
  }

  function begin(run: Run): void {
    step(run, "turn");
    run.engine = makeEngine(run);
    run.engine.start();
    for (const frame of run.frames.splice(0)) run.engine.push(frame);
  }

  /** Types the rest of what was said. */
  async function finish(run: Run): Promise<void> {
    await attempt(() => run.engine?.stop(run.stoppedBy))?.catch(() => {});
    run.engine?.removeAllListeners();
    step(run, "end");
    runs.splice(runs.indexOf(run), 1);
    if (run.engine && isUnheard(run)) tellOf("unheard");
    run.typed.resolve();
  }

  /** Returns what to tell the user if the microphone delivered no sound, else null. */
  function closeMic(run: Run, how: StopOptions = {}): string | null {
    if (!hasMicrophone(run)) return null;
    const report = mic.stopTalkMicTap();
    run.isSilenceClear ||= report?.isMute === true;
    run.stoppedBy = how;
    if (how.discard) run.frames.length = 0;
    step(run, "stop");
    if (run.state === "typing") void finish(run);
    if (!report?.isMute) return null;
    return report.bytes > 0 ? HOLD_WORDS.noSound : HOLD_WORDS.noFrames;
  }

  function stopDictation(how: StopOptions = {}): void {
    const run = openRun();
    if (!run) return;
    const isShort = clock.monotonic() - run.begunAt < NO_SOUND_MIN_MS;
    run.isSilenceClear = isShort;
    const problem = closeMic(run, how);
    if (problem && !isShort && !how.discard && !how.interrupted) tell(problem);
  }

  const isSilent = ({ spokenAt }: Run) =>
    !services.isChordHeld() && clock.monotonic() - spokenAt >= TASK_PAUSE_MS;

  const hasUntyped = () =>
    runs.some(({ state, engine }) => state !== "listening" || engine?.hasUntyped === true);

  function holdsTasks(): boolean {
    const last = runs.at(-1);
    if (!last || clock.monotonic() - last.begunAt >= TASK_WAIT_MS) return false;
    return hasUntyped() || !isSilent(last);
  }

  function makeEngine(run: Run): DictationEngine {
    const { signal } = run.forgotten;
    const decoder = findDecoder();
    run.isBeforeTask = !taskWorksIn(null);
    dictated.beginRun();
    const made = new DictationEngine(
      createCallbacks({
        services,
        clock,
        synthesize,
        dictated,
        decoder,
        learner,
        language,
        perf,
        run,
        heard: (words) => noteHeard(run, words.trim() !== ""),
        unheard(error, pcm) {
          noteHeard(run, true);
          // A decoder that fails on this computer will fail again, so its speech is not kept.
          if (!signal.aborted) untyped.unheard(run, decoder ? null : error, pcm);
        },
        tell: (problem) => signal.aborted || tellOf(problem),
        async isTaskInFront() {
          if (!taskWorksIn(null) || (run.isBeforeTask && holdsTasks())) return false; // a later task waits
          const { available, pid } = await axReader.readFront();
          return taskWorksIn(available ? pid : null);
        },
      }),
      clock,
    );
    made.on("state", (state) => {
      // A task may have gone on in the silence before these words.
      if (state.phase === "recording" && isSilent(run)) run.isBeforeTask = !taskWorksIn(null);
      run.spokenAt = clock.monotonic();
      send("dictation:state", { ...state, holdChordLive: services.inputTapAlive() });
    });
    made.on("injected", ({ raw, cleaned, pcm, before }) => {
      if (signal.aborted) return;
      send("dictation:injected", { raw, cleaned });
      learnFrom(raw, cleaned);
      void armDictationEditWindow(cleaned || raw).then(async (after) => {
        // In a text that can only be read, such as a received mail, nothing has changed.
        if (after === null || after !== before || !(await isOnlyRead(axReader))) return;
        await sleep(clock, SHOWN_WAIT_MS);
        if ((await readText()) === before) keepUnwritten({ reason: "no-focus", pcm });
      });
      untyped.remind();
    });
    made.on("changed", () => untyped.changed(run));
    made.on("unwritten", keepUnwritten);
    function keepUnwritten(speech: { reason: string; pcm?: Uint8Array | undefined }): void {
      if (!signal.aborted) untyped.unwritten(run, speech);
    }
    made.on("timeout", () => {
      run.isSilenceClear = true;
      tell(closeMic(run) ?? Words.say("notice.dictation-ended", wordPlatform()));
    });
    return made;
  }

  async function typeKept(): Promise<void> {
    stopDictation();
    const run = newRun(clock, { isRetry: true });
    await turnOf(run);
    const utterances = run.forgotten.signal.aborted ? [] : await untyped.take(run);
    if (utterances.length > 0) begin(run);
    for (const pcm of utterances) run.engine?.pushUtterance(pcm);
    await finish(run);
    utterances.forEach(scrubBuffer);
  }

  /** What they have not typed yet is never typed. */
  const abandonRuns = () => runs.forEach(({ forgotten }) => forgotten.abort());

  return {
    startDictation,
    stopDictation,
    lastWords() {
      stopDictation();
      return runs.at(-1)?.typed.promise ?? null;
    },
    takeUntyped() {
      stopDictation({ interrupted: true });
      const left = runs
        .filter(({ forgotten }) => !forgotten.signal.aborted)
        .flatMap(({ engine, frames }) => engine?.untyped() ?? [Buffer.concat(frames)]);
      abandonRuns();
      return [...untyped.takeToSave(), ...left].filter((pcm) => pcm.length > 0);
    },
    offerUntyped: (utterances) => untyped.offerAgain(utterances),
    dictating: () => openRun() !== undefined,
    hasUntyped,
    holdsTasks,
    forgetDictated() {
      abandonRuns();
      stopDictation({ discard: true });
      cancelDictationEditWindow();
      language.reset();
      dictated = new Dictated(); // a write in progress still adds to the old one
      untyped.drop();
    },
  };
}
