/**
 * NAME     startup: initial settings read and global error handling
 * PURPOSE  Settings are read once for all modules, and no failure goes unreported.
 * SCOPE    startUp
 * NOTES    The error's own message goes to the log; the user sees a plain sentence.
 */
import { createLog } from "#page/lib/common/log.ts";
import { showSkin } from "./appearance.ts";
import { showNotice } from "./notices.ts";
import { pageState } from "./page-state.ts";

const log = createLog("page");

export async function startUp(): Promise<void> {
  const fail = (what: unknown): void => {
    log.error("failed:", what);
    showNotice("Something went wrong. Try that again.", "error");
  };
  window.addEventListener("error", ({ error, message }) => fail(error ?? message));
  window.addEventListener("unhandledrejection", ({ reason }) => fail(reason));
  try {
    pageState.settings = await window.ov.settingsGet();
    showSkin(pageState.settings.moxelSkin);
  } catch (error) {
    log.error("settings read at start:", error);
    showNotice("Couldn’t read your settings.", "error");
  }
}
