/**
 * NAME     cross-keys: rules between dependent switches
 * PURPOSE  Turning a switch on enables its prerequisites, and turning one off disables its dependents.
 * SCOPE    enforceCrossKeys, applied after a patch has been validated.
 * NOTES    Rules fire only for keys in the patch, so an unrelated save leaves an existing combination alone.
 */
import type { UnknownRecord } from "#main/shared/values.ts";

export const CROSS_KEY_RULES = [
  { key: "meetingCueVision", requires: "meetingCues" },
  { key: "meetingCueVisionScreen", requires: "meetingCueVision" },
] as const;

/** The master switch arms each native surface; each can be turned off again on its own. */
export const IMPLICATION_RULES = [
  { when: "fullNativeMode", implies: "nativeBar" },
  { when: "fullNativeMode", implies: "nativeDrawerShell" },
  { when: "fullNativeMode", implies: "nativeDrawerButtons" },
  { when: "fullNativeMode", implies: "nativeComposeInput" },
  { when: "fullNativeMode", implies: "nativeSettings" },
  { when: "fullNativeMode", implies: "nativeMicCapture" },
] as const;

/** Changes `clean` in place. */
export function enforceCrossKeys(clean: UnknownRecord, current: object): void {
  const view: UnknownRecord = { ...current, ...clean };
  const set = (key: string, on: boolean) => {
    clean[key] = on;
    view[key] = on;
  };
  // A key set by a rule joins the patch and is never reset, so the loop terminates.
  for (let changed = true; changed;) {
    changed = false;
    for (const { key, requires } of CROSS_KEY_RULES) {
      if (clean[requires] === false && view[key]) set(key, false);
      else if (clean[key] === true && !view[requires] && !(requires in clean)) set(requires, true);
      else continue;
      changed = true;
    }
    for (const { when, implies } of IMPLICATION_RULES) {
      if (clean[implies] === false || clean[when] !== true || view[implies]) continue;
      set(implies, true);
      changed = true;
    }
  }
}
