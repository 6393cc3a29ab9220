/**
 * NAME     skin-picker: chooses Moxel's colour
 * PURPOSE  The window wears a colour at once, and returns to the stored one if it is not saved.
 * SCOPE    chooseSkin; bindSkinPicker for a group of swatches, in Settings and in first run
 */
import type { MoxelSkin } from "#bridge/types/settings.ts";
import { createLog } from "#page/lib/common/log.ts";
import { SettingsNav } from "#page/lib/settings/settings-nav/index.ts";
import { adoptSettings, paintSkin } from "../appearance.ts";
import { pageState } from "../page-state.ts";
import { flashSaved } from "../saving/index.ts";
import { showStatus } from "../status.ts";

export const SKIN_NOT_SAVED = "Couldn’t change Moxel’s colour. Try again.";

const log = createLog("colour");
/** The colour on its way to the store. */
let saving: MoxelSkin | null = null;
let saves = 0;

/** Resolves to false if the colour could not be saved. The caller tells the user. */
export async function chooseSkin(skin: MoxelSkin): Promise<boolean> {
  paintSkin(skin);
  if ((saving ?? pageState.settings?.moxelSkin) === skin) return true;
  const mine = ++saves;
  saving = skin;
  const answer = await window.ov.settingsSet({ moxelSkin: skin }).catch((error: unknown) => {
    log.warn("not saved:", error);
    return null;
  });
  if (mine !== saves) return true; // a later choice decides
  saving = null;
  if (answer) adoptSettings(answer);
  else if (pageState.settings) paintSkin(pageState.settings.moxelSkin);
  const isSaved = answer?.moxelSkin === skin;
  if (isSaved) flashSaved();
  return isSaved;
}

/** `choose` is also called for a colour that is already chosen. */
export function bindSkinPicker(
  group: HTMLElement,
  choose: (skin: MoxelSkin) => void = (skin) => void chooseInSettings(skin),
): void {
  const swatches = () => [...group.querySelectorAll<HTMLElement>('[role="radio"]')];
  const pick = (swatch: HTMLElement) => choose(SettingsNav.validSkin(swatch.dataset["skin"]));
  group.addEventListener("click", ({ target }) => {
    const swatch = target instanceof Element && target.closest<HTMLElement>('[role="radio"]');
    if (swatch) pick(swatch);
  });
  group.addEventListener("keydown", (event) => {
    const all = swatches();
    const at = all.findIndex((swatch) => swatch === document.activeElement);
    const next = all[SettingsNav.radioStep(event.key, at, all.length)];
    if (!next) return;
    event.preventDefault();
    next.focus();
    pick(next);
  });
}

async function chooseInSettings(skin: MoxelSkin): Promise<void> {
  if (!(await chooseSkin(skin))) showStatus(SKIN_NOT_SAVED, { kind: "error" });
}
