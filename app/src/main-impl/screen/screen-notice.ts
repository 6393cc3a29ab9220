/**
 * NAME     screen-notice: tells the user that Moxel could not see the screen
 * PURPOSE  Shown once in a run, with the remedy.
 * SCOPE    createScreenNotice; screenOffLine, for a request that is only about the screen
 * NOTES    Setup lists the permission itself and has no place for notices. One sent there would be spent unseen.
 */
import type { Send } from "#main/app/channel-registry.ts";
import { Words } from "#page/lib/words/words.ts";

export function createScreenNotice(
  send: Send,
  platform: () => string,
  state: Readonly<{ firstRunPending: boolean }>,
): () => void {
  let screenPermNoticeShown = false;
  return function noticeScreenPermissionOnce() {
    if (screenPermNoticeShown || state.firstRunPending) return;
    screenPermNoticeShown = true;
    send("notice", { message: screenOffLine(platform()), kind: "warning" });
  };
}

export function screenOffLine(platform: string): string {
  return Words.say("notice.screen-off", platform === "windows" ? "windows" : "mac");
}
