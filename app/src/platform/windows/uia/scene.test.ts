/*
 * Pins down how raw helper elements and reader arguments turn into the roles, requests and results
 * that callers see. Role cases go straight to roleFor and argument cases to requestFor. The
 * scenarios build a list of partial elements, and read wraps it in a successful reply for
 * outcomeFor. In that list `up` is the index of the parent, which here stands before its children.
 * All input is literal, so no helper process is started.
 */
import { expect, test } from "vitest";
import type { HelperElement } from "../helpers/helper-verbs.ts";
import { roleFor } from "./roles.ts";
import { outcomeFor, type ReadRequest, requestFor } from "./scene.ts";

// The expected text is the role and subrole joined by a space; a fourth item gives the parent's
// facts. The "constructor" row checks that a type named like a built-in object member is still
// unknown.
test.each<[string, Partial<HelperElement>, string, object?]>([
  ["a switch", { controlType: "Button", patterns: ["toggle"] }, "AXCheckBox AXSwitch"],
  ["a password", { controlType: "Edit", password: true }, "AXTextField AXSecureTextField"],
  ["a field that is only called Search", { controlType: "Edit", name: "Search" }, "AXTextField"],
  [
    "a search field",
    { controlType: "Edit", ariaRole: "SearchBox", patterns: ["invoke"] },
    "AXTextField AXSearchField",
  ],
  ["a picture that acts", { controlType: "Image", patterns: ["invoke"] }, "AXButton"],
  ["a file in a list", { controlType: "ListItem", patterns: ["invoke", "selectionItem"] }, "AXRow"],
  ["a card in a list", { controlType: "ListItem", patterns: ["invoke"] }, "AXButton"],
  ["a page", { controlType: "Document", className: "Chrome_RenderWidgetHostHWND" }, "AXWebArea"],
  ["Notepad", { controlType: "Document", patterns: ["value"], readOnly: false }, "AXTextArea"],
  ["a text in a row", { controlType: "Text" }, "AXCell", { controlType: "DataItem" }],
  ["an unknown type", { controlType: "constructor" }, "AXUnknown"],
])("%s has the role %3$s", (_said, element, role, parent) => {
  // roleFor puts role before subrole, so the joined order is fixed. An empty subrole leaves a
  // trailing space, which trim removes.
  expect(Object.values(roleFor(element, { parent })).join(" ").trim()).toBe(role);
});

const refused = { local: { code: 1, parsed: { error: "bad-args" } } };
test.each<[argv: string[], request: object]>([
  [["--front"], { verb: "read.front", args: {} }],
  [["42"], { verb: "read.scene", args: { pid: 42, menus: false, frontOnly: true } }],
  [["7", "--scene", "--wake-wait", "9000"], { args: { pid: 7, menus: true, wakeMs: 2000 } }],
  [["--scene", "--no-menus"], { args: { menus: false }, menus: false }],
  [["--all-roles"], { args: { menus: false, allRoles: true } }],
  [["9", "--unwake"], { local: { code: 0, parsed: { ok: false } } }],
  [["0"], refused],
  [["9", "--front"], refused],
  [["--unwake"], refused],
  [["--all-roles", "--no-menus"], refused],
  [["--scene", "--wake-wait"], refused],
  [["--frontmost", "--scene"], refused],
])("%j asks for %j", (argv, request) => {
  // toMatchObject ignores fields that a row leaves out, so each row states only what it is about.
  // In the 9000 row that is the cap of 2000.
  expect(requestFor(argv)).toMatchObject(request);
});

/**
 * Both sides are above the minimum of 2, so an element is dropped for its size only when a test
 * gives it another rect.
 */
const rect = { x: 10, y: 10, w: 100, h: 20 };
const scene: ReadRequest = { verb: "read.scene", args: {}, mode: "scene", menus: true };

/** Each element with its parent's index. Omitted fields get minimal defaults. */
function read(
  elements: Partial<HelperElement>[],
  { app = "a.exe", ...request }: Partial<ReadRequest> & { app?: string } = {},
) {
  // The element is spread last, so its own rect or index replaces the default.
  const sent = elements.map((element, index) => ({ index, rect, ...element }));
  const data = { app, pid: 5, title: "Window", elements: sent };
  const { parsed } = outcomeFor({ ...scene, ...request }, { ok: true, data });
  // The document has its own readers, with tests of their own.
  return JSON.parse(JSON.stringify(parsed));
}

test("a scene keeps what has a name and a place, with the last three names around it", () => {
  const box = (name: string, up?: number) => ({
    controlType: "Group",
    name,
    ...(up === undefined ? {} : { up }),
  });
  // Send sits under One, Two, an unnamed box, Three and Four. The unnamed box adds nothing and
  // only three names are kept, so One falls away.
  const { targets } = read([
    box("One"),
    box("Two", 0),
    box("", 1),
    box("Three", 2),
    box("Four", 3),
    { controlType: "Button", name: "Send", up: 4 },
    { controlType: "Thumb", localizedType: "", up: 4 },
    { controlType: "Button", name: "A speck", rect: { ...rect, w: 2 } },
    { controlType: "Edit", name: "Password", password: true, value: "hunter2" },
  ]);
  const told = targets.map(({ label, path }: { label: string; path: string }) => [label, path]);
  // The speck is 2 wide and the limit is exclusive. Had it been kept, it would stand between the
  // handle and Password in these last three.
  expect(told.slice(-3)).toEqual([
    ["Send", "Two > Three > Four"],
    ["handle of Four", "Two > Three > Four"],
    ["Password", ""],
  ]);
  // Searches the whole serialized list, so the password may not turn up in any field, not just in
  // value.
  expect(JSON.stringify(targets)).not.toContain("hunter2");
});

test("a browser's document is a page only when something in it was read", () => {
  const roles = (elements: Partial<HelperElement>[]) =>
    read(elements, { app: "Chrome.UserData.Profile1", mode: "all-roles" }).targets.map(
      ({ role }: { role: string }) => role,
    );
  const page = { controlType: "Document" };
  // The all-roles mode keeps unnamed elements too, so index 0 is the document itself.
  expect(roles([page, { controlType: "Group", up: 0 }])[0]).toBe("AXDocument");
  const named = { controlType: "Text", name: "Tickets", up: 1 };
  // The named text is a grandchild of the document, which shows that the content need not be a
  // direct child.
  expect(roles([page, { controlType: "Group", up: 0 }, named])[0]).toBe("AXWebArea");
});

test("each menu command is listed once, and none of the window's own menu", () => {
  const item = (name: string, up: number) => ({ controlType: "MenuItem", name, up });
  const { menus } = read([
    { controlType: "MenuBar" },
    item("File", 0),
    { controlType: "Menu", up: 1 },
    item("Save as", 2),
    { controlType: "Menu", name: "File" }, // the same menu, floating while it is open
    item("Save as", 4),
    { controlType: "MenuBar", automationId: "SystemMenuBar" },
    item("System", 6),
  ]);
  // The floating menu named File gives its item the same path as the one under the bar, so the
  // second is skipped. System is left out because its bar is SystemMenuBar.
  expect(menus.map(({ path }: { path: string }) => path)).toEqual(["File", "File > Save as"]);
});

test("titles a Settings page by its breadcrumbs, when all of them can be read", () => {
  const crumbs = (...names: string[]) =>
    read(
      [
        { controlType: "List", automationId: "BreadcrumbBar" },
        ...names.map((name) => ({ className: "BreadcrumbBarItem", name, up: 0 })),
      ],
      { app: "SystemSettings.exe", mode: "frontmost" },
    ).windowTitle;
  expect(crumbs("System", " Sound ")).toBe("System > Sound");
  // One blank crumb discards the whole breadcrumb title, and the reply's own title is used
  // instead.
  expect(crumbs("System", " ")).toBe("Window");
});

test.each([
  ["timeout", { code: null, signal: "SIGTERM" }],
  ["not-granted", { code: 2, parsed: { granted: false } }],
  ["exit", { code: 1, parsed: { error: "exit" } }],
])("a read that ends in %s is %j to the caller", (code, outcome) => {
  expect(outcomeFor(scene, { ok: false, code })).toMatchObject(outcome);
});
