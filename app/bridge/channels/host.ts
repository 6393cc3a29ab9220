/**
 * NAME     host: channels of the app itself: permissions, first run, its window, the clipboard, native controls
 * PURPOSE  What a page needs of the computer it runs on.
 * SCOPE    merged into `#bridge/channels.ts`
 */
import type {
  ArmedKeys,
  Grant,
  Grants,
  HostInfo,
  LoginItem,
  SetupFinished,
} from "../types/host.ts";
import { message, request, toMain } from "./kinds.ts";

export const hostChannels = {
  /** An untrusted frame gets an empty record. */
  "host:info": request<[], HostInfo | Record<string, never>>("ov.platformInfo"),
  "host:login-item": request<[], LoginItem | null>("ov.hostLoginItem"),
  /** Returns the system's state after the change. */
  "host:login-item:set": request<[on: boolean], LoginItem | null>("ov.loginItemSet"),
  "host:login-item:open": request<[], { ok: true } | null>("ov.hostLoginItemOpen"),
  "perm:status": request<[], Grants | null>("ov.permStatus"),
  "perm:request": request<[kind: string], { status: Grant } | null>("ov.permRequest"),
  "perm:open-settings": request<[kind: string], { ok: boolean; status?: Grant } | null>(
    "ov.permOpenSettings",
  ),
  /** Setup has painted, so its window may be shown. */
  "onboarding:painted": message("ov.onboardingPainted"),
  "onboarding:arm-keys": request<[], ArmedKeys>("ov.onboardingArmKeys"),
  "onboarding:finish": request<[], SetupFinished>("ov.onboardingFinish"),
  "onboarding:draw-demo": request<[at: { rect: unknown }]>("ov.onboardingDrawDemo"),
  "clipboard:write-text": request<[text: string], { ok: boolean }>("ov.clipboardWrite"),
  "window:request-focus": request<[], boolean>("ov.requestFocus"),
  /** A no-op: a window that could not be focused again would not receive clicks on its buttons. */
  "window:release-focus": request<[], void>("ov.releaseFocus"),
  /** Settings has opened, or has closed. */
  "window:side": request<[open: boolean], void>("ov.sideSet"),
  /** The question box of the Ask Moxel page has come into view, or has gone. */
  "window:ask-box": message<[isShown: boolean]>("ov.askBoxShown"),
  "window:quit": message("ov.quit"),
  /** Answers `window:save-edits`. */
  "window:edits-saved": message("ov.editsSaved"),
  "open-external": message<[address: string]>("ov.openExternal"),
  /** Registered only in unpackaged builds. */
  "dev:tap": request<[line: string], { ok: boolean; reason?: string }>("moxel.devTap"),
};

interface Notice {
  message: string;
  kind?: string;
  /** Lets the page remove the notice once it no longer holds. */
  key?: string;
  /** How long its card stays, when that is not the usual time. */
  timeoutMs?: number;
  /** Settings that were rejected. A page that knows their rows can name them by their labels. */
  rejected?: readonly string[];
  /** "answer": it tells what became of a question, until the next one is asked. "moment": it is true only now. */
  rank?: "answer" | "moment";
  /** If it has to wait for another card, this voice says it. "system" needs no gateway. */
  voice?: "own" | "system" | undefined;
}

export const hostPushes = {
  /** One plain sentence for the user. The card desk decides where it is shown. */
  notice: toMain<Notice>(),
  /** The app is about to quit. It waits a moment for `window:edits-saved`. */
  "window:save-edits": toMain<void>(),
  /** Each key chord as it is pressed, while setup is on screen. */
  "onboarding:chord": toMain<{ kind: "talk" | "mark" | "dictation" }>(),
  /** Setup's drawing demonstration has left the screen. */
  "onboarding:demo-cleared": toMain<void>(),

  "nativeBar:openSettings": toMain<{ settingsOnly?: boolean; page?: string }>(),
  "nativeBar:captureToggle": toMain(),
  "nativeDrawer:send": toMain(),
  "nativeDrawer:cancel": toMain(),
  "nativeDrawer:run": toMain<{ feature: "moxel" }>(),
  "nativeCompose:userTyped": toMain<{
    text: string;
    selectionStart: number;
    selectionEnd: number;
    source: "user";
  }>(),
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
