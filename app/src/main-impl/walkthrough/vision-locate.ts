/**
 * NAME     vision-locate: finds an element in a screenshot of its display
 * PURPOSE  The last resort for a control that accessibility does not report.
 * SCOPE    Exports createVisionLocate.
 * NOTES    The screenshot, the reported size and the returned box are all in one display's pixels. Requests are metered,
 *          so concurrent callers for the same label share one.
 */
import type { Ask } from "#main/moxel/walkthrough/planner.ts";
import {
  LOCATE_EFFORT,
  LOCATE_TIMEOUT_MS,
  locateElement,
  type LocateResult,
} from "#main/moxel/grounding/vision-fallback.ts";
import type { ScreenCapture } from "#main/screen/capture/screen.ts";
import { errorMessage } from "#main/shared/errors.ts";
import type { Display } from "#main/shell/contract.ts";

const MIN_CONFIDENCE = 0.45;

export type Located = LocateResult & { displayId?: number };

interface Deps {
  mayCapture: () => boolean;
  captureScreenshot: ScreenCapture["captureScreenshot"];
  ask: Ask;
  log: (line: string) => void;
}

export function createVisionLocate(deps: Deps) {
  const looking = new Map<string, Promise<Located | null>>();

  async function look(label: string, app: string, display: Display): Promise<Located | null> {
    try {
      const { id: displayId, size, scaleFactor } = display;
      const screenshotDataUrl = await deps.captureScreenshot({ displayId });
      if (!screenshotDataUrl) return null;
      const by = scaleFactor || 1;
      const found = await locateElement({
        screenshotDataUrl,
        label,
        app,
        viewBox: { w: Math.round(size.width * by), h: Math.round(size.height * by) },
        ask: (what) =>
          deps.ask({
            ...what,
            feature: "moxel-plan",
            meterFeature: "locate",
            effort: LOCATE_EFFORT,
            timeoutMs: LOCATE_TIMEOUT_MS,
          }),
        minConfidence: MIN_CONFIDENCE,
      });
      return found.bbox ? { ...found, displayId } : found;
    } catch (error) {
      deps.log(`[moxel:refresh] vision fallback error: ${errorMessage(error)}`);
      return null;
    }
  }

  /** Resolves to null if capture is not permitted or the request fails. */
  return function tryVisionFallback(
    label: string,
    read: { app: string } | null,
    display: Display,
  ): Promise<Located | null> {
    if (!deps.mayCapture()) return Promise.resolve(null);
    const what = JSON.stringify([display.id, label]);
    const known = looking.get(what);
    if (known) return known;
    const found = look(label, read?.app ?? "", display).finally(() => looking.delete(what));
    looking.set(what, found);
    return found;
  };
}
