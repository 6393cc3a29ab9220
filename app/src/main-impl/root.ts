/**
 * NAME     root: what the composition root hands to every domain
 * PURPOSE  one record holds the shell, the shared state and the doors between the main process and its pages
 * SCOPE    Root, the argument of every stage of a `wire-<domain>.ts`; createRoot for `boot`
 */
import {
  type ChannelRegistry,
  createChannelRegistry,
  type Send,
} from "#main/app/channel-registry.ts";
import { createTickCoordinator, type TickCoordinator } from "#main/app/tick-coordinator.ts";
import { type Clock, systemClock } from "#main/shared/clock.ts";
import type { Shell } from "#main/shell/contract.ts";
import { createPushDoor } from "./push-door.ts";
import { createQuit, type Quit } from "./quit.ts";
import type { SecretText } from "./reply-safe.ts";
import { createSenderChecks, type SenderChecks } from "./sender-checks.ts";
import { createState, type Services, type State } from "./state.ts";

export interface Root extends SenderChecks, Quit {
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
}

/** Until the rules of secret text are here, nothing is known to be secret. */
const NO_SECRETS: SecretText = {
  redactSecrets: (text) => text,
  createSecretStream: () => ({ push: (text) => text, flush: () => "", reset: () => {} }),
};

export function createRoot(shell: Shell, clock: Clock = systemClock): Root {
  const state = createState();
  const services: Partial<Services> = {};
  const root: Root = {
    shell,
    clock,
    state,
    services,
    channels: createChannelRegistry({ ipcMain: shell.ipcMain }),
    ...createSenderChecks(state),
    send: createPushDoor({
      state,
      secrets: NO_SECRETS,
      mirrorNotice: (notice) => services.mirrorNotice?.(notice),
      noteUpdateRequired: (error) => services.noteUpdateRequired?.(error),
      dropped: (channel) => !!services.nativeOnly?.active() && services.nativeOnly.drops(channel),
    }),
    tick: createTickCoordinator(undefined, { clock }),
    dataFolder: shell.app.getPath("userData"),
    ...createQuit({
      app: shell.app,
      clock,
      nativeOnly: () => services.nativeOnly?.active() ?? false,
    }),
  };
  root.onQuit("tick", () => root.tick.stop());
  return root;
}
