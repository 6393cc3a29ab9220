/**
 * NAME     action-arguments: reads the arguments that the model gives an action
 * PURPOSE  A wrong argument is answered in words that let the model correct it, and is never guessed at.
 * SCOPE    parseKeyText, parseModifiers, pointFrom and cleanTypedText, for the action mapper; pure
 */
import { type CaptureFrame, imagePxToDip } from "#main/screen/capture/coord-transform.ts";
import { isNumber } from "#main/shared/values.ts";
import { type Box, containsPoint, type Point } from "#page/lib/common/geometry.ts";
import { splitKeys } from "../key-parser.ts";
import { MOD_NAMES, MOD_ORDER, type Modifier } from "../key-table.ts";
import { text as say } from "./said.ts";

/** `text` tells the model what to change. */
export type Parsed<Value extends object> = ({ ok: true } & Value) | { ok: false; text: string };

const KEY_TEXT_MAX = 64;
const MODIFIER_TEXT_MAX = 40;

/** What every build of the helper presses. In a key spec "delete" erases backwards. */
const BASE_KEYS: ReadonlyMap<string, string> = new Map([
  ...Array.from("abcdefghijklmnopqrstuvwxyz0123456789", (key) => [key, key] as const),
  ...["return", "enter", "tab", "space", "escape", "up", "down", "left", "right"].map(
    (key) => [key, key] as const,
  ),
  ["esc", "escape"],
  ["backspace", "delete"],
  ["back_space", "delete"],
]);

/** Only builds with "keys-ext" press these. */
export const EXT_KEYS: ReadonlyMap<string, string> = new Map([
  ["delete", "forwarddelete"],
  ["page_up", "pageup"],
  ["prior", "pageup"],
  ["pageup", "pageup"],
  ["page_down", "pagedown"],
  ["next", "pagedown"],
  ["pagedown", "pagedown"],
  ["home", "home"],
  ["end", "end"],
  ["comma", "comma"],
  [",", "comma"],
  ["period", "period"],
  [".", "period"],
  ["slash", "slash"],
  ["/", "slash"],
  ["minus", "minus"],
  ["-", "minus"],
  ["equal", "equal"],
  ["=", "equal"],
  ["semicolon", "semicolon"],
  [";", "semicolon"],
  ["apostrophe", "apostrophe"],
  ["'", "apostrophe"],
  ["bracketleft", "bracketleft"],
  ["[", "bracketleft"],
  ["bracketright", "bracketright"],
  ["]", "bracketright"],
  ["backslash", "backslash"],
  ["\\", "backslash"],
  ["grave", "grave"],
  ["`", "grave"],
  ...Array.from({ length: 12 }, (_, i) => [`f${i + 1}`, `f${i + 1}`] as const),
]);

export interface Keys {
  /** The key spec, as in "cmd+shift+z". */
  keys: string;
  mods: Modifier[];
  key: string;
}

export function parseKeyText(text: unknown, caps: readonly string[]): Parsed<Keys> {
  const given = typeof text === "string" ? text.trim() : "";
  if (given === "" || given.length > KEY_TEXT_MAX) return no(say.lineFor(say.MAPPER, "keyGive"));
  const words = splitKeys(given.normalize("NFKC"));
  const last = words?.pop();
  const held = words?.map((word) => MOD_NAMES.get(word.toLowerCase())) ?? [];
  const key = last === undefined ? undefined : keyOf(last, caps);
  if (key === undefined || held.includes(undefined)) return no(say.keyUnavailable(given));
  if (/^[A-Z]$/u.test(last ?? "")) held.push("shift");
  const mods = inOrder(held);
  return { ok: true, keys: [...mods, key].join("+"), mods, key };
}

function keyOf(word: string, caps: readonly string[]): string | undefined {
  const low = word.toLowerCase();
  return BASE_KEYS.get(low) ?? (caps.includes("keys-ext") ? EXT_KEYS.get(low) : undefined);
}

/** The keys held during a click, a drag or a scroll. The Windows key is none of them. */
export function parseModifiers(text: unknown): Parsed<{ mods: Modifier[] }> {
  if (text === undefined || text === null || text === "") return { ok: true, mods: [] };
  if (typeof text !== "string" || text.length > MODIFIER_TEXT_MAX)
    return no(say.MAPPER.modifiersGive);
  const words = text.split("+").map((word) => word.trim().toLowerCase());
  const unknown = words.find((word) => (MOD_NAMES.get(word) ?? "win") === "win");
  if (unknown !== undefined) return no(say.modifierUnavailable(unknown));
  return { ok: true, mods: inOrder(words.map((word) => MOD_NAMES.get(word))) };
}

function inOrder(held: readonly (Modifier | undefined)[]): Modifier[] {
  return MOD_ORDER.filter((mod) => held.includes(mod));
}

/** The screenshot that the model's points refer to. */
export interface ShotFrame {
  imageW: number;
  imageH: number;
  frame: CaptureFrame | null;
  displayBounds: Box | null;
}

/** One place, in the screenshot's pixels and in global device-independent points. */
export interface MappedPoint {
  img: Point;
  dip: Point;
}

/** `what` names the argument. */
export function pointFrom(
  coord: unknown,
  { imageW, imageH, frame, displayBounds }: ShotFrame,
  what: string,
): Parsed<MappedPoint> {
  const [x, y]: unknown[] = Array.isArray(coord) && coord.length === 2 ? coord : [];
  if (!isNumber(x) || !isNumber(y)) return no(say.coordGive(what));
  const isInShot = x >= 0 && y >= 0 && x < imageW && y < imageH;
  if (!isInShot) return no(say.outsideShot(x, y, imageW, imageH));
  const dip = imagePxToDip({ x, y }, frame);
  if (!dip) return no(say.MAPPER.takeShot);
  if (displayBounds && !isOnDisplay(dip, displayBounds)) return no(say.outsideDisplay(x, y));
  return { ok: true, img: { x, y }, dip };
}

/** A display's right and bottom edges belong to its neighbours. */
function isOnDisplay(point: Point, display: Box): boolean {
  const { x, y, w, h } = display;
  return containsPoint(display, point) && point.x < x + w && point.y < y + h;
}

/**
 * A tab moves the focus, and what follows it would go into a field that nobody has looked at. So it counts as a control
 * character; the model can press the key instead.
 */
const UNTYPABLE_RE = /(?!\n)\p{Cc}|\p{Bidi_Control}|\p{Cs}|[\u2028\u2029]/u;

/** `max` counts whole characters. */
export function cleanTypedText(text: unknown, max: number): Parsed<{ text: string }> {
  if (typeof text !== "string" || text === "") return no(say.MAPPER.typeGive);
  const lines = text.replace(/\r\n?/gu, "\n");
  if (Array.from(lines).length > max) return no(say.typeAtMost(max));
  return UNTYPABLE_RE.test(lines) ? no(say.MAPPER.controlChars) : { ok: true, text: lines };
}

function no(text: string): { ok: false; text: string } {
  return { ok: false, text };
}
