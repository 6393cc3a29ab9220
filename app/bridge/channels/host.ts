/**
 * NAME     host: channels of the app itself: permissions, first run, its window, the clipboard, native controls
 * PURPOSE  what a page needs of the computer it runs on
 * SCOPE    joined into `#bridge/channels.ts`
 */
import { message, request, toMain } from "./kinds.ts";

export const hostChannels = {
  "host:info": request("ov.platformInfo"),
  "host:login-item": request("ov.hostLoginItem"),
  "host:login-item:set": request<[on: boolean]>("ov.loginItemSet"),
  "host:login-item:open": request("ov.hostLoginItemOpen"),
  "perm:status": request("ov.permStatus"),
  "perm:request": request<[kind: string]>("ov.permRequest"),
  "perm:open-settings": request<[kind: string]>("ov.permOpenSettings"),
  "onboarding:painted": message("ov.onboardingPainted"),
  "onboarding:arm-keys": request("ov.onboardingArmKeys"),
  "onboarding:finish": request("ov.onboardingFinish"),
  "onboarding:draw-demo": request<[at: { rect: unknown }]>("ov.onboardingDrawDemo"),
  "clipboard:write-text": request<[text: string]>("ov.clipboardWrite"),
  "window:request-focus": request("ov.requestFocus"),
  "window:release-focus": request("ov.releaseFocus"),
  "window:side": request<[open: boolean]>("ov.sideSet"),
  "window:quit": message("ov.quit"),
  "open-external": message<[address: string]>("ov.openExternal"),
  /** Registered only in unpackaged builds. */
  "dev:tap": request<[line: string]>("moxel.devTap"),
};

interface Notice {
  message: string;
  kind?: string;
  priority?: string;
  /** Settings that were not taken; a page that knows their rows says it in their words. */
  rejected?: readonly string[];
}

export const hostPushes = {
  /** One plain sentence for the person; becomes a card while the main window is hidden. */
  notice: toMain<Notice>(),
  /** Each key chord as it goes down, while setup is on screen. */
  "onboarding:chord": toMain<{ kind: "talk" | "mark" | "dictation" }>(),

  "nativeBar:openSettings": toMain<{ settingsOnly?: boolean; page?: string }>(),
  "nativeBar:captureToggle": toMain(),
  "nativeDrawer:send": toMain(),
  "nativeDrawer:cancel": toMain(),
  "nativeDrawer:run": toMain(),
  "nativeCompose:userTyped": toMain(),
  "nativeCompose:focused": toMain(),
  "nativeCompose:blurred": toMain(),
  "nativeCompose:submit": toMain<{ text: string }>(),
  "nativeCompose:cancel": toMain<{ text: string }>(),
  "nativebar:mounted": toMain(),
  "nativecompose:mounted": toMain(),
  "nativecompose:unmounted": toMain(),
  "nativedrawer:buttons-mounted": toMain(),
  "nativedrawer:buttons-unmounted": toMain(),
  "nativesettings:mounted": toMain(),
  "nativesettings:unmounted": toMain(),
};
