/**
 * NAME     apply-patch: a settings change that no page sends
 * PURPOSE  a native control or a "Turn on" answer changes settings under the same rules as the window does
 * SCOPE    applyNativeSettingsPatch, as `services.applySettingsPatch`
 * NOTES    only for changes that the user made: nothing here asks who sent it. Whoever acts on a setting hears of the save.
 */
import {
  refuseForBuild,
  rendererSettable,
  validateSettingsPatch,
} from "#main/services/settings/schema/index.ts";
import { isRealPackaged } from "#main/shared/build-policy.ts";
import type { SavedData } from "./contract.ts";

/** What is refused is left out; with nothing left, nothing happens. */
export function applyNativeSettingsPatch(
  { settings, liveSettings }: Pick<SavedData, "settings" | "liveSettings">,
  patch: object,
): void {
  const packaged = isRealPackaged();
  const { clean } = validateSettingsPatch(
    { ...patch },
    rendererSettable({ packaged }),
    settings.getSettings(),
  );
  refuseForBuild(clean, { packaged });
  if (Object.keys(clean).length > 0) liveSettings.save(clean, "user");
}
