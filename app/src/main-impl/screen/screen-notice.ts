/**
 * NAME     screen-notice: tells the user that Moxel could not see the screen
 * PURPOSE  Shown once in a run, with the remedy.
 * SCOPE    Exports createScreenNotice.
 */
import type { Send } from "#main/app/channel-registry.ts";
import { Words } from "#page/lib/words/words.ts";

export function createScreenNotice(send: Send, platform: () => string): () => void {
  let screenPermNoticeShown = false;
  return function noticeScreenPermissionOnce() {
    if (screenPermNoticeShown) return;
    screenPermNoticeShown = true;
    const message = Words.say("notice.screen-off", platform() === "windows" ? "windows" : "mac");
    send("notice", { message, kind: "warning" });
  };
}
