/**
 * NAME     colors: the palette of the 3D character's props
 * PURPOSE  Props use the five skin colours and a set of warm neutrals.
 * SCOPE    Exports COLORS.
 */
import { MOXEL_SKINS } from "../../moxel/character/index.ts";

export const COLORS = Object.freeze({
  ...MOXEL_SKINS,
  ink: "#262624",
  inkLit: "#34342f",
  paper: "#ede9e0",
  cream: "#f7f6f3",
  mute: "#57554f",
  wood: "#e6d6ba",
  woodDark: "#d9c6a5",
  brown: "#B98416",
  bark: "#8A6F3B",
  clay: "#C9744F",
  teal: "#2A9D8F",
  tealDeep: "#1E7A6F",
  steel: "#9AA6A2",
  slate: "#64756F",
  night: "#182726",
  rose: "#D76F6E",
  roseDeep: "#B25150",
  sky: "#7FB2D9",
  leaf: "#5DB075",
  leafDeep: "#3E8E5A",
  sun: "#FFC334",
  peach: "#E5A272",
  soil: "#5A3A2A",
  silver: "#C8CDD1",
  glass: "#13181A",
});
