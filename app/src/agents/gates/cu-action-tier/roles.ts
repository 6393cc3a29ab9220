/**
 * NAME     roles: accessibility role sets for the click and key rules
 * PURPOSE  A button's label describes the point under the pointer; a page's label does not.
 * SCOPE    Internal to the screen-action tier. Windows elements arrive mapped to the same roles.
 */
import { CONTROL_ROLES, TEXT_ROLES } from "../element-roles.ts";
import type { AxElement } from "./types.ts";

const roles = (list: string): ReadonlySet<string> => new Set(list.split(" "));

/** A click on what sits inside one of these is a click on it. */
export const PRESS_PARENT_ROLES = roles("AXButton AXLink AXMenuButton AXPopUpButton AXMenuItem");
export const LINK_ROLES = roles("AXLink");
/** Roles that a key activates and that take no text. */
export const PRESSED_ROLES: ReadonlySet<string> = new Set([
  ...CONTROL_ROLES,
  "AXTab",
  "AXMenu", // on Windows a letter picks the entry with that access key
]);
export const TOGGLE_ROLES = roles("AXCheckBox AXRadioButton AXSwitch AXToggle");
const AREA_ROLES = roles(
  "AXWebArea AXScrollArea AXSplitGroup AXToolbar AXWindow AXApplication AXLayoutArea AXTabGroup AXCanvas AXDocument",
);
/** Web apps use these for both buttons and panels, so only a large one counts as an area. */
const GROUP_ROLES = roles("AXGroup AXUnknown");
const CONTROL_MAX_PT = { w: 400, h: 100 };
const DIALOG_ROLES = roles("AXSheet AXDialog");
const DIALOG_SUBROLES = roles("AXDialog AXSystemDialog AXSheet");
/** Roles in which Return picks an entry without submitting the window. */
export const PICK_ROLES = roles("AXComboBox AXList AXMenu AXMenuItem AXMenuBarItem");
export const MENU_PICK_ROLES = roles("AXMenu AXMenuItem AXMenuBarItem");
/** Controls that Return in a field could trigger. */
export const FIRED_ROLES = roles("AXButton AXLink AXMenuButton AXPopUpButton");

type Roled = Pick<AxElement, "role" | "subrole"> | null | undefined;

export const hasRole = (element: Roled, among: ReadonlySet<string>): boolean =>
  typeof element?.role === "string" && among.has(element.role);

/** True for a page, a panel or a canvas, whose label does not describe the point under the pointer. */
export function isArea(element: AxElement | null | undefined): boolean {
  const bounds = element?.bounds;
  const isLarge = !!bounds && (bounds.w > CONTROL_MAX_PT.w || bounds.h > CONTROL_MAX_PT.h);
  return hasRole(element, AREA_ROLES) || (isLarge && hasRole(element, GROUP_ROLES));
}

export const isText = (element: Roled): boolean => hasRole(element, TEXT_ROLES);

export function isDialog(element: Roled): boolean {
  return (
    hasRole(element, DIALOG_ROLES) ||
    (typeof element?.subrole === "string" && DIALOG_SUBROLES.has(element.subrole))
  );
}
