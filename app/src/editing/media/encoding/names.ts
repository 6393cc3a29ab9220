/**
 * NAME     names: the colour encodings, and the names of colour tags
 * PURPOSE  A file tags its colour by the media framework's names or by code points. Both become one name.
 * SCOPE    ENCODINGS, LOG_IDS, and a look-up each for transfers, primaries and matrices
 * NOTES    Code points are those of ITU-T H.273.
 */

export const ENCODINGS = [
  "apple-log",
  "apple-log-2",
  "s-log3",
  "s-log3-cine",
  "s-log2",
  "s-cinetone",
  "d-log",
  "d-log-m",
  "d-log-2",
  "gp-log",
  "protune-flat",
  "hlg",
  "pq",
  "rec709",
  "unknown",
] as const;

export type EncodingName = (typeof ENCODINGS)[number];
export type KnownEncoding = Exclude<EncodingName, "unknown">;

export type TransferName = "bt709" | "pq" | "hlg" | "srgb" | "linear";
export type MatrixName = "bt709" | "bt2020" | "bt601";
export type PrimariesName =
  | MatrixName
  | "p3-d65"
  | "dci-p3"
  | "apple-wide-gamut"
  | "s-gamut"
  | "s-gamut3"
  | "s-gamut3-cine";

/** The log curves that the media framework identifies. */
export const LOG_IDS: ReadonlyMap<string, { name: KnownEncoding; primaries: PrimariesName }> =
  new Map([
    ["com.apple.rec2020.apple-log", { name: "apple-log", primaries: "bt2020" }],
    [
      "com.apple.apple-wide-gamut.apple-log",
      { name: "apple-log-2", primaries: "apple-wide-gamut" },
    ],
  ]);

type Names<T> = ReadonlyMap<string | number, T>;

const TRANSFERS: Names<TransferName> = new Map<string | number, TransferName>([
  ["ITU_R_709_2", "bt709"],
  ["ITU_R_2020", "bt709"],
  ["SMPTE_ST_2084_PQ", "pq"],
  ["ITU_R_2100_HLG", "hlg"],
  ["IEC_sRGB", "srgb"],
  ["Linear", "linear"],
  [1, "bt709"],
  [6, "bt709"],
  [8, "linear"],
  [11, "bt709"],
  [13, "srgb"],
  [14, "bt709"],
  [15, "bt709"],
  [16, "pq"],
  [18, "hlg"],
]);

const PRIMARIES: Names<PrimariesName> = new Map<string | number, PrimariesName>([
  ["ITU_R_709_2", "bt709"],
  ["ITU_R_2020", "bt2020"],
  ["P3_D65", "p3-d65"],
  ["DCI_P3", "dci-p3"],
  ["EBU_3213", "bt601"],
  ["SMPTE_C", "bt601"],
  [1, "bt709"],
  [5, "bt601"],
  [6, "bt601"],
  [9, "bt2020"],
  [11, "dci-p3"],
  [12, "p3-d65"],
]);

const MATRICES: Names<MatrixName> = new Map<string | number, MatrixName>([
  ["ITU_R_709_2", "bt709"],
  ["ITU_R_2020", "bt2020"],
  ["ITU_R_601_4", "bt601"],
  [1, "bt709"],
  [5, "bt601"],
  [6, "bt601"],
  [9, "bt2020"],
]);

/** A framework name, a code point, or text that ends in "#" and a code point. */
export type ColourTag = string | number | null | undefined;

export function transferName(tag: ColourTag): TransferName | null {
  return nameIn(TRANSFERS, tag);
}

export function primariesName(tag: ColourTag): PrimariesName | null {
  return nameIn(PRIMARIES, tag);
}

export function matrixName(tag: ColourTag): MatrixName | null {
  return nameIn(MATRICES, tag);
}

function nameIn<T>(names: Names<T>, tag: ColourTag): T | null {
  if (typeof tag === "number") return names.get(tag) ?? null;
  if (typeof tag !== "string") return null;
  const [, code] = /#(\d+)$/.exec(tag) ?? [];
  return names.get(code ? Number(code) : tag) ?? null;
}
