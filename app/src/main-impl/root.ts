/**
 * NAME     root: the shell, the shared state and the channels between the main process and its pages
 * PURPOSE  Holds the process-wide plumbing that exists before the shell is ready. Core extends it.
 * SCOPE    Root; createRoot, for `boot`.
 */
import type { PayloadOf } from "#bridge/channels.ts";
import {
  type ChannelRegistry,
  createChannelRegistry,
  type Send,
} from "#main/app/channel-registry.ts";
import { openExternalAllowed } from "#main/app/open-external.ts";
import { createTickCoordinator, type TickCoordinator } from "#main/app/tick-coordinator.ts";
import { createFileAppend } from "#main/diagnostics/file-append.ts";
import { createTurnLog, NO_TURN_LOG, type TurnLog } from "#main/diagnostics/turn-log.ts";
import { createVoiceReport, type VoiceReport } from "#main/diagnostics/voice-report.ts";
import { createSpeechHold, type SpeechHold } from "#main/moxel/gates/speech-hold.ts";
import type { Clock } from "#main/shared/clock.ts";
import { createQuestions, type Questions } from "#main/moxel/question/questions.ts";
import { createSecrets, type Secrets } from "#main/moxel/question/secrets.ts";
import { createPanicLog, type PanicLog } from "#main/shared/panic-log.ts";
import type { Shell } from "#main/shell/contract.ts";
import { type AccountMoves, createAccountMoves } from "./core/account-moves.ts";
import { createEvent, type Emitter, type Subscribe } from "./core/events.ts";
import type { Identity } from "./core/identity.ts";
import type { Parts } from "./core/parts.ts";
import { createPushDoor, type PushDoor } from "./core/push-door.ts";
import { createQuit, type Quit } from "./core/quit.ts";
import { createSenderChecks, type SenderChecks } from "./core/sender-checks.ts";
import type { Startup } from "./core/startup.ts";
import { type Busy, createBusy, createStatus, type Status } from "./core/status.ts";
import { createState, type State } from "./state.ts";

export interface Root extends SenderChecks, Quit, AccountMoves, Pick<Startup, "onStartup"> {
  readonly shell: Shell;
  readonly clock: Clock;
  readonly state: State;
  readonly status: Parts<Status>;
  /** The question that Moxel is answering, and what was said before it. */
  readonly questions: Questions;
  /** The passwords and codes that were on the screen. No answer may repeat them. */
  readonly secrets: Secrets;
  /** Work in progress that a restart would interrupt. */
  readonly busy: Parts<Busy>;
  /** Who is speaking or listening. */
  readonly speechHold: SpeechHold;
  readonly channels: ChannelRegistry;
  /** Pushes to the main window. */
  readonly send: Send;
  /** A notice was sent, which the card desk shows. */
  readonly onNotice: Subscribe<[notice: PayloadOf<"notice">]>;
  /** Shows a notice in the main window's own row. Only for the card desk. */
  readonly showInRow: PushDoor["showInRow"];
  /** The gateway refused this build as too old. */
  readonly updateRequired: Emitter<[minClient: unknown]>;
  /** Opens a web or mail address in the user's own app. Resolves to false for any other address. */
  readonly openExternal: (address: unknown) => Promise<boolean>;
  readonly tick: TickCoordinator;
  /** Where this process keeps its files. */
  readonly dataFolder: string;
  readonly panicLog: PanicLog;
  /** Records only in a staging build. */
  readonly turnLog: TurnLog;
  /** Records how the audio of each reply went. */
  readonly voiceReport: VoiceReport;
}

interface Deps extends Pick<Root, "shell" | "clock" | "onStartup"> {
  identity: Identity;
}

export function createRoot({ shell, identity, clock, onStartup }: Deps): Root {
  const state = createState();
  const questions = createQuestions(clock);
  const secrets = createSecrets(questions);
  const status = createStatus();
  const dataFolder = shell.app.getPath("userData");
  const turnLog = identity.staging
    ? createTurnLog({ append: createFileAppend({ dir: dataFolder }), clock })
    : NO_TURN_LOG;
  const notice = createEvent<[PayloadOf<"notice">]>("notice");
  const updateRequired = createEvent<[minClient: unknown]>("updateRequired");
  const root: Root = {
    shell,
    clock,
    state,
    status,
    questions,
    secrets,
    busy: createBusy(state),
    speechHold: createSpeechHold(),
    onStartup,
    channels: createChannelRegistry({ ipcMain: shell.ipcMain }),
    ...createSenderChecks(state),
    ...createAccountMoves(),
    ...createPushDoor({
      state,
      secrets,
      onSettled: (task) => onStartup("home", task),
      showNotice: notice.emit,
      noteUpdateRequired(error) {
        const { code, action, minClient } = Object(error);
        if (code === "client_update_required" || action === "update")
          updateRequired.emit(minClient);
      },
      dropped: (channel) => status.nativeOnlyDrops(channel),
    }),
    onNotice: notice.on,
    updateRequired,
    openExternal: (address) => openExternalAllowed(address, (to) => shell.shell.openExternal(to)),
    tick: createTickCoordinator(undefined, { clock }),
    dataFolder,
    panicLog: createPanicLog(dataFolder, clock),
    turnLog,
    voiceReport: createVoiceReport({ turnLog, clock, narrationPending: status.narrationPending }),
    ...createQuit({
      app: shell.app,
      autoUpdater: shell.autoUpdater,
      clock,
      nativeOnlyActive: status.nativeOnlyActive,
    }),
  };
  questions.onBegin(root.speechHold.questionBegan);
  root.onAccountMove("forget", questions.clear);
  root.onAccountMove("forget", secrets.clear);
  root.onQuit("turn-log", () => turnLog.flush());
  root.onQuit("tick", () => root.tick.stop());
  return root;
}
