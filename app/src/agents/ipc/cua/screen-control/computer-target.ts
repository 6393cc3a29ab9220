/**
 * NAME     computer-target: finds and checks the app that a screen-control run would work in
 * PURPOSE  The main process reads the target itself. What a page says about it only has to match.
 * SCOPE    computerTarget, at the start of a run and whenever the run moves to another app
 */
import {
  harmlessSettingsPane,
  systemApp,
  systemOwner,
} from "#main/agents/gates/system-surface/index.ts";
import type { RunTarget } from "#main/agents/cua/computer-loop/index.ts";
import type { AxReader } from "#main/screen/ax/reader/index.ts";
import type { TargetDisplay } from "#main/screen/capture/computer-frame.ts";
import { isPositiveCount } from "#main/shared/values.ts";
import type { Box } from "#page/lib/common/geometry.ts";
import { isChromiumBrowser } from "../gates.ts";

export interface ComputerTarget extends RunTarget {
  displayId: number;
  display: TargetDisplay;
  windowBounds: Box | null;
}

export type TargetProblem =
  | "ax-ungranted"
  | "no-target"
  | "self-frontmost"
  | "needs-you"
  | "browser-unsupported"
  | "no-display";

export interface TargetDeps {
  axReader: Pick<AxReader, "readFrontmostScene" | "readFrontmost">;
  /** This application, or one of its helpers. */
  isSelfApp: (front: { pid: number; app: string; appName: string }) => boolean;
  /** The app is taking a password. */
  holdsSecureInput: (pid: number) => Promise<boolean>;
  /** The display of a window, or that of the pointer for an app without one. */
  displayOf: (window: Box | null) => TargetDisplay | null;
}

/** `pointer`: the run would drive the real pointer. */
export async function computerTarget(
  { pointer }: { pointer: boolean },
  deps: TargetDeps,
): Promise<ComputerTarget | { error: TargetProblem }> {
  const read = await readFront(deps);
  if (!read?.granted) return { error: "ax-ungranted" };
  const { pid, app, appName, windowBounds, windowTitle } = read;
  if (!isPositiveCount(pid)) return { error: "no-target" };
  if (deps.isSelfApp({ pid, app, appName })) return { error: "self-frontmost" };
  const isSystems = systemApp(app) || systemOwner(appName);
  if (isSystems && !(pointer && harmlessSettingsPane(app, windowTitle)))
    return { error: "needs-you" };
  if (!pointer && (isChromiumBrowser(app) || isChromiumBrowser(appName)))
    return { error: "browser-unsupported" };
  if (await deps.holdsSecureInput(pid)) return { error: "needs-you" };
  const display = deps.displayOf(windowBounds);
  if (!display) return { error: "no-display" };
  const name = appName.trim() || app.trim();
  return { pid, app: name, bundle: app, displayId: display.id, display, windowBounds };
}

async function readFront({ axReader }: TargetDeps) {
  const scene = await axReader.readFrontmostScene({ menus: false }).catch(() => null);
  if (scene?.available) return scene;
  const front = await axReader.readFrontmost().catch(() => null);
  return front?.available ? { ...front, appName: "" } : null;
}
