/**
 * NAME     wire-screen: what the app may see of the screen
 * PURPOSE  one capture for whoever needs a picture of a display
 * SCOPE    services.captureScreenshot, grabDisplayFrame, cropDataUrl
 */
import { createScreenCapture, type ScreenCapture } from "#main/screen/capture/screen.ts";
import type { Root } from "./root.ts";

declare module "./state.ts" {
  interface Services {
    /** Null when the display has gone; rejects when the screen may not be recorded. */
    captureScreenshot: ScreenCapture["captureScreenshot"];
    grabDisplayFrame: ScreenCapture["grabDisplayFrame"];
    cropDataUrl: ScreenCapture["cropDataUrl"];
  }
}

export function onReady({ shell, services }: Root): void {
  Object.assign(services, createScreenCapture(shell));
}
