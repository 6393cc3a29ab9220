/**
 * NAME     wire: sets up the native panels of a macOS development run, and native-only mode
 * PURPOSE  Each panel follows its setting. Other builds and systems have no native panels.
 * SCOPE    The `nativePanels` feature. It reports its mode through `core.status`.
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
import { createNativeChrome, type NativeSeat } from "#main/overlay/native-panels/chrome.ts";
import { createNativeSettings } from "#main/overlay/native-panels/settings.ts";
import type { Core } from "../core/contract.ts";
import type { Needs } from "../wires.ts";

/** The pushes that the hidden page still needs in native-only mode: audio, the native buttons and drawing. */
const NATIVE_ONLY_CHROME_ALLOWLIST: ReadonlySet<string> = new Set<PushChannel>([
  "audio:hold-mic",
  "audio:hold-warm",
  "listen:state",
  "moxel:tts:audio-chunk",
  "moxel:tts:playing",
  "moxel:tts:done",
  "moxel:tts:wake",
  "nativeBar:captureToggle",
  "nativeCompose:userTyped",
  "nativeCompose:submit",
  "nativeDrawer:send",
  "nativeDrawer:cancel",
  "answer:start",
  "answer:done",
  "answer:error",
  "auth:changed",
  "window:save-edits",
]);

export const needs = ["input", "answer"] as const;

export function wire(core: Core, features: Needs<typeof needs>): void {
  core.onStartup("window", () => mountPanels(core, features));
}

function mountPanels(core: Core, { input, answer }: Needs<typeof needs>): void {
  const { settings, liveSettings, state, shell, send } = core;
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
    ask: (words) => void answer.answerLane("ask", words),
  });
  const panel = createNativeSettings(seat, {
    apply: core.applySettingsPatch,
    hasKey: (provider) => new Map(Object.entries(settings.getKeysStatus())).get(provider) === true,
  });
  const mounts = (): Mounts => ({ ...chrome.mounts(), nativeSettingsMounted: panel.mounted() });

  // Called for every push, so the settings are read only when a panel is mounted.
  const nativeOnlyActive = () =>
    panel.mounted() &&
    attempt(() => computeNativeOnlyActive(seat.env(), seat.settings(), mounts())) === true;
  core.status.contribute({
    nativeOnlyActive,
    nativeOnlyDrops: (channel) =>
      shouldDropSendUnderNativeOnly(nativeOnlyActive(), channel, NATIVE_ONLY_CHROME_ALLOWLIST),
    nativeOnlyMissingPrerequisites: (prospective) =>
      computeNativeOnlyMissingPrerequisites({
        ...seat.env(),
        settings: prospective,
        mounts: mounts(),
      }),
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
  // The panels mount before the page has loaded, and a reloaded page has lost its state.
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
  answer.onAnswer((moment) => chrome.setAnswering(moment === "first-word"));
  input.parts.contribute({ nativeComposeKey: (line) => chrome.compose.takeKey(line) });
  core.onQuit("native-bar", chrome.destroyNativeBar);
  core.onQuit("native-drawer", chrome.destroyNativeDrawer);
  core.onQuit("native-settings", panel.destroyNativeSettings);
}
