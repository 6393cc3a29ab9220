/**
 * NAME     updates: the update row in Settings
 * PURPOSE  every step starts with the user; nothing installs on a schedule and nothing asks twice
 * SCOPE    registerUpdatesIpc, once at start
 * NOTES    any other frame sees what a build without a feed shows, and so does everybody before the updater is made
 */
import type { RequiredUpdateAnswer, RestartAnswer } from "#bridge/types/update.ts";
import { type ChannelRegistry, fromNobody, type SenderCheck } from "#main/app/channel-registry.ts";
import type { Updater } from "../updater.ts";

export interface UpdatesIpcDeps {
  channels: ChannelRegistry;
  fromTrustedFrame?: SenderCheck;
  getUpdater: () => Updater | null;
  /** Restart now: refuses while it would cut work, and says which. */
  install: () => RestartAnswer;
  runRequired: () => Promise<RequiredUpdateAnswer>;
}

const INERT = { status: "inert" } as const;
const REFUSED = { ok: false } as const;

export function registerUpdatesIpc(deps: UpdatesIpcDeps): void {
  const { channels, fromTrustedFrame = fromNobody, getUpdater } = deps;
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
