/*
 * Tests the harvest from XML text to the proven Custom LUT effect. Small FCPXML texts go through
 * parseXml and indexOf, and their indexes then feed the kit, twinOf and compareHarvest. Most
 * comparisons take one probe text and a copy with a single replacement, so a lost key can be
 * traced to that change. The catalog and Custom LUT tests start from handwritten marks and records
 * instead.
 */
import { describe, expect, test } from "vitest";

import {
  applyHarvest,
  compareHarvest,
  customLutHarvest,
  HARVEST_KEYS,
  harvestKit,
  indexOf,
  parseXml,
  twinOf,
} from "./index.ts";

describe("parseXml", () => {
  // The input begins with a byte order mark and declares an entity `e`, which must stay in the
  // text as "&e;".
  test("reads a tree, and expands no entity", () => {
    const root = parseXml(`\uFEFF<?xml version="1.0"?>
      <!DOCTYPE a [ <!ENTITY e "x"> <!ELEMENT a ANY> ]>
      <a constructor="1" n:b = 'S&amp;Co &quot;'>one &e;<!-- <c> --><b/>&#x41;&#X41;&#0;&#x110000;<![CDATA[<&amp;]]></a >
      <!-- end -->`);
    expect([...root.attrs]).toEqual([
      ["constructor", "1"],
      ["n:b", 'S&Co "'],
    ]);
    // A capital X makes no character reference, so "&#X41;" stays as written. Code 0 and a code
    // above 0x10FFFF become U+FFFD, and CDATA keeps its "&amp;" undecoded.
    expect(root.text).toBe("one &e;A&#X41;\uFFFD\uFFFD<&amp;");
    expect(root.children).toEqual([{ name: "b", attrs: new Map(), children: [], text: "" }]);
  });

  // toThrow looks for the message as a part of the error's text. The number after "at" is an
  // offset: in "<a/>x" the stray x is at 4.
  test.each([
    ["", "no root element (at 0)"],
    ["<a/>x", "text outside the root (at 4)"],
    ["<a><!-- </a>", "unclosed comment"],
    ["<a><![CDATA[</a>", "bad CDATA"],
    ["<![CDATA[x]]><a/>", "bad CDATA"],
    ["<?xml <a/>", "unclosed section"],
    ["<!doctype a [ > <a/>", "unclosed document type"],
    ["<a></a", "unclosed end tag"],
    ["<a></b></a>", "</b> closes nothing open (at 3)"],
    ["< a/>", "bad tag"],
    [`<${"a".repeat(200)}/>`, "bad tag"],
    ["<a b=1/>", "bad attribute in <a>"],
    ['<a b="1/>', "bad attribute in <a>"],
    ['<a b="1" b="2"/>', "<a> repeats b"],
    ["<a/><b/>", "two roots"],
    ["<a><b></b>", "<a> is not closed"],
    ["<a>".repeat(257), "nested too deep"],
    [`<a>${"<b/>".repeat(400_000)}</a>`, "too many elements"],
  ])("refuses %.40s", (text, message) => {
    expect(() => parseXml(text)).toThrow(message);
  });

  // 256 levels pass, and the table above refuses 257.
  test("reads as deep as its cap", () => {
    expect(parseXml("<a>".repeat(256) + "</a>".repeat(256)).name).toBe("a");
  });
});

/**
 * Holds cases that must yield nothing: a parameter nested in another, a parameter without a key,
 * and a clip whose ref r9 names no asset.
 */
const EXPORT = `<fcpxml version="1.13"><resources>
  <format id="r1" frameDuration="1001/240000s"/>
  <asset id="r2" uid="U1" format="r1" customLUTOverride="Vendor 7">
    <media-rep kind="original-media" src="file:///clips/a.mov"/>
    <metadata><md key="com.vendor.scene" value="4"/><md key="com.vendor.note"> late </md></metadata>
  </asset>
  <effect id="r3" uid="FxPlug:1"/>
</resources><spine>
  <asset-clip ref="r2"><filter-video ref="r3">
    <param name="LUT" key="9999/1"><param key="inner"/></param><param name="Mix"/>
  </filter-video></asset-clip>
  <asset-clip ref="r9"/>
</spine></fcpxml>`;

test("an export shows its LUTs, metadata keys and effect keys", () => {
  const index = indexOf(EXPORT);
  expect(index.clips.map(({ asset }) => asset?.fd ?? null)).toEqual(["1001/240000s", null]);
  // This element has no value attribute, so its trimmed text counts.
  expect(index.assets[0]?.md.get("com.vendor.note")).toBe("late");
  const kit = harvestKit();
  kit.observe(index);
  // "inner" is missing because effectParameters reads direct parameters, and "Mix" because it has
  // no key.
  expect(kit.observed).toEqual({
    luts: new Set(["Vendor 7"]),
    mdKeys: new Set(["com.vendor.scene", "com.vendor.note"]),
    effectKeys: new Set(["FxPlug:1#9999/1"]),
  });
  expect(() => indexOf("<xmeml/>")).toThrow("not an FCPXML file");
});

test("finds a written asset again by its uid, else by its file", () => {
  const [written] = indexOf(EXPORT).assets;
  const twinIn = (text: string): string | undefined =>
    written && twinOf(written, indexOf(text))?.id;
  // First the id and the file change and the uid still matches. Then the uid changes and the file
  // matches. With both changed, the equal id r2 isn't enough.
  expect(twinIn(EXPORT.replaceAll("r2", "r7").replace("a.mov", "b.mov"))).toBe("r7");
  expect(twinIn(EXPORT.replaceAll("r2", "r7").replace("U1", "U2"))).toBe("r7");
  expect(twinIn(EXPORT.replace("a.mov", "b.mov").replace("U1", "U2"))).toBeUndefined();
});

/**
 * Gives at least one trait for each entry of HARVEST_KEYS. The asset has no media-rep and so no
 * file, which leaves the uid as the one way to find its twin. The 1/240s format is what makes the
 * time map count.
 */
const PROBE = `<fcpxml version="1.13"><resources>
  <format id="r1" frameDuration="1/240s"/><effect id="r3" uid="FxPlug:1"/>
  <asset id="r2" uid="U1" format="r1" customLUTOverride="Vendor 7">
    <metadata><md key="com.vendor.scene" value="4"/></metadata>
  </asset>
  <media id="r4"><multicam><mc-angle name="A"/><mc-angle name="B"/></multicam></media>
</resources><library><event>
  <asset-clip ref="r2"><timeMap><timept time="0s" value="0s"/><timept time="10s" value="2400/240s"/></timeMap>
    <conform-rate srcFrameRate="120"/><keyword value="ocean, boat"/><rating value="favorite"/>
    <filter-video ref="r3"><param key="9/1" value="a.cube"/></filter-video></asset-clip>
  <audition><asset-clip ref="r2"/><asset-clip ref="r2"/></audition><mc-clip ref="r4"/>
  <keyword-collection name="ocean"/>
  <smart-collection name="Best" match="all"><match-ratings value="favorites"/></smart-collection>
</event></library></fcpxml>`;
/**
 * The three names that take a value are spelled out with the probe's own values. The pattern picks
 * the rest, which are complete keys already.
 */
const ALL_KEYS = [
  "lut-override:Vendor 7",
  "md-key:com.vendor.scene",
  "effect-key:FxPlug:1#9/1",
  ...Object.values(HARVEST_KEYS).filter((key) => /^(?:time-map|conform|round-trip)/.test(key)),
].toSorted();

// Each row replaces a text throughout the read-back. 2400/240 s is 10 s, so that row loses
// nothing, while 1200/240 s is 5 s and changes the speed.
test.each([
  { name: "other ids and the same times", change: ["r2", "r9"], lost: [] },
  { name: "a time written otherwise", change: ["2400/240s", "10s"], lost: [] },
  { name: "no LUT", change: ['customLUTOverride="Vendor 7"', ""], lost: ["lut-override:Vendor 7"] },
  { name: "one keyword fewer", change: ["ocean, boat", "ocean"], lost: ["round-trip:keyword"] },
  { name: "another speed", change: ["2400/240s", "1200/240s"], lost: ["time-map:240"] },
  { name: "an angle fewer", change: ['<mc-angle name="B"/>', ""], lost: ["round-trip:mc-clip"] },
  { name: "an emptied effect", change: ["a.cube", ""], lost: ["effect-key:FxPlug:1#9/1"] },
])("a probe that comes back with $name", ({ change: [from = "", to = ""], lost }) => {
  const marks = compareHarvest(indexOf(PROBE), indexOf(PROBE.replaceAll(from, to)));
  // A lost key still gets its mark, so the set of keys is the same in each row.
  expect(marks.map(({ key }) => key).toSorted()).toEqual(ALL_KEYS);
  expect(marks.filter(({ status }) => status !== "round-trip").map(({ key }) => key)).toEqual(lost);
});

test("an export proves nothing of a recording that it lacks, or of a rate that its version lacks", () => {
  // Neither file names a source, so another uid leaves no pair and no marks.
  const elsewhere = PROBE.replace("U1", "U2");
  expect(compareHarvest(indexOf(PROBE), indexOf(elsewhere))).toEqual([]);
  // 1.9 sorts before 1.13, so the conform rate drops out of the marks without counting as lost.
  const older = indexOf(PROBE.replace("1.13", "1.9"));
  const keys = compareHarvest(indexOf(PROBE), older).map(({ key }) => key);
  expect(keys).toHaveLength(ALL_KEYS.length - 1);
  expect(keys).not.toContain(HARVEST_KEYS.conform120);
});

test("the latest harvest decides, and keeps the earlier evidence", () => {
  const at = "2026-05-04T10:00:00.000Z";
  const mark = { key: "md-key:a", status: "round-trip", evidence: "kept" };
  const proven = applyHarvest(null, [mark], { at });
  const entry = { status: "round-trip", evidence: "kept", harvested_at: at };
  expect(proven).toEqual({ entries: { "md-key:a": entry } });
  // The mismatch is merged over the earlier entry: the status falls to candidate, while the old
  // evidence and its time remain beside last_mismatch.
  const changed = applyHarvest(proven, [{ ...mark, status: "mismatch", evidence: "gone" }]);
  expect(changed.entries["md-key:a"]).toEqual({
    ...entry,
    status: "candidate",
    last_mismatch: "gone",
  });
  // The first catalog must not be altered by the second call.
  expect(proven.entries["md-key:a"]).toEqual(entry);
});

// In the third row the candidate entry outweighs the user's export, which shows the same key. In
// the last the space fails the key pattern, so the observed use is never consulted.
test.each([
  { name: "a proven key", status: "round-trip", observed: [], state: "round-trip" },
  { name: "a key that the user's export uses", observed: ["FxPlug:1#9/1"], state: "used" },
  { name: "a key that changed", status: "candidate", observed: ["FxPlug:1#9/1"], state: undefined },
  { name: "a key with a space", key: "9 1", observed: ["FxPlug:1#9 1"], state: undefined },
])("the Custom LUT effect by $name", ({ status, key = "9/1", observed, state }) => {
  const record = {
    custom_lut: { uid: "FxPlug:1", key, name: " \n" },
    entries: status ? { "effect-key:FxPlug:1#9/1": { status } } : {},
    observed: { effectKeys: observed },
  };
  const lut = customLutHarvest(record)?.custom_lut;
  expect([lut?.uidState, lut?.params.lut.state]).toEqual([state, state]);
  // The name " \n" is blank once cleaned and falls back to "LUT". Without a proof there is no
  // effect, and both sides are undefined.
  expect(lut?.params.lut.name).toBe(state && "LUT");
});
