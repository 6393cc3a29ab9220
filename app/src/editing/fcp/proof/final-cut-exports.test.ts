/*
 * Feeds small project files, shaped like Final Cut's exports, to the functions that read a proof
 * back. One template supplies the format, the clip and the effects, and each test puts its own
 * filter inside the clip. The tests cover a LUT chosen by hand, noise reduction levels set by
 * hand, and a comparison of a written project with its export. Translated names must not change
 * the outcome.
 */
import { expect, test } from "vitest";
import { lutValue } from "#dev/editors/final-cut-effects.ts";
import {
  checkFacts,
  compareProof,
  readHandCustomLut,
  readHandNoiseReduction,
} from "./read-back/index.ts";

/**
 * `noise` changes only the effect's shown name. Its uid stays the same, as it would in another
 * language.
 */
const project = (
  inside: string,
  noise = "Noise Reduction",
) => `<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE fcpxml>
<fcpxml version="1.11"><resources>
<format id="r1" frameDuration="1001/30000s" width="1920" height="1080"/>
<asset id="r2" name="Trip" start="0s" duration="300300/30000s" hasVideo="1" format="r1"><media-rep kind="original-media" src="file:///Trip.mov"/></asset>
<effect id="r3" name="${noise}" uid="HENoiseReduction"/>
<effect id="r5" name="Custom LUT" uid="FxPlug:14B39AEF-607D-42DF-98DD-DB3DD345E925"/>
</resources><library><event name="Ottervale Scratch"><project name="Check"><sequence format="r1" duration="60060/30000s"><spine><asset-clip ref="r2" duration="60060/30000s">${inside}</asset-clip></spine></sequence></project></event></library></fcpxml>`;

test("the check LUT that the user chose is found in Final Cut's own export", () => {
  const filter = `<filter-video ref="r5" name="Custom LUT"><param name="LUT" key="3" value="${lutValue("Ottervale check")}"/><param name="Input" key="100/101" value="0 (Rec. 709)"/></filter-video>`;
  const read = readHandCustomLut(project(filter), "/Movies/Final Cut check/Ottervale check.cube");
  expect(read).toMatchObject({ ok: true, entry: { key: "3" } });
});

test.each([
  { effect: "Noise Reduction", names: ["Amount", "Sharpness"], levels: ["High", "Medium"] },
  { effect: "Rauschreduzierung", names: ["Stärke", "Schärfe"], levels: ["Hoch", "Mittel"] },
])("$effect is set to the levels that were asked for", ({ effect, names, levels }) => {
  // The position gives the key and the list gives the level: "Amount" gets key 1 and "4 (High)",
  // "Sharpness" gets key 2 and "3 (Medium)".
  const values = [4, 3].map(
    (level, at) => `<param name="${names[at]}" key="${at + 1}" value="${level} (${levels[at]})"/>`,
  );
  const filter = `<filter-video ref="r3" name="${effect}">${values.join("")}</filter-video>`;
  expect(readHandNoiseReduction(project(filter, effect))).toMatchObject({ ok: true, held: [] });
});

test("a Final Cut in another language proves the same effects", () => {
  const step = (name: string) =>
    `<filter-video-mask><filter-video name="Skin smooth" ref="r3"><param name="${name}" key="1" value="4"/></filter-video><mask-shape><param name="Radius" key="160" value="3"/></mask-shape></filter-video-mask>`;
  // Both sides hold the same keys and values; only the names of the effect and its parameter
  // differ.
  const [written, back] = [
    checkFacts(project(step("Amount"))),
    checkFacts(project(step("数量"), "降噪")),
  ];
  // Also narrows both results to the readable kind, which compareProof is given below.
  if (!written.ok || !back.ok) throw new Error("unreadable");
  const { held, proven } = compareProof(written, back);
  expect(held).toEqual([]);
  // The proven effect is filed under "noise-reduction" and "amount", although the export named
  // neither in English.
  expect(proven.effects["noise-reduction"]?.params["amount"]).toMatchObject({ key: "1" });
});
