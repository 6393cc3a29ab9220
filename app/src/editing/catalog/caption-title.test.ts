/*
 * Checks the search for a caption title against real files in a test folder. setUp writes a Final
 * Cut app with one Subtitle title, and copies of that title then serve as the looks of a pack in a
 * made-up home folder. The tests add files step by step and ask again after each step, so the
 * order of the lines within a test matters. Refusals are compared by their wording, because
 * callers match on it too.
 */
import { cpSync, mkdirSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect, test } from "vitest";
import { SUBTITLE, writeFinalCutApp } from "#dev/editors/final-cut-app.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { findCaptionTitle } from "./caption-title.ts";
import { BUNDLED_ROOTS, MOTION_RESOURCES, USER_TEMPLATES } from "./final-cut/places.ts";

const folder = testFolder();

function setUp() {
  const appPath = folder("Final Cut Pro.app");
  writeFinalCutApp(appPath);
  const subtitle = join(appPath, MOTION_RESOURCES, SUBTITLE);
  const home = folder("home");
  const titles = join(home, USER_TEMPLATES, "Titles.localized");
  // The copies have the same content, so looks differ by path alone.
  const addLook = (path: string) => {
    mkdirSync(dirname(join(titles, path)), { recursive: true });
    cpSync(subtitle, join(titles, path));
  };
  // Gives the look's name or the reason for a refusal, which lets one list of expectations hold
  // both.
  const pack = (item?: number) => {
    const found = findCaptionTitle({ want: { kind: "pack", item: item ?? null }, home });
    return found.ok ? found.template.name : found.reason;
  };
  return { appPath, subtitle, addLook, pack };
}

test("Final Cut's own title tells which controls can be set, and how sure their keys are", () => {
  const { appPath, subtitle } = setUp();
  const find = (proofs = {}) => {
    const found = findCaptionTitle({ want: { kind: "finalcut" }, appPath, ...proofs });
    if (!found.ok) throw new Error(found.reason);
    return found.template;
  };
  const title = find();
  const animation = "9999/10011/10012/90";
  expect(title).toMatchObject({
    uid: ".../Titles.localized/Captions.localized/Subtitle/Subtitle.moti",
    canvas: { width: 1920, height: 1080 },
    text: { font: "Avenir Next", size: 64 },
    controls: {
      animation: { key: animation, verified: "candidate", choices: ["None", "Pop"], default: 1 },
      position: { verified: "candidate" },
    },
  });
  expect(title.controls).not.toHaveProperty("highlight");

  const { sha256 } = title;
  // Proofs are filed under the hash of the title's content, so the test takes it from the first
  // result.
  const keys = { [animation]: { state: "used" as const, at: "2026-01-05" } };
  // The "other" entry comes first with a different anchor, to show that the hash picks the
  // measurement and not its place in the list.
  const proven = find({
    verified: new Map([[sha256, { uid: null, keys }]]),
    measured: [
      { sha256: "other", anchor: "center" },
      { sha256, anchor: "baseline" },
    ],
  });
  expect(proven.controls).toMatchObject({
    animation: { verified: "used" },
    position: { verified: "candidate", anchor: "baseline" },
  });

  // A second Subtitle below the other bundled root makes the choice unclear, and the search must
  // refuse.
  const twin = join(appPath, MOTION_RESOURCES, BUNDLED_ROOTS[1], "Titles.localized/Subtitle.moti");
  mkdirSync(dirname(twin), { recursive: true });
  cpSync(subtitle, twin);
  expect(findCaptionTitle({ want: { kind: "finalcut" }, appPath })).toMatchObject({
    reason: expect.stringContaining("more than one Subtitle title"),
  });
});

test("the looks of a caption pack are counted as the Finder lists them", () => {
  const { addLook, pack } = setUp();
  // The looks are added in plain text order, where "Look 10" comes before "Look 2". Counting by
  // that order would fail the next line.
  for (const look of ["Look 1", "Look 10", "Look 2"]) addLook(`Bold/${look}/${look}.moti`);
  expect([pack(1), pack(2), pack(3)]).toEqual(["Look 1", "Look 2", "Look 10"]);
});

test("a look of the user's caption pack is found by its number", () => {
  const { addLook, pack } = setUp();
  // A title that lies directly in the titles folder belongs to no pack.
  addLook("Loose.moti");
  expect(pack()).toBe("no caption pack is installed");
  addLook("Bold Captions.localized/One/One.moti");
  expect(pack()).toBe("One");
  // With two looks a number is needed. 5 is a possible number past the end, while 100 is above the
  // highest one accepted and counts as not said.
  addLook("Bold Captions.localized/Two/Two.moti");
  expect([pack(), pack(2), pack(5), pack(100)]).toEqual([
    "which look of your caption pack was not said",
    "Two",
    "your caption pack has 2 looks",
    "which look of your caption pack was not said",
  ]);
  // The broken file is still counted as the second look, since looks are listed by path and the
  // content is read after the choice.
  writeFileSync(
    folder("home", USER_TEMPLATES, "Titles.localized/Bold Captions.localized/Two/Two.moti"),
    "<ozml>",
  );
  expect(pack(2)).toBe("the title file is not a readable template");
  addLook("Other/Three.moti");
  expect(pack(1)).toContain("more than one title pack is installed");
});
