/**
 * NAME     return-in-place: decides whether Return only picks an entry or commits a line
 * PURPOSE  Renaming a file or choosing from a list needs no confirmation; submitting a form does.
 * SCOPE    Exports returnInPlace, and submitInScene for the run loop.
 */
import type { Box } from "#page/lib/common/geometry.ts";
import { consequentialLabel } from "../consequential-label/index.ts";
import { isSecureField, LINE_ROLES } from "../element-roles.ts";
import { isInside } from "../rects.ts";
import { isCodeEditor, isFormButton, returnEffect, targetEffect } from "../step-effect/index.ts";
import { axTarget, captionEffect } from "./effect-decision.ts";
import { runsCommand } from "../programs.ts";
import { FIRED_ROLES, hasRole, MENU_PICK_ROLES, PICK_ROLES } from "./roles.ts";
import type { AxElement, TierContext } from "./types.ts";

export function returnInPlace(
  focused: TierContext["focused"],
  ctx: TierContext,
  keys: string,
  typing: boolean,
): "pick-in-place" | "commit-in-place" | null {
  if (focused?.known !== true || !focused.role) return null;
  if (ctx.moneyContext || ctx.secureInput || isSecureField(focused)) return null;
  const place = { keys, bundle: ctx.target?.bundle, url: ctx.url, column: ctx.column };
  if (returnEffect(focused, place) !== null) return null;
  const words = [focused.label, focused.help, focused.value];
  if (targetEffect(axTarget(focused, ctx)).effect || words.some(names)) return null;
  if (ctx.nearby?.some((near) => captionEffect(near, ctx).effect || names(near.label))) return null;

  if (runsCommand(focused, ctx.target?.bundle)) return null;
  const firesNothing = ctx.submitInWindow === false;
  if (hasRole(focused, PICK_ROLES) && (hasRole(focused, MENU_PICK_ROLES) || firesNothing))
    return "pick-in-place";
  // A code editor's terminal can be a one-line field in a window without any submit button.
  if (isCodeEditor(ctx.target?.bundle)) return null;
  const ownLine = hasRole(focused, LINE_ROLES) && (typing || ctx.nearTyped === true);
  return ownLine && firesNothing ? "commit-in-place" : null;
}

const names = (text: unknown): boolean => consequentialLabel(text).match;

/** One read of the front app. */
export interface SceneRead {
  readonly granted?: boolean | undefined;
  readonly pid?: number | undefined;
  readonly windows?:
    | readonly { readonly focused?: boolean; readonly bounds?: Box | null }[]
    | undefined;
  readonly targets?: readonly AxElement[] | undefined;
}

/** The height of a window's title and toolbar: Return in a field presses nothing there. */
const TOOLBAR_BAND_PT = 52;

/** Does the read window hold a control that Return could fire? Null when the read cannot say. */
export function submitInScene(scene: SceneRead | null | undefined, pid: number): boolean | null {
  const targets = scene?.targets ?? [];
  if (scene?.granted !== true || scene.pid !== pid || targets.length === 0) return null;
  const windows = scene.windows ?? [];
  const front =
    windows.find(({ focused }) => focused === true) ??
    windows.find(({ bounds }) => Number.isFinite(bounds?.y));
  const top = front?.bounds?.y;
  const bandEnd = top !== undefined && Number.isFinite(top) ? top + TOOLBAR_BAND_PT : -Infinity;
  const isPage = targets.some(({ role }) => role === "AXWebArea");
  const toolbars = targets.filter(({ role }) => role === "AXToolbar").map(({ bounds }) => bounds);

  return targets.some((element) => {
    if (isSecureField(element)) return true;
    const { bounds } = element;
    if (!hasRole(element, FIRED_ROLES)) return false;
    if (bounds && bounds.y < bandEnd) return false;
    if (bounds && toolbars.some((toolbar) => toolbar && isInside(bounds, toolbar))) return false;
    const { label, help, role } = element;
    if (isPage && role === "AXButton" && isFormButton(label)) return true;
    return targetEffect({ label, help, role, caption: true }).effect !== null || names(label);
  });
}
