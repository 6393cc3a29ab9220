/**
 * NAME     rules: the evidence for a clip's colour encoding, strongest first
 * PURPOSE  Cameras tag their log and flat modes as Rec. 709, so a plain tag is believed only where nothing
 *          speaks against it.
 * SCOPE    RULES, and colourTags for the tags that the container carries
 * NOTES    A rule answers null where it does not apply, and the next one is tried.
 */
import {
  type ColourTag,
  type KnownEncoding,
  LOG_IDS,
  matrixName,
  type MatrixName,
  primariesName,
  type PrimariesName,
  transferName,
  type TransferName,
} from "./names.ts";

export type CameraFamily = "camera-xml" | "telemetry-klv" | "maker-proto" | "phone";

/** Picture statistics from 0 to 1: luma percentiles and the mean saturation. */
export interface PictureStats {
  luma_p1?: number | null;
  luma_p99?: number | null;
  sat_mean?: number | null;
}

/** What a clip's own file says about its colour. */
export interface ColourEvidence {
  family?: CameraFamily | null;
  /** The media framework's tags. */
  container?: {
    transfer?: ColourTag;
    primaries?: ColourTag;
    matrix?: ColourTag;
    /** The identifier of a log curve. */
    log?: string | null;
    /** For displays that show more than the standard range. */
    alt_transfer?: ColourTag;
    bits?: number | null;
    hdr?: boolean | null;
  } | null;
  /** The code points of the colour box. */
  colr?: { primaries?: number | null; transfer?: number | null; matrix?: number | null } | null;
  bits?: number | null;
  dolby_vision?: boolean | null;
  xml?: { gamma?: string | null; primaries?: string | null; coding?: string | null } | null;
  klv?: { profile?: string | null; protune?: boolean | null } | null;
  stats?: PictureStats | null;
}

export interface ColourTags {
  transfer: TransferName | null;
  transferFrom: "avfoundation" | "colr";
  primaries: PrimariesName | null;
  matrix: MatrixName | null;
}

export type AnswerTransfer = "log" | "flat" | "bt709" | "hlg" | "pq";

export interface Settled {
  name: KnownEncoding;
  transfer: AnswerTransfer;
  primaries?: PrimariesName | null;
  from: string;
  confidence: "high" | "medium";
}

export interface Asked {
  name: "unknown";
  from: string;
  /** The value that no table knows. The question quotes it. */
  value?: string | null;
}

interface Rule {
  id: string;
  settle: (evidence: ColourEvidence, tags: ColourTags) => Settled | Asked | null;
}

export const RULES: readonly Rule[] = [
  { id: "log-tag", settle: byLogTag },
  { id: "camera-xml", settle: byGamma },
  { id: "telemetry", settle: byProfile },
  { id: "hdr-transfer", settle: byHdrTag },
  { id: "untagged-family", settle: byFamily },
  { id: "rec709-tag", settle: byStandardTag },
];

export function colourTags({ container, colr }: ColourEvidence): ColourTags {
  const framework = transferName(container?.transfer);
  const transfer = framework ?? transferName(colr?.transfer);
  const isHlgToo = transfer !== "hlg" && transferName(container?.alt_transfer) === "hlg";
  return {
    transfer: isHlgToo ? "hlg" : transfer,
    transferFrom: isHlgToo || framework ? "avfoundation" : "colr",
    primaries: primariesName(container?.primaries) ?? primariesName(colr?.primaries),
    matrix: matrixName(container?.matrix) ?? matrixName(colr?.matrix),
  };
}

/** The transfer when it is one of high dynamic range. */
export function hdrTransfer({ transfer }: ColourTags): "hlg" | "pq" | null {
  return transfer === "hlg" || transfer === "pq" ? transfer : null;
}

function byLogTag({ container }: ColourEvidence): Settled | Asked | null {
  const id = container?.log;
  if (!id) return null;
  const from = "avfoundation:LogTransferFunction";
  const known = LOG_IDS.get(id);
  if (!known) return { name: "unknown", from, value: id };
  return { ...known, transfer: "log", from, confidence: "high" };
}

const XML_PRIMARIES: ReadonlyMap<string, PrimariesName> = new Map([
  ["rec709", "bt709"],
  ["rec2020", "bt2020"],
  ["s-gamut", "s-gamut"],
  ["s-gamut3", "s-gamut3"],
  ["s-gamut3-cine", "s-gamut3-cine"],
]);

function byGamma({ xml }: ColourEvidence): Settled | Asked | null {
  const gamma = normalised(xml?.gamma);
  if (!gamma) return null;
  const from = "camera-xml:CaptureGammaEquation";
  const primaries = XML_PRIMARIES.get(normalised(xml?.primaries)) ?? null;
  const mode = modeOfGamma(gamma, primaries);
  if (!mode) return { name: "unknown", from, value: xml?.gamma ?? null };
  return { ...mode, primaries: primaries ?? mode.primaries, from, confidence: "high" };
}

type Mode = Required<Pick<Settled, "name" | "primaries" | "transfer">>;

function modeOfGamma(gamma: string, primaries: PrimariesName | null): Mode | null {
  if (gamma === "s-log3-cine")
    return { name: "s-log3-cine", primaries: "s-gamut3-cine", transfer: "log" };
  if (gamma === "s-log3") {
    const name = primaries === "s-gamut3-cine" ? "s-log3-cine" : "s-log3";
    return { name, primaries: null, transfer: "log" };
  }
  if (gamma === "s-log2") return { name: "s-log2", primaries: "s-gamut", transfer: "log" };
  if (gamma === "s-cinetone") return { name: "s-cinetone", primaries: "bt709", transfer: "bt709" };
  if (gamma.includes("hlg")) return { name: "hlg", primaries: "bt2020", transfer: "hlg" };
  if (gamma.startsWith("rec709")) return { name: "rec709", primaries: "bt709", transfer: "bt709" };
  return null;
}

/** Looks that an action camera applies to a standard picture. */
const STANDARD_PROFILES = new Set(["gopro", "natural", "vibrant"]);

function byProfile({ klv }: ColourEvidence, tags: ColourTags): Settled | null {
  const profile = normalised(klv?.profile);
  const settled = { from: "telemetry:PTCL", confidence: "high" } as const;
  if (/^(?:gp[- ]?)?log$/.test(profile)) return { ...settled, name: "gp-log", transfer: "log" };
  if (profile === "flat") return { ...settled, name: "protune-flat", transfer: "flat" };
  if (profile.includes("hlg")) return { ...settled, name: "hlg", transfer: "hlg" };

  if (hdrTransfer(tags)) return null;
  const standard = { ...settled, name: "rec709", transfer: "bt709" } as const;
  if (STANDARD_PROFILES.has(profile)) return standard;
  return !profile && klv?.protune === false ? { ...standard, from: "telemetry:PRTN" } : null;
}

function byHdrTag(_: ColourEvidence, tags: ColourTags): Settled | null {
  const transfer = hdrTransfer(tags);
  return transfer && { name: transfer, transfer, from: transferSource(tags), confidence: "high" };
}

/** Cameras that tag their log and flat modes as Rec. 709 too. */
const UNTAGGED_FAMILIES: ReadonlyMap<CameraFamily, string> = new Map([
  ["maker-proto", "maker-proto:no-colour-mode"],
  ["telemetry-klv", "telemetry:no-colour-mode"],
  ["camera-xml", "camera-xml:no-gamma"],
]);

function byFamily({ family, klv }: ColourEvidence): Asked | null {
  const from = family && UNTAGGED_FAMILIES.get(family);
  return from ? { name: "unknown", from, value: klv?.profile ?? null } : null;
}

function byStandardTag({ family }: ColourEvidence, tags: ColourTags): Settled | null {
  if (tags.transfer !== "bt709" && tags.transfer !== "srgb") return null;
  const confidence = family === "phone" ? "high" : "medium";
  return { name: "rec709", transfer: "bt709", from: transferSource(tags), confidence };
}

function transferSource({ transferFrom }: ColourTags): string {
  return `${transferFrom}:TransferFunction`;
}

function normalised(text: string | null | undefined): string {
  return (text ?? "").trim().toLowerCase();
}
