/**
 * NAME     tabs: the four tabs of the Notes page
 * PURPOSE  One layer of the discussion shows at a time, and is drawn as it comes on screen.
 * SCOPE    bindTabs, ntShowTab
 */
import { SettingsNav } from "#page/lib/settings/settings-nav/index.ts";
import { byId } from "../elements.ts";
import { createListKeys } from "../settings-window/type-ahead.ts";
import type { NotesTab } from "./screen.ts";

const TABS: readonly NotesTab[] = ["thoughts", "transcript", "summary", "sessions"];

/** What to do as a tab is shown. */
let painters: ReadonlyMap<NotesTab, () => unknown> = new Map();

export function bindTabs(paint: ReadonlyMap<NotesTab, () => unknown>): void {
  painters = paint;
  const buttons = TABS.map((tab) => byId(`nt-tab-${tab}`));
  const buttonFor = createListKeys(SettingsNav.radioStep);
  for (const [at, tab] of TABS.entries())
    buttons[at]?.addEventListener("click", () => ntShowTab(tab));
  byId("nt-tabs").addEventListener("keydown", (event) => {
    const button = buttonFor(event, buttons);
    const tab = TABS[buttons.findIndex((it) => it === button)];
    if (!button || !tab) return;
    button.focus();
    ntShowTab(tab);
  });
  select("thoughts");
}

export function ntShowTab(tab: NotesTab): void {
  select(tab);
  painters.get(tab)?.();
}

function select(shown: NotesTab): void {
  for (const tab of TABS) {
    const isOn = tab === shown;
    const button = byId(`nt-tab-${tab}`);
    byId(`nt-${tab}`).hidden = !isOn;
    button.classList.toggle("is-on", isOn);
    button.ariaSelected = String(isOn);
    button.tabIndex = isOn ? 0 : -1;
  }
  byId("nt-find").hidden = shown !== "transcript";
  byId("notes-copy").hidden = shown === "sessions"; // there, each discussion has its own
  if (shown !== "transcript") byId("nt-jump").hidden = true;
}
