/*
 * Hands small pieces of evidence to decideEncoding and compares what comes back: the encoding, the
 * source that settled it, or the question to ask. The first rule in RULES that answers wins, so
 * many rows combine sources that disagree, and the expected source shows which one was reached
 * first. Rows spread two shared sets of container tags and add to them what the case needs. The
 * last test calls the tag look-ups directly.
 */
import { describe, expect, test } from "vitest";

import {
  type ColourEvidence,
  decideEncoding,
  matrixName,
  primariesName,
  transferName,
} from "./index.ts";

const HLG = { transfer: "ITU_R_2100_HLG", primaries: "ITU_R_2020" };
/**
 * On its own this reaches only the last rule, rec709-tag, so evidence that an earlier rule accepts
 * outranks it.
 */
const STANDARD = { transfer: "ITU_R_709_2", primaries: "ITU_R_709_2", matrix: "ITU_R_709_2" };

// With no argument the evidence is an empty object, each rule answers null and the fallback
// "nothing" applies. Without a family the question offers the full list: the 15 ENCODINGS less
// "unknown" make 14.
test("asks about a clip that says nothing", () => {
  expect(decideEncoding()).toEqual({
    name: "unknown",
    primaries: null,
    transfer: null,
    matrix: null,
    bits: null,
    hdr: null,
    from: "none",
    confidence: "none",
    rule: "nothing",
    conflicts: [],
    question: {
      kind: "encoding",
      text: "Which colour mode was this clip filmed in?",
      options: expect.objectContaining({ length: 14 }),
      default: null,
    },
    hint: null,
  });
});

interface Case {
  name: string;
  evidence: ColourEvidence;
  /**
   * The first table holds five values here, joined by spaces; the second holds only the expected
   * `from`.
   */
  expected: string;
}

/** Each answer as "encoding, primaries, transfer, source, confidence". */
test.each<Case>([
  {
    name: "a phone's HLG tag",
    evidence: { family: "phone", container: HLG },
    expected: "hlg bt2020 hlg avfoundation:TransferFunction high",
  },
  {
    name: "a standard picture with an HLG alternative",
    evidence: { container: { ...STANDARD, alt_transfer: "TransferFunction#18" } },
    expected: "hlg bt709 hlg avfoundation:TransferFunction high",
  },
  {
    name: "a phone's log curve",
    evidence: { family: "phone", container: { ...HLG, log: "com.apple.rec2020.apple-log" } },
    expected: "apple-log bt2020 log avfoundation:LogTransferFunction high",
  },
  {
    name: "a log gamma in a narrower gamut",
    evidence: { xml: { gamma: " S-Log3 ", primaries: "S-Gamut3-Cine" }, container: STANDARD },
    expected: "s-log3-cine s-gamut3-cine log camera-xml:CaptureGammaEquation high",
  },
  {
    name: "a log gamma with the container's primaries",
    evidence: { xml: { gamma: "s-log3" }, container: STANDARD },
    expected: "s-log3 bt709 log camera-xml:CaptureGammaEquation high",
  },
  {
    name: "an action camera's log profile",
    evidence: { family: "telemetry-klv", klv: { profile: "GP-Log" }, container: STANDARD },
    expected: "gp-log bt709 log telemetry:PTCL high",
  },
  {
    name: "an action camera's look on an HDR picture",
    evidence: { family: "telemetry-klv", klv: { profile: "GOPRO" }, container: HLG },
    expected: "hlg bt2020 hlg avfoundation:TransferFunction high",
  },
  {
    name: "an action camera with its pro mode off",
    evidence: { family: "telemetry-klv", klv: { protune: false } },
    expected: "rec709 null bt709 telemetry:PRTN high",
  },
  {
    name: "a plain tag of an unknown camera",
    evidence: { container: { transfer: "SMPTE_240M_1995" }, colr: { transfer: 1, primaries: 1 } },
    expected: "rec709 bt709 bt709 colr:TransferFunction medium",
  },
  {
    name: "a phone's sRGB tag",
    evidence: { family: "phone", container: { transfer: "IEC_sRGB" } },
    expected: "rec709 null bt709 avfoundation:TransferFunction high",
  },
])("settles $name", ({ evidence, expected }) => {
  const { name, primaries, transfer, from, confidence } = decideEncoding(evidence);
  // String turns null into "null", whereas join alone would leave an empty gap. A row without
  // primaries therefore reads "rec709 null bt709".
  expect([name, primaries, transfer, from, confidence].map(String).join(" ")).toBe(expected);
});

describe("asks where a Rec. 709 tag proves nothing", () => {
  // A row without `quoted` expects a question that quotes nothing.
  test.each<Case & { quoted?: string }>([
    {
      name: "a camera without a gamma",
      evidence: { family: "camera-xml", container: STANDARD },
      expected: "camera-xml:no-gamma",
    },
    {
      name: "a gamma that no table knows",
      evidence: { family: "camera-xml", xml: { gamma: "s-log9" }, container: STANDARD },
      expected: "camera-xml:CaptureGammaEquation",
      quoted: "s-log9",
    },
    {
      name: "a profile that no table knows, with the pro mode off",
      evidence: { family: "telemetry-klv", klv: { profile: "XYZ", protune: false } },
      expected: "telemetry:no-colour-mode",
      quoted: "XYZ",
    },
    {
      name: "an action camera that may have filmed flat",
      evidence: { family: "telemetry-klv", klv: { protune: true }, container: STANDARD },
      expected: "telemetry:no-colour-mode",
    },
    {
      name: "an unknown log curve",
      evidence: { family: "phone", container: { ...STANDARD, log: "x".repeat(50) } },
      expected: "avfoundation:LogTransferFunction",
      quoted: "x".repeat(40),
    },
  ])("$name", ({ evidence, expected, quoted }) => {
    const { name, from, matrix, question } = decideEncoding(evidence);
    expect({ name, from }).toEqual({ name: "unknown", from: expected });
    // The matrix comes straight from the tags, so it survives even when the encoding stays
    // unknown.
    expect(matrix).toBe(evidence.container ? "bt709" : null);
    // The plain question has no quotation marks, so the match yields undefined, which equals a
    // missing `quoted`. The log curve of 50 characters comes back cut to 40.
    expect(/"(.*)"/.exec(question?.text ?? "")?.[1]).toBe(quoted);
    expect(question?.options).toContain("rec709");
    // Only the maker-proto list and the full list contain d-log. Its absence shows that the
    // options were chosen by the row's family.
    expect(question?.options).not.toContain("d-log");
  });
});

test("reports a colour tag that contradicts the camera, unless the picture is log", () => {
  // The gamma is settled by the camera-xml rule before the HDR tag gets its turn, so the hlg tag
  // can only surface as a conflict.
  const decide = (gamma: string): string[] =>
    decideEncoding({ xml: { gamma }, container: HLG }).conflicts;
  expect(decide("rec709")).toEqual([
    "the file's colour tags say hlg; camera-xml:CaptureGammaEquation says rec709",
  ]);
  // The transfer is "log" here, and conflictsOf accepts an HDR tag beside a log picture.
  expect(decide("s-log3")).toEqual([]);
});

test("takes depth and range from the file", () => {
  const read = (evidence: ColourEvidence): unknown[] => {
    const { bits, hdr } = decideEncoding(evidence);
    return [bits, hdr];
  };
  // A depth of 0 counts as missing, so the outer 10 is taken. The container's false for hdr is
  // kept and does not turn into null.
  expect(read({ container: { ...STANDARD, bits: 0, hdr: false }, bits: 10 })).toEqual([10, false]);
  // Dolby Vision wins over the container's false, and with no depth given anywhere bits is null.
  expect(read({ container: { ...STANDARD, hdr: false }, dolby_vision: true })).toEqual([
    null,
    true,
  ]);
});

test.each([
  {
    name: "a flat pocket camera",
    family: "maker-proto",
    dark: 0.08,
    looks: "flat",
    preset: "d-log-m",
  },
  { name: "another flat camera", family: "camera-xml", dark: 0.08, looks: "flat", preset: null },
  { name: "deep blacks", family: "maker-proto", dark: 0.05, looks: "normal", preset: "rec709" },
] as const)("picture statistics only preselect: $name", ({ family, dark, looks, preset }) => {
  // Flat needs a contrast below 0.65, blacks above 0.05 and a saturation below 0.2. Blacks at 0.08
  // give 0.69 - 0.08 = 0.61, which is flat. Blacks at 0.05 give 0.64, still low enough, but 0.05
  // is not above the limit, so the picture looks normal.
  const stats = { luma_p1: dark, luma_p99: 0.69, sat_mean: 0.1 };
  const { name, hint, question } = decideEncoding({ family, stats });
  // The name stays "unknown" in each row: statistics fill in the question's default and never
  // settle the encoding.
  expect([name, hint?.looks, question?.default]).toEqual(["unknown", looks, preset]);
});

test("names tags by framework name and by code point", () => {
  // Only the digits after "#" count, so "TransferFunction#16" and 16 meet in the same entry. Code
  // point 2 has no entry and gives null.
  expect([transferName("TransferFunction#16"), transferName(16), transferName("#2")]).toEqual([
    "pq",
    "pq",
    null,
  ]);
  expect([primariesName("SMPTE_C"), primariesName(12), matrixName("ITU_R_601_4")]).toEqual([
    "bt601",
    "p3-d65",
    "bt601",
  ]);
});
