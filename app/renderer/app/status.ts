/**
 * NAME     status: the header's status line and the notice row
 * PURPOSE  A short message fades beside the title. One that needs reading or an action goes below it.
 * SCOPE    showStatus for every module; paintNotice and clearNotice; startStatus
 */
import { createLog } from "#page/lib/common/log.ts";
import { SettingsNav } from "#page/lib/settings/settings-nav/index.ts";
import { byId } from "./elements.ts";

export const STATUS_DWELL_MS = 6_000;
export const STATUS_STICKY_MS = 20_000;

export interface NoticeAction {
  label: string;
  run: () => unknown;
}

export interface StatusOptions {
  sticky?: boolean;
  kind?: string | undefined;
  /** Shown on hover in place of the message. */
  detail?: string;
  /** A notice with an action stays until it is used, closed or replaced. */
  action?: NoticeAction | undefined;
  /** Lets `clearNotice` remove this notice and no other. */
  key?: string | undefined;
}

const log = createLog("status");
let lineTimer = 0;
let noticeTimer = 0;
let shown: StatusOptions | null = null;

export function startStatus(): void {
  byId("notice")
    .querySelector(".ot-icon")
    ?.addEventListener("click", () => clearNotice());
}

export function showStatus(message: string, options: StatusOptions = {}): void {
  const { sticky = false, kind = null, detail = message, action } = options;
  clearLine();
  if (SettingsNav.statusRoute({ message, tone: kind, sticky, action }) === "line") {
    const line = byId("set-status");
    line.textContent = message;
    line.dataset["tip"] = detail;
    lineTimer = window.setTimeout(clearLine, dwell(sticky));
    if (line.scrollWidth <= line.clientWidth + 1) return;
    clearLine(); // the line never cuts a message
  }
  paintNotice(message, options);
}

export function paintNotice(message: string, options: StatusOptions = {}): void {
  const { kind, action, sticky } = options;
  clearNotice();
  shown = options;
  const notice = byId("notice");
  notice.classList.toggle("is-error", kind === "error");
  notice.classList.toggle("is-warning", kind === "warning");
  notice.classList.toggle("is-passing", !action);
  notice.querySelector("p")?.append(message);
  const button = notice.querySelector<HTMLButtonElement>(".ot-btn");
  if (button) {
    button.textContent = action?.label ?? "";
    button.hidden = !action;
    button.onclick = action ? () => void runAction(action) : null;
  }
  notice.hidden = false;
  if (!action) noticeTimer = window.setTimeout(() => clearNotice(), dwell(sticky));
}

export function clearNotice(key?: string): void {
  if (key !== undefined && key !== shown?.key) return;
  window.clearTimeout(noticeTimer);
  shown = null;
  byId("notice").hidden = true;
  byId("notice").querySelector("p")?.replaceChildren();
}

async function runAction({ run }: NoticeAction): Promise<void> {
  clearNotice();
  try {
    await run();
  } catch (error) {
    log.warn("a notice's action failed:", error);
  }
}

function clearLine(): void {
  window.clearTimeout(lineTimer);
  byId("set-status").textContent = "";
  delete byId("set-status").dataset["tip"];
}

function dwell(sticky = false): number {
  return sticky ? STATUS_STICKY_MS : STATUS_DWELL_MS;
}
