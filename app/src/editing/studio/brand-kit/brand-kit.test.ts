/*
 * Follows a brand kit from unchecked input to the account's file. Checking comes first, then what
 * an edit and the page get from a good kit, then changes to one field at a time. The last test
 * saves, damages, replaces and clears the stored file, so its steps depend on their order.
 */
import { mkdirSync, readdirSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import {
  brandKitLayer,
  checkBrandKit,
  createBrandKitStore,
  kitView,
  setKitField,
} from "./index.ts";

const folder = testFolder();
/**
 * The tests don't create this picture. A logo is accepted here by its path alone.
 */
const file = "/Users/ada/Brand/Logo.png";
/**
 * Holds one colour twice in different case and a level of null, so that later tests can show the
 * one merged and the other left out.
 */
const kit = {
  logo: { file },
  colours: ["#aa0011", "#AA0011", "#00ff00"],
  captionLook: { style: "neon", overrides: { position: "top", sizePct: 6 } },
  defaults: { aspect: "9:16", level: null },
};

test.each([
  { given: [], error: "a brand kit is an object" },
  { given: { version: 2 }, error: "brand kit version 2 is not 1" },
  { given: { logo: { file: "Logo.png" } }, error: "logo.file must be the full path of a picture" },
  { given: { logo: { file: "/a.mov" } }, error: "logo.file must be the full path of a picture" },
  {
    given: { logo: { file, corner: "x", size: "x" } },
    error: /^logo.corner must be one of top-left/,
  },
  { given: { logo: { file, opacity: 0.1 } }, error: "logo.opacity must be from 0.2 to 1" },
  { given: { fonts: { title: "../Arial" } }, error: "fonts.title must be a font's name" },
  { given: { colours: null }, error: "colours must be a list" },
  { given: { colours: Array(8).fill("#aa0011") }, error: "at most 6 colours" },
  { given: { colours: ["aa0011"] }, error: "not a colour: aa0011" },
  { given: { intro: { file: "/a.pdf" } }, error: /^intro.file must be/ },
  {
    given: { defaults: { aspect: "3:2" } },
    error: "defaults.aspect is not a choice an edit takes",
  },
  {
    given: { captionLook: { style: "neon", overrides: { sizePct: 13 } } },
    error: "captionLook.overrides.sizePct must be from 2 to 12",
  },
])("$error", ({ given, error }) => {
  // Plain strings must match in full; the patterns are for messages that go on with a list of
  // choices. The list of one also proves that a single mistake gives a single error. Eight equal
  // colours count as eight, so the limit applies before repeats are merged.
  const expected = typeof error === "string" ? error : expect.stringMatching(error);
  expect(checkBrandKit(given)).toMatchObject({ ok: false, errors: [expected] });
});

test("a bad value costs only its own field", () => {
  // The opacity is rounded to two places, 0.456 to 0.46, and the logo's corner and size are filled
  // in. An outro that is no object becomes null and leaves the rest standing.
  const { kit: good } = checkBrandKit({ ...kit, logo: { file, opacity: 0.456 }, outro: 7 });
  expect(good).toMatchObject({
    logo: { file, corner: "top-right", size: "small", opacity: 0.46 },
    outro: null,
    colours: ["#AA0011", "#00FF00"],
  });
});

test("an edit takes the kit's look and first choices, the page no folder", () => {
  const { kit: good } = checkBrandKit(kit);
  // The caption size and the null level are not passed on to an edit.
  expect(brandKitLayer(good)).toEqual({
    captions: { look: "neon", position: "top" },
    shape: { aspect: "9:16" },
  });
  // With a field named, the layer holds that one choice and leaves out the captions.
  expect(brandKitLayer(good, "defaults.aspect")).toEqual({ shape: { aspect: "9:16" } });
  expect(kitView(good)).toMatchObject({ logo: { name: "Logo.png" }, captionLook: { sizePct: 6 } });
  // Searches the whole text, so a folder that slips into any field of the view is caught.
  expect(JSON.stringify(kitView(good))).not.toContain("/Users");
});

test.each([
  { path: "logo.file", value: "/etc/passwd.png", why: "bad-field" },
  { path: "defaults.level", value: "deafening", why: "bad-value" },
  { path: "logo.size", value: "large", why: "no-logo" },
  { path: "captionLook.position", value: "top", why: "no-look" },
])("setting $path to $value on an empty kit is $why", ({ path, value, why }) => {
  // A full path with a picture's ending is still a bad field: the logo's file can't be set this
  // way. Size and position need a logo or a look to belong to.
  expect(setKitField({}, path, value)).toEqual({ ok: false, why });
});

test.each([
  {
    path: "colours",
    value: "#abcdef, #ABCDEF, #000000",
    kept: { colours: ["#ABCDEF", "#000000"] },
  },
  { path: "colours", value: null, kept: { colours: [] } },
  { path: "captionLook.style", value: null, kept: { captionLook: null } },
  {
    path: "captionLook.style",
    value: "boxed",
    kept: { captionLook: { style: "boxed", overrides: { position: "top", sizePct: 6 } } },
  },
  {
    path: "captionLook.position",
    value: null,
    kept: { captionLook: { style: "neon", overrides: { sizePct: 6 } } },
  },
  { path: "logo.corner", value: "bottom-left", kept: { logo: { file, corner: "bottom-left" } } },
])("sets $path to $value", ({ path, value, kept }) => {
  // A new style keeps the overrides of the old one, while a style of null drops the look as a
  // whole. Colours arrive as one text with commas and come out in capitals, each once.
  expect(setKitField(kit, path, value)).toMatchObject({ ok: true, kit: kept });
});

test("the kit is kept with the account, and a damaged file is set aside, not lost", () => {
  const store = createBrandKitStore({ accountDir: () => folder(), now: () => 5 });
  expect(store.read()).toMatchObject({ found: false, kit: { logo: null } });
  // Unlike checkBrandKit, which keeps the good fields, the store refuses a kit with a bad value.
  expect(store.write({ ...kit, colours: [1] })).toMatchObject({ why: "bad-kit" });
  expect(store.write(kit).ok).toBe(true);
  expect(store.read()).toMatchObject({ found: true, kit: { defaults: { aspect: "9:16" } } });
  mkdirSync(folder("edit-studio"), { recursive: true });
  writeFileSync(folder("edit-studio", "brand-kit.json"), "half a k");
  // A damaged file still counts as found, which tells it apart from an account without a kit.
  expect(store.read()).toMatchObject({ found: true, problem: "the saved brand kit is damaged" });
  // Saving moves the damaged file aside first; the 5 in its new name is the clock's value.
  expect(store.write({}).ok).toBe(true);
  expect(readdirSync(folder("edit-studio")).toSorted()).toEqual([
    "brand-kit.json",
    "brand-kit.json.corrupt-5",
  ]);
  // The list is evaluated from left to right, so the read sees the folder after the kit was
  // cleared.
  expect([store.clear(), store.read().found]).toEqual([{ ok: true }, false]);
});
