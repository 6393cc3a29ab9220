/**
 * NAME     observe: reads the app in front for a walkthrough
 * PURPOSE  Tells the session and its planner what can be pressed, and whether the app has changed.
 * SCOPE    createObserve: moxelObserve is a session's `observe`; workflowObs serves cross-app workflows.
 * NOTES    Null means that the app could not be read, never that it is empty.
 */
import {
  captureSnapshot,
  isChromiumApp,
  mergeWithAx,
} from "#main/moxel/grounding/browser-bridge/index.ts";
import type { CompanionObservation } from "#main/moxel/walkthrough/index.ts";
import { dipToSceneLocal } from "#main/moxel/grounding/action-scene.ts";
import type { WorkflowObservation } from "#main/moxel/walkthrough/cross-app-workflow.ts";
import type { AxReader } from "#main/screen/ax/reader/index.ts";
import { attempt } from "#main/shared/errors.ts";
import type { Clock } from "#main/shared/clock.ts";
import type { Shell } from "#main/shell/contract.ts";

const PAGE_TIMEOUT_MS = 2000;

interface Deps {
  shell: Pick<Shell, "screen" | "BrowserWindow">;
  readFrontmost: AxReader["readFrontmost"];
  clock: Pick<Clock, "now" | "after">;
}

export interface Observe {
  moxelObserve: () => Promise<CompanionObservation | null>;
  workflowObs: () => Promise<WorkflowObservation | null>;
  /** True if this app id was seen to be our own process. */
  isOwnApp: (app: string) => boolean;
}

export function createObserve({ shell, readFrontmost, clock }: Deps): Observe {
  let ownApp: string | null = null;

  async function read() {
    const seen = await readFrontmost();
    if (!seen.available || !seen.granted) return null;
    if (seen.pid === process.pid) ownApp = seen.app;
    return seen;
  }

  return {
    isOwnApp: (app) => ownApp !== null && app === ownApp,
    async moxelObserve() {
      try {
        const seen = await read();
        if (!seen) return null;
        const { app, url, targets, scale, windowBounds } = seen;
        const page = isChromiumApp(app) ? await ownPage() : [];
        return {
          app,
          url,
          targets: page.length > 0 ? mergeWithAx(page, targets) : targets,
          cursorPos: cursorOnPrimary(),
          scale,
          windowBounds,
        };
      } catch {
        return null;
      }
    },
    async workflowObs() {
      const seen = await read().catch(() => null);
      return seen && { app: seen.app, targets: seen.targets, at: clock.now() };
    },
  };

  /** The targets of our own focused page, used while a browser counts as the app in front. */
  async function ownPage() {
    const window = shell.BrowserWindow.getFocusedWindow();
    if (!window || window.isDestroyed() || window.webContents.isDestroyed()) return [];
    const { x, y } = window.getContentBounds();
    const options = { timeout: PAGE_TIMEOUT_MS, origin: { x, y }, clock };
    return (await captureSnapshot(window.webContents, options))?.targets ?? [];
  }

  function cursorOnPrimary() {
    return (
      attempt(() => {
        const { screen } = shell;
        const at = dipToSceneLocal(screen.getCursorScreenPoint(), screen.getPrimaryDisplay());
        return { x: Math.round(at.x), y: Math.round(at.y) };
      }) ?? null
    );
  }
}
