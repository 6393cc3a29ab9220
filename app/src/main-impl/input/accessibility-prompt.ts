/**
 * NAME     accessibility-prompt: asks for the Accessibility permission that global keys need
 * PURPOSE  Shows the system's dialog, opens its settings page, and says what to do there.
 * SCOPE    createAccessibilityPrompt. The permission's row in Settings and in setup calls it with "user".
 *          accessibilityOff and actingOff, for what reads, clicks or types in other apps.
 */
import { platform } from "#main/platform/index.ts";
import { accessibilityPromptPlan, type PromptRequest } from "#main/app/gates/ax-prompt.ts";
import type { PermissionsArea } from "#main/platform/types.ts";
import { Words } from "#page/lib/words/words.ts";

export type PromptAccessibility = (trigger?: PromptRequest["trigger"]) => void;

interface Deps {
  permissions: () => Pick<PermissionsArea, "axTrusted" | "settingsAddress">;
  firstRunPending: () => boolean;
  openExternal: (address: string) => Promise<void>;
  warn: (message: string) => void;
}

const TURN_ON =
  "Turn on Ottervale under Accessibility, then open Ottervale again. fn+Control and fn+Option need it.";

export function createAccessibilityPrompt(deps: Deps): PromptAccessibility {
  let prompted = false;
  return function promptAccessibilityOnboarding(trigger = "auto") {
    const permissions = deps.permissions();
    const page = permissions.settingsAddress("accessibility");
    if (!page) return; // this system has no such permission
    const firstRunPending = deps.firstRunPending();
    const { ask, notice } = accessibilityPromptPlan({ trigger, firstRunPending, prompted });
    if (!ask) return;
    prompted = true;
    if (permissions.axTrusted(true)) return;
    deps.openExternal(page).catch(() => undefined); // the notice says where to go
    if (notice) deps.warn(TURN_ON);
  };
}

/** True in a checkout on a Mac or PC, where nothing can hear held keys, click or type. */
export function helpersMissing(): boolean {
  const ready = platform().hotkeys.tapReady();
  return ready?.ok === false && ready.reason === "binary-missing";
}

/** What to tell the user if nothing can click or type in other apps; null if that works. */
export function actingOff(): string | null {
  return helpersMissing() ? Words.say("notice.cannot-act") : accessibilityOff();
}

/** What to tell the user if the permission is missing; null if it is there, or this system has none. */
export function accessibilityOff(): string | null {
  const isOff = platform().permissions.axTrusted(false) === false;
  return isOff ? Words.say("notice.accessibility-off", "mac") : null;
}
