/**
 * NAME     fill: reads the settings and fills every control
 * PURPOSE  Until a read has worked, the controls are unavailable, so no default passes for the user's choice.
 * SCOPE    readSettingsAgain, whenSettingsRead
 */
import { createLog } from "#page/lib/common/log.ts";
import { adoptSettings } from "../appearance.ts";
import { byId } from "../elements.ts";
import { pageState } from "../page-state.ts";
import { discardCommits, flushCommits } from "../saving/index.ts";
import { clearNotice, showStatus } from "../status.ts";
import { fillFields } from "./fields.ts";
import { syncDrawKeys } from "./shortcuts.ts";
import { fillSwitches } from "./switches.ts";
import { fillVideoFolder } from "./video.ts";

const log = createLog("settings");
const READ_NOTICE = "settings-read";
const SETTING_CONTROLS = 'input, textarea, select, [role="switch"], [role="radiogroup"]';

let firstRead = () => {};

/** Calls `step` once, now or after the first read that is answered. */
export function whenSettingsRead(step: () => void): void {
  if (pageState.settings) step();
  else firstRead = step;
}

/** Never rejects. A failed read keeps the last good values. */
export async function readSettingsAgain(): Promise<void> {
  await flushCommits();
  try {
    const [settings] = await Promise.all([window.ov.settingsGet(), readCatalogue()]);
    // Typed meanwhile, into fields that still showed the previous account.
    if (settings.accountEpoch !== pageState.settings?.accountEpoch) discardCommits();
    adoptSettings(settings);
    if (settings._unreadable) throw new Error("only placeholders can be read");
    clearNotice(READ_NOTICE);
  } catch (error) {
    log.error("settings read:", error);
    const action = { label: "Try Again", run: readSettingsAgain };
    showStatus("Couldn’t read your settings.", { kind: "error", action, key: READ_NOTICE });
  }
  try {
    fillSettingsControls();
  } catch (error) {
    log.error("settings fill:", error);
    showStatus("Some settings couldn’t be shown.", { sticky: true, kind: "error" });
  }
  if (!pageState.settings) return;
  const step = firstRead;
  firstRead = () => {};
  step();
}

function fillSettingsControls(): void {
  paintSettingsUnread();
  const { settings } = pageState;
  if (!settings) return;
  fillSwitches(settings);
  fillFields(settings);
  fillVideoFolder(settings);
  syncDrawKeys(settings);
}

/** Signing in works without settings. */
function paintSettingsUnread(): void {
  const { settings } = pageState;
  const isUnread = !settings || settings._unreadable === true;
  for (const row of byId("set-body").querySelectorAll<HTMLElement>(".ot-row"))
    row.inert =
      isUnread && row.querySelector(SETTING_CONTROLS) !== null && !row.closest("#acct-row");
}

async function readCatalogue(): Promise<void> {
  try {
    pageState.catalogue = await window.ov.modelsCatalogue();
  } catch (error) {
    log.warn("model catalogue:", error);
  }
}
