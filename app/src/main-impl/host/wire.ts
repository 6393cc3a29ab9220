/**
 * NAME     wire: what pages ask of the app itself and of the computer
 * PURPOSE  permissions, the login item, first run, the clipboard and the window answer from the first page on
 * SCOPE    services.screenCaptureGranted and openExternal for everybody; what the keys, the marking window and the notch
 *          hand over; other domains bring what setup's end sets going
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
import { openExternalAllowed } from "#main/app/open-external.ts";
import { macOverlay } from "#main/overlay/mac-overlay-native/index.ts";
import { platform } from "#main/platform/index.ts";
import { isRealPackaged } from "#main/shared/build-policy.ts";
import { _addFile, _notchAttachFile } from "./attach-file.ts";
import { createMarkRegion } from "../marking/mark-region.ts";
import { applyProfilePrivacy } from "../window/profile-posture.ts";
import type { Root } from "../root.ts";
import type {} from "../home/wire.ts";
import type {} from "../input/wire.ts";
import type {} from "../overlay/wire.ts";
import type {} from "../settings/wire.ts";

declare module "../state.ts" {
  interface Services {
    /** Asked before every capture outside setup, which would else raise the system's box while the user works. */
    screenCaptureGranted: () => boolean;
    /** Only the web and letters, in the user's own program. */
    openExternal: (address: unknown) => Promise<boolean>;

    // What neighbours bring, absent until they have started.
    clearOnboardingDemo: () => unknown;
    /** Whether his team's welcome will play. */
    scheduleTeamWelcome: (why: "first-run") => boolean;
    scheduleGreeting: (why: "first-run" | "start") => unknown;
    videoEditing: () => boolean;
  }
}

export function onLoad(root: Root): void {
  const { shell, state, services, send } = root;
  services.openExternal = (address) =>
    openExternalAllowed(address, (to) => shell.shell.openExternal(to));
  services.screenCaptureGranted = () => platform().permissions.mediaStatus("screen") === "granted";
  services.onMarkRegion = createMarkRegion(root);
  services.attachFile = () => _notchAttachFile(root);
  services.takeFile = (path) => _addFile(root, path);
  services.chordPressed = (kind) => {
    if (state.firstRunPending && services.firstRunShown?.()) send("onboarding:chord", { kind });
  };
}

export function onReady(root: Root): void {
  const { shell, state, services, channels, fromTrustedFrame } = root;
  const trusted = { channels, fromTrustedFrame };
  const openAddress = (address: string) => shell.shell.openExternal(address);
  const tapAlive = () => services.inputTapAlive?.() ?? false;
  const surface = () => services.windowSurface;

  registerWindowIpc({
    ...trusted,
    getWindow: () => state.win,
    settingsOpened() {
      if (state.settingsOnly) surface()?._applySettingsWindow({ place: true });
    },
    settingsClosed: () => surface()?.settingsClosed(),
    openExternal: (address) => services.openExternal?.(address),
    quit: () => shell.app.quit(),
  });
  registerClipboardIpc({ ...trusted, clipboard: shell.clipboard });
  registerArmKeysIpc({
    ...trusted,
    accessibilityTrusted: () => platform().permissions.axTrusted(false) === true,
    firstRunPending: () => state.firstRunPending,
    tapAlive,
    registerShortcuts: () => services.inputTap?.registerShortcuts(),
  });
  registerFirstRunIpc({
    ...trusted,
    presenter: () => services.firstRunPresenter ?? null,
    clearDemo: () => services.clearOnboardingDemo?.(),
    saveDone: () => services.settings?.setSettings({ onboardingDone: true }),
    endFirstRun() {
      state.firstRunPending = false;
      services.overlays?.startResident();
    },
    armKeysAfterSetup: () => tapAlive() || services.inputTap?.registerShortcuts(),
    restorePosture: () => applyProfilePrivacy(root),
    enterNotchHome: async () =>
      (await surface()?.enterNotchHome()) ?? { ok: false, reason: "no-window" },
    presentSettings: () => surface()?._presentSettingsOnly(),
    scheduleTeamWelcome: () => services.scheduleTeamWelcome?.("first-run") ?? false,
    scheduleGreeting: () => services.scheduleGreeting?.("first-run"),
    arrived: () => services.tellOfSavedData?.(),
  });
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
    onAccessibility: () => services.promptAccessibility?.("user"),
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
    drawsVia: () => "window", // his overlays are pages on every system
    videoEditing: () => services.videoEditing?.() ?? false,
  });
  if (!isRealPackaged()) {
    registerDevTapIpc({
      ...trusted,
      handleInputTapAction: (line) => services.handleInputTapAction?.(line),
    });
  }
}

export function onHome({ services }: Root): void {
  const item = persistenceOp(services.settings ?? null);
  if (item) void platform().apps.startAtLogin(item);
}
