/**
 * NAME     fields: binds and fills the text fields and selects
 * PURPOSE  Text is saved after a pause, on Return and on leaving the field. A select is saved on change.
 * SCOPE    bindFields, fillFields
 */
import type { PublicSettings } from "#bridge/types/settings.ts";
import { SettingsNav } from "#page/lib/settings/settings-nav/index.ts";
import { enhanceSelect } from "../controls/select-box.ts";
import { byId, field } from "../elements.ts";
import { pageState } from "../page-state.ts";
import { COMMIT_DEBOUNCE_MS, commitFields, isBeingSaved, queueCommit } from "../saving/index.ts";
import { FIELDS } from "../saving/patch.ts";
import { fillProviderRows } from "./provider.ts";

export function bindFields(): void {
  for (const id of FIELDS.keys()) {
    const element = byId(id);
    if (element instanceof HTMLSelectElement) enhanceSelect(element);
    if (!SettingsNav.savesOnInput(id)) {
      element.addEventListener("change", () => void commitChoice(id));
      continue;
    }
    element.addEventListener("input", () => queueCommit(id, COMMIT_DEBOUNCE_MS));
    element.addEventListener("blur", () => void commitFields([id]));
    element.addEventListener("keydown", ({ key, isComposing }) => {
      if (key !== "Enter" || isComposing || element instanceof HTMLTextAreaElement) return;
      queueCommit(id); // also retries a save that failed
      void commitFields([id]);
    });
  }
}

/** Leaves a field alone while its edit is still on the way to the store. */
export function fillFields(settings: PublicSettings, ids: Iterable<string> = FIELDS.keys()): void {
  fillProviderRows(settings);
  for (const id of ids) {
    const [control, value] = [field(id), FIELDS.get(id)?.(settings) ?? ""];
    // "Ann " is stored as "Ann", but the user may be about to type the next word.
    const isTyping = control === document.activeElement && control.value.trim() === value;
    if (!isBeingSaved(id) && !isTyping) control.value = value;
  }
}

/** A refused choice goes back to the stored one. */
async function commitChoice(id: string): Promise<void> {
  queueCommit(id);
  await commitFields([id]);
  if (pageState.settings) fillFields(pageState.settings, [id, "smart-model"]);
}
