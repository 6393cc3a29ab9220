/*
 * Builds small fake windows out of accessibility elements and checks which strings `screenSecrets`
 * picks out of them as secret. The helpers lay elements out on a grid, so a case can say that a
 * value sits beside or below its label without spelling out coordinates. Each row of the table
 * pairs such a window with the values expected from it, and one shared test body runs them all. An
 * empty `found` matters as much as a full one: it pins down text that mentions passwords or codes
 * yet must not be reported.
 */
import { expect, test } from "vitest";
import { screenSecrets, type ScreenText } from "./screen-secrets.ts";

/** An element at a column and a row of a window. */
function element(role: string, at: [column: number, row: number], more: object): ScreenText {
  const [column, row] = at;
  // Cells are 150 by 30 points and elements 120 by 18, so neighbours keep a gap of 30 across and
  // 12 down and never overlap by default. Column 1, row 0 gives x 250, y 200. A case that needs
  // another frame passes `bounds` in `more`, which is spread last and so wins over every default
  // here.
  const bounds = { x: 100 + column * 150, y: 200 + row * 30, w: 120, h: 18 };
  return {
    role: `AX${role}`,
    subrole: "",
    label: "",
    help: "",
    value: "",
    win: 1,
    bounds,
    ...more,
  };
}
/**
 * The position in the argument list becomes the column, all in row 0, so the order of the strings
 * is their order from left to right.
 */
const texts = (...row: string[]) =>
  row.map((label, column) => element("StaticText", [column, 0], { label }));
/** A link or a button beside a label, with its text as an element of its own. */
const pressed = (role: string, text: string, ...row: string[]) => [
  ...texts(...row),
  element(role, [row.length, 0], { label: text }),
  element("StaticText", [row.length, 0], { label: text }),
];
/**
 * The whole text is one element's value, so line breaks inside it are the only thing separating
 * one entry from the next.
 */
const note = (value: string) => [element("TextArea", [0, 0], { label: "Note", value })];
const field = (label: string, value: string, more = {}) => [
  element("TextField", [0, 0], { label, value, ...more }),
];

// Near pairs show where the line runs: "Change" after a password label is not a secret,
// "sunflower" is. In the row that can be pressed, the button spans x 90 to 490 and y 190 to 230,
// so it encloses both texts, and the value must still be found. Expected values leave out sentence
// punctuation: "482 913." yields "482 913".
test.each([
  {
    on: "a field",
    targets: field("Password", "correct horse battery"),
    found: ["correct horse battery"],
  },
  { on: "a field of dots", targets: field("Password", "••••••••"), found: [] },
  { on: "a field with its own prompt", targets: field("Password", "Enter password"), found: [] },
  {
    on: "a search for passwords",
    targets: field("Search passwords", "netflix", { subrole: "AXSearchField" }),
    found: [],
  },
  { on: "a card's field", targets: field("Card number", "4111 1111"), found: ["4111 1111"] },
  {
    on: "a label and its value",
    targets: texts("Password for guests", "sunflower"),
    found: ["sunflower"],
  },
  { on: "a label and a button's word", targets: texts("Password:", "Change"), found: [] },
  { on: "a label and a link", targets: pressed("Link", "Edit", "Password"), found: [] },
  {
    on: "a label and a button",
    targets: pressed("Button", "Verwalten", "Passwort"),
    found: [],
  },
  {
    on: "a label, its value and a link",
    targets: pressed("Link", "Edit", "Password", "sunflower"),
    found: ["sunflower"],
  },
  {
    on: "a button that copies",
    targets: pressed("Button", "h4rb0ur", "Wi-Fi password"),
    found: ["h4rb0ur"],
  },
  {
    on: "a row that can be pressed",
    targets: [
      ...texts("Wi-Fi password", "sunflower"),
      element("Button", [0, 0], { bounds: { x: 90, y: 190, w: 400, h: 40 } }),
    ],
    found: ["sunflower"],
  },
  { on: "a sidebar and the page's title", targets: texts("Passwords", "General"), found: [] },
  {
    on: "the head of a table",
    targets: texts("Site", "User name", "Password", "Labels"),
    found: [],
  },
  {
    on: "a row of a table",
    targets: texts("Harbour", "ida", "Wi-Fi password", "h4rb0ur"),
    found: ["h4rb0ur"],
  },
  {
    on: "a label above its value",
    targets: [
      element("StaticText", [0, 0], { label: "Password" }),
      element("StaticText", [0, 1], { label: "h4rb0ur" }),
    ],
    found: ["h4rb0ur"],
  },
  {
    on: "a list of settings",
    targets: [
      element("StaticText", [0, 0], { label: "Passwords" }),
      element("StaticText", [0, 1], { label: "Notifications" }),
    ],
    found: [],
  },
  {
    on: "a note",
    targets: note("Wi-Fi: Harbour\nPassword: sunflower\nThe door code is 4821.\nPIN: 7731"),
    found: ["sunflower", "4821", "7731"],
  },
  { on: "a note in German", targets: note("WLAN-Passwort: Sonnenblume"), found: ["Sonnenblume"] },
  { on: "a mail with a code", targets: texts("Your code is 482 913."), found: ["482 913"] },
  {
    on: "a page of settings",
    targets: note("Password: Enabled\nAPI key: Active\nPasswort: Ändern\nMot de passe : Modifier"),
    found: [],
  },
  {
    on: "code",
    targets: note(
      "login({ user,\n  password: options.password || null,\n  password: process.env.DB_PASSWORD\n})\nconnect(password=password, scope=scope)\nPASSWORD=h4rb0ur",
    ),
    found: ["h4rb0ur"],
  },
  {
    on: "ordinary sentences",
    targets: note(
      "Your password is sunflower-like.\nPassword: at least 12 characters\nPasswords changed: 2024\nPost code: 94103\nForgot your password? Reset it: Settings",
    ),
    found: [],
  },
])("finds what $on marks as secret", ({ targets, found }) => {
  // Compares the values alone, in order and in number. A secret reported twice fails, which counts
  // for the copying button, where the button and its text both carry "h4rb0ur" but one result is
  // expected.
  expect(screenSecrets(targets).map(({ value }) => value)).toEqual(found);
});
