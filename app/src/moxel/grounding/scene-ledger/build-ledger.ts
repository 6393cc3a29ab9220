/**
 * NAME     build-ledger: makes a turn's scene ledger from a read of the app
 * PURPOSE  Keeps the elements, pointer position and screenshot scale of one moment together.
 * SCOPE    buildLedger, for spoken and typed turns
 */
import type { SceneLedger } from "./index.ts";
import type { AxScene } from "#main/screen/ax/reader/types.ts";
import type { Display, Point } from "#main/shell/contract.ts";

export interface LedgerView {
  /** The display shown in the turn's screenshot. */
  display: Pick<Display, "bounds" | "scaleFactor">;
  /** Native pixels per screenshot pixel; null without a screenshot. */
  resizeScale: number | null;
  cursor: Point | null;
}

export function buildLedger(
  scene: Pick<AxScene, "targets" | "menus" | "windows" | "app" | "appName" | "windowTitle">,
  { display: { bounds, scaleFactor }, resizeScale, cursor }: LedgerView,
): SceneLedger {
  const { x, y, width, height } = bounds;
  const frame = {
    resizeScale: resizeScale ?? 0,
    displayScale: scaleFactor,
    displayBounds: { x, y },
  };
  return {
    targets: scene.targets,
    menus: scene.menus.map((entry) => ({ ...entry, kind: "menu" })),
    windows: scene.windows,
    viewBox: { x, y, w: width, h: height },
    cursorPos: cursor,
    frame: resizeScale === null ? null : frame,
    bundle: scene.app,
    appName: scene.appName,
    windowTitle: scene.windowTitle,
  };
}
