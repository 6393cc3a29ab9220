/**
 * NAME     root: what the composition root hands to every domain
 * PURPOSE  one record holds the shell, the shared state and the doors between the main process and its pages
 * SCOPE    Root, the argument of every stage of a `<feature>/wire.ts`; createRoot for `boot`
 */
import {
  type ChannelRegistry,
  createChannelRegistry,
  type Send,
} from "#main/app/channel-registry.ts";
import { createTickCoordinator, type TickCoordinator } from "#main/app/tick-coordinator.ts";
import { createFileAppend } from "#main/diagnostics/file-append.ts";
import { createTurnLog, NO_TURN_LOG, type TurnLog } from "#main/diagnostics/turn-log.ts";
import { type Clock, systemClock } from "#main/shared/clock.ts";
import type { Shell } from "#main/shell/contract.ts";
import { type AccountMoves, createAccountMoves } from "./core/account-moves.ts";
import type { Identity } from "./core/identity.ts";
import { createPushDoor } from "./core/push-door.ts";
import { createQuit, type Quit } from "./core/quit.ts";
import { createSenderChecks, type SenderChecks } from "./core/sender-checks.ts";
import { createState, type Services, type State } from "./state.ts";
import { createVoiceReport, type VoiceReport } from "#main/diagnostics/voice-report.ts";

export interface Root extends SenderChecks, Quit, AccountMoves {
  readonly shell: Shell;
  readonly clock: Clock;
  readonly state: State;
  /** Ask at every use (`root.services.notes?.…`): a neighbour may start later, or not at all. */
  readonly services: Partial<Services>;
  readonly channels: ChannelRegistry;
  /** To the main window. */
  readonly send: Send;
  readonly tick: TickCoordinator;
  /** Where this process keeps its files. */
  readonly dataFolder: string;
  /** Does nothing but in a build for testers. */
  readonly turnLog: TurnLog;
  /** Hears from the speech path how each reply's sound fares. */
  readonly voiceReport: VoiceReport;
}

export function createRoot(shell: Shell, { staging }: Identity, clock: Clock = systemClock): Root {
  const state = createState();
  const services: Partial<Services> = {};
  const dataFolder = shell.app.getPath("userData");
  const turnLog = staging
    ? createTurnLog({ append: createFileAppend({ dir: dataFolder }), clock })
    : NO_TURN_LOG;
  const root: Root = {
    shell,
    clock,
    state,
    services,
    channels: createChannelRegistry({ ipcMain: shell.ipcMain }),
    ...createSenderChecks(state),
    ...createAccountMoves(),
    send: createPushDoor({
      state,
      mirrorNotice: (notice) => services.mirrorNotice?.(notice),
      noteUpdateRequired: (error) => services.noteUpdateRequired?.(error),
      dropped: (channel) => services.nativeOnlyDrops?.(channel) ?? false,
    }),
    tick: createTickCoordinator(undefined, { clock }),
    dataFolder,
    turnLog,
    voiceReport: createVoiceReport({
      turnLog,
      clock,
      narrationPending: () => services.narrationPending?.() ?? false,
    }),
    ...createQuit({
      app: shell.app,
      autoUpdater: shell.autoUpdater,
      clock,
      nativeOnlyActive: () => services.nativeOnlyActive?.() ?? false,
    }),
  };
  root.onQuit("turn-log", () => turnLog.flush());
  root.onQuit("tick", () => root.tick.stop());
  return root;
}
