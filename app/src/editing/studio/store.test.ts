/*
 * Checks how the store keeps presets and each editor's default in JSON files under the account's
 * folder, and how withPreset lays a preset over an edit. Some tests write those files by hand, to
 * stand for damaged contents or contents that the store would not write itself. The shared store
 * asks for its folder through accountDir, so a test can change the account after the store was
 * made.
 */
import { mkdirSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { beforeEach, expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { applyLayers, defaultSpec, setField } from "#main/jobs/edit-spec/index.ts";
import { withPreset } from "./presets.ts";
import { createStudioStore } from "./store.ts";

const folder = testFolder();
/**
 * Rises by 1 at each reading, so no two readings give the same time.
 */
let time = 1000;
let account: string | null;
const store = createStudioStore({ accountDir: () => account, now: () => (time += 1) });
const file = (name: string) => folder("edit-studio", name);
const seconds = { outputs: { clips: { range: { fromS: 5, toS: 50 } } } };
const spec = applyLayers(seconds, { captions: { look: "neon" } });

beforeEach(() => {
  // Puts the account back after a test that pointed it at a file or at null. The folder is made
  // beforehand because some tests write into it before the store has saved anything.
  account = folder();
  mkdirSync(folder("edit-studio"), { recursive: true });
});

test("a built-in preset replaces every choice that the user did not set", () => {
  const edit = setField({ ...spec, editor: "resolve", language: "de" }, "captions.look", "neon");
  // Fillers is changed by a plain spread and not by setField, so it doesn't count as the user's
  // choice and the preset turns it on again. The look went through setField and stays neon.
  const laid = withPreset({ ...edit, cut: { ...edit.cut, fillers: false } }, "shorts-reels");
  expect(laid).toMatchObject({
    preset: "shorts-reels",
    editor: "resolve",
    language: "de",
    shape: { aspect: "9:16" },
    captions: { look: "neon" },
    cut: { clarity: "medium", fillers: true },
    outputs: { clips: { range: null } },
  });
  expect(() => withPreset(edit, "mine-000000000000")).toThrow("no preset mine-000000000000");
});

test("a preset can have a Hindi name", () => {
  expect(store.savePreset("मेरी यात्रा", spec)).toMatchObject({ ok: true });
});

test("a saved preset brings no seconds of its recording, and its name is free of case", () => {
  const saved = store.savePreset("  My   look ", spec);
  store.savePreset("Second", spec);
  // With outer spaces cut, inner ones joined and case ignored, both names are the same. This save
  // therefore replaces the first preset and takes over the new spelling.
  expect(store.savePreset("MY LOOK", spec)).toEqual(saved);
  expect(store.presets().map(({ name }) => name)).toEqual(["MY LOOK", "Second"]);
  const [preset] = store.presets();
  // Goes round savePreset, so its range from 5 to 50 is still there and withPreset has to drop it
  // as well.
  const fromFile = { ...preset, spec, id: preset?.id ?? "", name: "" }; // as an older build wrote it
  const laid = withPreset(defaultSpec(), fromFile.id, [fromFile]);
  expect(laid).toMatchObject({ preset: null, captions: { look: "neon" } });
  expect([preset?.spec.outputs.clips.range, laid.outputs.clips.range]).toEqual([null, null]);
  expect(store.deletePreset(fromFile.id)).toEqual({ ok: true });
  expect(store.deletePreset(fromFile.id)).toEqual({ ok: false, why: "no-preset" });
});

test.each([
  { name: "  ", why: "bad-name" },
  { name: "x".repeat(41), why: "bad-name" },
  { name: "Fine", given: { v: 9 }, why: "bad-spec" },
])("refuses the preset “$name” as $why", ({ name, given = spec, why }) => {
  // The first two cases use the good spec and fail by name alone, while the third has a good name
  // and fails by its spec.
  expect(store.savePreset(name, given)).toEqual({ ok: false, why });
});

test("keeps twenty presets", () => {
  for (let n = 1; n <= 20; n++) store.savePreset(`Preset ${n}`, spec);
  expect(store.savePreset("One more", spec)).toEqual({ ok: false, why: "full" });
  // A name already kept, compared without case, needs no new place, so it can be saved even when
  // the list is full.
  expect(store.savePreset("preset 3", spec).ok).toBe(true);
});

test("each editor has its own default, and one that no longer checks goes", () => {
  // The spec under premiere names finalcut as its editor, so it reads as null and the next save
  // drops it. The one under finalcut agrees with its key and outlives that save.
  const wrong = {
    premiere: { ...spec, editor: "finalcut" },
    finalcut: { ...spec, preset: "podcast" },
  };
  writeFileSync(file("default.json"), JSON.stringify({ v: 1, byEditor: wrong }));
  expect(store.defaultFor("premiere")).toBeNull();
  expect(store.saveDefault({ ...spec, editor: "resolve", preset: "podcast" })).toEqual({
    ok: true,
  });
  // A default keeps the choices but not the preset they came from, so podcast has become null.
  expect(store.defaultFor("resolve")).toMatchObject({ preset: null, captions: { look: "neon" } });
  const { byEditor } = JSON.parse(readFileSync(file("default.json"), "utf8"));
  expect(Object.keys(byEditor)).toEqual(["finalcut", "resolve"]);
});

test("music whose level was never chosen stays as loud as before the usual level changed", () => {
  const quiet = applyLayers(spec, { sound: { music: { gainDb: -18 } } });
  // Names levelOf before it is declared, which works because levels is first called after both are
  // set.
  const levels = () => [store.presets()[0]?.spec, store.defaultFor("finalcut")].map(levelOf);
  const levelOf = (it: typeof spec | null | undefined) => it?.sound.music.gainDb;
  const old = { id: "mine-0123456789ab", name: "Old", spec: quiet, updatedAt: 1 };
  // Written by hand, a level of -18 counts as never chosen and reads as the usual one. The same
  // spec saved through the store below keeps its -18.
  writeFileSync(file("presets.json"), JSON.stringify({ v: 1, presets: [old] }));
  writeFileSync(file("default.json"), JSON.stringify({ v: 1, byEditor: { finalcut: quiet } }));
  expect(levels()).toEqual([levelOf(defaultSpec()), levelOf(defaultSpec())]);

  store.savePreset("Chosen since", quiet);
  store.saveDefault(quiet);
  expect(levels()).toEqual([-18, -18]);
});

test("a damaged file is set aside before the next save", () => {
  writeFileSync(file("presets.json"), "{half");
  expect(store.presets()).toEqual([]);
  expect(store.savePreset("New", spec).ok).toBe(true);
  // The save succeeds, yet the damaged bytes are still there under another name and not
  // overwritten.
  const aside = readdirSync(folder("edit-studio")).find((name) => name.includes(".corrupt-"));
  expect(readFileSync(file(aside ?? ""), "utf8")).toBe("{half");
});

test("what can't be read now is not saved over", () => {
  account = folder("taken");
  // Nothing can be read or made below a plain file. The store must tell this from having no
  // presets yet, and refuse the save.
  writeFileSync(folder("taken"), "a file where the account's folder should be");
  expect(store.savePreset("New", spec)).toEqual({ ok: false, why: "unwritable" });
  account = null;
  expect(store.savePreset("New", spec)).toEqual({ ok: false, why: "no-account" });
  expect([store.presets(), store.defaultFor("finalcut")]).toEqual([[], null]);
});

test("a file that could be read again just before the save keeps what it holds", () => {
  store.savePreset("Old", spec);
  store.saveDefault({ ...spec, editor: "resolve" });
  /** The first look at the folder fails, and the next ones work. */
  const save = (step: (it: typeof store) => { ok: boolean }) => {
    // With a plain file in the folder's place, the first look fails although the presets still
    // exist elsewhere.
    renameSync(folder("edit-studio"), folder("away"));
    writeFileSync(folder("edit-studio"), "");
    let asked = 0;
    const accountDir = () => {
      // The second call brings the real folder back, so a save that looked again would find it in
      // order.
      if (++asked === 2) {
        rmSync(folder("edit-studio"));
        renameSync(folder("away"), folder("edit-studio"));
      }
      return folder();
    };
    return step(createStudioStore({ accountDir, now: () => 1 }));
  };
  const refused = { ok: false, why: "unwritable" };
  // Going on would write a list holding only New over the one that the first look couldn't read,
  // and Old would be lost.
  expect(save((it) => it.savePreset("New", spec))).toEqual(refused);
  expect(save((it) => it.saveDefault(spec))).toEqual(refused);
  expect(store.presets().map(({ name }) => name)).toEqual(["Old"]);
  expect(store.defaultFor("resolve")).not.toBeNull();
});

test.each(["YouTube 16:9", "Reels/TikTok", "Vlog #2", "Interview – long", "My look!"])(
  "a preset can be called “%s”",
  (name) => {
    const store = createStudioStore({ accountDir: () => folder("account"), now: () => 1 });
    expect(store.savePreset(name, defaultSpec())).toMatchObject({ ok: true });
    // For arrays toMatchObject compares the length too, so this has to be the only preset in the
    // list.
    expect(store.presets()).toMatchObject([{ name }]);
  },
);
