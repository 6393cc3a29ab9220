/**
 * NAME     screen-notice: tells the user that Moxel could not see the screen
 * PURPOSE  Shown once in a run, with the remedy.
 * SCOPE    Exports createScreenNotice.
 */
import type { Send } from "#main/app/channel-registry.ts";

const SCREEN_OFF = {
  mac: "I couldn’t see your screen. Turn on Ottervale under Screen Recording in System Settings.",
  windows: "I couldn’t see your screen.",
};

export function createScreenNotice(send: Send, platform: () => string): () => void {
  let screenPermNoticeShown = false;
  return function noticeScreenPermissionOnce() {
    if (screenPermNoticeShown) return;
    screenPermNoticeShown = true;
    const message = SCREEN_OFF[platform() === "windows" ? "windows" : "mac"];
    send("notice", { message, kind: "warning" });
  };
}
