// @vitest-environment happy-dom
import { expect, test } from "vitest";
import { DEFAULTS } from "#main/services/settings/defaults.ts";
import { make } from "../../dom/make.ts";
import { createFace } from "../../words/platform-face.ts";
import { SettingsNav as nav } from "./index.ts";

/**
 * Both faces are built by name and passed in, so the platform rows below don't depend on the
 * default face.
 */
const mac = createFace("mac");
const windows = createFace("windows");

// The list has three items, so the valid indexes are 0 to 2. tabStep clamps 9 to 2 before it moves
// up to 1, while menuStep takes -1 and 7 as no highlight and enters the list from the end that the
// arrow comes from.
test.each([
  ["tabStep", "ArrowDown", 2, 2],
  ["tabStep", "ArrowUp", 9, 1],
  ["tabStep", "ArrowRight", 0, -1],
  ["radioStep", "ArrowRight", 2, 0],
  ["radioStep", "ArrowUp", 0, 2],
  ["menuStep", "ArrowUp", -1, 2],
  ["menuStep", "ArrowDown", 7, 0],
  ["menuStep", "End", 0, 2],
] as const)("%s: %s from %i of three goes to %i", (rule, key, index, expected) => {
  expect(nav[rule](key, index, 3)).toBe(expected);
});

// A single letter starts the search one past the current item: N at 1 looks at Voice, then wraps
// to Notes at 0. A longer buffer starts on the current item, so "not" at 0 stays there.
test.each([
  ["n", 0, 1],
  ["N", 1, 0],
  ["not", 0, 0],
  ["nn", 0, -1],
  ["n", -1, 0],
])("typing %s at %i selects %i", (buffer, from, expected) => {
  expect(nav.typeSelect(["Notes", "Notetaker", "Voice"], buffer, from)).toBe(expected);
});

// Both elements are inputs, so the type decides. A checkbox takes no text and lets Esc close the
// window, while an input without a type counts as text.
test.each([
  {
    name: "a switch",
    change: { active: make(document, "input", { type: "checkbox" }) },
    closes: true,
  },
  { name: "a text field", change: { active: make(document, "input") }, closes: false },
  { name: "an open menu", change: { menuOpen: true }, closes: false },
  { name: "a modifier", change: { modifiers: true }, closes: false },
])("Esc with $name closes the window: $closes", ({ change, closes }) => {
  const press = {
    key: "Escape",
    defaultPrevented: false,
    modifiers: false,
    menuOpen: false,
    active: null,
  };
  // The change is spread last, over a press that would close the window, so each case tests one
  // condition alone.
  expect(
    nav.escClosesSettings({ ...press, settingsOpen: true, settingsOnly: true, ...change }),
  ).toBe(closes);
});

test("a hidden or unknown page falls back to the remembered one, then to General", () => {
  const available = ["notes", "general", "voice"];
  expect(nav.openingPage({ requested: "video", remembered: "voice", available })).toBe("voice");
  // The page "edits" has a title but isn't in the available list, so being a known page is not
  // enough to be opened.
  expect(nav.openingPage({ requested: "video", remembered: "edits", available })).toBe("general");
  const build = () => available.map((page) => make(document, "div", { "data-page": page }));
  const [tabs, pages] = [build(), build()];
  expect(nav.selectPage(tabs, pages, "video")).toBe("general");
  // Only the selected tab stays in the Tab order. Index 1 is General, the fallback for the absent
  // "video".
  expect(tabs.map((tab) => tab.tabIndex)).toEqual([-1, 0, -1]);
  expect(pages.map((page) => page.hidden)).toEqual([true, false, true]);
});

// Only the first and last words count, so "jane" is dropped and the double space adds no empty
// word. The script 𝒜 takes two UTF-16 units, so taking the first unit instead of the first code
// point would split it.
test.each([
  ["mary jane  watson", "MW"],
  ["sam@example.com", "S"],
  ["𝒜da Lovelace", "𝒜L"],
  ["Not signed in", ""],
])("the initials of %s are %s", (name, expected) => {
  expect(nav.initials(name)).toBe(expected);
});

// Blank values match each other, so an empty text equals an absent one, but false isn't blank and
// its absence counts as unsaved. In a merged record only the sent fields are compared, so the
// extra company does no harm.
test.each([
  { name: "an emptied text that comes back absent", sent: { resume: "" }, got: {}, unsaved: [] },
  {
    name: "an emptied override",
    sent: { models: { openai: {} } },
    got: { models: {} },
    unsaved: [],
  },
  {
    name: "a merged profile",
    sent: { account: { role: "Cook" } },
    got: { account: { role: "Cook", company: "Inn" } },
    unsaved: [],
  },
  {
    name: "a refused profile field",
    sent: { account: { role: "" } },
    got: { account: { role: "Cook" } },
    unsaved: ["account"],
  },
  { name: "a switch that comes back absent", sent: { smart: false }, got: {}, unsaved: ["smart"] },
  { name: "no answer", sent: { resume: "" }, got: null, unsaved: ["resume"] },
])("unsaved keys after $name", ({ sent, got, unsaved }) => {
  expect(nav.unsavedKeys(sent, got)).toEqual(unsaved);
});

// The reason appears only when a single label is left. In the resume case the role was sent but
// account wasn't refused, so the role goes unmentioned.
test.each([
  [["account"], { role: "" }, "Role wasn’t saved: keep it to one short line of plain text."],
  [["account"], { firstName: "", lastName: "" }, "First name and Last name weren’t saved."],
  [["account"], { avatar: "" }, "Your profile wasn’t saved."],
  [["resume"], { role: "" }, "About you wasn’t saved."],
  [["resume", "a", "b"], {}, "About you and 2 other settings weren’t saved."],
  [["a", "b"], {}, "Some settings weren’t saved."],
])("words the refusal of %j", (keys, account, expected) => {
  expect(nav.rejectionText(keys, { account })).toBe(expected);
});

// The word "constructor" is a property that plain objects inherit, so it checks that an unknown
// reason still yields a sentence.
test("a failed sign-in stays in the row until it is cleared, and a cancel shows nothing", () => {
  const element = make(document, "p", {}, "Sign in to begin");
  const line = nav.signInLine(element);
  expect([line.show("cancelled"), line.show("timeout"), line.show("constructor")]).toEqual([
    false,
    true,
    true,
  ]);
  expect(element.textContent).toBe("Couldn’t sign in. Try again.");
  line.clear();
  // Comparing the whole markup also catches an attribute left behind by show.
  expect(element.outerHTML).toBe("<p>Sign in to begin</p>");
});

test("shortcut rows follow the bindings, the switches and the platform", () => {
  const settings = { ...DEFAULTS, markHold: false };
  const lines = (face: typeof mac) =>
    nav
      .shortcutRows(settings, face)
      .flatMap(({ rows }) => rows.map(({ id, caps, state }) => `${id} ${caps.join(" ")} ${state}`));
  // The mac check looks for three rows among others, while the Windows check fixes the full list
  // and its order. The double space after quit comes from joining an empty list of caps.
  expect(lines(mac)).toEqual(
    expect.arrayContaining(["mark fn ⇧ off", "draw ⌥ ⌘ A on", "quit  unbound"]),
  );
  expect(lines(windows)).toEqual([
    "type Ctrl Win on",
    "talk Ctrl Win on",
    "mark Shift Win off",
    "dictation Alt Win on",
  ]);
  // Ctrl comes first even though the binding names Shift first.
  expect(nav.shortcutCaps("Shift+CmdOrCtrl+k", windows)).toEqual(["Ctrl", "Shift", "K"]);
  expect(nav.shortcutAria("CmdOrCtrl+Shift+k", mac)).toBe("Meta+Shift+K");
});

// With the same denied status, asked alone turns the offer from request to open. The Windows rows
// show the path without a prompt, where restricted reads as "Not allowed" and an unknown status
// leaves the word empty.
test.each([
  {
    face: mac,
    kind: "screen",
    status: "denied",
    asked: false,
    word: "Not allowed",
    action: "request",
  },
  { face: mac, kind: "screen", status: "denied", asked: true, word: "Not allowed", action: "open" },
  {
    face: mac,
    kind: "accessibility",
    status: "not-determined",
    asked: true,
    word: "Not allowed",
    action: "open",
  },
  {
    face: mac,
    kind: "microphone",
    status: "restricted",
    asked: false,
    word: "Blocked",
    action: null,
  },
  {
    face: windows,
    kind: "microphone",
    status: "restricted",
    asked: false,
    word: "Not allowed",
    action: "open",
  },
  { face: windows, kind: "microphone", status: null, asked: false, word: "", action: "open" },
] as const)(
  "$kind, $status, asked $asked: offers $action",
  ({ face, kind, status, asked, word, action }) => {
    // Tone and hint are left out of the match, so these cases don't pin them.
    expect(nav.permissionState(status, { kind, asked }, face)).toMatchObject({ word, action });
  },
);
