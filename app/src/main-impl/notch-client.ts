/**
 * NAME     notch-client: the one line to the small surface
 * PURPOSE  whoever asks first gets it made; the surface itself starts when the user is sent home
 * SCOPE    notchHelper, for wirings that are built beside each other; later it is `services.notchHelper`
 */
import { createNotchHelper, type NotchHelper } from "#main/notch/notch-helper/index.ts";
import { platform } from "#main/platform/index.ts";
import type { Root } from "./root.ts";

declare module "./state.ts" {
  interface Services {
    notchHelper: NotchHelper;
  }
}

export function notchHelper({ services, clock }: Root): NotchHelper {
  return (services.notchHelper ??= createNotchHelper({
    clock,
    start: () => platform().overlay.spawnNotch(),
  }));
}
