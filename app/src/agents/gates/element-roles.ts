/**
 * NAME     element-roles: groups accessibility roles into controls, content and text fields
 * PURPOSE  "Delete" on a button is a command; "Delete" in a mail's subject is not.
 * SCOPE    Shared by all gates.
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

/** True for a password field, whose text the system masks. */
export function isSecureField(
  field: { role?: unknown; subrole?: unknown } | null | undefined,
): boolean {
  return field?.role === "AXSecureTextField" || field?.subrole === "AXSecureTextField";
}
