/**
 * NAME     front-surface: whether a planned run may act in the window in front
 * PURPOSE  A password, a prompt of the system and a covered window are the user's, whatever the plan says.
 * SCOPE    surfaceNeedsYou and stepsNeedYou, for every request of the lane that plans with accessibility
 * NOTES    A read that fails refuses nothing. Every step is checked again as it acts.
 */
import type { InputHelper } from "#main/agents/cua/input-helper/index.ts";
import { askNeedsYou, planNeedsYou } from "#main/agents/gates/needs-you/index.ts";
import {
  coveredFront,
  formSheet,
  sheetFromScene,
  sheetRolesFromScene,
  simpleAlertSheet,
  systemApp,
} from "#main/agents/gates/system-surface/index.ts";
import type { AxReader } from "#main/screen/ax/reader/index.ts";
import type { AxFrontmostRead } from "#main/screen/ax/reader/types.ts";
import { isPositiveCount } from "#main/shared/values.ts";
import type { Box } from "#page/lib/common/geometry.ts";
import type { PlanStep } from "#main/agents/cua/plans/plan-step.ts";
import { type CuaRefusal, isChromiumBrowser, refuse } from "./gates.ts";

export interface FrontSurfaceDeps {
  helper: Pick<InputHelper, "windows">;
  axReader: Pick<AxReader, "readFrontmostScene">;
  holdsSecureInput: (pid: number) => Promise<boolean>;
  ownPids: () => readonly number[];
}

/** Null if nothing refuses. `browser-unsupported` comes last, so that screen control may take over exactly that one. */
export async function surfaceNeedsYou(
  read: Pick<AxFrontmostRead, "granted" | "app" | "pid" | "windowBounds"> | null,
  task: string,
  { helper, axReader, holdsSecureInput, ownPids }: FrontSurfaceDeps,
): Promise<CuaRefusal | null> {
  const asked = askNeedsYou(task);
  if (asked.needsYou) return refuse("needs-you", { why: asked.why });
  if (!read?.granted) return null;
  const { app, pid, windowBounds } = read;
  if (systemApp(app)) return refuse("needs-you", { why: "system-surface" });
  const browser = isChromiumBrowser(app) ? refuse("browser-unsupported") : null;
  if (!isPositiveCount(pid)) return browser;
  if (await holdsSecureInput(pid)) return refuse("needs-you", { why: "secure-input" });

  const listed = await helper.windows().catch(() => null);
  if (listed?.ok) {
    const around = { windows: listed.windows, targetPid: pid, ownPids: ownPids() };
    const covered = coveredFront(windowBounds, around);
    const isSimple = covered.refuse && covered.sheet && (await simpleSheet(covered.sheet, pid));
    if (covered.refuse && !isSimple) return refuse("needs-you", { why: covered.why });
  }
  return browser;

  /** A question with only text and buttons, or a form. */
  async function simpleSheet(bounds: Box, target: number): Promise<boolean> {
    const options = { menus: false, allRoles: true };
    const scene = await axReader.readFrontmostScene(options).catch(() => null);
    if (!scene?.available || scene.pid !== target) return false;
    return (
      simpleAlertSheet(sheetRolesFromScene(scene, bounds)) ||
      formSheet(sheetFromScene(scene, bounds))
    );
  }
}

/** The first step that only the user may take refuses the whole plan. */
export function stepsNeedYou(
  steps: readonly PlanStep[],
  read: Pick<AxFrontmostRead, "targets" | "app"> | null,
  task: string,
): CuaRefusal | null {
  const step = planNeedsYou(steps, read ?? { targets: [] }, task);
  return step ? refuse("needs-you", { why: step.why }) : null;
}
