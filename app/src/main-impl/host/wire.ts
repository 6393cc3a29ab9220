/**
 * NAME     wire: registers the channels by which pages ask about the app and the computer
 * PURPOSE  Covers the window, the clipboard, first-run setup, the login item and permissions.
 * SCOPE    The `host` feature.
 */
import { release } from "node:os";
import { registerClipboardIpc } from "#main/app/ipc/clipboard.ts";
import { registerDevTapIpc } from "#main/app/ipc/dev-tap.ts";
import { registerArmKeysIpc, registerFirstRunIpc } from "#main/app/ipc/first-run.ts";
import { registerHostInfoIpc } from "#main/app/ipc/host-info.ts";
import { registerLoginItemIpc } from "#main/app/ipc/login-item.ts";
import { registerPermissionsIpc } from "#main/app/ipc/permissions.ts";
import { registerWindowIpc } from "#main/app/ipc/window.ts";
import { persistenceOp } from "#main/app/gates/persistence-sync.ts";
import { moduleVersions } from "#main/app/module-versions.ts";
import { macOverlay } from "#main/overlay/mac-overlay-native/index.ts";
import { platform } from "#main/platform/index.ts";
import { isRealPackaged } from "#main/shared/build-policy.ts";
import { applyProfilePrivacy } from "../window/profile-posture.ts";
import type { Core } from "../core/contract.ts";
import { createParts } from "../core/parts.ts";
import { helpersMissing } from "../input/accessibility-prompt.ts";
import type { Input } from "../input/contract.ts";
import type { Needs } from "../wires.ts";
import type { Host, HostParts } from "./contract.ts";
import { createMoveOffer } from "./move-offer.ts";

export const needs = ["input"] as const;

export function wire(core: Core, { input }: Needs<typeof needs>): Host {
  const { shell, state, window, channels, fromTrustedFrame } = core;
  const trusted = { channels, fromTrustedFrame };
  const openAddress = (address: string) => shell.shell.openExternal(address);
  const parts = createParts<HostParts>("host", {
    clearOnboardingDemo: () => {},
    scheduleTeamWelcome: () => false,
    scheduleGreeting: () => {},
  });

  registerWindowIpc({
    ...trusted,
    getWindow: () => state.win,
    settingsOpened() {
      if (state.settingsOnly) window.applySettingsWindow({ place: true });
    },
    settingsClosed: () => window.settingsClosed(),
    askBoxShown(isShown) {
      if (state.win) core.overlays.makeRoom.forAskBox(state.win, isShown);
    },
    openExternal: core.openExternal,
    quit: () => shell.app.quit(),
  });
  registerClipboardIpc({ ...trusted, clipboard: shell.clipboard });
  wireFirstRun(core, input, parts);
  registerLoginItemIpc({
    channels,
    isTrusted: fromTrustedFrame,
    app: shell.app,
    packaged: isRealPackaged(),
    openAddress,
  });
  registerPermissionsIpc({
    channels,
    isTrusted: fromTrustedFrame,
    permissions: () => platform().permissions,
    onAccessibility: () => input.promptAccessibility("user"),
    desktopCapturer: shell.desktopCapturer,
    openAddress,
  });
  registerHostInfoIpc({
    ...trusted,
    facts: {
      platform: platform().id === "mac" ? "darwin" : "win32",
      osRelease: release(),
      appVersion: shell.app.getVersion(),
      packaged: isRealPackaged(),
    },
    moduleVersions,
    addons: () => ({ hwOverlay: false, macOverlay: macOverlay().available }),
    captureVia: () => platform().sound.captureVia(),
    drawsVia: () => "window", // the overlays are pages on every system
    videoEditing: core.status.videoEditing,
  });
  if (!isRealPackaged()) {
    registerDevTapIpc({
      ...trusted,
      handleInputTapAction: input.handleInputTapAction,
    });
  }
  core.onStartup("home", () => {
    const item = persistenceOp(core.settings);
    if (item) void platform().apps.startAtLogin(item);
  });
  core.onStartup("home", () => createMoveOffer(core).scheduleMoveOffer());
  return { parts };
}

function wireFirstRun(core: Core, input: Input, parts: HostParts): void {
  const { state, window, channels, fromTrustedFrame } = core;
  const tapAlive = core.status.inputTapAlive;
  // Setup shows the user that a chord works.
  input.onChordPressed((kind) => {
    if (state.firstRunPending && window.firstRunShown()) core.send("onboarding:chord", { kind });
  });
  registerArmKeysIpc({
    channels,
    fromTrustedFrame,
    accessibilityTrusted: () => platform().permissions.axTrusted(false) === true,
    firstRunPending: () => state.firstRunPending,
    tapAlive,
    registerShortcuts: () => input.tap.registerShortcuts(),
    isHelperMissing: helpersMissing,
    hasNotch: () => platform().overlay.notchSurface() === "helper",
  });
  registerFirstRunIpc({
    channels,
    fromTrustedFrame,
    presenter: () => state.firstRunPresenter,
    clearDemo: parts.clearOnboardingDemo,
    saveDone: () => core.settings.setSettings({ onboardingDone: true }),
    endFirstRun() {
      state.firstRunPending = false;
      core.overlays.fleet.startResident({ awake: true });
    },
    armKeysAfterSetup: () => tapAlive() || input.tap.registerShortcuts(),
    restorePosture: () => applyProfilePrivacy(core),
    enterNotchHome: () => window.enterNotchHome(),
    presentSettings: () => window.presentSettingsOnly(),
    scheduleTeamWelcome: () => parts.scheduleTeamWelcome("first-run"),
    scheduleGreeting: () => parts.scheduleGreeting("first-run"),
    arrived: window.setupFinished.emit,
  });
}
