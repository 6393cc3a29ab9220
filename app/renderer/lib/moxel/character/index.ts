/**
 * NAME     character: Moxel, defined once
 * PURPOSE  Every surface draws Moxel from the same outlines, pivots and colours.
 * SCOPE    the public exports of this folder; `moxel.css` animates the parts
 */
import { applySkin } from "./apply-skin.ts";
import { glyphSpec, gripOf } from "./glyph-spec.ts";
import { markup } from "./markup.ts";
import { solvePencil } from "./pencil.ts";
import { MOXEL_RIG, MOXEL_WRITE_RIG } from "./rig.ts";
import { MOXEL_SKINS, moxelResolveSkin, moxelSkinPalette } from "./skins.ts";

/** For code that takes the character as one dependency. */
export const MoxelCharacter = Object.freeze({
  glyphSpec,
  markup,
  applySkin,
  solvePencil,
  gripOf,
  RIG: MOXEL_RIG,
  WRITE_RIG: MOXEL_WRITE_RIG,
  SKINS: MOXEL_SKINS,
  skinPalette: moxelSkinPalette,
  resolveSkin: moxelResolveSkin,
});

export { applySkin } from "./apply-skin.ts";
export {
  type GlyphNode,
  type GlyphSpec,
  glyphSpec,
  type GradientSpec,
  type GripLayer,
  gripOf,
  type GroupNode,
  type LeafNode,
  type Side,
} from "./glyph-spec.ts";
export {
  type Attribute,
  attributesOf,
  classesOf,
  type GradientElement,
  gradientElement,
  markup,
  type MarkupOptions,
} from "./markup.ts";
export { solvePencil } from "./pencil.ts";
export {
  MOXEL_CURSOR_PT,
  MOXEL_GLYPH_VB,
  MOXEL_NIB,
  MOXEL_RESIDENT_BASE,
  MOXEL_RESIDENT_HOME,
  MOXEL_RESIDENT_SIZES,
  MOXEL_RIG,
  MOXEL_SHELL_W,
  MOXEL_WRITE_RIG,
  RIG_GROUPS,
  type RigPivot,
} from "./rig.ts";
export {
  nativeSkinPalette,
  type ClayPalette,
  MOXEL_SKIN_DEFAULT,
  MOXEL_SKINS,
  moxelDerivePalette,
  moxelResolveSkin,
  moxelSkinPalette,
  NATIVE_SKIN_DEFAULT,
  NATIVE_SKINS,
} from "./skins.ts";
