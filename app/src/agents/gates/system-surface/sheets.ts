/**
 * NAME     sheets: decides which of an app's sheets a run may answer
 * PURPOSE  A simple alert or a small form is part of the task; a file panel or a password prompt is not.
 * SCOPE    Exports simpleAlertSheet and formSheet, each with its own sheet reader.
 * NOTES    Even a small file panel has a location menu or a list, and an accepted form has neither.
 */
import { toText } from "#main/shared/values.ts";
import type { Box } from "#page/lib/common/geometry.ts";
import { isSecure } from "../needs-you/typing.ts";
import { asksSecret } from "./plain-field.ts";
import { isFiniteRect, isSameRect } from "../rects.ts";
import type { SurfaceElement, SurfaceScene } from "./scene.ts";

const roles = (list: string): ReadonlySet<string> => new Set(list.trim().split(/\s+/u));

export const SIMPLE_SHEET_MAX = 24;
/** Text, buttons and their containers. */
const SIMPLE_SHEET_ROLES = roles(
  "AXStaticText AXHeading AXButton AXImage AXGroup AXSheet AXWindow",
);
const FORM_SHEET_ROLES = new Set([
  ...SIMPLE_SHEET_ROLES,
  ...roles("AXTextField AXTextArea AXCheckBox AXRadioButton AXRadioGroup AXScrollArea"),
]);
const FORM_SHEET_REFUSED = roles(
  "AXSecureTextField AXPopUpButton AXMenuButton AXBrowser AXOutline AXTable AXList AXRow AXDisclosureTriangle AXSystemDialog",
);

/** Roles whose label is checked. An image's description is not a prompt. */
const NAMED_ROLES = new Set([...FORM_SHEET_ROLES].filter((role) => role !== "AXImage"));

/** `truncated` means that the sheet has too many elements to be a simple one. */
export type SheetRead<Content> =
  | { readonly ok: false }
  | ({ readonly ok: true; readonly truncated: boolean } & Readonly<Content>);

type SheetRoles = SheetRead<{ roles: readonly string[] }>;
type SheetElements = SheetRead<{ elements: readonly SheetElement[] }>;

export interface SheetElement {
  readonly role: string;
  readonly subrole: string;
  readonly label: string;
  readonly help: string;
}

/** Returns the sheet's elements. A real sheet is window-modal, so it is the focused window. */
function elementsOf(
  scene: SurfaceScene | null | undefined,
  sheetBounds: Box | null | undefined,
): SurfaceElement[] | null {
  const { windows, targets } = scene ?? {};
  if (scene?.granted !== true || !Array.isArray(windows) || !Array.isArray(targets)) return null;
  const front = windows.find(({ focused }) => focused === true);
  if (!isFiniteRect(front?.bounds) || !isFiniteRect(sheetBounds)) return null;
  return isSameRect(front.bounds, sheetBounds)
    ? targets.filter(({ win }) => win === front.index)
    : null;
}

export function sheetRolesFromScene(
  scene: SurfaceScene | null | undefined,
  sheetBounds: Box | null | undefined,
): SheetRoles {
  const read = sheetFromScene(scene, sheetBounds);
  return read.ok
    ? { ok: true, roles: read.elements.map(({ role }) => role), truncated: read.truncated }
    : read;
}

export function sheetFromScene(
  scene: SurfaceScene | null | undefined,
  sheetBounds: Box | null | undefined,
): SheetElements {
  const elements = elementsOf(scene, sheetBounds);
  if (!elements) return { ok: false };
  return {
    ok: true,
    elements: elements.map(({ role, subrole, label, help }) => ({
      role: toText(role),
      subrole: toText(subrole),
      label: toText(label),
      help: toText(help),
    })),
    truncated: elements.length > SIMPLE_SHEET_MAX,
  };
}

const isSmall = (count: number, truncated: boolean): boolean =>
  !truncated && count >= 1 && count <= SIMPLE_SHEET_MAX;

export function simpleAlertSheet(read: SheetRoles): boolean {
  return (
    read.ok &&
    isSmall(read.roles.length, read.truncated) &&
    read.roles.every((role) => SIMPLE_SHEET_ROLES.has(role))
  );
}

export function formSheet(read: SheetElements): boolean {
  return (
    read.ok &&
    isSmall(read.elements.length, read.truncated) &&
    read.elements.every(
      (element) =>
        FORM_SHEET_ROLES.has(element.role) &&
        !FORM_SHEET_REFUSED.has(element.role) &&
        !FORM_SHEET_REFUSED.has(element.subrole) &&
        !isSecure(element) &&
        !(NAMED_ROLES.has(element.role) && asksSecret(element)),
    )
  );
}
