/**
 * NAME     roles: what the screen reader's roles mean to a click or a key
 * PURPOSE  a page's own name never stands for the spot under the pointer, a button's does
 * SCOPE    the screen-action tier; Windows elements come mapped into the same roles
 */
import { CONTROL_ROLES, TEXT_ROLES } from "../element-roles.ts";
import type { AxElement } from "./types.ts";

const roles = (list: string): ReadonlySet<string> => new Set(list.split(" "));

/** A click on what sits inside one of these is a click on it. */
export const PRESS_PARENT_ROLES = roles("AXButton AXLink AXMenuButton AXPopUpButton AXMenuItem");
/** A key presses these, and they take no text. */
export const PRESSED_ROLES: ReadonlySet<string> = new Set([...CONTROL_ROLES, "AXTab"]);
export const TOGGLE_ROLES = roles("AXCheckBox AXRadioButton AXSwitch AXToggle");
const AREA_ROLES = roles(
  "AXWebArea AXScrollArea AXSplitGroup AXToolbar AXWindow AXApplication AXLayoutArea AXTabGroup AXCanvas AXDocument",
);
/** Web apps build buttons of these, and panels too: only a larger one is an area. */
const GROUP_ROLES = roles("AXGroup AXUnknown");
const CONTROL_MAX_PT = { w: 400, h: 100 };
const DIALOG_ROLES = roles("AXSheet AXDialog");
const DIALOG_SUBROLES = roles("AXDialog AXSystemDialog AXSheet");
/** Return picks an entry here, and leaves the window as it is. */
export const PICK_ROLES = roles("AXComboBox AXList AXMenu AXMenuItem AXMenuBarItem");
export const MENU_PICK_ROLES = roles("AXMenu AXMenuItem AXMenuBarItem");
/** Return finishes the one line that stands here. */
export const LINE_ROLES = roles("AXTextField AXSearchField AXComboBox");
/** What Return in a field could press. */
export const FIRED_ROLES = roles("AXButton AXLink AXMenuButton AXPopUpButton");

type Roled = Pick<AxElement, "role" | "subrole"> | null | undefined;

export const hasRole = (element: Roled, among: ReadonlySet<string>): boolean =>
  typeof element?.role === "string" && among.has(element.role);

/** A page, a panel, a canvas: its name says nothing of the spot under the pointer. */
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
