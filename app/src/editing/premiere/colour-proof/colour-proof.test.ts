/*
 * Takes sample effects through harvest, fill and roundTrip, and checks which clips checkXml
 * accepts. The effects are small strings built around one awkward path, so the expected spelling
 * of that path can be worked out here and compared.
 */
import { pathToFileURL } from "node:url";
import { expect, test } from "vitest";
import { checkXml, CUBE } from "./check-files.ts";
import { fill, harvest, roundTrip } from "./harvest.ts";

/**
 * The space and "&" make the plain, URL and escaped spellings differ, and "$&" would be expanded
 * if the path were used as a replacement pattern.
 */
const CUBE_PATH = `/Users/ada/My $& edits (1)/${CUBE}`;
const lumetri = (value: string) =>
  `<filter><effect> <name>Lumetri Color</name><parameter><value>${value}</value></parameter></effect></filter>`;
const escaped = (text: string) => text.replace(/&/g, "&amp;");
const percent = CUBE_PATH.split("/").map(encodeURIComponent).join("/");

test.each([
  ["path", escaped(CUBE_PATH)],
  ["url-localhost", `file://localhost${percent}`],
  ["url-std", escaped(pathToFileURL(CUBE_PATH).href)],
])("a LUT's path is found as %s, and another takes its place", (slot, written) => {
  const kept = harvest(lumetri(written), CUBE_PATH, { version: "25.1" });
  if (!kept.ok) throw new Error(kept.why);
  expect(kept.entry).toMatchObject({ slot, version: "25.1", proof: "harvested" });
  // The user's folder must not stay in the effect that is kept.
  expect(kept.entry.filter).not.toContain("ada");
  expect(fill(kept.entry, CUBE_PATH)).toBe(lumetri(written));
  const other = fill(kept.entry, "/b/2.cube") ?? "";
  expect(roundTrip(other, kept.entry, "/b/2.cube")).toMatchObject({
    entry: { proof: "round-trip" },
  });
  // This export still holds the first LUT's path, so it can't prove that the second was kept.
  expect(roundTrip(lumetri(written), kept.entry, "/b/2.cube")).toEqual({
    ok: false,
    why: "dropped-on-import",
  });
});

// The doubled path splits the effect into three parts where harvest wants two. The 70,000 letters
// exceed its limit of 65,536 bytes.
test.each([
  ["no Lumetri Color", "<filter><effect><name>Blur</name></effect></filter>", "no-lumetri"],
  ["the LUT itself", lumetri("AAECAw=="), "lut-inside"],
  ["only its name", lumetri(CUBE), "name-only"],
  ["the path twice", lumetri(escaped(CUBE_PATH + CUBE_PATH)), "name-only"],
  ["a comment", lumetri(`<!-- -->${escaped(CUBE_PATH)}`), "name-only"],
  ["a long effect", lumetri(`${escaped(CUBE_PATH)}${"x".repeat(70_000)}`), "too-large"],
])("an effect with %s is not carried", (_, text, why) => {
  expect(harvest(text, CUBE_PATH, {})).toEqual({ ok: false, why });
});

// At 25 frames, 10 seconds give the 250 expected here.
test.each([
  ["30000/1001", 10, "<timebase>30</timebase><ntsc>TRUE</ntsc>"],
  [25, 10, "<duration>250</duration>"],
  ["48/1", 10, "rate"],
  ["25/0", 10, "no-clip-facts"],
  [25, 2, "no-clip-facts"],
])("a clip at %s frames a second, %s seconds long", (fps, duration_s, result) => {
  const check = checkXml({ file: "/a/b c.mov", width: 64, height: 36, fps, duration_s });
  expect(check.ok ? check.xml : check.why).toContain(result);
});
