/**
 * NAME     colour: names the colour standards of a movie, as the media framework of macOS does
 * SCOPE    colourOf
 */
import { isUnnamed, type Track } from "../mp4-read/index.ts";

/**
 * A null in the first three means that the movie does not name a value. `log`, `bits` and `alt`
 * are null in each result.
 */
export interface ColourNames {
  primaries: string | null;
  transfer: string | null;
  matrix: string | null;
  log: null;
  bits: null;
  alt: null;
  full: boolean | null;
}

/**
 * Keys are the code numbers stored in the movie. A code left out of these maps is still reported,
 * by its number.
 */
export const PRIMARIES: ReadonlyMap<number, string> = new Map([
  [1, "ITU_R_709_2"],
  [5, "EBU_3213"],
  [6, "SMPTE_C"],
  [9, "ITU_R_2020"],
  [11, "DCI_P3"],
  [12, "P3_D65"],
  [22, "P22"],
]);
export const TRANSFER: ReadonlyMap<number, string> = new Map([
  ...[1, 6, 14, 15].map((code) => [code, "ITU_R_709_2"] as const),
  [7, "SMPTE_240M_1995"],
  [8, "Linear"],
  [13, "IEC_sRGB"],
  [16, "SMPTE_ST_2084_PQ"],
  [17, "SMPTE_ST_428_1"],
  [18, "ITU_R_2100_HLG"],
]);
export const MATRIX: ReadonlyMap<number, string> = new Map([
  [1, "ITU_R_709_2"],
  [6, "ITU_R_601_4"],
  [7, "SMPTE_240M_1995"],
  [9, "ITU_R_2020"],
  [14, "ITU_R_2100_ICtCp"],
  [15, "IPT_C2"],
]);

/**
 * The codes of PQ and HLG in `TRANSFER`.
 */
const HDR_TRANSFERS = new Set([16, 18]);
const DOLBY_VISION = new Set(["dvh1", "dvhe", "dva1", "dvav"]);

/**
 * A Dolby Vision track counts as HDR by its fourcc alone, even if it has no colour entry; `color`
 * is then null.
 */
export function colourOf({ fourcc, colour }: Track): { hdr: boolean; color: ColourNames | null } {
  return {
    hdr: DOLBY_VISION.has(fourcc) || HDR_TRANSFERS.has(colour?.transfer ?? 0),
    color: colour && {
      primaries: nameOf(PRIMARIES, colour.primaries, "ColorPrimaries"),
      transfer: nameOf(TRANSFER, colour.transfer, "TransferFunction"),
      matrix: nameOf(MATRIX, colour.matrix, "YCbCrMatrix"),
      log: null,
      bits: null,
      alt: null,
      full: colour.full,
    },
  };
}

/**
 * Unless `isUnnamed` holds for it, a primaries code of 10, which has no entry, gives
 * "ColorPrimaries#10".
 */
function nameOf(names: ReadonlyMap<number, string>, code: number, kind: string): string | null {
  return isUnnamed(code) ? null : (names.get(code) ?? `${kind}#${code}`);
}
