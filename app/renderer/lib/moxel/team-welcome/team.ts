/**
 * NAME     team: who the five are in the team's welcome
 * PURPOSE  The user's colour leads, and the other four take the remaining parts.
 * SCOPE    Exports teamFor, TEAM_ORDER, SPOTS and the scenes' types.
 */
import type { MoxelSkin } from "#bridge/types/settings.ts";
import { MOXEL_SKINS, moxelResolveSkin } from "../character/skins.ts";

export const TEAM_ORDER: readonly MoxelSkin[] = Object.keys(MOXEL_SKINS).map(moxelResolveSkin);

/** The resident's place: its centre, the line of its feet, and its size against a full-size figure. */
export interface Home {
  cx: number;
  feetY: number;
  sc: number;
}

/** By the edge that each teammate hides behind. */
export const SPOTS = ["left", "right", "bottom", "top"] as const;
export type Team = Record<"moxel" | (typeof SPOTS)[number], MoxelSkin>;

export function teamFor(skin: unknown): Team {
  const moxel = moxelResolveSkin(skin);
  const [left = moxel, right = moxel, bottom = moxel, top = moxel] = TEAM_ORDER.filter(
    (other) => other !== moxel,
  );
  return { moxel, left, right, bottom, top };
}
