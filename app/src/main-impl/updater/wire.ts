/**
 * NAME     wire: the app's own updates
 * PURPOSE  a newer build is found and staged while nothing is going on, and the user is told once it is ready
 * SCOPE    services.updater; busy, where other domains say what a restart would cut
 */
import type { UpdateState } from "#bridge/types/update.ts";
import { platform } from "#main/platform/index.ts";
import { feedAddress } from "#main/services/updater/feed.ts";
import { loadFramework } from "#main/services/updater/framework.ts";
import { registerUpdatesIpc } from "#main/services/updater/ipc/updates.ts";
import { createUpdater } from "#main/services/updater/updater.ts";
import type { Root } from "../root.ts";
import { _installUpdateNow, _runRequiredUpdate, _whyBusy, UPDATE_ICON } from "./updates.ts";

/** Start-up has better things to do with the network. */
const FIRST_CHECK_MS = 30_000;
const READY_CARD_MS = 30_000;

declare module "../state.ts" {
  interface Services {
    /** The app menu has an update item. */
    updateStateChanged: (state: UpdateState) => void;
  }
}

export function onLoad({ services, state }: Root): void {
  services.busy = { answer: () => state.busy };
}

export function onReady(root: Root): void {
  const { shell, services, clock } = root;
  const updater = createUpdater({
    isBusy: () => _whyBusy(root) !== null,
    flavour: platform().updates.flavour(),
    onState: (state) => tell(root, state),
    feed: feedAddress(),
    version: shell.app.getVersion(),
    loadFramework,
    nativeUpdater: shell.autoUpdater,
    power: shell.powerMonitor,
    clock,
    fetch: (address, request) => shell.net.fetch(address, request),
  });
  services.updater = updater;
  services.noteUpdateRequired = (refusal) => {
    const { code, action, minClient } = Object(refusal);
    if (code === "client_update_required" || action === "update") updater.markRequired(minClient);
  };
  registerUpdatesIpc({
    channels: root.channels,
    fromTrustedFrame: root.fromTrustedFrame,
    getUpdater: () => updater,
    install: () => _installUpdateNow(root),
    runRequired: () => _runRequiredUpdate(root),
  });

  updater.setEnabled(services.settings?.getSettings().autoUpdate !== false);
  services.liveSettings?.onSaved(({ keys, after }) => {
    if (keys.includes("autoUpdate")) updater.setEnabled(after.autoUpdate !== false);
  });
  const stopFirstCheck = updater.feedUrl
    ? clock.after(FIRST_CHECK_MS, () => void updater.check())
    : () => {};
  root.onQuit("updater", () => {
    stopFirstCheck();
    updater.stop();
  });
}

/** With the notch or panel as home nobody sees the update row. */
function tell({ send, services, state: { notchMode } }: Root, state: UpdateState): void {
  send("update:state", state);
  services.updateStateChanged?.(state);
  if (!notchMode || state.status !== "ready") return;
  const card = {
    icon: UPDATE_ICON,
    kind: "info",
    text: "An update is ready. Restart to use it.",
    timeoutMs: READY_CARD_MS,
  };
  const restart = { id: "update-install", label: "Restart now" };
  if (!services.showCard?.({ ...card, actions: [restart] })) services.showCard?.(card);
}
