/**
 * NAME     keys: canonical names for the simulated keyboard's keys
 * PURPOSE  The driver, the helpers and the apps each name keys differently.
 * SCOPE    keyName, modifiers, chordKeys, macKeyCodes, typedBy
 */
import type { System } from "./scene.ts";

const modifiers = ["fn", "ctrl", "alt", "shift", "cmd", "win"] as const;
export type Modifier = (typeof modifiers)[number];
export function isModifier(key: string): key is Modifier {
  return (modifiers as readonly string[]).includes(key);
}

export type ChordName = "talk" | "dictation" | "mark";
/** The app's default chords, in the order the keys go down. */
export const chordKeys: Record<System, Record<ChordName, [Modifier, Modifier]>> = {
  mac: { talk: ["fn", "ctrl"], dictation: ["fn", "alt"], mark: ["fn", "shift"] },
  windows: { talk: ["ctrl", "win"], dictation: ["alt", "win"], mark: ["shift", "win"] },
};

const otherNames: Record<string, string> = {
  control: "ctrl",
  controlleft: "ctrl",
  controlright: "ctrl",
  option: "alt",
  altleft: "alt",
  altright: "alt",
  shiftleft: "shift",
  shiftright: "shift",
  command: "cmd",
  meta: "cmd",
  super: "cmd",
  metaleft: "cmd",
  metaright: "cmd",
  enter: "return",
  esc: "escape",
  " ": "space",
  spacebar: "space",
  arrowleft: "left",
  arrowright: "right",
  arrowup: "up",
  arrowdown: "down",
  del: "delete",
  forwarddelete: "delete",
  "-": "minus",
  "=": "equal",
  "[": "bracketleft",
  "]": "bracketright",
  "\\": "backslash",
  ";": "semicolon",
  "'": "apostrophe",
  ",": "comma",
  ".": "period",
  "/": "slash",
  "`": "grave",
};

/** Returns the canonical lower-case name for a key such as "Enter" or "ArrowLeft". */
export function keyName(key: string): string {
  const low = key.toLowerCase();
  return Object.hasOwn(otherNames, low) ? (otherNames[low] ?? low) : low;
}

/** The key codes of macOS's ANSI layout. */
export const macKeyCodes: ReadonlyMap<string, number> = new Map([
  ...letterCodes("asdfhgzxcv", 0),
  ["b", 11],
  ...letterCodes("qweryt", 12),
  ...letterCodes("123465", 18),
  ["equal", 24],
  ["9", 25],
  ["7", 26],
  ["minus", 27],
  ["8", 28],
  ["0", 29],
  ["bracketright", 30],
  ["o", 31],
  ["u", 32],
  ["bracketleft", 33],
  ["i", 34],
  ["p", 35],
  ["return", 36],
  ["l", 37],
  ["j", 38],
  ["apostrophe", 39],
  ["k", 40],
  ["semicolon", 41],
  ["backslash", 42],
  ["comma", 43],
  ["slash", 44],
  ["n", 45],
  ["m", 46],
  ["period", 47],
  ["tab", 48],
  ["space", 49],
  ["grave", 50],
  ["backspace", 51],
  ["escape", 53],
  ["delete", 117],
  ["home", 115],
  ["end", 119],
  ["f1", 122],
  ["f2", 120],
  ["f3", 99],
  ["f4", 118],
  ["f5", 96],
  ["f6", 97],
  ["f7", 98],
  ["f8", 100],
  ["f9", 101],
  ["f10", 109],
  ["f11", 103],
  ["f12", 111],
  ["left", 123],
  ["right", 124],
  ["down", 125],
  ["up", 126],
]);
function letterCodes(letters: string, from: number): [string, number][] {
  return Array.from(letters).map((letter, i) => [letter, from + i]);
}

const signs: Record<string, string> = {
  space: "  ",
  minus: "-_",
  equal: "=+",
  bracketleft: "[{",
  bracketright: "]}",
  backslash: "\\|",
  semicolon: ";:",
  apostrophe: "'\"",
  comma: ",<",
  period: ".>",
  slash: "/?",
  grave: "`~",
};

/** Returns the character that a key types, or "". */
export function typedBy(key: string, shift: boolean): string {
  if (Object.hasOwn(signs, key)) return signs[key]?.[shift ? 1 : 0] ?? "";
  if (/^[a-z]$/.test(key)) return shift ? key.toUpperCase() : key;
  if (/^[0-9]$/.test(key)) return shift ? (")!@#$%^&*("[Number(key)] ?? "") : key;
  return "";
}
