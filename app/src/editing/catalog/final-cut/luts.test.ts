/*
 * Checks which input encoding lutInputOf finds in a LUT's name, or that it finds none.
 */
import { expect, test } from "vitest";
import { lutInputOf } from "./luts.ts";

// The look-alike pairs guard the order of the patterns and the cut at "to": "Cine" after the "to"
// or inside "Cinematic" must not give s-log3-cine.
test.each([
  ["AppleLogToRec709-v1.0", "apple-log"],
  ["Apple Log 2 to Rec709", "apple-log-2"],
  ["SLog3SGamut3.CineToLC-709", "s-log3-cine"],
  ["1_SGamut3CineSLog3_To_LC-709", "s-log3-cine"],
  ["SL3SG3Ctos709", "s-log3-cine"],
  ["S-Log3_S-Gamut3 to Cine look", "s-log3"],
  ["SLog3 SGamut3 to Rec709", "s-log3"],
  ["Slog3 Cinematic Teal", "s-log3"],
  ["ALog2_to_Rec709", "apple-log-2"],
  ["DJI Mavic 3 D-Log to Rec.709 V1", "d-log"],
  ["DJI_D-Log M to Rec.709", "d-log-m"],
  ["DLog2Rec709", "d-log"],
  ["HLG to Rec709", "hlg"],
  ["Rec709 warm", null],
  ["Kodak 2383", null],
  ["Customized S-Log2", "s-log2"],
])("the name %s declares %s", (name, encoding) => {
  expect(lutInputOf(name)?.encoding ?? null).toBe(encoding);
});
