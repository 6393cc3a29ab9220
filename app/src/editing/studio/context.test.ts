/*
 * Builds the page's context from a made-up platform and small fake readers, and checks what
 * reaches the page. Each test passes a seed and replaces only the readers it is about; the rest
 * are absent, so their capabilities must be missing from the result. The tests cover the cleaning
 * of the seed, the choice of editors, which readers are asked at all, and how a failed answer
 * differs from an empty one.
 */
import { expect, test, vi } from "vitest";
import { type ContextDeps, createStudioContext, type TitleAnswer } from "./context.ts";

const platform = {
  video: {
    outsideEditors: () => ["finalcut", "resolve", "premiere"] as const,
    fontStandIns: () => new Map([["Futura", "Urbanist"]]),
  },
};
/**
 * The extra deps are spread last, so a test can replace a reader or the whole platform.
 */
const build = (seed: object, deps: Partial<ContextDeps> = {}) =>
  createStudioContext({ platform, rulings: { native: "yes", resolve: "pending" }, ...deps }).build(
    seed,
  );
const refused = (reason: string): TitleAnswer => ({ ok: false, reason });
const broken = () => Promise.reject(new Error("can't be read"));

test("the page gets the recording's name and what its size allows, never its folder", async () => {
  // The width is text on purpose and must come out as the number 1920. The editor "avid" below is
  // unknown and must fall back to Final Cut.
  const source = { width: "1920", height: 1080, duration_s: 60, fps: "25" };
  const context = await build({ file: "/Users/ada/Movies/Boat.mov", source, editor: "avid" });
  expect(context).toMatchObject({
    editor: "finalcut",
    editors: ["finalcut", "resolve", "premiere"],
    file: { name: "Boat.mov" },
    fontStandIns: { Futura: "Urbanist" },
    source: { width: 1920 },
    skin: "turquoise",
    caps: { zoomRooms: { "9:16": { cap: 2.13 } }, faceAnchorProven: false },
  });
  // Searches the whole context as text, so a folder that slips out through any field fails the
  // test.
  expect(JSON.stringify(context)).not.toContain("/Users");
  // A height of 0 isn't a size: it becomes null, and no zoom rooms can be worked out. Without a
  // file, the name is the general one.
  const unsized = await build({ source: { ...source, height: 0 } });
  expect(unsized).toMatchObject({ file: { name: "Your recording" }, source: { height: null } });
  expect(unsized.caps).not.toHaveProperty("zoomRooms");
});

test.each([
  { name: "the seed says so", seed: { editorOnly: true }, outside: ["finalcut"] as const },
  { name: "this system has no other", seed: {}, outside: [] },
])("offers no editor when $name", async ({ seed, outside }) => {
  const video = { ...platform.video, outsideEditors: () => outside };
  expect(await build(seed, { platform: { video } })).toMatchObject({
    editors: [],
    editorOnly: true,
  });
});

test("a Premiere Pro edit asks no reader of Final Cut's", async () => {
  // The spies return nothing, since only whether they are called matters.
  const readers = { zoomTemplate: vi.fn(), colourHarvest: vi.fn(), voiceTools: vi.fn() };
  const { caps } = await build({ editor: "premiere" }, { ...readers, lumetri: () => true });
  expect(caps).toMatchObject({ lumetri: true });
  for (const reader of Object.values(readers)) expect(reader).not.toHaveBeenCalled();
});

const titles: Partial<ContextDeps> = {
  // The refusal holds the words "not in this version", which is what turns it into "missing"
  // rather than no answer.
  captionTitle: ({ want }) =>
    want.kind === "pack"
      ? { ok: true, template: {} }
      : refused("Final Cut's Subtitle title is not in this version"),
};
/**
 * "used" marks the title's animation as seen in a project, so the subtitle becomes "seen".
 */
const seen = { controls: { animation: { verified: "used" } } };
test.each([
  { name: "an unknown harvest", deps: { colourHarvest: broken }, caps: {} },
  { name: "no harvest", deps: { colourHarvest: () => null }, caps: { lutKeys: false } },
  {
    name: "a harvest",
    deps: { colourHarvest: () => ({ custom_lut: {} }) },
    caps: { lutKeys: true },
  },
  { name: "a failed reader", deps: { voiceTools: broken, fonts: broken }, caps: {} },
  {
    name: "a zoom title",
    deps: { zoomTemplate: () => ({ name: ` ${"x".repeat(80)} ` }) },
    caps: { zoomTitle: { name: "x".repeat(60), proven: false } },
  },
  {
    name: "caption titles",
    deps: titles,
    caps: { captionTitle: { subtitle: "missing", pack: "found" } },
  },
  {
    name: "a caption title that was used",
    deps: { captionTitle: () => ({ ok: true, template: seen }) },
    caps: { captionTitle: { subtitle: "seen", pack: "found" } },
  },
] satisfies { name: string; deps: Partial<ContextDeps>; caps: object }[])(
  "tells of $name",
  async ({ deps, caps }) => {
    // The app path is needed: without it, the reader isn't asked for Final Cut's own title and
    // "subtitle" would be absent.
    const context = await build({ finalCut: { appPath: "/Applications/Final Cut Pro.app" } }, deps);
    // These three are in the result each time. Taking them out lets toEqual compare the rest
    // exactly, so a capability that shouldn't be there fails too.
    const {
      faceAnchorProven: _a,
      nativeRuling: _b,
      resolveRuling: _c,
      ...read
    } = context.caps ?? {};
    expect(read).toEqual(caps);
  },
);
