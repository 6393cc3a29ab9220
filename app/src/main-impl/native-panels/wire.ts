/**
 * NAME     wire: the native panels of a macOS development run, and the posture in which there is nothing else
 * PURPOSE  a panel comes and goes with its switch; in every other build and system there are none
 * SCOPE    services.nativeOnlyActive, nativeOnlyDrops, nativeOnlyLacks and applySettingsPatch
 */
import type { PushChannel } from "#bridge/channels.ts";
import { envHatchActive } from "#main/app/env-hatch.ts";
import { computeMountTransition, REQUIRED_SETTINGS } from "#main/overlay/gates/native-chrome.ts";
import {
  computeNativeOnlyActive,
  computeNativeOnlyMissingPrerequisites,
  type Mounts,
  shouldDropSendUnderNativeOnly,
} from "#main/overlay/gates/native-only.ts";
import { macOverlay } from "#main/overlay/mac-overlay-native/index.ts";
import { platform } from "#main/platform/index.ts";
import { attempt } from "#main/shared/errors.ts";
import { applyNativeSettingsPatch } from "../settings/apply-patch.ts";
import { createNativeChrome, type NativeSeat } from "#main/overlay/native-panels/chrome.ts";
import { createNativeSettings } from "#main/overlay/native-panels/settings.ts";
import type { Root } from "../root.ts";
import type {} from "../answer/wire.ts";
import type {} from "../input/wire.ts";
import type {} from "../settings/wire.ts";

declare module "../state.ts" {
  interface Services {
    /** For a change that the user made somewhere else than in a page: a native control, an answer on a card. */
    applySettingsPatch: (patch: object) => void;
  }
}

/** What the hidden page still does with no window of its own: it hears, acts for the native buttons, speaks and draws. */
const NATIVE_ONLY_CHROME_ALLOWLIST: ReadonlySet<string> = new Set<PushChannel>([
  "audio:hold-mic",
  "audio:hold-warm",
  "listen:state",
  "moxel:tts:audio-chunk",
  "moxel:tts:playing",
  "moxel:tts:done",
  "nativeBar:captureToggle",
  "nativeCompose:userTyped",
  "nativeCompose:submit",
  "nativeDrawer:send",
  "nativeDrawer:cancel",
  "answer:start",
  "answer:done",
  "answer:error",
  "auth:changed",
]);

export function onReady(root: Root): void {
  root.services.applySettingsPatch = (patch) => applyNativeSettingsPatch(root, patch);
}

export function onWindow(root: Root): void {
  const { services, state, shell, send } = root;
  const { settings, liveSettings } = services;
  if (!settings || !liveSettings) return;
  const windowBounds = () => (state.win && !state.win.isDestroyed() ? state.win.getBounds() : null);
  const seat: NativeSeat = {
    overlay: macOverlay(),
    env: () => ({
      isMac: platform().id === "mac",
      macOverlayAvailable: macOverlay().available,
      nativeUiDev: envHatchActive("OTTERVALE_NATIVE_UI"),
    }),
    settings: () => settings.getSettings(),
    send,
    windowBounds,
    workArea() {
      const bounds = windowBounds();
      const { screen } = shell;
      return (bounds ? screen.getDisplayMatching(bounds) : screen.getPrimaryDisplay()).workArea;
    },
  };
  const chrome = createNativeChrome(seat, {
    quit: () => shell.app.quit(),
    ask(words) {
      services.appendToComposeCorpus?.(words);
      void services.answerLane?.("ask", words);
    },
  });
  const panel = createNativeSettings(seat, {
    apply: (patch) => services.applySettingsPatch?.(patch),
    hasKey: (provider) => new Map(Object.entries(settings.getKeysStatus())).get(provider) === true,
  });
  const mounts = (): Mounts => ({ ...chrome.mounts(), nativeSettingsMounted: panel.mounted() });

  // Asked at every push: where no panel can stand, the settings aren't read for it.
  const nativeOnlyActive = () =>
    panel.mounted() &&
    attempt(() => computeNativeOnlyActive(seat.env(), seat.settings(), mounts())) === true;
  services.nativeOnlyActive = nativeOnlyActive;
  services.nativeOnlyDrops = (channel) =>
    shouldDropSendUnderNativeOnly(nativeOnlyActive(), channel, NATIVE_ONLY_CHROME_ALLOWLIST);
  services.nativeOnlyLacks = (prospective) =>
    computeNativeOnlyMissingPrerequisites({
      ...seat.env(),
      settings: prospective,
      mounts: mounts(),
    });
  if (!seat.env().macOverlayAvailable) return;

  const mountOpen = () => {
    chrome.mountOpen();
    panel.mountNativeSettings();
  };
  mountOpen();
  liveSettings.onSaved(({ before, after }) => {
    const moves = REQUIRED_SETTINGS.map((flag) => computeMountTransition(before, after, flag));
    if (!after.nativeSettings) panel.destroyNativeSettings();
    if (moves.includes("destroy")) chrome.destroyClosed();
    if (moves.includes("mount")) mountOpen();
    panel.syncNativeSettingsControls(before, after);
  });
  // At start-up the panels stand before the page can hear of it, and a page that loads again has forgotten.
  state.win?.webContents.on("did-finish-load", () => {
    chrome.announce();
    if (panel.mounted()) send("nativesettings:mounted", {});
  });
  for (const moved of ["move", "resize"] as const) {
    state.win?.on(moved, () => {
      chrome.follow();
      panel.follow();
    });
  }
  services.typedTurn?.onAnswer((moment) => chrome.setAnswering(moment === "first-word"));
  const typeIntoNotch = services.composeKeys;
  services.composeKeys = (line) => chrome.compose.takeKey(line) || typeIntoNotch?.(line);
  root.onQuit("native-bar", chrome.destroyNativeBar);
  root.onQuit("native-drawer", chrome.destroyNativeDrawer);
  root.onQuit("native-settings", panel.destroyNativeSettings);
}
