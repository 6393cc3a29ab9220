/**
 * NAME     wire: sets up the app's own updates
 * PURPOSE  Finds and stages a newer build while the app is idle, and tells the user when it is ready.
 * SCOPE    The `updater` feature.
 */
import type { UpdateState, UpdateStatus } from "#bridge/types/update.ts";
import { platform } from "#main/platform/index.ts";
import { feedAddress } from "#main/services/updater/feed.ts";
import { loadFramework } from "#main/services/updater/framework.ts";
import { registerUpdatesIpc } from "#main/services/updater/ipc/updates.ts";
import { createUpdater, type Updater } from "#main/services/updater/updater.ts";
import type { Core } from "../core/contract.ts";
import { createEvent } from "../core/events.ts";
import type { Updates } from "./contract.ts";
import {
  answerRefusal,
  checkAndTell,
  installUpdateNow,
  runRequiredUpdate,
  tellUpdateFailed,
  UPDATE_ICON,
  whyBusy,
} from "./updates.ts";
import { UPDATE_WORDS } from "#page/lib/words/update-words.ts";

/** Keeps the first check away from the network traffic of start-up. */
const FIRST_CHECK_MS = 30_000;
const READY_CARD_MS = 30_000;
const UNDER_WAY: readonly UpdateStatus[] = ["checking", "available", "downloading"];

export function wire(core: Core): Updates {
  const { shell, clock, cards } = core;
  const stateChanged = createEvent<[UpdateState]>("updater.stateChanged");
  /** The user was told that an update is on its way. */
  let isAwaited = false;
  const updater = createUpdater({
    isBusy: () => whyBusy(core) !== null,
    flavour: platform().updates.flavour(),
    onState(state) {
      core.send("update:state", state);
      stateChanged.emit(state);
      if (state.status === "ready") offerRestart(core);
      if (state.status === "error" && isAwaited) tellUpdateFailed(core);
      if (!UNDER_WAY.includes(state.status)) isAwaited = false;
    },
    feed: feedAddress(),
    version: shell.app.getVersion(),
    loadFramework,
    nativeUpdater: shell.autoUpdater,
    power: shell.powerMonitor,
    clock,
    fetch: (address, request) => shell.net.fetch(address, request),
  });
  const deps = { ...core, updater };
  const installNow = () => installUpdateNow(deps, { tell: true });
  core.updateRequired.on((minClient) => updater.markRequired(minClient));
  cards.onButton("refusal-update", () => {
    void answerRefusal(deps).then((isComing) => (isAwaited = isComing));
  });
  cards.onButton("update-install", installNow);
  registerUpdatesIpc({
    channels: core.channels,
    fromTrustedFrame: core.fromTrustedFrame,
    getUpdater: () => updater,
    install: () => installUpdateNow(deps),
    runRequired: () => runRequiredUpdate(deps),
  });

  const stopUpdater = startUpdater(core, updater);
  core.onQuit("updater", stopUpdater);
  core.onQuit("session-end", () => updater.keepInstaller());
  core.onQuit("restart", () => updater.keepInstaller());
  return {
    state: () => updater.state(),
    async check() {
      isAwaited = await checkAndTell(deps);
    },
    installNow,
    onStateChanged: stateChanged.on,
  };
}

/** Returns a function that ends all checks. */
function startUpdater({ clock, settings, liveSettings }: Core, updater: Updater): () => void {
  updater.setEnabled(settings.getSettings().autoUpdate !== false);
  liveSettings.onSaved(({ keys, after }) => {
    if (keys.includes("autoUpdate")) updater.setEnabled(after.autoUpdate !== false);
  });
  const stopFirstCheck = updater.feedUrl
    ? clock.after(FIRST_CHECK_MS, () => void updater.check())
    : () => {};
  return () => {
    stopFirstCheck();
    updater.stop();
  };
}

/** Shows a card, because the update row in Settings is hidden while the notch or panel is home. */
function offerRestart({ state, cards }: Core): void {
  if (!state.notchMode) return;
  const card = {
    icon: UPDATE_ICON,
    kind: "info",
    text: UPDATE_WORDS.ready,
    timeoutMs: READY_CARD_MS,
  };
  const actions = [{ id: "update-install", label: UPDATE_WORDS.restart }];
  cards.ask({ owner: "updater", rank: "offer", card: { ...card, actions } });
}
