/**
 * NAME     skin: picks a card's colour
 * PURPOSE  A card uses a different skin's colour, never Moxel's current one.
 * SCOPE    skinFor
 */
import type { CardKind } from "#bridge/types/say.ts";
import type { MoxelSkin } from "#bridge/types/settings.ts";

/** Yellow for information and questions, coral for warnings, purple for progress and completion. */
const BY_KIND: ReadonlyMap<string, MoxelSkin> = new Map<CardKind, MoxelSkin>([
  ["warning", "coral"],
  ["error", "coral"],
  ["progress", "purple"],
  ["done", "purple"],
]);

/** `skin`: Moxel's own. Cards are never white, which would vanish on a page. */
export function skinFor(kind: string | undefined, skin: MoxelSkin): MoxelSkin {
  const wanted = BY_KIND.get(kind ?? "") ?? "yellow";
  return wanted === skin ? "turquoise" : wanted;
}
