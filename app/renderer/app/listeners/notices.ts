/**
 * NAME     notices: shows the main process's notices
 * PURPOSE  A refused setting is reported once, by the label of its row.
 * SCOPE    startNotices, which also offers to join a meeting
 */
import { SettingsNav } from "#page/lib/settings/settings-nav/index.ts";
import { refusalAlreadySaid } from "../saving/index.ts";
import { clearNotice, showStatus } from "../status.ts";

const JOIN_NOTICE = "meeting-join";

export function startNotices(): void {
  window.ov.on("notice", (notice) => {
    if (refusalAlreadySaid(SettingsNav.rejectedFromNotice(notice))) return;
    const { kind, key } = notice;
    const text = SettingsNav.noticeText(notice);
    const sticky = kind === "error" || kind === "warning";
    if (text) showStatus(text, { kind, key, sticky });
  });
  // Names the place, so that the user sees where the link leads before opening it.
  window.ov.on("meeting:join-url", ({ url, title, host }) => {
    if (!url) return;
    const meeting = title ? `“${title}”` : "your call";
    const action = { label: "Join", run: () => window.ov.openExternal(url) };
    showStatus(`Join ${meeting}${host && ` on ${host}`}`, { action, key: JOIN_NOTICE });
  });
  window.ov.on("meeting:join-over", () => clearNotice(JOIN_NOTICE));
}
