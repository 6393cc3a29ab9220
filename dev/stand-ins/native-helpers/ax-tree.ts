/**
 * NAME     ax-tree: describes a simulated app in macOS accessibility terms
 * PURPOSE  Builds the documents that the accessibility reader prints.
 * SCOPE    frontDocument, frontmostDocument, sceneDocument, selectionDocument; pure
 */
import { pathToFileURL } from "node:url";
import type { AppReading, FieldReading, WindowReading } from "#dev/desktop/accessibility.ts";
import type { Rect, System } from "#dev/desktop/scene.ts";
import { isUsable, type Element, type ElementKind } from "#dev/desktop/drawing/layout-result.ts";
import { keysText } from "#dev/desktop/drawing/frame.ts";
import { READ_VALUE_MAX } from "#main/screen/ax/reader/types.ts";
import { cutText } from "#page/lib/common/cut-text.ts";

/** Role, subrole and role description. */
const roles: Record<ElementKind, readonly [role: string, described: string, subrole?: string]> = {
  window: ["AXWindow", "standard window", "AXStandardWindow"],
  group: ["AXGroup", "group"],
  toolbar: ["AXToolbar", "toolbar"],
  list: ["AXList", "list"],
  row: ["AXRow", "row"],
  table: ["AXTable", "table"],
  "table-row": ["AXRow", "row", "AXTableRow"],
  cell: ["AXCell", "cell"],
  page: ["AXWebArea", "HTML content"],
  tabs: ["AXTabGroup", "tab group"],
  tab: ["AXRadioButton", "tab", "AXTabButton"],
  text: ["AXStaticText", "text"],
  heading: ["AXHeading", "heading"],
  link: ["AXLink", "link"],
  image: ["AXImage", "image"],
  button: ["AXButton", "button"],
  check: ["AXCheckBox", "checkbox"],
  radio: ["AXRadioButton", "radio button"],
  switch: ["AXCheckBox", "switch", "AXSwitch"],
  pick: ["AXPopUpButton", "pop-up button"],
  field: ["AXTextField", "text field"],
  document: ["AXTextArea", "text entry area"],
  terminal: ["AXTextArea", "text entry area"],
  "menu-bar": ["AXMenuBar", "menu bar"],
  "menu-title": ["AXMenuBarItem", "menu bar item"],
  menu: ["AXMenu", "menu"],
  "menu-item": ["AXMenuItem", "menu item"],
};
/**
 * The key is an element's name. `roleOf` looks here only for a button whose id equals its name,
 * and the value found replaces the subrole while the role stays AXButton.
 */
const windowButtons: Record<string, string> = {
  Close: "AXCloseButton",
  Minimise: "AXMinimizeButton",
  Zoom: "AXFullScreenButton",
};
/** A path names only the nearest ancestors of an element. */
const PATH_LABELS = 3;

/**
 * The other document builders here spread this in first, except `selectionDocument`, which leaves
 * out the app's name.
 */
export function frontDocument(app: AppReading) {
  return { granted: true, app: app.id, appName: app.name, pid: app.pid };
}

/**
 * Reads the first window in the list, whether or not it is focused. With no window the scale is 1,
 * the bounds are null and there are no targets.
 */
export function frontmostDocument(app: AppReading, woken: boolean) {
  const window = app.windows[0];
  // Tokens are numbered after this filter, so n3 here and n3 in `sceneDocument` can stand for
  // different elements: that one covers every window and does not test `isUsable`.
  const targets = (window?.elements ?? []).filter(
    (one) => one.name && isUsable(one) && !isOfMenu(one),
  );
  return {
    ...frontDocument(app),
    scale: window?.scale ?? 1,
    windowBounds: window ? bounds(window.at) : null,
    wokenForChromium: woken,
    targets: targets.map((element, i) => ({
      token: `n${i + 1}`,
      role: roleOf(element).role,
      subrole: roleOf(element).subrole,
      label: element.name,
      help: element.help,
      bounds: bounds(element.at),
      enabled: element.enabled,
      focused: element.focused,
    })),
  };
}

export function sceneDocument(
  app: AppReading,
  how: { menus: boolean; allRoles: boolean; woken: boolean },
) {
  // Falls back to the first window if none is flagged as focused. The window list below compares
  // against this result, so that first window is then reported as focused too.
  const window = app.windows.find((one) => one.focused) ?? app.windows[0];
  const kept = app.windows.flatMap((one, win) => elementsOf(one, win, how.allRoles));
  // Keyed by the element object itself, so an ancestor can be looked up directly. Numbering runs
  // on across windows: with three elements kept from the first window and two from the second, the
  // second starts at n4 and the menu targets at n6.
  const tokens = new Map(kept.map(({ element }, i) => [element, `n${i + 1}`]));
  // An ancestor that the filter dropped has no token, so `parent` is the nearest ancestor that was
  // kept, or null. `path` takes the three nearest named ancestors and puts the outermost first: a
  // cell in Row, Table, Group and Page gets "Group > Table > Row".
  return {
    ...frontDocument(app),
    scale: window?.scale ?? 1,
    windowTitle: window?.title ?? "",
    docTitle: window?.file ? pathToFileURL(window.file).href : "",
    windowBounds: window ? bounds(window.at) : null,
    windows: app.windows.map((one, index) => ({
      index,
      title: one.title,
      bounds: bounds(one.at),
      focused: one === window,
    })),
    targets: [
      ...kept.map(({ element, win, above }) => ({
        token: tokens.get(element),
        ...roleOf(element),
        label: element.name,
        value: cutText(valueOf(element), READ_VALUE_MAX),
        help: element.help,
        selected: element.selected,
        focused: element.focused,
        enabled: element.enabled,
        win,
        parent: above.map((one) => tokens.get(one)).find((token) => token) ?? null,
        path: above
          .filter((one) => one.name && one.kind !== "window")
          .slice(0, PATH_LABELS)
          .toReversed()
          .map((one) => one.name)
          .join(" > "),
        bounds: bounds(element.at),
      })),
      ...menuTargets(app, kept.length),
    ],
    wokenForChromium: how.woken,
    ...(how.menus ? { menus: menusOf(app) } : {}),
  };
}

/**
 * The prefix covers menu, menu-bar, menu-title and menu-item, so a new kind that begins with
 * "menu" would be left out of the targets as well.
 */
const isOfMenu = ({ kind }: Element) => kind.startsWith("menu");

/** Returns the menu bar's titles and the open menu's entries. Neither belongs to a window. */
function menuTargets({ bar, menus }: AppReading, before: number) {
  const titles = bar.map(({ name, at }) => ({ role: "AXMenuBarItem", label: name, path: "", at }));
  // For the path File, Export, PDF the label is "PDF" and the path "File > Export". Titles carry
  // no `enabled`, so that key is missing from their targets.
  const open = menus.flatMap(({ path, at, enabled }) => {
    const entry = {
      role: "AXMenuItem",
      label: path.at(-1) ?? "",
      path: path.slice(0, -1).join(" > "),
    };
    // An entry without a position yields nothing here, though `menusOf` still lists it.
    return at ? [{ ...entry, at, enabled }] : [];
  });
  // Continues the numbering after the window elements, so that a token stays unique within the
  // document. With `before` at 5, the first title is n6.
  return [...titles, ...open].map(({ at, ...target }, i) => ({
    token: `n${before + i + 1}`,
    ...target,
    win: null,
    bounds: bounds(at),
  }));
}

/** Returns the elements that a read keeps, each with its ancestors, nearest first. */
function elementsOf({ elements }: WindowReading, win: number, allRoles: boolean) {
  // With `allRoles` nothing is dropped, not even unnamed elements, the window itself or menu
  // parts.
  return elements
    .filter((one) => allRoles || (one.name && one.kind !== "window" && !isOfMenu(one)))
    .map((element) => {
      const above: Element[] = [];
      // `parent` is an index into this window's full list, so the lookup must use `elements` and
      // not the filtered result. The climb ends at an index that holds no element.
      for (let at = elements[element.parent]; at; at = elements[at.parent]) above.push(at);
      return { element, win, above };
    });
}

/**
 * These tokens have their own "m" series, which follows the position in `app.menus` and is
 * independent of the "n" tokens. An entry without a shortcut or a position keeps its place in the
 * list.
 */
export function menusOf(app: AppReading, system: System = "mac") {
  return app.menus.map((menu, i) => ({
    token: `m${i + 1}`,
    path: menu.path.join(" > "),
    shortcut: menu.keys && keysText(menu.keys, system),
    enabled: menu.enabled,
    bounds: menu.at && bounds(menu.at),
  }));
}

export function selectionDocument(app: AppReading, field: FieldReading | null) {
  // `start` and `end` are offsets into the field's value. If they are equal the text is empty, and
  // the source below becomes "none", just as with no field at all.
  const text = field?.value.slice(field.start, field.end) ?? "";
  const selection = {
    text,
    truncated: false,
    secure: field?.secure ?? false,
    source: text ? (app.chromium ? "text-marker" : "selected-text") : "none",
    role: field ? roleOf(field.element).role : "",
    frame: field && bounds(field.element.at),
    window: field && bounds(field.window),
    id: field?.element.id ?? "",
    ...(field?.secure ? { secureBy: "role" } : {}),
  };
  return { granted: true, app: app.id, pid: app.pid, selection };
}

/**
 * The order of the checks matters: secure wins over search, and both win over the subrole in the
 * table. The role itself comes from the table in every case.
 */
export function roleOf(element: Element): { role: string; subrole: string; roleDesc: string } {
  const [role, roleDesc, subrole = ""] = roles[element.kind];
  if (element.secure) return { role, subrole: "AXSecureTextField", roleDesc: "secure text field" };
  if (element.search) return { role, subrole: "AXSearchField", roleDesc: "search text field" };
  // A button with id and name "Close" gets AXCloseButton. One with id and name "Save" has no entry
  // in `windowButtons` and keeps the table's subrole, which is empty for buttons.
  const isOfWindow = element.kind === "button" && element.id === element.name;
  return { role, roleDesc, subrole: (isOfWindow && windowButtons[element.name]) || subrole };
}

function valueOf(element: Element): string {
  // The pattern is anchored at both ends because "tab" is also the start of "table" and "tabs",
  // which must report their own value instead of "1" or "0".
  if (/^(check|radio|switch|tab)$/.test(element.kind)) return element.selected ? "1" : "0";
  return element.kind === "text" ? element.name : element.value;
}

/**
 * Shortens the size keys to `w` and `h`. `windowAt` in cua-look turns them back into a rectangle
 * for its hit test.
 */
export function bounds({ x, y, width, height }: Rect) {
  return { x, y, w: width, h: height };
}
