/**
 * NAME     native-only: decides on native-only mode, a development mode without page windows
 * PURPOSE  The main window is hidden only if native panels replace all of it; otherwise there would be no way back.
 * SCOPE    Exports computeNativeOnlyActive, computeNativeOnlyMissingPrerequisites and shouldDropSendUnderNativeOnly.
 */
import { type NativeEnv, REQUIRED_SETTINGS, type SurfaceFlags } from "./native-chrome.ts";

/** Which panels are mounted. */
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

/** Returns what must be turned on first, or an empty list. */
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
    // Where no panel can be mounted at all, listing them would only hide the real reason.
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
