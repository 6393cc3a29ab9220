/**
 * NAME     kind-words: which roles a word like "button" or "menu" fits
 * PURPOSE  a mark on a field is wrong when the words speak of a menu
 * SCOPE    the tables of the label check
 */
import { CONTROL_ROLES as PRESSED } from "#main/agents/gates/element-roles.ts";

const BUTTONS =
  "AXButton AXMenuButton AXPopUpButton AXRadioButton AXCheckBox AXLink AXTab AXDisclosureTriangle";
const SWITCHES = "AXCheckBox AXRadioButton AXSwitch AXToggle AXButton AXMenuItem";
const FIELDS = "AXTextField AXTextArea AXComboBox AXSearchField";
const CHOICES = "AXPopUpButton AXMenuButton AXComboBox";
const LISTS = "AXList AXTable AXOutline AXRow AXOutlineRow AXCell AXListItem";
/** A folder is known by its name, wherever that is written. */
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

/** What a mark may move to. */
export const CONTROL_ROLES: ReadonlySet<string> = new Set([...PRESSED, "AXTab"]);

/** What a mark may be taken off. A lesson's content, a caption and a title keep theirs. */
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
export const _FIELDS: ReadonlySet<string> = new Set(["AXTextField", "AXSearchField", "AXComboBox"]);

/** Speak of the browser itself, not of its page. */
export const CHROME_WORDS = {
  tab: new Set(["tab", "window"]),
  field: new Set(["address", "url", "search", "bar"]),
} as const;
export const FIELD_WORDS: ReadonlySet<string> = new Set(["field", "box", "input", "entry"]);

export const FILLER_WORDS: ReadonlySet<string> = new Set(
  "the a an to of in on for and or with from at by text".split(" "),
);

/** Only a page's own; a browser's frame is made of tabs, buttons and the address field. */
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
