/**
 * NAME     session: starts and stops dictation runs
 * PURPOSE  The chord, the shortcut and the main window control the same run, and no words are lost between runs.
 * SCOPE    createDictation, for dictation/wire.ts.
 * NOTES    Two engines must not type at one caret, so a start waits until the previous engine has finished.
 */
import type { Send } from "#main/app/channel-registry.ts";
import { DictationEngine } from "#main/dictation/dictation-engine/index.ts";
import { LanguageSession } from "#main/dictation/language-session.ts";
import type { PerfTelemetry } from "#main/dictation/perf-telemetry.ts";
import type { TalkMic } from "#main/moxel/talk/hold/talk-mic.ts";
import type { ModelSettings } from "#main/providers/index.ts";
import type { LaneSessions } from "#main/services/gateway/lane-sessions.ts";
import type { SettingsStore } from "#main/services/settings/types.ts";
import { withTimeout } from "#main/shared/async.ts";
import { attempt } from "#main/shared/errors.ts";
import type { Clock } from "#main/shared/clock.ts";
import { isRefusal } from "#main/answer/refusal-payload.ts";
import type { OnDevice } from "../on-device/contract.ts";
import { createCallbacks, type Model, type RunDeps, type TextField } from "./callbacks.ts";
import { Dictated } from "./dictated.ts";
import { createEditWindow } from "./edit-window.ts";
import type { KeptLearner } from "./learner-file.ts";

export type Started =
  | { ok: true }
  | { ok: false; reason: "signed-out" | "stopped" | "no-microphone" };

export interface Dictation {
  /** `onStopped` is called when the run that this call started ends, for whatever reason. */
  startDictation: (options?: { onStopped?: () => void }) => Promise<Started>;
  /** With `discard`, the unfinished utterance is dropped. */
  stopDictation: (options?: { discard?: boolean }) => void;
  /** True while a run is active or starting. */
  dictating: () => boolean;
}

interface Services {
  settings: Pick<SettingsStore, "getSettings">;
  createProvider: (settings: ModelSettings) => Model;
  lanes: RunDeps["lanes"];
  laneSessions: Pick<LaneSessions, "dictation">;
  textInput: TextField;
  axReader: Pick<RunDeps, "readFront">;
  frontReads: { read: RunDeps["readScreen"] };
  mic: TalkMic;
  /** Absent in a packaged build. */
  onDevice?: Omit<OnDevice, "meetingDevice"> | undefined;
  /** The speech route names the on-device decoder. */
  wantsDevice: () => boolean;
  inputTapAlive: () => boolean;
  guide: ReturnType<RunDeps["guide"]>;
}
interface Deps {
  services: Services;
  clock: Clock;
  send: Send;
  synthesize: RunDeps["synthesize"];
  /** Shows the gateway's refusal with its action. */
  reportRefusal: (error: unknown) => void;
}

/** The first read of a large page takes seconds, which its spelling hints are not worth. */
const SCREEN_WAIT_MS = 500;

const WORDS = {
  signIn: "Sign in to dictate.",
  noMicrophone: "I can’t reach a microphone. Connect one and try again.",
  unheard: "I didn’t catch that. Try again.",
  tooLong: "That was too much to tidy up at once, so it stands as you said it.",
  unchanged: "I couldn’t change the selected text, so it stands as it was. Try again.",
  secure: "I don’t type into password fields.",
  unwritten: "I couldn’t type there. Click where the words should go, and say them again.",
};

export function createDictation(
  { services, clock, send, synthesize, reportRefusal }: Deps,
  { learner, learnFrom }: KeptLearner,
  perf: PerfTelemetry,
): Dictation {
  const language = new LanguageSession();
  const dictated = new Dictated();
  const editWindow = createEditWindow({
    readField: () => services.textInput.readFieldContext(),
    corrected: learnFrom,
    clock,
  });
  let engine: DictationEngine | null = null;
  /** Resolves once the previous engine has finished typing. */
  let finished: Promise<void> = Promise.resolve();
  /** Incremented at every start and stop, so that a waiting start can tell that it was superseded. */
  let latest = 0;
  let isStarting = false;

  const tell = (message: string) => send("notice", { message, kind: "warning" });

  async function startDictation({ onStopped }: { onStopped?: () => void } = {}): Promise<Started> {
    if (engine) return { ok: true };
    const own = ++latest;
    isStarting = true;
    await finished;
    if (own !== latest) return { ok: false, reason: "stopped" };
    isStarting = false;
    const made = makeEngine();
    if (!(made instanceof DictationEngine)) return made;
    const isOpen = services.mic.startTalkMicTap({
      frame: (pcm) => made.push(pcm),
      lost(why) {
        stopDictation();
        if (why === "failed") tell(WORDS.noMicrophone);
      },
    });
    if (!isOpen) {
      tell(WORDS.noMicrophone);
      return { ok: false, reason: "no-microphone" };
    }
    engine = made;
    made.on("state", ({ active }) => active || onStopped?.());
    made.start();
    return { ok: true };
  }

  function makeEngine(): DictationEngine | Extract<Started, { ok: false }> {
    const { settings, createProvider, lanes, laneSessions, textInput, axReader } = services;
    const { onDevice } = services;
    const decoder = services.wantsDevice() && onDevice?.status().ready ? onDevice : null;
    if (!decoder && !lanes()) {
      tell(WORDS.signIn);
      return { ok: false, reason: "signed-out" };
    }
    const now = settings.getSettings();
    let toldRefusal = false;
    dictated.beginRun();
    const made = new DictationEngine(
      createCallbacks({
        settings: now,
        provider: createProvider(now),
        lanes,
        decoder,
        collect: onDevice?.collect,
        session: laneSessions.dictation,
        text: textInput,
        synthesize,
        dictated,
        readFront: () => axReader.readFront(),
        readScreen: () => withTimeout(clock, SCREEN_WAIT_MS, services.frontReads.read()),
        learner,
        language,
        perf,
        guide: () => services.guide,
        unheard(error) {
          if (!isRefusal(error)) return tell(WORDS.unheard);
          if (!toldRefusal) reportRefusal(error);
          toldRefusal = true;
        },
        skipped: () => tell(WORDS.tooLong),
        unchanged: () => tell(WORDS.unchanged),
      }),
      clock,
    );
    made.on("state", (state) => {
      const holdChordLive = services.inputTapAlive();
      send("dictation:state", { ...state, holdChordLive });
    });
    made.on("injected", (typed) => {
      send("dictation:injected", typed);
      learnFrom(typed.raw, typed.cleaned);
      void editWindow.arm(typed.cleaned || typed.raw);
    });
    made.on("unwritten", ({ reason }) =>
      tell(reason === "secure-field" ? WORDS.secure : WORDS.unwritten),
    );
    made.on("timeout", () => stopDictation()); // the engine has stopped, but the microphone is still open
    return made;
  }

  function stopDictation(options: { discard?: boolean } = {}): void {
    latest++;
    isStarting = false;
    const ended = engine;
    engine = null;
    if (!ended) return;
    services.mic.stopTalkMicTap();
    const rest = attempt(() => ended.stop(options)) ?? Promise.resolve();
    finished = rest.catch(() => {}).then(() => void ended.removeAllListeners());
  }

  return { startDictation, stopDictation, dictating: () => isStarting || engine !== null };
}
