/**
 * NAME     uia-tree: describes a simulated app in Windows UI Automation terms
 * PURPOSE  Builds the UI Automation reader's replies.
 * SCOPE    sceneOf, selectionOf; pure
 */
import { keysText } from "#dev/desktop/drawing/frame.ts";
import type { AppReading, FieldReading, WindowReading } from "#dev/desktop/accessibility.ts";
import type { Rect } from "#dev/desktop/scene.ts";
import type { Element, ElementKind } from "#dev/desktop/drawing/layout-result.ts";
import type { HelperElement } from "#main/platform/windows/helpers/helper-verbs.ts";
import type { Box } from "#page/lib/common/geometry.ts";
import { READ_VALUE_MAX } from "#main/screen/ax/reader/types.ts";
import { cutText } from "#page/lib/common/cut-text.ts";

/** Control type, patterns and localised control type. */
const types: Record<ElementKind, readonly [type: string, patterns: string[], said: string]> = {
  window: ["Window", [], "window"],
  group: ["Group", [], "group"],
  toolbar: ["ToolBar", [], "toolbar"],
  list: ["List", [], "list"],
  row: ["ListItem", ["selectionItem"], "list item"],
  table: ["DataGrid", ["scroll"], "data grid"],
  "table-row": ["DataItem", ["selectionItem"], "row"],
  cell: ["Custom", [], "cell"],
  page: ["Document", ["scroll"], "document"],
  tabs: ["Tab", [], "tab"],
  tab: ["TabItem", ["selectionItem"], "tab item"],
  text: ["Text", [], "text"],
  heading: ["Text", [], "heading"],
  link: ["Hyperlink", ["invoke"], "link"],
  image: ["Image", [], "image"],
  button: ["Button", ["invoke"], "button"],
  check: ["CheckBox", ["toggle"], "check box"],
  radio: ["RadioButton", ["selectionItem"], "radio button"],
  switch: ["Button", ["toggle"], "toggle switch"],
  pick: ["ComboBox", [], "combo box"],
  field: ["Edit", ["value"], "edit"],
  document: ["Document", ["value", "scroll"], "document"],
  // Windows Terminal gives its text to text patterns alone
  terminal: ["Text", [], "terminal"],
  "menu-bar": ["MenuBar", [], "menu bar"],
  "menu-title": ["MenuItem", ["invoke"], "menu item"],
  menu: ["Menu", [], "menu"],
  "menu-item": ["MenuItem", ["invoke"], "menu item"],
};

/**
 * An element's `index` is its position in the one list that all windows share, and `up` refers to
 * such a position. Code that filters or reorders `elements` would break these references.
 */
export function sceneOf(
  app: AppReading,
  how: { menus: boolean; frontOnly: boolean; allRoles: boolean },
) {
  const windows = how.frontOnly ? app.windows.slice(0, 1) : app.windows;
  // The scale, title, rect and handle at the top describe the first window, whether or not the
  // others are listed. An app without windows gets scale 1 and an empty title, and its `rect` and
  // `window` are undefined, which JSON leaves out.
  const front = app.windows[0];
  const elements: Partial<HelperElement>[] = [];
  // `win` is the window's position in this list and equals the `index` given in `windows` below.
  for (const [win, window] of windows.entries()) addWindow(elements, app, window, win, how.menus);
  return {
    pid: app.pid,
    app: app.id,
    appName: app.name,
    scale: front?.scale ?? 1,
    title: front?.title ?? "",
    rect: front && boundsOf(front.at),
    window: front && handleOf(front.number),
    windows: windows.map((window, index) => ({
      index,
      title: window.title,
      rect: boundsOf(window.at),
      focused: window.focused,
      display: window.display,
      id: handleOf(window.number),
      modal: window.modal,
    })),
    elements,
  };
}

function addWindow(
  elements: Partial<HelperElement>[],
  app: AppReading,
  window: WindowReading,
  win: number,
  menus: boolean,
): void {
  // Parents are numbered within their own window, so they are shifted by the elements already in
  // the list. If the first window added 40, parent 3 in the second becomes `up: 43`. A negative
  // parent marks a root, which gets no `up`.
  const from = elements.length;
  for (const [i, element] of window.elements.entries()) {
    const described = describe(element, app, window);
    const up = element.parent >= 0 ? { up: from + element.parent } : {};
    elements.push({ index: from + i, ...up, win, display: window.display, ...described });
  }
  const bar = window.elements.findIndex((one) => one.kind === "menu-bar");
  // The menus' entries are added on request, and just for a window that has a menu bar to hang
  // them on.
  if (!menus || bar < 0) return;
  // Maps a menu's path to its index, starting with the titles in the bar. An entry with the path
  // File, Save looks up `File` as its parent and is then stored as `File > Save`.
  const places = new Map(
    window.elements.flatMap((one, i) => (one.kind === "menu-title" ? [[one.name, from + i]] : [])),
  );
  for (const { path, keys, enabled, at } of app.menus) {
    const up = places.get(path.slice(0, -1).join(" > "));
    const index = elements.length;
    // Stored while the loop runs, so that the entries of a submenu can find it. This needs a
    // parent to come before its children in `app.menus`; an entry whose parent is not found gets
    // no `up`.
    places.set(path.join(" > "), index);
    elements.push({
      index,
      ...(up === undefined ? {} : { up }),
      win,
      controlType: "MenuItem",
      patterns: ["invoke"],
      name: path.at(-1) ?? "",
      enabled,
      shortcut: keys && keysText(keys, "windows"),
      ...(at ? { rect: boundsOf(at) } : {}),
    });
  }
}

function describe(
  element: Element,
  app: AppReading,
  window: WindowReading,
): Partial<HelperElement> {
  const [controlType, patterns, localizedType] = types[element.kind];
  const isPage = app.chromium && element.kind === "page";
  // The value of a secure field or a terminal is sent as an empty string, while the name and the
  // other properties stay.
  const hidesValue = element.secure || element.kind === "terminal";
  return {
    controlType,
    patterns,
    localizedType,
    name: element.name,
    // Windows' own fields have such breaks in their value only.
    value: hidesValue ? "" : cutText(withBreaks(element.value, app), READ_VALUE_MAX),
    help: element.help,
    automationId: element.id,
    framework: isPage ? "Chrome" : app.chromium ? "" : "WPF",
    className: isPage
      ? "Chrome_RenderWidgetHostHWND"
      : element.kind === "terminal"
        ? "TermControl"
        : "",
    ariaRole: element.search ? "searchbox" : "",
    password: element.secure,
    readOnly: element.kind !== "field" && element.kind !== "document",
    modal: element.kind === "window" && window.modal,
    focused: element.focused,
    selected: element.selected,
    enabled: element.enabled,
    rect: boundsOf(element.at),
  };
}

/**
 * Outside Chromium apps, `a\nb` becomes `a\r\nb`, four characters in place of three. `describe`
 * does this before it cuts the text, so the added characters count towards the limit.
 */
const withBreaks = (text: string, { chromium }: AppReading): string =>
  chromium ? text : text.replaceAll("\n", "\r\n");

/**
 * Reads the selection from the focused field. A caret without a selection has equal start and end,
 * which gives an empty text and the source `none`.
 */
export function selectionOf(app: AppReading, field: FieldReading | null) {
  const text = field?.value.slice(field.start, field.end) ?? "";
  // Without a focused field, the focus is on the page or the window.
  const [front] = app.windows;
  const page = front?.elements.find(({ kind }) => kind === "page");
  // The type and the frame fall back in the same order: field, page, window. They must agree, or
  // the reply would pair one element's type with another's place.
  const type = types[field?.element.kind ?? page?.kind ?? "window"];
  const at = field?.element.at ?? page?.at ?? front?.at;
  // A field brings the bounds of its own window, which need not be the first one.
  const window = field?.window ?? front?.at;
  return {
    app: app.id,
    pid: app.pid,
    selection: {
      controlType: type[0],
      patterns: type[1],
      readOnly: !field,
      secure: field?.secure ?? false,
      ...(field?.secure ? { secureBy: "role" } : {}),
      text,
      truncated: false,
      source: text ? "selected-text" : "none",
      frame: at ? boundsOf(at) : null,
      window: window ? boundsOf(window) : null,
      id: field?.element.id ?? "",
    },
  };
}

function boundsOf({ x, y, width, height }: Rect): Box {
  return { x, y, w: width, h: height };
}
/**
 * Window number 255 becomes `0xff`. The lowercase digits matter, as `readHandle` in windows-input
 * accepts no others.
 */
function handleOf(number: number): string {
  return `0x${number.toString(16)}`;
}
