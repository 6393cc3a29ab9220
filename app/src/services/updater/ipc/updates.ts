/**
 * NAME     updates: the channels of the update row in Settings
 * PURPOSE  Each step here is started by the user, and none asks for a second confirmation.
 * SCOPE    registerUpdatesIpc, once at start.
 * NOTES    Other frames, and all requests before the updater exists, get the state of a build without a feed.
 */
import type { RequiredUpdateAnswer, RestartAnswer } from "#bridge/types/update.ts";
import type { ChannelRegistry, SenderCheck } from "#main/app/channel-registry.ts";
import type { Updater } from "../updater.ts";

export interface UpdatesIpcDeps {
  channels: ChannelRegistry;
  fromTrustedFrame: SenderCheck;
  getUpdater: () => Updater | null;
  /** Restarts into the update. Refuses, with the reason, while that would interrupt work. */
  install: () => RestartAnswer;
  runRequired: () => Promise<RequiredUpdateAnswer>;
}

const INERT = { status: "inert" } as const;
const REFUSED = { ok: false } as const;

export function registerUpdatesIpc(deps: UpdatesIpcDeps): void {
  const { channels, fromTrustedFrame, getUpdater } = deps;
  const inertState = { ...INERT, enabled: false };
  channels.handle(
    "update:state",
    fromTrustedFrame,
    () => getUpdater()?.state() ?? inertState,
    inertState,
  );
  channels.handle(
    "update:check",
    fromTrustedFrame,
    () => getUpdater()?.check(true) ?? INERT,
    INERT,
  );
  channels.handle(
    "update:download",
    fromTrustedFrame,
    () => getUpdater()?.download() ?? INERT,
    INERT,
  );
  channels.handle("update:install", fromTrustedFrame, () => deps.install(), REFUSED);
  channels.handle("update:run-required", fromTrustedFrame, () => deps.runRequired(), REFUSED);
}
