/**
 * NAME     read-shape: how much of the target a read holds
 * PURPOSE  An empty read must not pass for a window with nothing in it.
 * SCOPE    readShape, READ_SHAPES; pure
 */
import { isBrowser } from "#main/agents/gates/platform-browsers.ts";
import type { AxScene } from "#main/screen/ax/reader/types.ts";
import type { EvidenceTarget } from "./money-signs.ts";

export const READ_SHAPES = [
  /** There is no read. */
  "failed",
  /** It is another app's. */
  "foreign",
  /** Neither elements nor a window. */
  "hollow",
  /** A window without elements. */
  "bare",
  /** A browser without its page. */
  "no-page",
  "own",
] as const;

export type ReadShape = (typeof READ_SHAPES)[number];

export function readShape(scene: AxScene | null | undefined, target: EvidenceTarget): ReadShape {
  if (!scene?.available || !scene.granted || scene.error) return "failed";
  if (scene.pid !== target.pid) return "foreign";
  if (scene.targets.length === 0) {
    const hasWindow = scene.windows.some(({ bounds }) => bounds && bounds.w > 0 && bounds.h > 0);
    return hasWindow ? "bare" : "hollow";
  }
  const lacksPage =
    (isBrowser(target.bundle) || isBrowser(target.app)) &&
    !scene.targets.some(({ role }) => role === "AXWebArea");
  return lacksPage ? "no-page" : "own";
}
