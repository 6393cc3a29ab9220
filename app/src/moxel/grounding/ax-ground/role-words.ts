/**
 * NAME     role-words: everyday words for control types, and the filler words around a name
 * PURPOSE  "the Save button" is the button called Save; "Save As" is another one.
 * SCOPE    the tables of label-match and rank-targets
 */
export const ARTICLES: readonly string[] = ["the", "a", "an"];

export const ROLE_WORDS: ReadonlyMap<string, readonly string[]> = new Map(
  Object.entries({
    AXButton: "button, icon",
    AXCheckBox: "checkbox, check box, toggle, switch, button",
    AXRadioButton: "radio button, button, option",
    AXPopUpButton: "popup, pop up, menu, button, dropdown, picker",
    AXMenuButton: "menu, button",
    AXMenuBarItem: "menu, item",
    AXMenuItem: "menu, item, command, option",
    AXComboBox: "combobox, combo box, box, field, dropdown",
    AXTextField: "text field, text box, field, box, input",
    AXSearchField: "search field, search box, search bar, field, box, bar",
    AXTextArea: "text area, text field, text box, field, box, editor",
    AXStaticText: "text, label",
    AXHeading: "heading, title, header",
    AXLink: "link, button",
    AXImage: "image, picture, icon",
    AXSlider: "slider",
    AXStepper: "stepper, button",
    AXIncrementor: "stepper, button",
    AXDisclosureTriangle: "disclosure triangle, arrow, button",
    AXColorWell: "color well, colour well, swatch, button",
    AXTab: "tab, button",
    AXToolbar: "toolbar, tool bar, bar",
    AXGroup: "group, section, panel, area",
    AXWebArea: "page, web page, web area",
    AXRow: "row",
    AXOutlineRow: "row",
    AXCell: "cell",
    AXListItem: "item, list item",
    AXLayoutItem: "item",
    AXLayoutArea: "area",
    AXHandle: "handle",
    AXSplitter: "splitter, divider",
    AXRulerMarker: "marker",
    AXValueIndicator: "indicator",
  }).map(([role, names]) => [role, names.split(", ")]),
);

/** Words for the type of an element, which never identify a particular one. */
export const NAME_KIND_WORDS: ReadonlySet<string> = new Set(
  (
    "button buttons field fields box boxes menu menus item items tab tabs icon icons link links bar toolbar window " +
    "panel pane list checkbox switch toggle option options control controls area section label text title key thing"
  ).split(" "),
);

export const NAME_FUNCTION_WORDS: ReadonlySet<string> = new Set(
  (
    "the and for you your this that with how can where what which who why are was from here there please show find " +
    "see to on in at of it is or as by up me my an be do if no so we"
  ).split(" "),
);
