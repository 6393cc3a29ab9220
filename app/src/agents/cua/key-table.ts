/**
 * NAME     key-table: every key's canonical name, its other spellings, and what each system calls it
 * PURPOSE  The model, the input helper, the gates and the user interface share one name per key.
 * SCOPE    MOD_NAMES, MOD_ORDER and KEY_NAMES for the key parser; the labels, glyphs and words for format-keys.ts
 */
import { systemName } from "#main/shared/system.ts";

/** Which system's keyboard a chord is meant for. */
export type KeyColumn = "mac" | "win";

export const runningColumn = (): KeyColumn => (systemName() === "win32" ? "win" : "mac");

/** The order of modifiers in a key spec. Rules that look at how a chord begins need cmd, ctrl and alt before shift. */
export const MOD_ORDER = ["cmd", "ctrl", "win", "alt", "shift", "fn"] as const;

export type Modifier = (typeof MOD_ORDER)[number];

export const MOD_NAMES: ReadonlyMap<string, Modifier> = new Map([
  ...["cmd", "command", "super", "meta", "cmdorctrl", "commandorcontrol", "⌘"].map(
    (name) => [name, "cmd"] as const,
  ),
  ...["ctrl", "control", "ctl", "⌃"].map((name) => [name, "ctrl"] as const),
  ...["win", "windows", "winkey", "⊞"].map((name) => [name, "win"] as const),
  ...["alt", "option", "opt", "altgr", "⌥"].map((name) => [name, "alt"] as const),
  ...["shift", "⇧"].map((name) => [name, "shift"] as const),
  ...["fn", "globe"].map((name) => [name, "fn"] as const),
]);

/** Alternative spellings, mapped to the canonical name. */
const SPELLINGS: Record<string, string> = {
  "↩": "return",
  "⏎": "return",
  "⌤": "enter",
  kp_enter: "enter",
  numpadenter: "enter",
  esc: "escape",
  "⎋": "escape",
  spacebar: "space",
  "⇥": "tab",
  "⌫": "delete",
  "⌦": "forwarddelete",
  del: "forwarddelete",
  forward_delete: "forwarddelete",
  back_space: "backspace",
  "↑": "up",
  "↓": "down",
  "←": "left",
  "→": "right",
  arrowup: "up",
  arrowdown: "down",
  arrowleft: "left",
  arrowright: "right",
  page_up: "pageup",
  prior: "pageup",
  page_down: "pagedown",
  next: "pagedown",
  ",": "comma",
  ".": "period",
  "/": "slash",
  "-": "minus",
  "=": "equal",
  equals: "equal",
  ";": "semicolon",
  "'": "apostrophe",
  quote: "apostrophe",
  "[": "bracketleft",
  "]": "bracketright",
  "\\": "backslash",
  "`": "grave",
  "#": "numbersign",
  "!": "exclam",
};

const NAMED =
  "return enter escape space tab delete forwarddelete backspace up down left right home end pageup pagedown insert " +
  "comma period slash minus plus equal semicolon apostrophe bracketleft bracketright backslash grave " +
  "numbersign hash exclam capslock printscreen menu pause";

export const KEY_NAMES: ReadonlyMap<string, string> = new Map([
  ...`${NAMED} ${"abcdefghijklmnopqrstuvwxyz0123456789".split("").join(" ")}`
    .split(" ")
    .map((key) => [key, key] as const),
  ...Array.from({ length: 20 }, (_, i) => [`f${i + 1}`, `f${i + 1}`] as const),
  ...Object.entries(SPELLINGS),
]);

/** How each system labels a modifier. On macOS the labels are run together, so "fn" brings its own space. */
export const MOD_LABEL: Readonly<Record<KeyColumn, Readonly<Record<Modifier, string>>>> = {
  mac: { cmd: "⌘", ctrl: "⌃", win: "⊞", alt: "⌥", shift: "⇧", fn: " fn" },
  win: { cmd: "Ctrl", ctrl: "Ctrl", win: "Win", alt: "Alt", shift: "Shift", fn: "Fn" },
};

/** The order in which each system shows modifiers. */
export const LABEL_ORDER: Readonly<Record<KeyColumn, readonly Modifier[]>> = {
  mac: ["ctrl", "alt", "shift", "cmd", "win", "fn"],
  win: ["win", "cmd", "ctrl", "alt", "shift", "fn"],
};

const PUNCTUATION = {
  comma: ",",
  period: ".",
  slash: "/",
  minus: "-",
  plus: "+",
  equal: "=",
  semicolon: ";",
  apostrophe: "'",
  bracketleft: "[",
  bracketright: "]",
  backslash: "\\",
  grave: "`",
  numbersign: "#",
  hash: "#",
  exclam: "!",
};

/** What macOS shows for a key after modifiers. */
export const KEY_GLYPH: Readonly<Record<string, string>> = {
  return: "↩",
  enter: "⌤",
  escape: "⎋",
  tab: "⇥",
  delete: "⌫",
  backspace: "⌫",
  forwarddelete: "⌦",
  up: "↑",
  down: "↓",
  left: "←",
  right: "→",
  home: "↖",
  end: "↘",
  pageup: "⇞",
  pagedown: "⇟",
};

export const KEY_WORD: Readonly<Record<KeyColumn, Readonly<Record<string, string>>>> = {
  mac: {
    ...PUNCTUATION,
    return: "Return",
    enter: "Enter",
    escape: "Escape",
    space: "Space",
    tab: "Tab",
    delete: "Delete",
    backspace: "Delete",
    forwarddelete: "Forward Delete",
    up: "Up Arrow",
    down: "Down Arrow",
    left: "Left Arrow",
    right: "Right Arrow",
    home: "Home",
    end: "End",
    pageup: "Page Up",
    pagedown: "Page Down",
    capslock: "Caps Lock",
  },
  win: {
    ...PUNCTUATION,
    return: "Enter",
    enter: "Enter",
    escape: "Esc",
    space: "Space",
    tab: "Tab",
    delete: "Backspace",
    backspace: "Backspace",
    forwarddelete: "Delete",
    up: "Up arrow",
    down: "Down arrow",
    left: "Left arrow",
    right: "Right arrow",
    home: "Home",
    end: "End",
    pageup: "Page up",
    pagedown: "Page down",
    insert: "Insert",
    capslock: "Caps Lock",
    printscreen: "PrtScn",
    menu: "Menu",
    pause: "Pause",
  },
};
