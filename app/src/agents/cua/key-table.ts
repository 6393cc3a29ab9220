/**
 * NAME     key-table: maps every spelling of a key to its canonical name
 * PURPOSE  The model, the input helper, the gates and the user interface share one name per key.
 * SCOPE    Exports MOD_NAMES, MOD_ORDER and KEY_NAMES for the key parser.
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
