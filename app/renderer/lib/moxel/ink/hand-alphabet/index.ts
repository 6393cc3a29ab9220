/**
 * NAME     hand-alphabet: every character that Moxel can write, as pen strokes
 * PURPOSE  One set of letters gives a neat print, a casual print and a light joined hand.
 * SCOPE    glyphs and the tables of the hands; the stroke builders, for code that builds its own
 *          strokes
 * NOTES    Units are hundredths of the writing size, y down, the baseline at 0.
 */
import type { Hand } from "./hands.ts";
import { type Glyph, letters } from "./letters.ts";
import { signs } from "./signs.ts";

export { ar, cb, dense, ln, P, STEP, type Stroke } from "./builders.ts";
export { type Hand, type HandId, HANDS, JOIN } from "./hands.ts";
export type { Glyph } from "./letters.ts";
export { mark, MARKS } from "./marks.ts";

/** The signs of one hand. Each is built when it is first asked for, so that a first note does not wait for all of them. */
export interface GlyphTable {
  characters: readonly string[];
  has: (ch: string) => boolean;
  get: (ch: string) => Glyph | undefined;
}

const tables = new WeakMap<Readonly<Hand>, GlyphTable>();

/** Every sign in one hand's measures. */
export function glyphs(hand: Readonly<Hand>): GlyphTable {
  const known = tables.get(hand);
  if (known) return known;
  const builders = new Map(Object.entries({ ...letters(hand), ...signs(hand) }));
  const built = new Map<string, Glyph>();
  const table: GlyphTable = {
    characters: [...builders.keys()],
    has: (ch) => builders.has(ch),
    get(ch) {
      const glyph = built.get(ch) ?? builders.get(ch)?.();
      if (glyph) built.set(ch, glyph);
      return glyph;
    },
  };
  tables.set(hand, table);
  return table;
}
