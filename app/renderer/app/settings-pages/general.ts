/**
 * NAME     general: Open at login and Quit
 * PURPOSE  The operating system holds the login item, so the switch shows only what it reports.
 * SCOPE    bindGeneral, refreshLoginItem
 */
import type { LoginItem } from "#bridge/types/host.ts";
import { SettingsNav } from "#page/lib/settings/settings-nav/index.ts";
import { byId } from "../elements.ts";
import { commitControl, flashSaved, flushCommits } from "../saving/index.ts";

export function bindGeneral(): void {
  const { ov } = window;
  byId("login-item").addEventListener(
    "click",
    () => void commitControl("login-item", toggleLoginItem),
  );
  byId("login-open").addEventListener("click", () => void ov.hostLoginItemOpen());
  byId("quit").addEventListener("click", () => void flushCommits().then(() => ov.quit()));
  ov.on("window:save-edits", () => void flushCommits().finally(() => ov.editsSaved()));
}

export async function refreshLoginItem(): Promise<void> {
  paintLoginItem(await window.ov.hostLoginItem());
}

async function toggleLoginItem(): Promise<void> {
  const isOn = () => byId("login-item").getAttribute("aria-checked") === "true";
  const wanted = !isOn();
  paintLoginItem(await window.ov.loginItemSet(wanted));
  if (isOn() !== wanted) throw new Error("the system kept the login item as it was");
  flashSaved();
}

function paintLoginItem(state: LoginItem | null): void {
  const { checked, disabled, hint, approve } = SettingsNav.loginItemView(state);
  byId("login-item").setAttribute("aria-checked", String(checked));
  byId("login-item").toggleAttribute("disabled", disabled);
  byId("login-item-hint").textContent = hint;
  byId("login-approve").hidden = !approve;
}
