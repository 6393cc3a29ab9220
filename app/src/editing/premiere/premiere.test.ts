/*
 * Checks, on strings alone, which features a request asks for and what an exported sequence proves
 * about them. The small builders nest: filter makes the inside of a clip, sequence wraps clips,
 * and xmeml wraps sequences into a whole document. Those documents then go to summarizeXmeml,
 * diffXmeml and xmemlExported, so neither Premiere Pro nor a disk is needed.
 */
import { expect, test } from "vitest";
import { askedOwn, namesOf } from "./features.ts";
import { diffXmeml, summarizeXmeml, xmemlExported } from "./readback/xmeml.ts";

// The ids come back in the order of OWN, not of the words: "auto-reframe it, then enhance the
// speech" gives Enhance Speech first. The curly apostrophe in the first row matches only because
// askedOwn turns it into a straight one.
test.each([
  ["Use Premiere Pro’s own captions", ["premiere.speech-to-text"]],
  ["add captions and subtitles", []],
  [
    "auto-reframe it, then enhance the speech",
    ["premiere.enhance-speech", "premiere.auto-reframe"],
  ],
  ["detect the scene cuts", ["premiere.scene-edit-detection"]],
  ["don't use auto color", []],
  // What is refused is another thing.
  ["don't cut the pauses, auto colour it", ["premiere.auto-color"]],
])("%s", (words, recipes) => {
  expect(askedOwn(words)).toEqual(recipes);
});

test("an isolated voice is asked for once", () => {
  expect(askedOwn("", { isolate: true })).toEqual(["premiere.enhance-speech"]);
  expect(namesOf(askedOwn("enhance speech", { isolate: true }))).toEqual(["Enhance Speech"]);
});

const filter = (name: string, more = "") =>
  `<filter><effect><name>${name}</name>${more}</effect></filter>`;
/** With its length and rate before its name, as Premiere Pro writes them. */
const sequence = (name: string, clips: readonly string[], more = "") =>
  `<sequence id="s"><uuid>1</uuid><duration>50</duration><rate><timebase>25</timebase></rate><name>${name}</name>
<media><video><format/><track>${clips
    .map(
      (inside) =>
        `<clipitem id="c"><name>Trip</name><file id="f"><media><video><track/></video></media></file>${inside}</clipitem>`,
    )
    .join("")}</track></video><audio><track><clipitem/></track></audio></media>${more}</sequence>`;
const xmeml = (...sequences: string[]) =>
  `<?xml version="1.0"?><xmeml version="4">${sequences.join("")}</xmeml>`;

test("the first sequence names itself, and only its own video clips count", () => {
  // Stands inside the third clip, so its own clip makes four: three outer and one nested. The
  // clips of "Other" stay out, because counting stops at the second outermost sequence.
  const nested = sequence("Inside", [""]);
  const text = xmeml(
    `<!-- <sequence> -->`,
    sequence("A &amp;amp; B", [filter("Lumetri Color"), "", nested]),
    sequence("Other", ["", ""]),
  );
  expect(summarizeXmeml(text)).toMatchObject({
    sequence: "A &amp; B",
    clips: 4,
    filters: new Map([["Lumetri Color", 1]]),
  });
  expect(summarizeXmeml("<fcpxml/>")).toBeNull();
});

const MOVED = filter(
  "Basic Motion",
  "<parameterid>scale</parameterid><keyframe><when>0</when></keyframe>",
);
// The two reframe rows differ only in the new name: moved keyframes without a renamed sequence
// prove nothing.
test.each([
  ["lumetri", ["Trip", [""]], ["Trip", [filter("Lumetri Color")]], "verified"],
  ["audio-enhance", ["Trip", [""]], ["Trip", [filter("Lumetri Color")]], "unverified"],
  ["cuts", ["Trip", [""]], ["Trip", ["", ""]], "verified"],
  ["captions", ["Trip", [""]], ["Trip", [""], "<captiontrack/>"], "verified"],
  ["reframe", ["Trip", [""]], ["Trip 9x16", [MOVED]], "verified"],
  ["reframe", ["Trip", [""]], ["Trip", [MOVED]], "unverified"],
  ["sharpen", ["Trip", [""]], ["Trip", [""]], "failed"],
] as [string, Parameters<typeof sequence>, Parameters<typeof sequence>, string][])(
  "%s is judged by the sequence before and after: %#",
  (effect, before, after, verdict) => {
    const answer = diffXmeml(effect, xmeml(sequence(...before)), xmeml(sequence(...after)));
    expect(answer).toMatchObject({ verdict });
  },
);

test("a recording called Captions is no caption", () => {
  const clip = "<name>Captions.mov</name>";
  const [before, after] = [[""], [clip]].map((clips) => xmeml(sequence("Trip", clips)));
  expect(diffXmeml("captions", before, after)).toMatchObject({ verdict: "unverified" });
});

test.each([
  [{}, "verified", null],
  [{ file: "/out/deeper/Trip.xml" }, "unverified", "no-file"],
  [{ mtimeMs: 7000 }, "unverified", "stale"],
  [{ text: "<xmeml>" }, "failed", "not-xmeml"],
])("an export with %j", (changes, verdict, why) => {
  const text = xmeml(sequence("Trip", [""]));
  // Passes as it stands: the file is 1000 ms older than the start, which the slack allows, while
  // the 3000 ms of the stale row are too many.
  const seen = { file: "/out/Trip.xml", dir: "/out", since: 10_000, mtimeMs: 9000, text };
  expect(xmemlExported({ ...seen, ...changes })).toMatchObject({ verdict, why });
});
