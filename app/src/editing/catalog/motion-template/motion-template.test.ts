/*
 * Reads a title from a generated set of Final Cut files and checks its canvas, fonts and control
 * keys, then feeds small handwritten scenes to the parser and the key rules to see what they
 * refuse. Bad markup makes the parser throw, while the file reader turns the same failure into a
 * reason. The uid cases need no file, as only the path is looked at.
 */
import { readFileSync, truncateSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { createFinalCutFiles, USER_TITLE } from "#dev/editors/final-cut-files.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { keyOf, objectsOf, parseMotionTemplate, readMotionTemplate, templateUid } from "./index.ts";

const folder = testFolder();

/**
 * Throws when the read fails, so callers get the successful shape without checking it. The path is
 * returned too, for the test that damages the file.
 */
function read() {
  const { home } = createFinalCutFiles(folder());
  const file = join(home, USER_TITLE);
  const template = readMotionTemplate(file, { home });
  if (!template.ok) throw new Error(template.reason);
  return { home, file, ...template };
}

test("a title tells its canvas, its fonts and the keys of its controls", () => {
  const { uid, kind, name, parsed } = read();
  expect({ uid, kind, name }).toEqual({
    uid: "~/Titles.localized/Ours/Lower/Lower.moti",
    kind: "title",
    name: "Lower",
  });
  expect(parsed.scene).toEqual({ width: 3840, height: 2160, frameRate: 29.97 });
  expect(parsed.fonts).toEqual(["Avenir Next"]);
  // The keys follow the chain of objects. In the second, 9999 is the root, 10011 and 10012 are
  // nodes, container 4 precedes behavior 10013, and 200 is the channel. The behavior rule rests on
  // file references, so the whole key is marked that way.
  expect(parsed.params).toMatchObject([
    { key: "9999/10011/10012/2/100", seen: "stored", channel: { value: 64, default: 48 } },
    { key: "9999/10011/10012/4/10013/200", seen: "file-refs", channel: { default: 20 } },
    { key: "9999/10014/100/10015/2", seen: "stored", channel: { choices: ["Light", "Dark"] } },
    { key: null, why: "the published object is not in the template" },
  ]);
  expect(objectsOf(parsed)[1]).toMatchObject({
    name: "Name & role",
    kind: "Text",
    parent: "10011",
  });
});

test("a key is refused where no rule is known, or the file's own references forbid one", () => {
  const scene = (body: string) => parseMotionTemplate(`<ozml>${body}</ozml>`);
  const why = (body: string, id: string, channel = "1") => keyOf(scene(body), id, channel);
  // Only a layer or a scenenode may stand at the top of the scene.
  expect(why('<filter id="5"/>', "5")).toMatchObject({
    why: "no known key rule for a filter inside the scene",
  });
  const kinds = '<factory id="1"><description>Text</description></factory>';
  // A scenenode inside another has a rule only when it is a Widget in a Rig; the factory makes
  // this one a Text.
  const nested = '<scenenode id="5"><scenenode id="6" factoryID="1"/></scenenode>';
  expect(why(kinds + nested, "6")).toMatchObject({
    why: "no known key rule for a scenenode (Text) inside a scenenode",
  });
  // Both references pass through container 3, one to behavior 7 and one to filter 6. The rule
  // expects filters alone there, so even the filter's own key is refused.
  const mixed =
    '<layer id="5"><filter id="6"/><behavior id="7"/></layer>' +
    "<minChannelRef>./3/7/1</minChannelRef><minChannelRef>./3/6/1</minChannelRef>";
  expect(why(mixed, "6")).toMatchObject({
    why: "this template's own references put a behavior, filter in container 3",
  });
  // The layer's chain passes through no container, so the conflict does not touch it.
  expect(why(mixed, "5")).toMatchObject({ key: "9999/5/1" });
  // In turn: an empty segment, 13 digits where 12 are allowed, a letter, and 17 segments where 16
  // are allowed.
  for (const channel of ["2//100", "1234567890123", "a", Array(17).fill(1).join("/")])
    expect(why(mixed, "5", channel)).toMatchObject({ why: "the channel is not a channel path" });
});

test.each([
  { text: "", message: "no markup" },
  { text: "<a>&nbsp;<font>&nbsp;</font></a>", message: "unknown entity &nbsp;" },
  { text: "<a><b></a>", message: "closes nothing" },
  { text: "<a><!-- ", message: "unclosed markup" },
  { text: "<a>".repeat(600), message: "nests too deeply" },
  { text: `<a b="${"<a ".repeat(50_000)}`, message: "malformed markup" },
  { text: `<a ${"b".repeat(1_000_000)}></b>`, message: "closes nothing" },
])("a text that can't be read fails: $message", ({ text, message }) => {
  expect(() => parseMotionTemplate(text)).toThrow(message);
});

test("a file that was cut short gives a reason", () => {
  const { home, file } = read();
  // The file still opens, but its closing markup is cut, so the failure comes from parsing and not
  // from reading.
  truncateSync(file, readFileSync(file).length - 9);
  expect(readMotionTemplate(file, { home })).toMatchObject({ ok: false });
  // The folder and extension still pass the uid and kind checks, so the missing file is first
  // noticed on disk.
  const missing = readMotionTemplate(`${file}.moti`, { home });
  expect(missing).toEqual({ ok: false, reason: "cannot read the template (ENOENT)" });
});

const APP = "/Applications/Final Cut Pro.app/Contents/PETemplates.localized";
// A uid starts at the folder of the template's kind, with "~" for the user's templates and "..."
// for the app's. Null is expected without such a folder, with ".." in the path, for a relative
// path and for a foreign extension.
test.each([
  [`${APP}/Effects.localized/Blur/Blur.moef`, ".../Effects.localized/Blur/Blur.moef"],
  [
    "/Users/a/Movies/Motion Templates.localized/Titles.localized/T/T.moef",
    "~/Titles.localized/T/T.moef",
  ],
  ["/Users/a/Movies/Motion Templates.localized/T.moti", null],
  [`${APP}/Titles.localized/../T.moti`, null],
  ["Titles.localized/T.moti", null],
  [`${APP}/Titles.localized/T.mov`, null],
])("the uid of %s", (file, uid) => {
  // The home folder is given with a trailing slash, which must not spoil the match.
  expect(templateUid(file, { home: "/Users/a/" })).toBe(uid);
});
