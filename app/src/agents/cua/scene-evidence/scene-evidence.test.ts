import { expect, test } from "vitest";
import { appScene, axTarget } from "#dev/test-kit/agent/app-scene.ts";
import { moneyEvidence } from "#main/agents/gates/step-effect/index.ts";
import { READ_VALUE_MAX, type AxTarget, type SceneRecord } from "#main/screen/ax/reader/types.ts";
import type { Box } from "#page/lib/common/geometry.ts";
import {
  axAtPoint,
  besideField,
  dialogTextAt,
  draftFingerprint,
  fieldShows,
  focusedFrom,
  hitAt,
  moneySigns,
  nearbyOf,
  readShape,
  recipientsOf,
  selectsLarge,
  standBoundsOf,
} from "./index.ts";

const PID = 7;
const NOTES = { pid: PID, app: "Notes", bundle: "com.apple.Notes" };
const SHOP = { pid: PID, app: "Safari", bundle: "com.apple.Safari" };

const element = (
  role: string,
  label: string,
  [x, y, w, h]: [number, number, number, number],
  more: Partial<AxTarget> = {},
): AxTarget => axTarget({ token: label, role, label, bounds: { x, y, w, h }, key: label, ...more });

const scene = (targets: AxTarget[], more: Partial<SceneRecord> = {}): SceneRecord => ({
  ...appScene("Mail"),
  pid: PID,
  targets,
  ...more,
});

test("the smallest element under a point is the one that is acted on", () => {
  const read = scene([
    element("AXGroup", "tools", [-100, 0, 300, 200]),
    element("AXButton", "Send", [-90, 10, 60, 24]),
    element("AXImage", "plane", [-90, 10, 60, 24]),
  ]);
  expect(axAtPoint(read, { x: -80, y: 20 })?.label).toBe("Send");
  expect(axAtPoint(read, { x: 190, y: 190 })?.label).toBe("tools");
  expect(axAtPoint(read, { x: 900, y: 20 })).toBeNull();
});

const SHEET = [
  element("AXStaticText", "Shopping list", [250, 203, 100, 14]),
  element("AXSheet", "", [200, 100, 400, 160], { token: "sheet" }),
  element("AXGroup", "", [200, 190, 400, 40], { token: "buttons", parent: "sheet" }),
  element("AXButton", "Don’t Save", [290, 195, 90, 30], { parent: "buttons" }),
];
const PAGE_DIALOG = { subrole: "AXApplicationDialog" };
const LIST_AND_DRAFT = {
  windows: [
    { index: 0, title: "Plans", bounds: { x: 100, y: 90, w: 500, h: 400 }, focused: true },
    { index: 1, title: "Inbox", bounds: { x: 0, y: 0, w: 900, h: 700 }, focused: false },
  ],
  targets: [
    element("AXButton", "Send", [290, 195, 90, 30]),
    element("AXStaticText", "Ada Lovelace", [320, 203, 60, 14], { win: 1 }),
  ],
};
// The two helpers do not measure a window's frame alike.
const DRAFT = { bounds: { x: 93, y: 90, w: 514, h: 407 } };

test.each([
  { over: "a list in a sheet", read: scene(SHEET), probe: null, hit: "Don’t Save" },
  { over: "another window", read: scene([], LIST_AND_DRAFT), probe: DRAFT, hit: "Send" },
  {
    over: "a page, in its dialog",
    read: scene([
      element("AXLink", "Terms", [330, 200, 20, 20]),
      element("AXGroup", "", [200, 100, 400, 160], { ...PAGE_DIALOG, token: "dialog" }),
      element("AXButton", "Delete", [290, 195, 90, 30], { parent: "dialog" }),
    ]),
    probe: null,
    hit: "Delete",
  },
  {
    over: "a page's dialog, in a list that was opened from it",
    read: scene([
      element("AXGroup", "", [200, 100, 400, 160], { ...PAGE_DIALOG, token: "dialog" }),
      element("AXButton", "Delete", [290, 195, 90, 30], { parent: "dialog" }),
      element("AXStaticText", "Friends only", [300, 200, 70, 20]),
    ]),
    probe: null,
    hit: "Friends only",
  },
  {
    over: "a button in an open menu",
    read: scene([
      element("AXButton", "Delete", [330, 200, 20, 20]),
      element("AXMenuItem", "Mark as Unread", [290, 195, 200, 30], { win: null }),
    ]),
    probe: null,
    hit: "Mark as Unread",
  },
])("a click over $over reaches “$hit”", ({ read, probe, hit }) => {
  expect(hitAt(read, { x: 335, y: 210 }, probe).element?.label).toBe(hit);
});

test.each([
  { role: "AXButton", bounds: { x: 1, y: 2, w: 60, h: 24 }, stands: true },
  { role: "AXWindow", bounds: { x: 1, y: 2, w: 60, h: 24 }, stands: false },
  { role: "AXImage", bounds: { x: 0, y: 0, w: 800, h: 400 }, stands: false },
  { role: "AXButton", bounds: { x: 1, y: NaN, w: 60, h: 24 }, stands: false },
  { role: "AXButton", bounds: { x: 1, y: 2, w: 0, h: 24 }, stands: false },
])("the character stands beside a $role of $bounds.w points: $stands", (element) => {
  const { bounds, stands } = element;
  const display = { x: 0, y: 0, w: 1000, h: 1000 };
  expect(standBoundsOf(element, display)).toEqual(stands ? bounds : null);
});

test("a plain button is read with the words of its own dialog", () => {
  const read = scene([
    element("AXStaticText", "Behind the sheet", [10, 10, 100, 20]),
    element("AXSheet", "", [100, 100, 300, 200]),
    element("AXStaticText", "Delete “Plans”?", [120, 120, 200, 20]),
    element("AXStaticText", "", [120, 150, 200, 20], { value: "You can’t undo this." }),
    element("AXButton", "OK", [300, 260, 80, 24]),
  ]);
  expect(dialogTextAt(read, { x: 310, y: 270 })).toBe("Delete “Plans”? You can’t undo this.");
  expect(dialogTextAt(read, { x: 20, y: 20 })).toBe("");
});

test("a checkout shows the money gate its signs, and a note does not", () => {
  const page = [
    element("AXWebArea", "Checkout", [0, 0, 900, 700]),
    element("AXTextField", "Card number", [20, 90, 200, 24]),
    element("AXStaticText", "Total: $48.20", [20, 130, 200, 20]),
    element("AXButton", "Pay now", [20, 160, 90, 24]),
  ];
  const url = "https://shop.example/checkout";
  const signs = moneySigns(scene(page, { url, windowTitle: "Checkout" }), SHOP);
  expect(signs).toMatchObject({ browser: true, unread: false, cut: false, controls: ["Pay now"] });
  expect(moneyEvidence(signs ?? {})).not.toBe("");
  const drafts = appScene("Drafts");
  const plain = moneySigns(drafts, { ...NOTES, pid: drafts.pid });
  expect(plain?.texts.length).toBeGreaterThan(5);
  expect(moneyEvidence(plain ?? { title: "Checkout" })).toBe("");

  const toolbar = scene([element("AXButton", "Back", [0, 0, 20, 20])]);
  const unlisted = { pid: PID, app: "Firefox", bundle: "e7cf176e110c211b" };
  for (const target of [SHOP, unlisted]) {
    expect(moneySigns(toolbar, target)?.unread).toBe(true);
    expect(readShape({ ...toolbar, available: true, ms: 5, menusSource: "none" }, target)).toBe(
      "no-page",
    );
  }
  expect(moneySigns(toolbar, { ...SHOP, pid: 8 })).toBeNull();
});

test("an approved draft is another one once its recipient or its attachment changes", () => {
  const draft = ({ to = "ada@example.org", body = "See you", file = "plan.pdf", pin = "1" } = {}) =>
    scene([
      element("AXTextField", "To:", [0, 0, 200, 24], { value: to }),
      element("AXTextArea", "Message", [0, 40, 200, 200], { value: body }),
      element("AXSecureTextField", "PIN", [0, 300, 200, 24], { value: pin }),
      element("AXStaticText", ` ${file} 1.2 MB`, [0, 260, 200, 20]),
      element("AXStaticText", "www.example.com", [0, 260, 200, 20]),
    ]);
  const print = (...args: Parameters<typeof draft>) => draftFingerprint(draft(...args), PID);
  expect(print()).toMatch(/^[0-9a-f]{16}$/);
  expect(print({ body: "See yaa", pin: "2" })).toBe(print());
  for (const change of [{ to: "bob@example.org" }, { file: "plan2.pdf" }, { body: "Never" }])
    expect(print(change)).not.toBe(print());
  expect(draftFingerprint(draft(), 8)).toBeNull();
  expect(draftFingerprint(scene([element("AXButton", "OK", [0, 0, 9, 9])]), PID)).toBeNull();
  const attached = element("AXButton", "附件：plan", [0, 260, 200, 20]);
  expect(draftFingerprint(scene([attached]), PID)).not.toBeNull();
  expect(recipientsOf(draft({ to: " ada@example.org " }), PID)).toBe("ada@example.org");
});

test("neighbours are listed from the control's own edge, nearest first", () => {
  const button: Box = { x: 100, y: 100, w: 300, h: 24 };
  const read = scene([
    element("AXButton", "Continue", [100, 100, 300, 24]),
    element("AXStaticText", "", [410, 100, 60, 24], { value: "$48" }),
    element("AXStaticText", "Terms", [100, 130, 60, 20]),
    element("AXStaticText", " ", [100, 126, 60, 20]),
    element("AXWebArea", "Shop", [0, 0, 900, 900]),
    element("AXStaticText", "Far", [100, 300, 60, 20]),
  ]);
  expect(nearbyOf(read, button).map(({ label, value, d }) => [label || value, d])).toEqual([
    ["Terms", 6],
    ["$48", 10],
  ]);
  expect(nearbyOf(read, { x: 250, y: 112 }, 10)).toMatchObject([{ label: "Continue", d: 0 }]);
});

test.each([
  { x: 600, y: 110, beside: true },
  { x: 800, y: 110, beside: false },
  { x: 150, y: 164, beside: true },
  { x: 150, y: 184, beside: false },
  { x: 40, y: 112, beside: false },
])("$x, $y counts as beside the field: $beside", ({ beside, ...point }) => {
  expect(besideField(point, { x: 100, y: 100, w: 200, h: 24 })).toBe(beside);
});

test("a read is told apart from one that holds nothing of the target", () => {
  const [mail] = [{ ...appScene("Mail"), available: true, ms: 5, menusSource: "none" as const }];
  const target = { pid: mail.pid, app: "Mail", bundle: "com.inkwell.mail" };
  const shape = (change: object, app: object = {}) =>
    readShape({ ...mail, ...change }, { ...target, ...app });
  expect([
    shape({}),
    shape({ error: "timeout" }),
    shape({ granted: false }),
    shape({}, { pid: 3 }),
    shape({ targets: [] }),
    shape({ targets: [], windows: [] }),
    shape({}, { bundle: SHOP.bundle }),
    readShape(null, target),
  ]).toEqual(["own", "failed", "failed", "foreign", "bare", "hollow", "no-page", "failed"]);
});

test.each([
  { value: "milk\neggs", typed: "bread\neggs\n", shows: true },
  { value: "Don’t — he said “no”", typed: 'don\'t -- he said "no"', shows: true },
  { value: "milk", typed: "milk\neggs", shows: false },
  { value: "x".repeat(READ_VALUE_MAX - 2), typed: "eggs", shows: null },
  { value: "milk", typed: " \n", shows: null },
])("whether a field shows $typed: $shows", ({ value, typed, shows }) => {
  const field = element("AXTextField", "List", [0, 0, 9, 9], { focused: true, value });
  expect(fieldShows(focusedFrom(scene([field]), PID), typed)).toBe(shows);
  expect(fieldShows(focusedFrom(scene([{ ...field, role: "AXButton" }]), PID), typed)).toBeNull();
});

test.each([
  ["cmd+a", true],
  ["shift+down", false],
  ["shift+cmd+Down", true],
  ["shift+page_down", true],
  ["cmd+down", false],
])("%s selects a large stretch: %s", (keys, large) => {
  expect(selectsLarge(keys)).toBe(large);
});
