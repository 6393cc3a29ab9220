/*
 * Checks the pure readers of written project files: FCPXML facts, XMEML name, rate and length, and
 * probed frame rates. Small inline texts go in, and the tests pin down where a reader gives null,
 * for the whole result or for a single field, instead of a guess.
 */
import { expect, test } from "vitest";
import { projectFacts, rateOf, sequenceExpect, sequenceFacts } from "./project-facts.ts";

/**
 * The name is in single quotes and holds an escaped ampersand, and the library is an encoded URL
 * with a slash at its end, so quoting, references and paths are all decoded in one read.
 */
const project = (inside: string, name = "Talk &amp; tea") => `
  <fcpxml><import-options>
    <option key="library location" value="file:///V/My%20Lib.fcpbundle/"/>
  </import-options><resources><format id="r1" frameDuration="1001/30000s"/></resources>
  <library><event name="Ottervale"><project name='${name}'>${inside}</project></event></library>`;

test("a project file says what it is and where it goes", () => {
  expect(projectFacts(project('<sequence format="r1" duration="0s"/>'))).toEqual({
    project: "Talk & tea",
    projects: 1,
    event: "Ottervale",
    library: "/V/My Lib.fcpbundle",
    frameDuration: { num: 1001, den: 30_000 },
    duration: { num: 0, den: 1 },
  });
});

// Null in the last column means that nothing is read at all. An object lists just the fields that
// become null while the rest is still read.
test.each([
  ["no sequence", project(""), null],
  ["a blank name", project('<sequence format="r1"/>', "  "), null],
  [
    "a format that is not there, and a negative length",
    project('<sequence format="r2" duration="-1s"/>'),
    { frameDuration: null, duration: null },
  ],
  [
    "an event that comes later",
    '<project name="a"><sequence/></project><event name="b"/>',
    { event: null },
  ],
])("with %s", (_, text, facts) => {
  if (facts) expect(projectFacts(text)).toMatchObject(facts);
  else expect(projectFacts(text)).toBeNull();
});

test("a Premiere sequence is read by its own name and rate", () => {
  const rate = "<rate><timebase>30</timebase><ntsc>TRUE</ntsc></rate>";
  const named = `<sequence id="1">\n<name>Talk</name><duration>250</duration>`;
  // The first sequence is passed over because a uuid stands between its tag and its name.
  expect(
    sequenceFacts(`<sequence><uuid>1</uuid><name>No</name></sequence>${named}${rate}`),
  ).toEqual({
    project: "Talk",
    timebase: 30,
    ntsc: true,
  });
  // The rate is looked for in the 4000 characters after the name, and the padding pushes it past
  // them.
  expect(sequenceFacts(named + " ".repeat(4001) + rate)).toBeNull();
});

// Here a uuid before the name is allowed. The last row has ten digits, and at most nine are read.
test.each([
  ["<uuid>1</uuid><name>Talk</name><duration>7500</duration>", { durationFrames: 7500 }],
  // That is a clip's.
  ["<name>Talk</name><media><clipitem><duration>90</duration></clipitem></media>", null],
  ["<name>Talk</name><duration>1234567890</duration>", null],
])("the length of a sequence with %s", (inside, expected) => {
  expect(sequenceExpect(`<sequence id="1">\n${inside}</sequence>`)).toEqual(expected);
});

// Zero parses as a rate but is refused, as a rate must be above zero.
test.each([
  ["30000/1001", { num: 30_000, den: 1001 }],
  [" 25 ", { num: 25, den: 1 }],
  [
    { num: 50, den: 2 },
    { num: 25, den: 1 },
  ],
  [29.97, null],
  ["29.97", null],
  ["1/30s", null],
  [0, null],
])("the rate %j is %j", (fps, rate) => {
  expect(rateOf(fps)).toEqual(rate);
});
