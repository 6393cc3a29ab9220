/**
 * NAME     apply-patch: applies a settings change that does not come from a page
 * PURPOSE  A native control or a card's "Turn on" follows the same validation as the Settings window.
 * SCOPE    applyNativeSettingsPatch, reached as `core.applySettingsPatch`.
 * NOTES    Use it only for changes that the user made: it does not check the sender.
 */
import {
  refuseForBuild,
  rendererSettable,
  validateSettingsPatch,
} from "#main/services/settings/schema/index.ts";
import { isRealPackaged } from "#main/shared/build-policy.ts";
import type { SavedData } from "./contract.ts";

/** Drops refused keys, and saves nothing if none remain. */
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
