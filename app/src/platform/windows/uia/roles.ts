/**
 * NAME     roles: maps a Windows element to a macOS accessibility role
 * PURPOSE  Gates, ranking and drawing use macOS roles. An uncertain element becomes a control, so
 *          that pressing it needs confirmation.
 * SCOPE    roleFor; pure
 */
import { CONTENT_ROLES } from "#main/shared/content-roles.ts";
import type { HelperElement } from "../helpers/helper-verbs.ts";

export interface Role {
  role: string;
  subrole: string;
}
/** What a role depends on; a field of another kind of element is missing. */
export type RoleFacts = Partial<
  Pick<
    HelperElement,
    | "controlType"
    | "patterns"
    | "password"
    | "readOnly"
    | "modal"
    | "ariaRole"
    | "framework"
    | "className"
  >
>;

const TEXT_ENTRY_ROLES: ReadonlySet<string> = new Set([
  "AXTextField",
  "AXTextArea",
  "AXComboBox",
  "AXWebArea",
]);
/** A person selects these, and an invoke opens them, as on a Mac. */
const SELECTABLE_ROWS: ReadonlySet<string> = new Set(["ListItem", "TreeItem", "DataItem"]);

/** Control types whose role depends on nothing else. */
const ROLES: ReadonlyMap<string, readonly [role: string, subrole?: string]> = new Map([
  ["SplitButton", ["AXMenuButton"]],
  ["CheckBox", ["AXCheckBox"]],
  ["RadioButton", ["AXRadioButton"]],
  ["Hyperlink", ["AXLink"]],
  ["Image", ["AXImage"]],
  ["List", ["AXList"]],
  ["ListItem", ["AXRow"]],
  ["Tree", ["AXOutline"]],
  ["TreeItem", ["AXRow", "AXOutlineRow"]],
  ["Table", ["AXTable"]],
  ["DataGrid", ["AXTable"]],
  ["DataItem", ["AXRow"]],
  ["Header", ["AXGroup"]],
  ["HeaderItem", ["AXButton"]], // a click on it sorts
  ["Tab", ["AXTabGroup"]],
  ["TabItem", ["AXTab"]],
  ["Menu", ["AXMenu"]],
  ["MenuBar", ["AXMenuBar"]],
  ["ToolBar", ["AXToolbar"]],
  ["AppBar", ["AXToolbar"]],
  ["Slider", ["AXSlider"]],
  ["Spinner", ["AXIncrementor"]],
  ["ProgressBar", ["AXProgressIndicator"]],
  ["ScrollBar", ["AXScrollBar"]],
  ["Thumb", ["AXHandle"]],
  ["ToolTip", ["AXHelpTag"]],
]);
const BOXES: ReadonlySet<string> = new Set([
  "Pane",
  "Group",
  "StatusBar",
  "TitleBar",
  "Calendar",
  "SemanticZoom",
  "Separator",
]);

export function roleFor(
  element: RoleFacts,
  { parent, browser = false }: { parent?: RoleFacts | undefined; browser?: boolean } = {},
): Role {
  const [role, subrole = ""] = baseRole(element, parent?.controlType ?? "", browser);
  const { controlType = "", patterns = [] } = element;
  const isSelectableRow = SELECTABLE_ROWS.has(controlType) && patterns.includes("selectionItem");
  const acts = patterns.includes("invoke") && !TEXT_ENTRY_ROLES.has(role) && !isSelectableRow;
  // A picture or a line of text that does something is a control, whatever it looks like.
  return acts && CONTENT_ROLES.has(role) ? { role: "AXButton", subrole: "" } : { role, subrole };
}

function baseRole(
  element: RoleFacts,
  under: string,
  browser: boolean,
): readonly [role: string, subrole?: string] {
  const { controlType = "", patterns = [] } = element;
  const isEditable = patterns.includes("value") && element.readOnly === false;
  const scrolls = patterns.includes("scroll");
  switch (controlType) {
    case "Button":
      return patterns.includes("toggle") ? ["AXCheckBox", "AXSwitch"] : ["AXButton"];
    case "ComboBox":
      return [isEditable ? "AXComboBox" : "AXPopUpButton"];
    case "Edit":
      if (element.password === true) return ["AXTextField", "AXSecureTextField"];
      // Uses only the declared role: any page can label a form "Search", and Return there needs
      // confirmation.
      return element.ariaRole?.toLowerCase() === "searchbox"
        ? ["AXTextField", "AXSearchField"]
        : ["AXTextField"];
    case "Document":
      if (browser || element.framework === "Chrome" || element.className?.startsWith("Chrome_"))
        return ["AXWebArea"];
      return [isEditable ? "AXTextArea" : "AXDocument"];
    case "Text":
      return [under === "DataItem" ? "AXCell" : "AXStaticText"];
    case "MenuItem":
      return [under === "MenuBar" ? "AXMenuBarItem" : "AXMenuItem"];
    case "Window":
      return element.modal === true ? ["AXWindow", "AXDialog"] : ["AXWindow"];
    case "Custom":
      if (under === "DataItem") return ["AXCell"];
      if (patterns.includes("invoke")) return ["AXButton"];
      return [scrolls ? "AXScrollArea" : "AXGroup"];
  }
  if (BOXES.has(controlType)) return [scrolls ? "AXScrollArea" : "AXGroup"];
  return ROLES.get(controlType) ?? ["AXUnknown"];
}
