/**
 * NAME     present-window: shows an overlay and keeps it at its window level
 * PURPOSE  Moxel appears at once, above every app, without taking the focus from the user's app.
 * SCOPE    Exports createOverlayPresenter, for any window shown above the apps.
 * NOTES    Each window gets exactly one plain `show()`: macOS never displays a window whose first show was inactive,
 *          and a second plain show would take the focus.
 */
import { attempt } from "#main/shared/errors.ts";
import type { ShellWindow } from "#main/shell/contract.ts";
import type { Rect } from "#page/lib/common/geometry.ts";
import {
  type BandTable,
  bandTable,
  type LayerReason,
  type LayerState,
  type LayerStep,
  overlayBand,
  planOverlayLayer,
} from "./gates/overlay-layer.ts";

/** How often the level is restored, to catch changes that no event reports. */
export const LAYER_TICK_MS = 5_000;

export type Presented = "show" | "showInactive" | "held" | "skipped";

export type OverlayWindow = Pick<
  ShellWindow,
  | "isDestroyed"
  | "isVisible"
  | "getBounds"
  | "setBounds"
  | "setAlwaysOnTop"
  | "setVisibleOnAllWorkspaces"
  | "show"
  | "showInactive"
  | "hide"
>;

export interface LayerContext {
  firstRunPending?: boolean;
  residentWanted?: boolean;
  frontmostBundle?: string | null;
}
export interface LayerPass extends LayerContext {
  reason: LayerReason;
  hostsResident: boolean;
  displayBounds: Rect | null;
}

export interface OverlayPresenter {
  /** Returns "held" if System Settings or a system prompt is in front. The window appears once that is gone. */
  presentOverlayWindow(win: OverlayWindow | null): Presented;
  /** Returns the steps taken, in order. */
  keepOverlayOnTop(win: OverlayWindow | null, pass: LayerPass): LayerStep["op"][];
  setOverlayLayerContext(provider: (() => LayerContext) | null): void;
  /** True while overlays are hidden, so that nothing essential may be shown on them. */
  overlayHeld(): boolean;
  overlayBands(): BandTable;
}

export function createOverlayPresenter(deps: {
  platformTable: () => string | null;
  frontmostApp: () => string | null;
}): OverlayPresenter {
  const presentedOnce = new WeakSet<OverlayWindow>();
  const yieldHidden = new WeakSet<OverlayWindow>();
  let provider: (() => LayerContext) | null = null;

  function context(): Required<LayerContext> & { table: string } {
    const given = attempt(() => provider?.()) ?? {};
    return {
      frontmostBundle: given.frontmostBundle ?? deps.frontmostApp(),
      firstRunPending: given.firstRunPending === true,
      residentWanted: given.residentWanted === true,
      table: attempt(deps.platformTable) ?? "",
    };
  }

  function layerState(win: OverlayWindow, pass: LayerPass): LayerState {
    return {
      ...context(),
      ...pass,
      exists: true,
      presented: presentedOnce.has(win),
      visible: attempt(() => win.isVisible()) ?? false,
      yieldHidden: yieldHidden.has(win),
      bounds: attempt(() => win.getBounds()) ?? null,
    };
  }

  function present(win: OverlayWindow | null): Presented {
    if (!win || isGone(win)) return "skipped";
    const state = layerState(win, { reason: "present", hostsResident: false, displayBounds: null });
    const plan = planOverlayLayer(state);
    if (overlayBand(state).hide) {
      yieldHidden.add(win);
      applySteps(win, plan);
      return "held";
    }
    applySteps(win, plan); // so that it never appears at another level
    const isFirst = !presentedOnce.has(win);
    presentedOnce.add(win);
    if (isFirst) win.show();
    else win.showInactive();
    yieldHidden.delete(win);
    applySteps(win, plan); // showing can change the level, which cannot be read back
    return isFirst ? "show" : "showInactive";
  }

  /** Runs each window call separately, so that one failure does not stop the rest. */
  function applySteps(win: OverlayWindow, steps: readonly LayerStep[]): LayerStep["op"][] {
    return steps.filter((step) => attempt(() => carryOut(win, step)) ?? false).map(({ op }) => op);
  }

  function carryOut(win: OverlayWindow, step: LayerStep): boolean {
    switch (step.op) {
      case "hide":
        yieldHidden.add(win);
        win.hide();
        return true;
      case "workspaces": {
        const { visibleOnFullScreen, skipTransformProcessType } = step;
        win.setVisibleOnAllWorkspaces(true, { visibleOnFullScreen, skipTransformProcessType });
        return true;
      }
      case "level":
        if (step.onTop) win.setAlwaysOnTop(true, step.level, step.relativeLevel);
        else win.setAlwaysOnTop(false);
        return true;
      case "bounds":
        win.setBounds(step.bounds);
        return true;
      case "present":
      case "front":
        return ["show", "showInactive"].includes(present(win));
    }
  }

  return {
    presentOverlayWindow: present,
    keepOverlayOnTop(win, pass) {
      if (!win || isGone(win)) return [];
      return applySteps(win, planOverlayLayer(layerState(win, pass)));
    },
    setOverlayLayerContext(next) {
      provider = next;
    },
    overlayHeld: () => overlayBand(context()).hide,
    overlayBands: () => bandTable(context().table),
  };
}

function isGone(win: OverlayWindow): boolean {
  return attempt(() => win.isDestroyed()) ?? true;
}
