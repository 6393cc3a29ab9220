/*
 * Feeds project texts built in memory to the read-back functions. For a proof, checkFacts turns a
 * written project and an altered copy of it, which plays Final Cut's export, into facts, and
 * compareProof sets the two against each other. The hand readers take a project's text directly
 * and answer with ok: false, or with what they could read and a list of what they held back. No
 * file is opened: the cube paths are plain strings.
 */
import { expect, test } from "vitest";
import { lutValue } from "#dev/editors/final-cut-effects.ts";
import { checkProject, SHAPE, step } from "#dev/test-kit/video/check-project.ts";
import {
  checkCube,
  checkFacts,
  compareProof,
  readHandColourMask,
  readHandCurve,
  readHandCustomLut,
  readHandNoiseReduction,
  readSeenCustomLut,
} from "./index.ts";

const amount = (value: string, key = "5") => `<param name="Amount" key="${key}" value="${value}"/>`;
/**
 * Narrows the result to its readable form, so that a broken fixture fails with its own reason and
 * not at some later expectation.
 */
const facts = (text: string) => {
  const read = checkFacts(text);
  if (!read.ok) throw new Error(read.why);
  return read;
};
const compared = (written: string, exported: string) =>
  compareProof(facts(written), facts(exported));

test("only what Final Cut gave back as written is proven, on every step", () => {
  const written = checkProject([
    step({ name: "Skin even", params: amount("0.5") }),
    step({ name: "Skin smooth", params: amount("4") }),
    step({
      name: "Skin shine",
      ref: "r4",
      params: '<param name="Luma" value="0,0 0.5,0.45 1,1"/>',
      mask: "",
    }),
  ]);
  // The export differs in two harmless ways: 0.5 comes back spelled 0.5000, and Luma gains a key
  // that the written text didn't have. A string pattern replaces the first match only.
  const kept = written.replace('"0.5"', '"0.5000"').replace('name="Luma"', 'name="Luma" key="7/1"');
  const whole = compared(written, kept);
  expect(whole).toMatchObject({ maskKeys: true, held: [], found: ["even", "smooth", "shine"] });
  // The 0.5000 still counts as 0.5, and Luma's key, 7/1, can only have come from the exported
  // side. This is an exact match, so an extra effect or parameter would fail it.
  expect(whole.proven.effects).toEqual({
    "noise-reduction": {
      uid: "HENoiseReduction",
      uidState: "round-trip",
      params: { amount: { name: "Amount", key: "5", state: "round-trip" } },
    },
    "color-curves": {
      uid: "cc-1",
      uidState: "round-trip",
      params: { luma: { name: "Luma", key: "7/1", state: "round-trip" } },
    },
  });

  // Two steps share Amount. The 0.5 of the first still matches while the 4 of the second reads
  // High, and that one mismatch is enough to hold Amount back; the effect's uid stays proven.
  const changed = compared(written, kept.replace('value="4"', 'value="High"'));
  expect(changed.proven.effects["noise-reduction"]).toMatchObject({
    uid: "HENoiseReduction",
    params: {},
  });
  expect(changed.held).toEqual([
    {
      what: "Noise Reduction Amount",
      why: 'Final Cut read the value back as "High", not as written',
      hand: "noise-reduction",
    },
  ]);
  // Taking one shape mask out of the export turns maskKeys false and adds a held entry; the
  // comparison still completes.
  const noMask = compared(written, kept.replace(SHAPE, ""));
  expect(noMask).toMatchObject({ maskKeys: false, held: [{ what: "shape mask keys" }] });
  // Under another uid nothing about the effect can be relied on, so it leaves the proven list
  // altogether, while Color Curves is unaffected.
  const otherId = compared(written, kept.replace('uid="HENoiseReduction"', 'uid="Another"'));
  expect(otherId.held[0]?.why).toContain("as another effect");
  expect(Object.keys(otherId.proven.effects)).toEqual(["color-curves"]);
  // A text that breaks off inside its first tag gives ok: false, not an exception.
  expect(checkFacts("<fcpxml")).toMatchObject({ ok: false });
});

test("what the user added by hand is read from their own export", () => {
  // The ref decides which effect a filter belongs to: in these tests r3 is Noise Reduction, r4 is
  // Color Curves with uid cc-1, and r5 is Custom LUT.
  const filter = (name: string, ref: string, params: string) =>
    `<filter-video name="${name}" ref="${ref}">${params}</filter-video>`;
  // Sharpness stays at 3 whatever the level of Amount, to show that one bad value doesn't spoil
  // its neighbour.
  const noise = (level: string) =>
    checkProject([
      filter(
        "Noise Reduction",
        "r3",
        `${amount(level)}<param name="Sharpness" key="6" value="3"/>`,
      ),
    ]);
  expect(readHandNoiseReduction(noise("4"))).toMatchObject({
    ok: true,
    held: [],
    effect: { params: { amount: { key: "5", state: "used" }, sharpness: { key: "6" } } },
  });
  // High alone carries no number, so Amount is held while Sharpness is still taken.
  expect(readHandNoiseReduction(noise("High"))).toMatchObject({
    held: [{ what: "Noise Reduction Amount" }],
    effect: { params: { sharpness: { state: "used" } } },
  });
  // With no such filter there is nothing to keep, and the whole reading is refused instead of
  // being returned with held entries.
  expect(readHandNoiseReduction(checkProject([]))).toMatchObject({ ok: false });

  const curve = (points: string) =>
    checkProject([filter("Color Curves", "r4", `<param name="Luma" key="7" value="${points}"/>`)]);
  // Only the first text is a curve that is accepted. The one joined by a semicolon and the run of
  // 200,000 digits must each end as one held entry with ok still true; a refused reading would put
  // false in the list instead of a pair.
  const values = ["0,0 0.5,0.45 1,1", "0,0;1,1", "1".repeat(200_000)].map((points) => {
    const read = readHandCurve(curve(points), "color-curves");
    return read.ok && [Object.keys(read.effect.params), read.held.length];
  });
  expect(values).toEqual([
    [["luma"], 0],
    [[], 1],
    [[], 1],
  ]);

  const isolation = (data: string) =>
    `<mask-isolation type="HSL"><data key="9">${data}</data></mask-isolation>`;
  const picked = (data: string) =>
    readHandColourMask(checkProject([step({ name: "Skin smooth", mask: isolation(data) })]));
  // The tab has to come through untouched: mask data is kept exactly as Final Cut wrote it.
  expect(picked("a\tb")).toMatchObject({
    ok: true,
    entry: { type: "HSL", data: "a\tb", dataKey: "9" },
  });
  expect(picked(" ")).toMatchObject({ ok: false });
  // 1,048,577 is 1024 × 1024 + 1 characters, and data of that length is refused, as blank data is.
  expect(picked("a".repeat(1_048_577))).toMatchObject({ ok: false });

  const cube = "/Movies/Final Cut check/Ottervale check.cube";
  const lut = (value: string, ref = "r5") =>
    checkProject([filter("Grade", ref, `<param name="LUT" key="1/2" value="${value}"/>`)]);
  const url = "file:///Movies/Final%20Cut%20check/Ottervale%20check.cube";
  // Decodes to /Luts d'été/Ottervale check.cube: another folder, but the same file name.
  const copy = "file:///Luts%20d%27%C3%A9t%C3%A9/Ottervale%20check.cube";
  // The file name makes the match, not the folder, whether the value is a URL, a URL with bare
  // spaces or a plain path. The filter points to r4 on purpose: the entry takes the uid of
  // whichever effect held the LUT, here cc-1.
  for (const value of [url, url.replaceAll("%20", " "), "/elsewhere/Ottervale check.cube", copy])
    expect(readHandCustomLut(lut(value, "r4"), cube)).toEqual({
      ok: true,
      entry: { uid: "cc-1", key: "1/2", name: "LUT" },
    });
  // Without a chosen file to compare with, a .cube ending in upper or lower case will do, but the
  // effect now counts: the same kind of value under r4 is refused.
  expect(readSeenCustomLut(lut("/Luts/Sea.CUBE"))).toMatchObject({ ok: true });
  expect(readSeenCustomLut(lut("/Luts/Sea.cube", "r4"))).toMatchObject({ ok: false });
  // After two header lines come the colours, red changing first: black, then full red.
  expect(checkCube().split("\n").slice(2, 4)).toEqual([
    "0.000000 0.000000 0.000000",
    "1.000000 0.000000 0.000000",
  ]);
});

test("the check LUT that the user chose is found in Final Cut's own export", () => {
  // The value comes from lutValue, and a second parameter, Input, sits beside it, so the reader
  // has to pick key 3 and not 100/101.
  const filter = `<filter-video ref="r5" name="Custom LUT"><param name="LUT" key="3" value="${lutValue("Ottervale check")}"/><param name="Input" key="100/101" value="0 (Rec. 709)"/></filter-video>`;
  const read = readHandCustomLut(
    checkProject([filter]),
    "/Movies/Final Cut check/Ottervale check.cube",
  );
  expect(read).toMatchObject({ ok: true, entry: { key: "3" } });
});

test.each([
  { effect: "Noise Reduction", names: ["Amount", "Sharpness"], levels: ["High", "Medium"] },
  { effect: "Rauschreduzierung", names: ["Stärke", "Schärfe"], levels: ["Hoch", "Mittel"] },
])("$effect is set to the levels that were asked for", ({ effect, names, levels }) => {
  // Builds values such as "4 (High)" under key 1 and "3 (Medium)" under key 2. The number leads
  // and the word follows the user's language, so an empty held list means that the word didn't
  // count.
  const values = [4, 3].map(
    (level, at) => `<param name="${names[at]}" key="${at + 1}" value="${level} (${levels[at]})"/>`,
  );
  const filter = `<filter-video ref="r3" name="${effect}">${values.join("")}</filter-video>`;
  expect(readHandNoiseReduction(checkProject([filter], effect))).toMatchObject({
    ok: true,
    held: [],
  });
});

test("a Final Cut in another language proves the same effects", () => {
  // Key and value are the same on both sides and only the names differ, so a comparison by name
  // would fail here.
  const smooth = (name: string) =>
    step({ name: "Skin smooth", params: `<param name="${name}" key="1" value="4"/>` });
  const [written, back] = [
    checkFacts(checkProject([smooth("Amount")])),
    checkFacts(checkProject([smooth("数量")], "降噪")),
  ];
  if (!written.ok || !back.ok) throw new Error("unreadable");
  const { held, proven } = compareProof(written, back);
  expect(held).toEqual([]);
  // The parameter is filed under the app's own id, amount, although the export calls it 数量.
  expect(proven.effects["noise-reduction"]?.params["amount"]).toMatchObject({ key: "1" });
});
