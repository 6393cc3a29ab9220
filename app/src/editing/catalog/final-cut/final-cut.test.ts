/*
 * Runs the Final Cut catalog against a made-up home folder, app and system tools, so that no
 * installed editor is needed. Most tests get these from setUp, build a catalog or a fingerprint,
 * change a file or a tool's answer, and read again to see what moved. The menu tests lay a list of
 * menu items over a built catalog. The last two call the DTD parser and the feature rules directly
 * with small inputs.
 */
import { cpSync, mkdirSync, rmSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect, test } from "vitest";
import { plistText, SUBTITLE } from "#dev/editors/final-cut-app.ts";
import { createFinalCutFiles } from "#dev/editors/final-cut-files.ts";
import { createFinalCut } from "#dev/editors/final-cut.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import type { EditorCatalog } from "../record/types.ts";
import { parseDtd } from "./dtds.ts";
import { featuresOf, versionAtLeast } from "./features.ts";
import { catalogFingerprint } from "./fingerprint.ts";
import { buildFinalCutCatalog } from "./index.ts";
import { keptCatalog } from "./kept-catalog.ts";
import { readLoops } from "./loop-packs.ts";
import { readLuts } from "./luts.ts";
import { applyMenuOverlay, menuOverlay } from "./menu-overlay.ts";
import { BUNDLED_ROOTS, MOTION_RESOURCES } from "./places.ts";
import { readPresets } from "./presets.ts";
import { LANG_SCRIPT } from "./scripts.ts";

const folder = testFolder();
/**
 * A fixed clock, so that the age of a menu overlay doesn't depend on when the tests run.
 */
const NOW = Date.UTC(2026, 0, 5, 9);

/**
 * Joins two fakes: one holds the home folder, the Audio Units and the command-line tools, the
 * other the app and its scripts.
 */
function setUp() {
  const { home, auRoots, apps: tools } = createFinalCutFiles(folder());
  const { apps, appPath } = createFinalCut(folder());
  const sources = {
    home,
    auRoots,
    loopRoots: [`${home}/Library/Audio/Apple Loops`],
    apps: {
      // The wrappers call each method on its own object, so both fakes keep their `this` within
      // one `apps`.
      script: (...of: Parameters<typeof apps.script>) => apps.script(...of),
      tool: (...of: Parameters<typeof tools.tool>) => tools.tool(...of),
    },
  };
  // Gives no appPath, so the build has to find the app through `apps`. A refused build throws,
  // which ends the test with its reason.
  const build = async (): Promise<EditorCatalog> => {
    const built = await buildFinalCutCatalog({
      ...sources,
      now: () => NOW,
      lang: "auto",
      arch: "arm64",
    });
    if (!built.ok) throw new Error(built.reason);
    return built.catalog;
  };
  return { home, appPath, sources, build };
}

/**
 * Without further arguments an item is enabled and has no shortcut.
 */
const menu = (path: string, shortcut = "", enabled = true) => ({
  token: "",
  path,
  shortcut,
  enabled,
  bounds: null,
  key: "",
});

test("a catalog tells the commands, versions, templates and features of the installed app", async () => {
  const catalog = await setUp().build();
  // A section that fell back to its empty value would show here, even where the checks below don't
  // look at it.
  expect(catalog.problems).toEqual([]);
  expect(catalog).toMatchObject({
    bundle: "com.apple.FinalCut",
    lang: "en",
    app: { version: "11.1", build: "430100", display_name: "Final Cut Pro", edition: "full" },
    fcpxml: { versions: ["1.10", "1.11"], write_default: "1.11" },
    features: { generate_captions: { available: true }, beat_detection: { available: false } },
    share: { destinations: [{ name: "For the web" }], default_mark: "(default)" },
  });
  // toMatchObject wants the same length and order for a list, so an extra or missing command fails
  // here, while fields that aren't named are free.
  expect(catalog.commands).toMatchObject([
    { id: "AddObjectMaskEffect", menu_title: "Add Magnetic Mask", group: "Effects", keys: null },
    { id: "Blade", name: "Blade", keys: "cmd+b", glyphs: "⌘B", verified: { how: "static" } },
    { id: "CreateCaptions" },
    { id: "EnhanceAudio" },
    { id: "ExportXML" },
    { id: "Import" },
    { id: "SceneDetectBlade" },
    { id: "ShareDefaultDestination" },
  ]);
  expect(catalog.templates).toMatchObject([
    { name: "Subtitle", uid: ".../Titles.localized/Captions.localized/Subtitle/Subtitle.moti" },
    { name: "Lower", source: "user", pack: "Ours", fonts_missing: [] },
  ]);
});

test("lists LUTs, presets and loops", async () => {
  const { home, sources } = setUp();
  expect(await readLuts({ home })).toMatchObject([
    {
      pack: "Sea",
      source: "custom",
      format: "cube",
      dimension: "3d",
      size: 33,
      title: "Apple Log",
    },
    { name: "Flat", pack: null, dimension: "1d", size: 1024, input: null },
  ]);
  expect(await readPresets({ home })).toEqual({
    effects: ["Warm skin"],
    export: [],
    share: ["For the web"],
  });
  // The three files are the two in the pack plus the loose one, which gets a pack of its own
  // without a vendor.
  expect(await readLoops(sources)).toMatchObject({
    files: 3,
    packs: [
      { vendor: "Apple", name: "Jam Pack", files: 2, categories: [{ name: "Drums", files: 2 }] },
      { vendor: null, name: "(loose)", files: 1, categories: [] },
    ],
  });
  expect(await readLuts({ home: null })).toEqual([]);
});

test("what can't be read costs its own section", async () => {
  const { appPath, build, sources } = setUp();
  const root = join(appPath, MOTION_RESOURCES);
  // Copies the Subtitle template into the second bundled root, so that two templates have the same
  // name and their uid is ambiguous.
  const twin = join(root, BUNDLED_ROOTS[1], "Titles.localized/Captions.localized/Subtitle");
  cpSync(join(root, dirname(SUBTITLE)), twin, { recursive: true });
  // This plist can be read but holds a list, so the commands fail on its shape and not on a
  // missing file.
  writeFileSync(join(appPath, "Contents/Resources/NSProCommands.plist"), plistText(["no list"]));
  // The XML is never closed. The template stays in the list with a `problem` of its own and adds
  // none to the catalog's problems.
  writeFileSync(join(twin, "Broken.moti"), "<ozml><scene>");
  const { commands, problems, templates } = await build();
  expect(commands).toEqual([]);
  expect(problems).toEqual([{ what: "commands", why: "NSProCommands.plist is not a dictionary" }]);
  expect(
    templates.map(({ name, uid_seen: seen, uid_ambiguous: isAmbiguous = false, problem }) => [
      name,
      seen,
      isAmbiguous,
      Boolean(problem),
    ]),
  ).toEqual([
    ["Subtitle", "stored", true, false],
    ["Broken", "derived", false, true],
    ["Subtitle", "derived", true, false],
    ["Lower", "stored", false, false],
  ]);
  // A readable Info.plist with another bundle id gets as far as the identity check and is refused
  // there. This is the case that does fail a whole build.
  writeFileSync(
    join(appPath, "Contents/Info.plist"),
    plistText({ CFBundleIdentifier: "com.otters.paint" }),
  );
  expect(await buildFinalCutCatalog({ ...sources, appPath, now: () => NOW })).toEqual({
    ok: false,
    reason: "that app is not Final Cut",
  });
});

test("the fingerprint moves with whatever is added, and only then", async () => {
  const { home, appPath, sources } = setUp();
  // The system release is fixed, so that a different result can only come from the files and the
  // tools' answers.
  const read = async () => {
    const found = await catalogFingerprint({ ...sources, release: "25.1" });
    return found.ok ? found.fingerprint : found.reason;
  };
  const seen = [await read()];
  expect(await read()).toBe(seen[0]);
  const proApps = `${home}/Library/Application Support/ProApps`;
  // Each file belongs to another source of the catalog. The last one overwrites the app's
  // Info.plist, whose bundle id must remain Final Cut's for the read to succeed.
  for (const file of [
    `${proApps}/Custom LUTs/New.cube`,
    `${proApps}/Effects Presets/New.effectsPreset`,
    `${home}/Movies/Motion Templates.localized/Titles.localized/Ours/New.moti`,
    `${home}/Library/Audio/Apple Loops/New.caf`,
    `${sources.auRoots[0]}/New.component/Contents/Info.plist`,
    `${appPath}/Contents/Info.plist`,
  ]) {
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(file, plistText({ CFBundleIdentifier: "com.apple.FinalCut" }));
    seen.push(await read());
  }
  // The first fingerprint and one for each of the six files make seven; a change that went
  // unnoticed would repeat a value and give fewer.
  expect(new Set(seen).size).toBe(7);
  const inside = `${sources.auRoots[0]}/New.component/Contents/Resources/deep/note.txt`;
  // The folder is made before the first of the two reads, so the file written between them is the
  // only change.
  mkdirSync(dirname(inside), { recursive: true });
  const before = await read();
  writeFileSync(inside, "new content");
  expect(await read()).toBe(before);
  // The app is still found by its path after its folder is gone, so the reason is the Info.plist
  // and not a missing Final Cut.
  rmSync(appPath, { recursive: true });
  expect(await read()).toBe("the app has no readable Info.plist");
});

test("another language of the menus moves the fingerprint, and an unknown one leaves a problem", async () => {
  const { sources } = setUp();
  const { script } = sources.apps;
  // Null stands for a script that fails.
  const spoken = (language: string | null) => ({
    ...sources,
    apps: {
      ...sources.apps,
      script: async (...of: Parameters<typeof script>) => {
        // Only the language question is answered here; other scripts still reach the fake app.
        if (of[1] !== LANG_SCRIPT) return script(...of);
        if (language === null) throw new Error("timed out");
        return { stdout: `${language}\n`, stderr: "" };
      },
    },
  });
  // Both read the same files, so the language is the only thing that differs.
  const [german, english] = [
    await catalogFingerprint(spoken("de")),
    await catalogFingerprint(spoken("en")),
  ];
  expect(german).not.toEqual(english);
  // The failed question leaves the build standing: it falls back to English and notes the problem.
  const built = await buildFinalCutCatalog({ ...spoken(null), now: () => NOW, lang: "auto" });
  expect(built).toMatchObject({ catalog: { lang: "en", problems: [{ what: "language" }] } });
});

test("live menus give the keys that the user has now, for 30 days", async () => {
  const catalog = await setUp().build();
  // Blade has lost the shortcut that the catalog gives it, the mask is disabled, and the import
  // item has another title than its command, so only its key can tie them.
  const scene = {
    app: "com.apple.FinalCut",
    menus: [
      menu("File > Export XML…", "⌥⌘X"),
      menu("File > Share > Export File (default)…", "⌘E"),
      menu("File > Share > For the web…"),
      menu("File > Share > Add Destination…"),
      menu("Trim > Blade"),
      menu("Effects > Add Magnetic Mask", "", false),
      menu("File > Import > Media…", "⌘I"),
    ],
  };
  const seen = menuOverlay(catalog, scene, { at: "2026-01-05" });
  if (!seen.ok) throw new Error(seen.reason);
  // The trip through JSON shows that an overlay still applies after it was stored as text.
  const live = applyMenuOverlay(catalog, JSON.parse(JSON.stringify(seen.overlay)), NOW);
  const told = live.commands.map(({ id, keys, enabled, matched_by: by }) => [
    id,
    keys,
    enabled,
    by,
  ]);
  // A null `enabled` means that no item was found for the command, as for CreateCaptions; false
  // means that its item was found greyed out.
  expect(told).toEqual([
    ["AddObjectMaskEffect", null, false, "name"],
    ["Blade", null, true, "name"], // the user took its key away
    ["CreateCaptions", null, null, undefined],
    ["EnhanceAudio", null, null, undefined],
    ["ExportXML", "cmd+alt+x", true, "name"],
    ["Import", "cmd+i", true, "key"],
    ["SceneDetectBlade", null, null, undefined],
    ["ShareDefaultDestination", "cmd+e", true, "share-default"],
  ]);
  // The default mark and the dots are cut from the names, and "Add Destination…" isn't taken for a
  // destination.
  expect(live.share?.destinations).toMatchObject([
    { name: "Export File", is_default: true },
    { name: "For the web", is_default: false },
  ]);
  expect(live.hash).not.toBe(catalog.hash);

  const day = 24 * 3_600_000;
  const { overlay } = seen;
  // In turn: a day past the 30 that an overlay lasts, another build, another menu language, and a
  // value that is no overlay. Each time the same catalog object comes back, hence toBe.
  for (const [stored, now] of [
    [overlay, NOW + 31 * day],
    [{ ...overlay, build: "1" }, NOW],
    [{ ...overlay, lang: "de" }, NOW],
    ["damaged", NOW],
  ] as const)
    expect(applyMenuOverlay(catalog, stored, now)).toBe(catalog);
  // These keys put shift before cmd, unlike "cmd+alt+x" above. They are dropped, and the catalog's
  // own cmd+b doesn't come back, but the menu path is still taken.
  const damaged = {
    ...overlay,
    commands: { Blade: { keys: "shift+cmd+b", menu: ["Trim", "Blade"] } },
  };
  expect(applyMenuOverlay(catalog, damaged, NOW).commands[1]).toMatchObject({
    keys: null,
    menu: ["Trim", "Blade"],
    verified: { how: "ax-menu" },
  });
  const other = menuOverlay(catalog, { ...scene, app: "com.apple.finder" }, { at: "2026-01-05" });
  expect(other.ok).toBe(false);
});

test("an item that could be either of two commands is neither's", async () => {
  const catalog = await setUp().build();
  const command = (id: string, name: string, keys: string) => ({
    id,
    name,
    keys,
    menu: null,
    enabled: null,
    verified: { how: "static" as const },
  });
  // A and B share a shortcut, C and D share a name.
  const given = {
    ...catalog,
    commands: [
      command("A", "One", "cmd+1"),
      command("B", "Two", "cmd+1"),
      command("C", "Split", "cmd+3"),
      command("D", "Split", "cmd+4"),
    ],
  };
  // ⌘1 fits both A and B, so neither gets it. "Split" fits C and D, and ⌘4 settles it for D; with
  // ⌘5 it stays open. Two items marked as default cancel each other out, so no destination is
  // kept.
  const menus = [
    menu("Edit > Other", "⌘1"),
    menu("Edit > Split", "⌘4"),
    menu("View > Split", "⌘5"),
    menu("File > Share > One (default)…"),
    menu("File > Share > Two (default)…"),
  ];
  const seen = menuOverlay(given, { app: "com.apple.FinalCut", menus }, { at: "2026-01-05" });
  expect(seen).toMatchObject({ ok: true, overlay: { share: { destinations: [] } } });
  expect(seen.ok && Object.keys(seen.overlay.commands)).toEqual(["D"]);
});

test("a build is kept until the app changes, and a failed one is not kept", async () => {
  const { appPath, build } = setUp();
  let builds = 0;
  let isFailing = true;
  const get = keptCatalog(async () => {
    builds += 1;
    if (isFailing) throw new Error("no disk");
    return { ok: true, catalog: await build() };
  });
  expect(await get()).toBeNull();
  isFailing = false;
  // The two calls come together and share one build.
  expect((await Promise.all([get(), get()])).map((one) => one?.lang)).toEqual(["en", "en"]);
  await get();
  // One failed build and one shared build make two; the call just before was answered from memory.
  expect(builds).toBe(2);
  // The new Info.plist changes the stamp, so the next call builds again and sees build 5.
  writeFileSync(
    join(appPath, "Contents/Info.plist"),
    plistText({ CFBundleIdentifier: "com.apple.FinalCut", CFBundleVersion: "5" }),
  );
  expect((await get())?.app?.build).toBe("5");
});

test("a DTD's parameter entities are expanded, within bounds", () => {
  // The first `time` wins, so clip gets `offset` and not `late`. The ">" in the default value
  // doesn't end the list, `%gone;` is dropped, and the second ATTLIST adds `name` to the same
  // element.
  const dtd = parseDtd(`<!-- <!ELEMENT no EMPTY> --><!ENTITY % time "offset CDATA #IMPLIED">
    <!ENTITY % time "late CDATA #IMPLIED"><!ELEMENT fcpxml (clip*)><!ELEMENT clip EMPTY>
    <!ATTLIST fcpxml version CDATA #FIXED "1.9"><!ATTLIST clip %time; kind (a|b) "a > b" %gone;>
    <!ATTLIST clip name CDATA #REQUIRED>`);
  expect(dtd).toEqual({
    version: "1.9",
    elements: ["clip", "fcpxml"],
    attributes: { fcpxml: ["version"], clip: ["kind", "name", "offset"] },
  });
  // The entity names itself, so only the nesting limit ends it.
  const loop = '<!ENTITY % a "%a;"><!ATTLIST b %a;>';
  expect(() => parseDtd(loop)).toThrow("parameter entities nest too deeply");
  // Eight entities reach depth 8, which is still allowed, but each holds 99 references to the
  // next, so the size limit is what stops them.
  const wide = Array.from(
    { length: 8 },
    (_, at) => `<!ENTITY % e${at} "${`%e${at + 1};`.repeat(99)}">`,
  );
  expect(() => parseDtd(`${wide.join("")}<!ATTLIST b %e0;>`)).toThrow("grow too large");
});

test("versions compare part by part, and captions need a new enough app", () => {
  // Missing parts count as 0: against 12.3.1 the third part is 0 and less than 1, while against
  // 12.2.9 the second part, 3 over 2, already decides.
  const cases = ["12", "12.3", "12.2.9", "12.3.1"].map((min) => versionAtLeast("12.3", min));
  expect(cases).toEqual([true, true, true, false]);
  expect(versionAtLeast(null, "1")).toBe(false);
  const captions = [{ id: "CreateCaptions" }];
  // Two of the versions have no DTD entry; the search passes over them to 1.11.
  const fcpxml = {
    versions: ["1.9", "1.10", "1.11"],
    dtds: { "1.11": { elements: ["adjust-voiceIsolation"] } },
  };
  // A null version is a version that isn't known and fails the check, unlike an absent one, which
  // skips it.
  const available = (arch: string, version: string | null) =>
    featuresOf(captions, fcpxml, arch, version)["generate_captions"];
  expect(available("x64", "12.0")).toMatchObject({ available: false });
  expect(available("arm64", "10.8")).toMatchObject({ available: false });
  expect(available("arm64", null)).toMatchObject({ available: false });
  expect(featuresOf([], fcpxml, "arm64")["voice_isolation"]).toEqual({
    available: true,
    fcpxml: "1.11",
  });
});
