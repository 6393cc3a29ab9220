/**
 * NAME     native-only: a development posture without page windows
 * PURPOSE  the main window hides only where native panels have taken over all of it, or there would be no way back
 * SCOPE    computeNativeOnlyActive, computeNativeOnlyMissingPrerequisites, shouldDropSendUnderNativeOnly
 */
import { type NativeEnv, REQUIRED_SETTINGS, type SurfaceFlags } from "./native-chrome.ts";

/** Which panels stand. */
export interface Mounts {
  nativeBarMounted: boolean;
  nativeDrawerMounted: boolean;
  nativeDrawerButtonsMounted: boolean;
  nativeComposeInputMounted: boolean;
  nativeSettingsMounted: boolean;
}
const REQUIRED_MOUNTS: readonly (readonly [latch: keyof Mounts, label: string])[] = [
  ["nativeBarMounted", "nativeBar:mounted"],
  ["nativeDrawerMounted", "nativeDrawerShell:mounted"],
  ["nativeDrawerButtonsMounted", "nativeDrawerButtons:mounted"],
  ["nativeComposeInputMounted", "nativeComposeInput:mounted"],
  ["nativeSettingsMounted", "nativeSettings:mounted"],
];

export function computeNativeOnlyActive(
  env: NativeEnv,
  settings: SurfaceFlags & { nativeOnly: boolean },
  mounts: Mounts,
): boolean {
  const isHere = env.isMac && env.macOverlayAvailable && env.nativeUiDev;
  return (
    isHere &&
    Boolean(settings.nativeOnly) &&
    REQUIRED_SETTINGS.every((flag) => Boolean(settings[flag])) &&
    REQUIRED_MOUNTS.every(([latch]) => mounts[latch])
  );
}

/** What to turn on first. Empty: nothing is missing. */
export function computeNativeOnlyMissingPrerequisites(
  input: {
    isMac: boolean;
    macOverlayAvailable: boolean;
    settings: Partial<SurfaceFlags>;
    mounts: Partial<Mounts>;
  } | null,
): string[] {
  if (typeof input !== "object" || input === null) return ["input:missing"];
  const { isMac, macOverlayAvailable, settings, mounts } = input;
  const isHere = isMac && macOverlayAvailable;
  return [
    ...(isMac ? [] : ["platform:macOS"]),
    ...(macOverlayAvailable ? [] : ["addon:macOverlay"]),
    ...REQUIRED_SETTINGS.filter((flag) => !settings[flag]),
    // Elsewhere none of them can stand, and naming them would only hide the reason.
    ...(isHere
      ? REQUIRED_MOUNTS.filter(([latch]) => !mounts[latch]).map(([, label]) => label)
      : []),
  ];
}

export function shouldDropSendUnderNativeOnly(
  active: boolean,
  channel: string,
  allowlist: Pick<ReadonlySet<string>, "has"> | null | undefined,
): boolean {
  if (!active || typeof allowlist?.has !== "function") return false;
  return !allowlist.has(channel);
}
