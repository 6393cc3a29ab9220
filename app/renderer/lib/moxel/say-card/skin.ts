/**
 * NAME     skin: the colour a card wears
 * PURPOSE  his words wear a teammate's colour, never his own
 * SCOPE    skinFor
 */
import type { CardKind } from "#bridge/types/say.ts";
import type { MoxelSkin } from "#bridge/types/settings.ts";

/** He speaks and asks in yellow, warns in coral, works and finishes in purple. */
const BY_KIND: ReadonlyMap<string, MoxelSkin> = new Map<CardKind, MoxelSkin>([
  ["warning", "coral"],
  ["error", "coral"],
  ["progress", "purple"],
  ["done", "purple"],
]);

/** `skin`: his own. White is no card's: it would vanish on a page. */
export function skinFor(kind: string | undefined, skin: MoxelSkin): MoxelSkin {
  const wanted = BY_KIND.get(kind ?? "") ?? "yellow";
  return wanted === skin ? "turquoise" : wanted;
}
