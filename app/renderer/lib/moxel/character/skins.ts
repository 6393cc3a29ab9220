/**
 * NAME     skins: Moxel's five skin colours
 * PURPOSE  Each skin is the same clay under the same light, worked out from one colour.
 * SCOPE    MOXEL_SKINS, moxelResolveSkin, moxelSkinPalette; the notch's own program is drawn from the native tables
 */
import type { MoxelSkin } from "#bridge/types/settings.ts";
import { hexToOklch, oklchToHex } from "./oklch.ts";

/** In the order they are offered. */
export const MOXEL_SKINS: Readonly<Record<MoxelSkin, string>> = Object.freeze({
  turquoise: "#3DDFCF",
  coral: "#FF7A63",
  yellow: "#FCD13C",
  purple: "#6E52A6",
  white: "#F5F5F2",
});
export const MOXEL_SKIN_DEFAULT: MoxelSkin = "turquoise";

/** What Moxel's clay is painted with, each list from its lit end to its shaded one. */
export interface ClayPalette {
  shell: readonly [string, string, string];
  /** Torso and feet. */
  shellLo: readonly [string, string, string];
  limbL: readonly [string, string];
  limbR: readonly [string, string];
  nubL: string;
  nubR: string;
}

/** How much lighter than the base colour each place is. */
const CLAY_STEPS = {
  shell: [0.082, 0, -0.103],
  shellLo: [-0.011, -0.066, -0.137],
  limb: [-0.058, -0.145],
  nubL: -0.017,
  nubR: -0.095,
} as const;
/** Lit clay whitens a touch. */
const HIGHLIGHT_CHROMA = 0.9;
/** No highlight is lighter, so that white keeps an edge. */
const LIGHTEST = 0.985;

export function moxelResolveSkin(skin: unknown): MoxelSkin {
  return isSkin(skin) ? skin : MOXEL_SKIN_DEFAULT;
}

function isSkin(skin: unknown): skin is MoxelSkin {
  return typeof skin === "string" && Object.hasOwn(MOXEL_SKINS, skin);
}

const palettes = new Map<MoxelSkin, ClayPalette>();

/** Returns the same object for the same skin. An unknown skin gives turquoise. */
export function moxelSkinPalette(skin?: unknown): ClayPalette {
  const key = moxelResolveSkin(skin);
  const palette = palettes.get(key) ?? moxelDerivePalette(MOXEL_SKINS[key]);
  palettes.set(key, palette);
  return palette;
}

export function moxelDerivePalette(base: string): ClayPalette {
  const { l, c, h } = hexToOklch(base);
  const at = (step: number): string => {
    if (step === 0) return base;
    return step > 0
      ? oklchToHex({ l: Math.min(l + step, Math.max(l, LIGHTEST)), c: HIGHLIGHT_CHROMA * c, h })
      : oklchToHex({ l: Math.max(0, l + step), c, h });
  };
  const { shell, shellLo, limb, nubL, nubR } = CLAY_STEPS;
  return Object.freeze<ClayPalette>({
    shell: [at(shell[0]), at(shell[1]), at(shell[2])],
    shellLo: [at(shellLo[0]), at(shellLo[1]), at(shellLo[2])],
    limbL: [at(limb[0]), at(limb[1])],
    limbR: [at(limb[0]), at(limb[1])],
    nubL: at(nubL),
    nubR: at(nubR),
  });
}

/**
 * The skins of the native notch helper, whose drawing is generated at build time. Charcoal is not
 * offered to users.
 */
export const NATIVE_SKINS = Object.freeze({
  charcoal: "#4E575A",
  coral: MOXEL_SKINS.coral,
  yellow: MOXEL_SKINS.yellow,
  purple: MOXEL_SKINS.purple,
  turquoise: MOXEL_SKINS.turquoise,
  white: MOXEL_SKINS.white,
});
export const NATIVE_SKIN_DEFAULT = "charcoal";

const CHARCOAL_CLAY = Object.freeze<ClayPalette>({
  shell: ["#656E71", "#4E575A", "#343B3E"],
  shellLo: ["#4B5457", "#3D4548", "#2C3235"],
  limbL: ["#3F474A", "#2A3033"],
  limbR: ["#3F474A", "#2A3033"],
  nubL: "#4A5255",
  nubR: "#363D40",
});

export function nativeSkinPalette(skin: string): ClayPalette {
  return skin === "charcoal" ? CHARCOAL_CLAY : moxelSkinPalette(skin);
}
