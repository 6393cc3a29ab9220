/**
 * NAME     key-chords: converts Final Cut's key bindings and menu shortcuts to the chords that the app presses
 * NOTES    A chord is "cmd+shift+e". The modifiers stand in the order cmd, ctrl, alt, shift.
 */
import { KEY_NAMES } from "#main/agents/cua/key-table.ts";
import { isRecord } from "#main/shared/values.ts";
import { plain } from "./plain-text.ts";

/** Modifiers in their one order, then the key. */
export const KEYSPEC_RE = /^(?:cmd\+)?(?:ctrl\+)?(?:alt\+)?(?:shift\+)?[a-z\d]{1,16}$/;

export interface Binding {
  /** Null for a key that the app can't press. */
  keys: string | null;
  glyphs: string | null;
  keypad?: true;
  fn?: true;
}

const ORDER = ["cmd", "ctrl", "alt", "shift"] as const;
type Modifier = (typeof ORDER)[number];
/** As menus write them, in their order. */
const SYMBOLS: readonly (readonly [symbol: string, modifier: Modifier])[] = [
  ["⌃", "ctrl"],
  ["⌥", "alt"],
  ["⇧", "shift"],
  ["⌘", "cmd"],
];
const WORDS: ReadonlyMap<string, Modifier> = new Map([
  ["command", "cmd"],
  ["control", "ctrl"],
  ["option", "alt"],
  ["shift", "shift"],
]);

/** Keys that print nothing: their name, their glyph, and the character that AppKit gives them. */
const NAMED_KEYS: readonly (readonly [name: string, glyph: string, characters: string])[] = [
  ["up", "↑", "\uf700"],
  ["down", "↓", "\uf701"],
  ["left", "←", "\uf702"],
  ["right", "→", "\uf703"],
  ["forwarddelete", "⌦", "\uf728"],
  ["home", "↖", "\uf729"],
  ["end", "↘", "\uf72b"],
  ["pageup", "⇞", "\uf72c"],
  ["pagedown", "⇟", "\uf72d"],
  ["return", "↩", "\r\n"],
  ["enter", "⌤", "\u0003"],
  ["tab", "⇥", "\t\u0019"],
  ["escape", "⎋", "\u001b"],
  ["delete", "⌫", "\u007f\b"],
  ["space", "Space", " "],
  ...Array.from(
    { length: 20 },
    (_, at) => [`f${at + 1}`, `F${at + 1}`, String.fromCharCode(0xf704 + at)] as const,
  ),
];
const BY_CHARACTER = new Map(
  NAMED_KEYS.flatMap(([name, , characters]) =>
    characters.split("").map((one) => [one, name] as const),
  ),
);
const GLYPHS = new Map(NAMED_KEYS.map(([name, glyph]) => [name, glyph]));
const BY_MENU_NAME = new Map([
  ...NAMED_KEYS.flatMap(([name, glyph]) => [
    [name, name] as const,
    [glyph.toLowerCase(), name] as const,
  ]),
  ...["up", "down", "left", "right"].map((name) => [`${name} arrow`, name] as const),
  ["esc", "escape"] as const,
]);

const PUNCTUATION = ",./-=;'[]\\`";
/** What a US keyboard prints with shift, and the key that prints it. */
const SHIFTED = new Map(
  '<>?_+:"{}|~!@#$%^&*()'.split("").map((one, at) => [one, `${PUNCTUATION}1234567890`[at] ?? ""]),
);
const PUNCTUATION_NAMES = new Map(
  PUNCTUATION.split("").map((one) => [one, KEY_NAMES.get(one) ?? ""]),
);
const PUNCTUATION_GLYPHS = new Map([...PUNCTUATION_NAMES].map(([one, name]) => [name, one]));

/** "cmd+shift+e" as menus show it: "⇧⌘E". */
export function glyphsOf(keys: unknown): string | null {
  if (typeof keys !== "string" || !KEYSPEC_RE.test(keys)) return null;
  const parts = keys.split("+");
  const key = parts.pop() ?? "";
  const symbols = SYMBOLS.filter(([, modifier]) => parts.includes(modifier)).map(([one]) => one);
  const glyph = GLYPHS.get(key) ?? PUNCTUATION_GLYPHS.get(key) ?? key.toUpperCase();
  return symbols.join("") + glyph;
}

/** Reads one binding of a command set. Returns null when it assigns no key. */
export function commandsetKeys(binding: unknown): Binding | null {
  const { characterString: character, modifiers } = isRecord(binding) ? binding : {};
  if (typeof character !== "string" || !character) return null;
  const words = typeof modifiers === "string" ? modifiers.split(/\s+/) : [];
  const held = new Set(words.flatMap((word) => WORDS.get(word) ?? []));
  const named = BY_CHARACTER.get(character);
  const key = named ?? typedKey(character, held, true);
  if (!key) return { keys: null, glyphs: plain(character, 24) || null };

  const keys = chord(held, key);
  const glyphs = glyphsOf(keys);
  // Arrows and the like carry these flags themselves.
  if (!named && words.includes("keypad"))
    return { keys: null, glyphs: `${glyphs} (keypad)`, keypad: true };
  if (!named && words.includes("function")) return { keys: null, glyphs: `fn ${glyphs}`, fn: true };
  return { keys, glyphs };
}

/** "⇧⌘E" as a chord. Returns null for anything else. */
export function menuShortcutKeys(text: unknown): string | null {
  if (typeof text !== "string") return null;
  const held = new Set<Modifier>();
  const characters = Array.from(text.trim());
  for (;;) {
    const modifier = SYMBOLS.find(([symbol]) => symbol === characters[0])?.[1];
    if (!modifier) break;
    held.add(modifier);
    characters.shift();
  }
  const rest = characters.join("");
  const key = BY_MENU_NAME.get(rest.trim().toLowerCase()) ?? typedKey(rest, held, false);
  const keys = key ? chord(held, key) : "";
  return KEYSPEC_RE.test(keys) ? keys : null;
}

/** Adds shift to `held` for a character that needs it. Menus show every letter in upper case. */
function typedKey(character: string, held: Set<Modifier>, isCased: boolean): string | null {
  if (/^[a-z\d]$/.test(character)) return character;
  if (/^[A-Z]$/.test(character)) {
    if (isCased) held.add("shift");
    return character.toLowerCase();
  }
  const plainKey = PUNCTUATION_NAMES.get(character);
  if (plainKey) return plainKey;
  const unshifted = SHIFTED.get(character);
  if (!unshifted) return null;
  held.add("shift");
  return PUNCTUATION_NAMES.get(unshifted) ?? unshifted;
}

function chord(held: ReadonlySet<Modifier>, key: string): string {
  return [...ORDER.filter((modifier) => held.has(modifier)), key].join("+");
}
