/**
 * NAME     switches: binds and fills the switches and radio groups, from two tables
 * PURPOSE  A control moves at once, and returns to the stored value if its save fails.
 * SCOPE    bindSwitches, fillSwitches. A new row needs its markup, a line here and a label in SETTING_LABELS.
 */
import type { PublicSettings, StoredSettings } from "#bridge/types/settings.ts";
import { byId } from "../elements.ts";
import { pageState } from "../page-state.ts";
import { commitControl, isBeingSaved, sendPatch } from "../saving/index.ts";
import type { Patch } from "../saving/patch.ts";

type KeyOf<Value> = {
  [Key in keyof StoredSettings]-?: StoredSettings[Key] extends Value ? Key : never;
}[keyof StoredSettings];

/** Maps a switch's id to a flag, or to a record whose `enabled` is the flag. */
const SWITCHES = new Map<string, KeyOf<boolean> | "talk" | "voice">([
  ["moxel-life", "moxelLife"],
  ["web-search", "webSearch"],
  ["greet-on-open", "greetOnOpen"],
  ["auto-update", "autoUpdate"],
  ["talk-enabled", "talk"],
  ["mark-hold", "markHold"],
  ["voice-enabled", "voice"],
  ["dictation-hold", "dictationHold"],
  ["transcript-correction", "transcriptCorrection"],
  ["dictation-inline", "dictationInlineCommands"],
  ["dictation-intent", "dictationIntentCommands"],
  ["dictation-screen", "dictationScreenContext"],
  ["smart", "smart"],
  ["plain-code", "plainCode"],
  ["collect-training", "collectTraining"],
]);

const RADIO_GROUPS = new Map<string, KeyOf<string>>([["moxel-size", "moxelSize"]]);

export function bindSwitches(): void {
  for (const [id, key] of SWITCHES) {
    byId(id).addEventListener("click", () => {
      const on = byId(id).getAttribute("aria-checked") !== "true";
      byId(id).setAttribute("aria-checked", String(on));
      void save(id, { [key]: key === "talk" || key === "voice" ? { enabled: on } : on });
    });
  }
  for (const [id, key] of RADIO_GROUPS) {
    byId(id).addEventListener("change", ({ target }) => {
      if (target instanceof HTMLInputElement) void save(id, { [key]: target.value });
    });
  }
}

export function fillSwitches(settings: PublicSettings): void {
  for (const [id, key] of SWITCHES) {
    if (isBeingSaved(id)) continue;
    const value = settings[key];
    byId(id).setAttribute(
      "aria-checked",
      String(typeof value === "object" ? value.enabled : value),
    );
  }
  for (const [id, key] of RADIO_GROUPS) {
    if (isBeingSaved(id)) continue;
    for (const radio of byId(id).querySelectorAll("input"))
      radio.checked = radio.value === settings[key];
  }
}

async function save(id: string, patch: Patch): Promise<void> {
  await commitControl(id, () => sendPatch(patch));
  if (pageState.settings) fillSwitches(pageState.settings);
}
