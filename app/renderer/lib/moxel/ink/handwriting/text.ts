/**
 * NAME     text: parses a note into the items to write
 * PURPOSE  Maths typed in any of the usual ways comes out as it stands in a school book: raised,
 *          lowered, stacked, rooted.
 * SCOPE    parse and missingIn, for the layout
 */
import { type GlyphTable, MARKS } from "../hand-alphabet/index.ts";

/** On the line, raised, or lowered. */
export type Level = 0 | 1 | -1;

export interface GlyphItem {
  t: "g";
  ch: string;
  lv: Level;
  /** The combining accents that follow it. */
  marks: number[];
}

export type Item =
  | GlyphItem
  | { t: "sp" }
  | { t: "br" }
  | { t: "frac"; num: string[]; den: string[] }
  /** The body's own signs: it may hold powers and spaces, as in √(b² − 4ac). */
  | { t: "root"; body: Item[] };

export type WordItem = Exclude<Item, { t: "sp" } | { t: "br" }>;

/** Characters that are written as one of the alphabet's. */
const SAME: ReadonlyMap<string, string> = new Map([
  ..."′`´".split("").map((ch) => [ch, "'"] as const),
  ..."‐‑‒﹣－".split("").map((ch) => [ch, "-"] as const),
  ..."—―".split("").map((ch) => [ch, "–"] as const),
  ..."⋅∙•‧".split("").map((ch) => [ch, "·"] as const),
  ["″", '"'],
  ["ʼ", "’"],
  ["‛", "‘"],
  ["‟", "“"],
  ["‚", ","],
  ["∕", "/"],
  ["∶", ":"],
  ["∗", "*"],
  ["∼", "~"],
  ["∣", "|"],
  ["∆", "Δ"],
  ["∑", "Σ"],
  ["∏", "Π"],
  ["µ", "μ"],
  ["ϕ", "φ"],
  ["º", "°"],
  ["✔", "✓"],
  ["⟶", "→"],
  ["⟵", "←"],
]);

const SUP = scriptTable("⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻⁼⁽⁾ⁿⁱ", "0123456789+-=()ni");
const SUB = scriptTable("₀₁₂₃₄₅₆₇₈₉₊₋₌₍₎ₐₑₒₓₕₖₗₘₙₚₛₜᵢⱼ", "0123456789+-=()aeoxhklmnpstij");

const FRAC: ReadonlyMap<string, string> = new Map(
  (
    "½ 1/2 ⅓ 1/3 ⅔ 2/3 ¼ 1/4 ¾ 3/4 ⅕ 1/5 ⅖ 2/5 ⅗ 3/5 ⅘ 4/5 ⅙ 1/6 ⅚ 5/6 ⅐ 1/7 ⅛ 1/8 ⅜ 3/8 ⅝ 5/8 ⅞ 7/8 " +
    "⅑ 1/9 ⅒ 1/10"
  )
    .match(/\S+ \S+/g)
    ?.map((pair) => [pair.slice(0, 1), pair.slice(2)] as const),
);

const FRACTION_SLASH = "\u2044";
const SOLIDUS = 0x338;

function scriptTable(signs: string, bases: string): ReadonlyMap<string, string> {
  return new Map(Array.from(signs).map((sign, i) => [sign, bases[i] ?? sign]));
}

/** The note's signs in text order; spaces are collapsed and none stands at an end. */
export function parse(text: string): Item[] {
  return readAll(Array.from(text.normalize("NFD")));
}

function readAll(chars: readonly string[]): Item[] {
  const items: Item[] = [];
  let at = 0;
  while (at < chars.length) at = readItem(chars, at, items);
  while (isGap(items.at(-1))) items.pop();
  while (items[0]?.t === "sp") items.shift();
  return items;
}

/** Reads the item at `at` and returns the index of the next. */
function readItem(chars: readonly string[], at: number, items: Item[]): number {
  const ch = chars[at] ?? "";
  const last = items.at(-1);
  const next = at + 1;

  if (/[\u0300-\u036f]/.test(ch)) {
    const code = ch.charCodeAt(0);
    if (last?.t !== "g") items.push({ t: "g", ch, lv: 0, marks: [] });
    else if (code === SOLIDUS && last.ch === "=") last.ch = "≠";
    else last.marks.push(code);
    return next;
  }
  if (ch === "\n" || ch === "\r") {
    items.push({ t: "br" });
    return next;
  }
  if (ch === " " || ch === "\u00a0" || ch === "\t") {
    if (last && !isGap(last)) items.push({ t: "sp" });
    return next;
  }

  const raised = SUP.get(ch);
  const lowered = SUB.get(ch);
  if (raised !== undefined || lowered !== undefined) {
    write(items, raised ?? lowered ?? ch, raised === undefined ? -1 : 1);
    return next;
  }
  const fraction = FRAC.get(ch);
  if (fraction) {
    const [num = "", den = ""] = fraction.split("/");
    items.push({ t: "frac", num: Array.from(num), den: Array.from(den) });
    return next;
  }
  if (
    (ch === "^" && last?.t === "g") ||
    (ch === "_" && last?.t === "g" && /[a-z0-9)]/i.test(last.ch))
  ) {
    const run = scriptRun(chars, next, ch === "^");
    if (run) {
      for (const sign of run.signs) write(items, sign, ch === "^" ? 1 : -1);
      return run.end;
    }
  }
  if (ch === FRACTION_SLASH) return readSlash(chars, next, items);
  if (ch === "√") return readRoot(chars, next, items);
  write(items, ch, 0);
  return next;
}

function write(items: Item[], ch: string, lv: Level): void {
  const signs = ch === "…" ? [".", ".", "."] : [SAME.get(ch) ?? ch];
  for (const sign of signs) items.push({ t: "g", ch: sign, lv, marks: [] });
}

/** What a "^" or "_" raises or lowers: a group in braces, figures (after "^" with their sign), or one lone letter. */
function scriptRun(chars: readonly string[], from: number, signed: boolean) {
  if (chars[from] === "{") {
    const close = chars.indexOf("}", from);
    return close < 0 ? null : { signs: chars.slice(from + 1, close), end: close + 1 };
  }
  const first = signed && /[+-]/.test(chars[from] ?? "") ? from + 1 : from;
  const end = endOfRun(chars, first, /[0-9]/);
  if (end > first) return { signs: chars.slice(from, end), end };
  const isLoneLetter = endOfRun(chars, from, /[a-z]/i) === from + 1;
  return isLoneLetter ? { signs: chars.slice(from, from + 1), end: from + 1 } : null;
}

/** Figures on both sides of a fraction slash make a fraction; else it is a plain slash. */
function readSlash(chars: readonly string[], from: number, items: Item[]): number {
  const end = endOfRun(chars, from, /[0-9]/);
  let start = items.length;
  while (isFigure(items[start - 1])) start--;
  if (end === from || start === items.length) {
    write(items, "/", 0);
    return from;
  }
  const num = items.splice(start).flatMap((item) => (item.t === "g" ? [item.ch] : []));
  items.push({ t: "frac", num, den: chars.slice(from, end) });
  return end;
}

/** A root's body is a bracketed term, or the letters and figures right after the sign. */
function readRoot(chars: readonly string[], from: number, items: Item[]): number {
  const close = chars[from] === "(" ? chars.indexOf(")", from) : -1;
  const end = close < 0 ? endOfRun(chars, from, /[a-z0-9.]/i) : close + 1;
  items.push({ t: "root", body: readAll(chars.slice(from, end)) });
  return end;
}

function endOfRun(chars: readonly string[], from: number, kind: RegExp): number {
  let end = from;
  while (kind.test(chars[end] ?? "")) end++;
  return end;
}

function isFigure(item: Item | undefined): boolean {
  return item?.t === "g" && /^[0-9]$/.test(item.ch);
}

function isGap(item: Item | undefined): boolean {
  return item?.t === "sp" || item?.t === "br";
}

/** The signs word by word; a word knows whether a line break stands before it. */
export function splitWords(items: readonly Item[]): { items: WordItem[]; breaks: boolean }[] {
  const words: { items: WordItem[]; breaks: boolean }[] = [];
  let open = false;
  let breaks = false;
  for (const item of items) {
    if (item.t === "sp" || item.t === "br") {
      open = false;
      breaks ||= item.t === "br";
      continue;
    }
    if (!open) words.push({ items: [], breaks });
    words.at(-1)?.items.push(item);
    open = true;
    breaks = false;
  }
  return words;
}

/** The characters the hand can't write, each once, in the order first met. */
export function missingIn(items: readonly Item[], glyphs: GlyphTable): string[] {
  return [...new Set(items.flatMap(charactersOf))].filter((ch) => !glyphs.has(ch));
}

function charactersOf(item: Item): string[] {
  switch (item.t) {
    case "g": {
      const foreign = item.marks.filter((code) => !MARKS.includes(code));
      return [item.ch, ...foreign.map((code) => String.fromCharCode(code))];
    }
    case "frac":
      return [...item.num, ...item.den];
    case "root":
      return ["√", ...item.body.flatMap(charactersOf)];
    case "sp":
    case "br":
      return [];
  }
}
