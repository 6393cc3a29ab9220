/**
 * NAME     session: starts and stops dictation runs
 * PURPOSE  The chord, the shortcut and the main window control the same run, and no words are lost between runs.
 * SCOPE    createDictation, for dictation/wire.ts.
 * NOTES    Two engines must not type at one caret, so an engine waits until the previous one has finished. The
 *          microphone is open meanwhile.
 */
import type { PayloadOf } from "#bridge/channels.ts";
import type { Send } from "#main/app/channel-registry.ts";
import {
  DictationEngine,
  INTERRUPTED,
  NO_CHANGE,
  type StopOptions,
} from "#main/dictation/dictation-engine/index.ts";
import { Dictated } from "#main/dictation/dictated.ts";
import { LanguageSession } from "#main/dictation/language-session.ts";
import type { PerfTelemetry } from "#main/dictation/perf-telemetry.ts";
import { HOLD_WORDS } from "#main/moxel/talk/hold/hold-words.ts";
import type { AxReader } from "#main/screen/ax/reader/index.ts";
import type { FieldContext } from "#main/screen/ax/text-inject.ts";
import type { MicReport, TalkMic } from "#main/moxel/talk/hold/talk-mic.ts";
import { AUTOMATION_REFUSED } from "#main/platform/io.ts";
import type { ModelSettings } from "#main/providers/index.ts";
import { GatewayError } from "#main/services/gateway/errors.ts";
import type { LaneSessions } from "#main/services/gateway/lane-sessions.ts";
import { scrubBuffer } from "#main/services/security/scrub-buffer.ts";
import type { SettingsStore } from "#main/services/settings/types.ts";
import { type Deferred, deferred, sleep, withTimeout } from "#main/shared/async.ts";
import { attempt, errorCode } from "#main/shared/errors.ts";
import type { Clock } from "#main/shared/clock.ts";
import { isRefusal } from "#main/answer/refusal-payload.ts";
import { Words } from "#page/lib/words/words.ts";
import type { OnDevice } from "../on-device/contract.ts";
import {
  createCallbacks,
  type Model,
  type RunDeps,
  TASK_IN_FRONT,
  type TextField,
} from "./callbacks.ts";
import { createEditWindow } from "./edit-window.ts";
import type { CardDesk } from "#main/overlay/card-desk/index.ts";
import { wordPlatform } from "#main/platform/word-platform.ts";
import { createKeptOffers } from "./kept-offers.ts";
import { createKeptSpeech } from "./kept-speech.ts";
import type { KeptLearner } from "./learner-file.ts";
import { hasNoField, isOnlyRead, isUnreadable } from "./no-field.ts";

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

/** A run whose engine does not exist yet, because the previous one is still typing. */
interface EarlyRun {
  frames: Uint8Array[];
  /** See `forgotten`. */
  signal: AbortSignal;
  /** Set once the run was stopped during the wait. */
  stopped: StopOptions | null;
  typed: Deferred<void>;
}

interface Services {
  settings: Pick<SettingsStore, "getSettings">;
  createProvider: (settings: ModelSettings) => Model;
  lanes: RunDeps["lanes"];
  laneSessions: Pick<LaneSessions, "dictation">;
  spokenLanguage: RunDeps["spokenLanguage"];
  textInput: TextField;
  axReader: Pick<RunDeps, "readFront"> & Pick<AxReader, "readSelection" | "readFrontmost">;
  frontReads: { read: RunDeps["readScreen"] };
  mic: TalkMic;
  /** Absent in a packaged build. */
  onDevice?: Omit<OnDevice, "meetingDevice"> | undefined;
  /** What to tell the user if the system refuses the microphone, or typing into other apps; null if neither. */
  missingPermission: () => string | null;
  /** The speech route names the on-device decoder. */
  wantsDevice: () => boolean;
  inputTapAlive: () => boolean;
  guide: ReturnType<RunDeps["guide"]>;
  isChordHeld: RunDeps["isChordHeld"];
  typesLineBreaks: RunDeps["typesLineBreaks"];
}
interface Deps {
  services: Services;
  clock: Clock;
  send: Send;
  synthesize: RunDeps["synthesize"];
  /** Tells the user at once why words were not typed. */
  tell: (message: string) => void;
  askToSignIn: () => void;
  /** Shows the gateway's refusal with its action. */
  dictationSttRefused: (error: unknown) => void;
  /** Offers kept speech. */
  cards: Pick<CardDesk, "ask" | "lookAgain">;
  /** The screen is locked, or another user has it. */
  isUserAway: () => boolean;
  taskWorksIn: DictationParts["taskWorksIn"];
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

/** The first read of a large page takes seconds, which its spelling hints are not worth. */
const SCREEN_WAIT_MS = 500;

/** For speech that is lost because there is no place to keep it. */
export const NOT_KEPT =
  "I can’t keep any more of your words. Please say the last ones again later.";

const WORDS = {
  noMicrophone: "I can’t reach a microphone. Connect one and try again.",
  unheard: "I didn’t catch that. Try again.",
  late: "Ottervale didn’t answer in time.",
  kept: "I kept your words.",
  tooLong: "That was too much to tidy up at once, so it stands as you said it.",
  unchanged: "I couldn’t change the selected text, so it stands as it was. Try again.",
  notErased: "I couldn’t delete all of that. Please delete the rest yourself.",
  notReplaced: "I couldn’t type all of the new text. If yours is gone, undo brings it back.",
  notPressed: "I couldn’t press the keys for that. Try again, or press them yourself.",
  keysRefused:
    "macOS doesn’t let me press keys. Switch on System Events in Privacy & Security, Automation.",
  notChanged: "That changed nothing. Select the text to change, and say it again.",
  selectedTooLong: "That’s too much text to change at once. Select less of it and try again.",
  duringTask: "I’m still working there. Say that again when I’m done.",
  elsewhere: "You went to another app, so I changed nothing there. Go back and say it again.",
  secure: "I don’t type into password fields.",
  interrupted: "That was interrupted. I kept your words.",
  unwrittenKept: "I couldn’t type there. I kept your words. Click where they should go.",
  noField: "I found no text field there. Click into one first. If you did, press again.",
  keptForLater: "I couldn’t type there. I kept your words.",
  unwritten: "I couldn’t type there. Click where the words should go, and say them again.",
  noChange:
    "That changed nothing in the selected text. I kept your words. Click where they should go.",
  selected: "Some text is selected, and I’d type over it. Click where your words should go.",
};

export function createDictation(
  deps: Deps,
  { learner, learnFrom }: KeptLearner,
  perf: PerfTelemetry,
): Dictation {
  const { services, clock, send, synthesize, tell, dictationSttRefused, isUserAway, cards } = deps;
  const language = new LanguageSession();
  let dictated = new Dictated();
  const { armDictationEditWindow, cancelDictationEditWindow } = createEditWindow({
    readField: () => services.textInput.readFieldContext(),
    corrected: learnFrom,
    clock,
  });
  const kept = createKeptSpeech({ clock, isOffered: () => offers.isOpen() });
  /** Text was selected when the last speech could not be transcribed, which may have been an instruction for it. */
  let isForSelection: Promise<boolean> = Promise.resolve(false);
  /**
   * The kept words were to be typed where no text field was found. They would be lost there. The next request types them
   * anyway, because some apps never show their fields.
   */
  let isWarned = false;
  /** Aborted when the speaker's account is left. */
  let forgotten = new AbortController();
  let engine: DictationEngine | null = null;
  /** Resolves once the previous engine has finished typing. */
  let finished: Promise<void> = Promise.resolve();
  /** `finished`, until it resolves. */
  let typing: Promise<void> | null = null;
  let early: EarlyRun | null = null;
  /** What can hold speech that is not typed yet: the engines, and the runs that wait for theirs. */
  const engines = new Set<DictationEngine>();
  const waiting = new Set<EarlyRun>();
  /** When the latest dictation began, or kept words were to be typed. */
  let begunAt = 0;
  /** When the latest run began to listen, or speech in it began or ended. */
  let spokenAt = 0;
  /** The runs whose speech was recorded and not recognised. */
  const wordless = new WeakSet<DictationEngine>();
  /** The runs in which nothing has counted as speech yet, and the user may wonder why. */
  const silent = new WeakSet<DictationEngine>();

  const offers = createKeptOffers({
    ask: cards.ask,
    typeKept,
    dismissed: () => kept.dismiss(),
    isWanted() {
      if (!kept.isSomething()) return false;
      return deps.taskWorksIn(null) || !kept.has(services.lanes()) ? "later" : true;
    },
  });

  async function startDictation({ onStopped }: { onStopped?: () => void } = {}): Promise<Started> {
    if (engine || early) return { ok: true };
    if (!findDecoder() && !services.lanes()) {
      deps.askToSignIn();
      return { ok: false, reason: "signed-out" };
    }
    const missing = services.missingPermission();
    if (missing) {
      tell(missing);
      return { ok: false, reason: "not-permitted" };
    }
    const run: EarlyRun = {
      frames: [],
      signal: forgotten.signal,
      stopped: null,
      typed: deferred(),
    };
    const isOpen = services.mic.startTalkMicTap({
      frame: (pcm) => (engine ? engine.push(pcm) : void run.frames.push(pcm)),
      lost(why) {
        endRun();
        if (why === "failed") tell(services.missingPermission() ?? WORDS.noMicrophone);
      },
    });
    if (!isOpen) {
      tell(WORDS.noMicrophone);
      return { ok: false, reason: "no-microphone" };
    }
    begunAt = clock.monotonic();
    early = run;
    waiting.add(run);
    await finished;
    waiting.delete(run);
    if (run.stopped) return typeEarlyRun(run, run.stopped);
    early = null;
    engine = makeEngine();
    silent.add(engine);
    engine.on("state", ({ active }) => active || onStopped?.());
    begin(engine, run);
    return { ok: true };
  }

  /** Types what was said in a hold that ended before the previous text was typed. */
  async function typeEarlyRun(run: EarlyRun, stopped: StopOptions): Promise<Started> {
    try {
      if (run.signal.aborted || run.frames.length === 0) return { ok: false, reason: "stopped" };
      const made = makeEngine();
      begin(made, run);
      await end(made, stopped);
      return { ok: true };
    } finally {
      run.typed.resolve();
    }
  }

  function begin(made: DictationEngine, { frames }: EarlyRun): void {
    made.start();
    for (const frame of frames) made.push(frame);
  }

  /** Resolves once the engine has typed everything. */
  async function end(ended: DictationEngine, options: StopOptions = {}): Promise<void> {
    await attempt(() => ended.stop(options))?.catch(() => {});
    ended.removeAllListeners();
    engines.delete(ended);
    const isUnheard = wordless.has(ended) || silent.has(ended);
    if (isUnheard && !options.discard && !options.interrupted) tell(WORDS.unheard);
  }

  const findDecoder = () =>
    (services.wantsDevice() && services.onDevice?.status().ready && services.onDevice) || null;

  const isSilent = () => !services.isChordHeld() && clock.monotonic() - spokenAt >= TASK_PAUSE_MS;

  const hasUntyped = () => early !== null || typing !== null || engine?.hasUntyped === true;

  const holdsTasks = () =>
    (hasUntyped() || (engine !== null && !isSilent())) &&
    clock.monotonic() - begunAt < TASK_WAIT_MS;

  /** `isRetry`: the speech was kept, and the user expects all of it. `isInsisted`: see `hasNoField`. */
  function makeEngine({ isRetry = false, isInsisted = false } = {}): DictationEngine {
    const { settings, createProvider, lanes, laneSessions, textInput, axReader } = services;
    const { onDevice } = services;
    const now = settings.getSettings();
    const decoder = findDecoder();
    const { signal } = forgotten;
    const tellSpeaker = (message: string) => signal.aborted || tell(message);
    let isBeforeTask = !deps.taskWorksIn(null);
    let isTold = false;
    /** The user believes that the words are kept, and has to be told of any that are not. */
    let isThoughtKept = false;
    let isHeard = false;
    dictated.beginRun();
    /** `isKnown`: there are words, or the user is told why there are none. */
    const noteHeard = (isKnown: boolean): void => {
      silent.delete(made);
      isHeard ||= isKnown;
      if (isRetry ? !isKnown : !isHeard) wordless.add(made);
      else if (!isRetry) wordless.delete(made);
    };
    async function isTaskInFront(): Promise<boolean> {
      if (!deps.taskWorksIn(null) || (isBeforeTask && holdsTasks())) return false; // a later task waits
      const { available, pid } = await axReader.readFront();
      return deps.taskWorksIn(available ? pid : null);
    }
    const made = new DictationEngine(
      createCallbacks({
        settings: now,
        provider: createProvider(now),
        lanes,
        decoder,
        collect: onDevice?.collect,
        session: laneSessions.dictation,
        spokenLanguage: services.spokenLanguage,
        text: textInput,
        synthesize,
        clock,
        isChordHeld: services.isChordHeld,
        typesLineBreaks: services.typesLineBreaks,
        dictated,
        signal,
        readFront: () => axReader.readFront(),
        readSelection: () => axReader.readSelection(),
        lacksField: () => hasNoField(axReader, { isInsisted }),
        readScreen: () => withTimeout(clock, SCREEN_WAIT_MS, services.frontReads.read()),
        learner,
        language,
        perf,
        guide: () => services.guide,
        heard: (words) => noteHeard(words.trim() !== ""),
        unheard(error, pcm) {
          noteHeard(true);
          if (signal.aborted) return;
          const cause = passingCause(error);
          const isKept =
            cause !== null &&
            !decoder &&
            kept.keep(pcm, { owner: lanes(), run: made, isSaved: isRetry });
          if (isKept) {
            isForSelection = readField().then(hasSelection);
            isWarned = false;
            offers.remindLater();
          }
          if (!cause && !isRefusal(error)) return tell(WORDS.unheard);
          if (isTold && (isKept || !isThoughtKept)) return;
          isTold = true;
          isThoughtKept = isKept;
          if (cause && !decoder && !isKept) return tell(NOT_KEPT);
          if (isKept) return offers.offer(`${cause} ${WORDS.kept}`);
          if (isRefusal(error)) dictationSttRefused(error);
          else tell(WORDS.unheard);
        },
        noteCleanupSkipped: () => tellSpeaker(WORDS.tooLong),
        isTaskInFront,
        notDuringTask: () => tellSpeaker(WORDS.duringTask),
        notElsewhere: () => tellSpeaker(WORDS.elsewhere),
        notErased: () => tellSpeaker(WORDS.notErased),
        notReplaced: () => tellSpeaker(WORDS.notReplaced),
        notChanged: () => tellSpeaker(WORDS.notChanged),
        notPressed: (detail) =>
          tellSpeaker(AUTOMATION_REFUSED.test(detail) ? WORDS.keysRefused : WORDS.notPressed),
        unchanged: (isTooLong) => tellSpeaker(isTooLong ? WORDS.selectedTooLong : WORDS.unchanged),
      }),
      clock,
    );
    engines.add(made);
    made.on("state", (state) => {
      // A task may have gone on in the silence before these words.
      if (state.phase === "recording" && isSilent()) isBeforeTask = !deps.taskWorksIn(null);
      spokenAt = clock.monotonic();
      sendDictationState(state);
    });
    made.on("injected", ({ raw, cleaned, pcm, before }) => {
      if (signal.aborted) return;
      send("dictation:injected", { raw, cleaned });
      learnFrom(raw, cleaned);
      void armDictationEditWindow(cleaned || raw).then(async (after) => {
        // In a text that can only be read, such as a received mail, nothing has changed.
        if (after === null || after !== before || !(await isOnlyRead(axReader))) return;
        await sleep(clock, SHOWN_WAIT_MS);
        const field = await readField();
        if (field?.ok && field.value === before) keepUnwritten({ reason: "no-focus", pcm });
      });
      offers.remind();
    });
    made.on("changed", () => {
      kept.dropDoubtful(made);
      cards.lookAgain(); // there may be nothing left to offer
    });
    made.on("unwritten", keepUnwritten);
    function keepUnwritten({
      reason,
      pcm,
    }: {
      reason: string;
      pcm?: Uint8Array | undefined;
    }): void {
      if (signal.aborted) return;
      // The words were not meant for the password field of a lock screen.
      if (reason === "secure-field" && !isUserAway()) return tell(WORDS.secure);
      const isDoubtful = reason === NO_CHANGE;
      const origin = { owner: lanes(), run: made, isDoubtful, isSaved: isRetry };
      const isKept = pcm && kept.keep(pcm, origin);
      if (isKept) {
        isForSelection = Promise.resolve(false);
        isWarned = false;
        isThoughtKept = true;
      }
      if (isKept && isTold) return;
      isTold = true;
      if (reason === TASK_IN_FRONT) {
        tell(isKept ? WORDS.keptForLater : WORDS.duringTask);
        if (isKept) offers.offer(WORDS.unwrittenKept, { isTold: true });
        return;
      }
      if (isKept && reason === INTERRUPTED) return offers.offer(WORDS.interrupted);
      if (isKept) return offers.offer(isDoubtful ? WORDS.noChange : WORDS.unwrittenKept);
      if (isDoubtful) return tell(WORDS.unchanged);
      // Without speech to keep, it was a rewrite. The selected text may be gone, and the new one there in part.
      const isRewrite = !pcm && reason !== "selection-gone";
      tell(isRewrite ? WORDS.notReplaced : WORDS.unwritten);
    }
    made.on("timeout", () => {
      silent.delete(made);
      const report = endRun(); // the engine has stopped, but the microphone is still open
      tell((report && soundless(report)) ?? Words.say("notice.dictation-ended", wordPlatform()));
    });
    return made;
  }

  function sendDictationState(state: Omit<PayloadOf<"dictation:state">, "holdChordLive">): void {
    send("dictation:state", { ...state, holdChordLive: services.inputTapAlive() });
  }

  function typeKept(): void {
    stopDictation();
    begunAt = clock.monotonic();
    void finishWith(finished.then(typeKeptNow));
  }

  async function typeKeptNow(): Promise<void> {
    const field = kept.has(services.lanes()) ? await readField() : null;
    // The words would be taken as an instruction for selected text.
    if (hasSelection(field) && !(await isForSelection)) return offers.offer(WORDS.selected);
    const isBlind = field !== null && isUnreadable(field);
    const isInsisted = isBlind && isWarned;
    if (isBlind && !isWarned && (await hasNoField(services.axReader))) {
      isWarned = true;
      return offers.offer(WORDS.noField);
    }
    const utterances = kept.take(services.lanes());
    if (utterances.length === 0) return tell(WORDS.unheard);
    const made = makeEngine({ isRetry: true, isInsisted });
    made.start();
    for (const pcm of utterances) made.pushUtterance(pcm);
    await end(made);
    utterances.forEach(scrubBuffer);
  }

  const readField = async (): Promise<FieldContext | null> =>
    (await attempt(() => services.textInput.readFieldContext())?.catch(() => null)) ?? null;

  function stopDictation(options: StopOptions = {}): void {
    const isLong = clock.monotonic() - begunAt >= NO_SOUND_MIN_MS;
    if (engine && !isLong) silent.delete(engine);
    const report = endRun(options);
    const problem = report && soundless(report);
    if (problem && isLong && !options.discard && !options.interrupted) tell(problem);
  }

  /** Returns what the microphone delivered, or null if no run was active. */
  function endRun(options: StopOptions = {}): MicReport | null {
    const [run, ended] = [early, engine];
    if (!run && !ended) return null;
    early = engine = null;
    const report = services.mic.stopTalkMicTap();
    if (ended && report?.isMute) silent.delete(ended); // the user is told of that instead
    if (ended) void finishWith(end(ended, options));
    if (!run) return report;
    run.stopped = options;
    if (options.discard) run.frames.length = 0;
    void finishWith(run.typed.promise);
    return report;
  }

  function finishWith(work: Promise<void>): Promise<void> {
    finished = typing = work;
    const settled = () => {
      if (typing === work) typing = null;
    };
    work.then(settled, settled);
    return work;
  }

  /** What they have not typed yet is never typed. */
  function abandonRuns(): void {
    forgotten.abort();
    engines.clear();
    waiting.clear();
  }

  return {
    startDictation,
    stopDictation,
    lastWords() {
      stopDictation();
      return typing;
    },
    takeUntyped() {
      stopDictation({ interrupted: true });
      const untyped = [
        ...kept.takeToSave(),
        ...[...engines].flatMap((one) => one.untyped()),
        ...[...waiting].map(({ frames }) => Buffer.concat(frames)),
      ];
      abandonRuns();
      return untyped.filter((pcm) => pcm.length > 0);
    },
    offerUntyped(utterances) {
      const origin = { owner: services.lanes(), run: utterances, isSaved: true };
      for (const pcm of utterances) kept.keep(pcm, origin);
      utterances.forEach(scrubBuffer);
      if (utterances.length > 0) offers.again();
    },
    dictating: () => early !== null || engine !== null,
    hasUntyped,
    holdsTasks,
    forgetDictated() {
      abandonRuns();
      forgotten = new AbortController();
      stopDictation({ discard: true });
      cancelDictationEditWindow();
      language.reset();
      dictated = new Dictated(); // a write in progress still adds to the old one
      kept.drop();
    },
  };
}

/** What to tell the user if the microphone delivered no sound, else null. */
function soundless({ isMute, bytes }: MicReport): string | null {
  if (!isMute) return null;
  return bytes > 0 ? HOLD_WORDS.noSound : HOLD_WORDS.noFrames;
}

const hasSelection = (field: FieldContext | null): boolean =>
  field?.ok === true && field.selLength > 0;

/** Returns a sentence for a failure that is not the audio's fault and can end, or null for any other. */
function passingCause(error: unknown): string | null {
  if (error instanceof GatewayError)
    return error.action === "retry" || error.action === "wait" ? error.message : null;
  const isLate =
    errorCode(error) === "timeout" || (error instanceof Error && error.name === "TimeoutError");
  return isLate ? WORDS.late : null;
}
