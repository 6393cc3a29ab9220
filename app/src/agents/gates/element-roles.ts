/**
 * NAME     element-roles: which accessibility roles act when pressed, and which only show content
 * PURPOSE  "Delete" on a button is a command, "Delete" in a mail's subject is not
 * SCOPE    shared by the gates; imports nothing, so that any of them can read it
 */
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

export const CONTENT_ROLES: ReadonlySet<string> = new Set([
  "AXRow",
  "AXCell",
  "AXTextField",
  "AXTextArea",
  "AXStaticText",
  "AXImage",
  "AXHeading",
  "AXList",
  "AXTable",
  "AXOutline",
  "AXColumn",
  "AXDocument",
]);

/** Roles a person types into. */
export const TEXT_ROLES: ReadonlySet<string> = new Set([
  "AXTextField",
  "AXTextArea",
  "AXComboBox",
  "AXSearchField",
  "AXSecureTextField",
]);

/** A field whose text the system itself hides. */
export function isSecureField(
  field: { role?: unknown; subrole?: unknown } | null | undefined,
): boolean {
  return field?.role === "AXSecureTextField" || field?.subrole === "AXSecureTextField";
}
