/**
 * NAME     kind-words: which roles a word like "button" or "menu" fits
 * PURPOSE  A mark on a field is wrong when the label describes a menu.
 * SCOPE    the tables of the label check
 */
import { CONTROL_ROLES as PRESSED } from "#main/agents/gates/element-roles.ts";

const BUTTONS =
  "AXButton AXMenuButton AXPopUpButton AXRadioButton AXCheckBox AXLink AXTab AXDisclosureTriangle";
const SWITCHES = "AXCheckBox AXRadioButton AXSwitch AXToggle AXButton AXMenuItem";
const FIELDS = "AXTextField AXTextArea AXComboBox AXSearchField";
const CHOICES = "AXPopUpButton AXMenuButton AXComboBox";
const LISTS = "AXList AXTable AXOutline AXRow AXOutlineRow AXCell AXListItem";
/** A folder is identified by its name, in any of these roles. */
const PLACES = `${LISTS} AXTextField AXStaticText AXImage AXButton AXRadioButton AXLink AXDockItem`;

export const KIND_ROLES: ReadonlyMap<string, ReadonlySet<string>> = new Map(
  Object.entries({
    menu: `${CHOICES} AXMenuBarItem AXMenuItem AXMenu`,
    submenu: "AXMenuItem AXMenu",
    button: BUTTONS,
    icon: `${BUTTONS} AXImage AXDockItem`,
    link: "AXLink AXButton AXStaticText",
    tab: "AXTab AXRadioButton AXButton",
    checkbox: SWITCHES,
    toggle: SWITCHES,
    switch: SWITCHES,
    slider: "AXSlider AXHandle AXValueIndicator",
    field: FIELDS,
    input: FIELDS,
    box: `${FIELDS} AXCheckBox`,
    dropdown: CHOICES,
    popup: CHOICES,
    picker: `${CHOICES} AXColorWell AXButton`,
    list: `${LISTS} ${CHOICES}`,
    folder: PLACES,
    row: LISTS,
    column: "AXColumn AXButton AXCell",
  }).map(([word, roles]) => [word, new Set(roles.split(" "))]),
);

/** Roles that a mark may move to. */
export const CONTROL_ROLES: ReadonlySet<string> = new Set([...PRESSED, "AXTab"]);

/** Roles that a mark may be removed from. Lesson content, captions and titles keep theirs. */
export const HELD_ROLES: ReadonlySet<string> = new Set([
  ...CONTROL_ROLES,
  "AXTextField",
  "AXSearchField",
  "AXComboBox",
  "AXSlider",
  "AXIncrementor",
  "AXStepper",
  "AXColorWell",
]);

/** A browser's address bar is one of these. */
export const FIELD_ROLES: ReadonlySet<string> = new Set([
  "AXTextField",
  "AXSearchField",
  "AXComboBox",
]);

/** Words that refer to the browser itself, not to its page. */
export const CHROME_WORDS = {
  tab: new Set(["tab", "window"]),
  field: new Set(["address", "url", "search", "bar"]),
} as const;
/** "Chrome's address bar" is the address bar. */
export const FIELD_WORDS: ReadonlySet<string> = new Set(
  "field box input entry browser chrome safari firefox edge".split(" "),
);

export const FILLER_WORDS: ReadonlySet<string> = new Set(
  "the a an to of in on for and or with from at by text".split(" "),
);

/**
 * Roles found only in page content. A browser's own UI consists of tabs, buttons and the address
 * field.
 */
export const PAGE_ROLES: ReadonlySet<string> = new Set([
  "AXWebArea",
  "AXDocument",
  "AXLink",
  "AXHeading",
  "AXTextArea",
  "AXList",
  "AXTable",
  "AXRow",
  "AXCell",
]);
