/**
 * NAME     element-roles: groups accessibility roles into controls, content and text fields
 * PURPOSE  "Delete" on a button is a command; "Delete" in a mail's subject is not.
 * SCOPE    Shared by all gates, and by what types into fields.
 */
export { CONTENT_ROLES } from "#main/shared/content-roles.ts";

export const CONTROL_ROLES: ReadonlySet<string> = new Set([
  "AXButton",
  "AXMenuItem",
  "AXMenuBarItem",
  "AXMenuButton",
  "AXPopUpButton",
  "AXLink",
  "AXRadioButton",
  "AXCheckBox",
  "AXDisclosureTriangle",
  "AXSwitch",
  "AXToggle",
]);

/** Roles that accept typed text. */
export const TEXT_ROLES: ReadonlySet<string> = new Set([
  "AXTextField",
  "AXTextArea",
  "AXComboBox",
  "AXSearchField",
  "AXSecureTextField",
]);

/** Fields of one line, in which Return commits the text. */
export const LINE_ROLES: ReadonlySet<string> = new Set([
  "AXTextField",
  "AXSearchField",
  "AXComboBox",
]);

/** On Windows a web page's text box has the role of a one-line field. It is taller than any of those. */
export const TEXT_BOX_MIN_PT = 64;

/** True for a password field, whose text the system masks. */
export function isSecureField(
  field: { role?: unknown; subrole?: unknown } | null | undefined,
): boolean {
  return field?.role === "AXSecureTextField" || field?.subrole === "AXSecureTextField";
}
