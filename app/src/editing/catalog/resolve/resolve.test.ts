/*
 * Checks the Resolve catalog from end to end against installs written into a test folder, where
 * "Mac" plays the system's root and "home" the user's. Most of the setup goes through a few
 * helpers: one fakes the app look-up, one gathers the folders, clock and tools, and one builds a
 * catalog from them. The parsers, menu shortcuts, feature rules, fingerprint and digest are also
 * tried on their own with small inputs. One test starts a real Python against a fake scripting
 * module, so it depends on the machine that runs it.
 */
import { rmSync, utimesSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import {
  RESOLVE_ID,
  runLookup,
  writeResolve,
  writeResolveTemplates,
} from "#dev/editors/installs/resolve.ts";
import { writeFiles } from "#dev/editors/installs/write.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { runProgram } from "#main/platform/io.ts";
import { pickAdapter } from "#main/platform/index.ts";
import type { Runner } from "#main/platform/types.ts";
import { mergeApi, parseApiDocs, parseApiStub } from "./api.ts";
import { digestResolve } from "./digest.ts";
import { parseProbe, type ProbeOptions, withEdition } from "./edition.ts";
import { featuresOf, unknownEdition } from "./features.ts";
import { resolveFingerprint } from "./fingerprint.ts";
import { parseSetting } from "./fusion-templates.ts";
import { applyLiveMenus, buildResolveCatalog, menuKeys, resolveStatus } from "./index.ts";
import { MODULE_FILE, MODULES, type Ruling, scriptingFolder, SUPPORT } from "./places.ts";

/**
 * Months count from zero, so this is 5 January 2026 at 09:00 UTC, the day that the edition test
 * expects as "2026-01-05".
 */
const NOW = Date.UTC(2026, 0, 5, 9);
const folder = testFolder();
/** `prints`: what the look-up of the app prints instead. Null when it fails. */
const toolsThatFind = (prints?: string | null) => {
  // Ignores which program is asked for and answers from the arguments alone. Undefined means a
  // real search of the test folder, a string is printed as it stands, and null throws as a stopped
  // program would.
  const run: Runner = async (_, args) => {
    if (prints === null) throw new Error("osascript was stopped");
    return { stdout: prints ?? runLookup(folder("Mac"), args), stderr: "" };
  };
  // The macOS adapter is named outright, so the platform that runs the tests doesn't choose
  // another one.
  return { apps: pickAdapter("darwin", { run }).apps };
};
const sources = () => ({
  root: folder("Mac"),
  home: folder("home"),
  // A fixed clock keeps the dates in catalogs and proofs the same from run to run.
  now: () => NOW,
  tools: toolsThatFind(),
});
/**
 * The options replace whole entries of the sources: a test that passes tools loses the default
 * look-up altogether.
 */
const built = async (options = {}) =>
  (await buildResolveCatalog({ ...sources(), ...options })).catalog;

test("reads the app, its scripting functions, templates, plug-ins and LUTs", async () => {
  writeResolve(folder("Mac"));
  writeResolveTemplates(folder("home"));
  const catalog = await built();
  // Objects may hold more fields than are listed here, but arrays must agree in length and order.
  // So exactly two LUTs are expected, the system's before the user's. The probe is "not-open"
  // because no option says that Resolve is running.
  expect(catalog).toMatchObject({
    installed: true,
    bundle: RESOLVE_ID,
    app: { display_name: "DaVinci Resolve", version: "20.2.1" },
    edition: { value: "unknown" },
    probe: { ran: false, why: "not-open" },
    api: { docs: "README.txt", stubs: [] },
    plugins: { ofx: [{ name: "Grain" }] },
    template_packs: [{ name: "Otters", uid: "fusion:system/Otters" }],
    luts: [
      { name: "Rec709 Warm", pack: "Film Looks", source: "system" },
      { name: "Mine", pack: null, source: "user" },
    ],
    problems: [],
  });
  // The user's template comes after the system's, and its uid says "user". The empty object stands
  // for a second control whose content doesn't matter here.
  expect(catalog.templates).toMatchObject([
    { kind: "title", name: "Line", category: "Lower Thirds", macro: { name: "Line" } },
    { kind: "transition", name: "Ink", category: null },
    {
      kind: "title",
      name: "Mine",
      uid: "fusion:user/Titles/Mine",
      controls: [{ name: "Title {1}" }, {}],
    },
  ]);
  expect(resolveStatus(catalog)).toMatchObject({ edition: "unknown" });
});

// The first case gives no output and installs nothing, so the search finds no app. The second
// throws. The third answers with an id that isn't Resolve's, which counts as a failed look-up and
// not as a missing app. The last passes the path check and fails only when its files are read.
test.each([
  { name: "none is registered", why: "not-found" },
  { name: "the look-up fails", prints: null, why: "lookup-failed" },
  { name: "another app answers", prints: "com.apple.finder\n/Finder.app", why: "lookup-failed" },
  { name: "its files are gone", prints: `${RESOLVE_ID}\n/gone/Resolve.app`, why: "unreadable" },
])("tells why there is no Resolve: $name", async ({ prints, why }) => {
  const catalog = await built({ tools: toolsThatFind(prints) });
  expect(catalog).toMatchObject({ installed: false, why, commands: [], api: null });
  expect(resolveStatus(catalog)).toMatchObject({ installed: false, why });
});

// A given appPath skips the look-up, so the bundle id in Info.plist is the only thing left that
// can refuse the app.
test("an app that is not Resolve is refused by its own Info.plist", async () => {
  const info = "<plist><dict><key>CFBundleIdentifier</key><string>a.b</string></dict></plist>";
  writeFiles(folder(), { "Other.app/Contents/Info.plist": info });
  expect(await built({ appPath: folder("Other.app") })).toMatchObject({ why: "not-resolve" });
});

test("the documentation's functions are listed once, and one that only lost arguments can be called", async () => {
  writeResolve(folder("Mac"));
  const classes = new Map((await built()).api?.classes.map(({ name, methods }) => [name, methods]));
  // Filters instead of finding the first, so that a function listed twice would show up as two
  // entries and fail the comparison.
  const method = (name: string, one: string) =>
    classes.get(name)?.filter((listed) => listed.name === one);
  expect(method("Project", "StartRendering")).toEqual([
    {
      name: "StartRendering",
      args: "jobId1, jobId2, ...",
      returns: "Bool",
      deprecated: false,
      unsupported: false,
      from: ["docs"],
    },
  ]);
  // Unsupported and deprecated are separate marks, and a function that merely takes fewer
  // arguments than before, like StartRendering above, carries neither.
  expect(method("Project", "DeleteRenderJobByIndex")).toMatchObject([{ unsupported: true }]);
  expect(method("TimelineItem", "SetLUT")).toMatchObject([{ deprecated: true }]);
  expect(method("ProjectManager", "ArchiveProject")).toMatchObject([{ args: "projectName," }]);
});

// Where both sources know SetName, the documentation's arguments win ("name", not "name, path")
// and the stub fills in the return type. The commented-out function, the underscore names and the
// function outside a class must not show up in the result. The stub is joined with CRLF to prove
// that such line ends are read too.
test("a stub adds what the documentation leaves out", () => {
  const docs = parseApiDocs("API\n===\nTimeline\n\tSetName(name)\nText\n  Not(a function)\n");
  const stub = parseApiStub(
    [
      "class Timeline(Base):",
      "    # def Old(self): ...",
      "    def SetName(self, name, path) -> bool: ...",
      "    async def _private(self): ...",
      "class _Hidden:",
      "    def Call(self): ...",
      "def Outside(a): ...",
    ].join("\r\n"),
  );
  expect(mergeApi(docs, stub)).toMatchObject({
    classes: [
      { name: "Timeline", methods: [{ args: "name", returns: "bool", from: ["docs", "stub"] }] },
      { name: "Text" },
    ],
    methods_total: 2,
  });
});

test("a template's controls are its published inputs", () => {
  const input = (id: string, fields: string) => `${id} = InstanceInput { ${fields} },\n`;
  // Input1 hides a brace and escaped quotes in its name, which must not upset the nesting. Input3
  // has "Source = 1" inside a string ahead of its real Source, which must not be taken for the
  // field. Input4 is never closed.
  const text = [
    "M = GroupOperator {",
    input("MainInput2", 'SourceOp = "A", Source = "B"'),
    input(
      "Input1",
      String.raw`SourceOp = "Text1", Source = "Size", Name = "Big \"{\"", Default = -1.5`,
    ),
    input("Input2", 'SourceOp = "Text 1", Source = "Size"'),
    input("Input3", 'Name = "Source = 1", SourceOp = "T", Source = "Font", Default = "Ink"'),
    'Input4 = InstanceInput { SourceOp = "T", Source = "Open"',
  ].join("");
  // Compares exactly, so MainInput2, Input2 and Input4 are proved to be left out. A numeric
  // default comes back as a number, a quoted one as text.
  expect(parseSetting(text)).toEqual({
    macro: { name: "M", type: "GroupOperator" },
    controls: [
      { id: "Input1", name: 'Big "{"', key: "Text1.Size", default: -1.5, verified: "candidate" },
      { id: "Input3", name: "Source = 1", key: "T.Font", default: "Ink", verified: "candidate" },
    ],
  });
});

test("hostile files are read within bounds", async () => {
  const support = join("Mac", SUPPORT);
  writeResolve(folder("Mac"));
  // Deep holds 200,000 openings of 16 characters that never close, about 3.2 MB; Huge is 5 MB of
  // zero bytes; the README has a bracket followed by three million spaces. A parser that starts
  // over at each opening would take far too long on them.
  writeFiles(folder(support), {
    "Fusion/Templates/Edit/Effects/Deep.setting": "A=InstanceInput{".repeat(200_000),
    "Fusion/Templates/Edit/Effects/Huge.setting": Buffer.alloc(5_000_000),
    "Developer/Scripting/README.txt": `Resolve\n  Get(${" ".repeat(3_000_000)}`,
  });
  const catalog = await built();
  // Both files stay listed by name without controls. Such content isn't a failed section either,
  // so the problems below stay empty.
  expect(catalog.templates.filter(({ kind }) => kind === "effect")).toMatchObject([
    { name: "Deep", controls: [], verified: "static" },
    { name: "Huge", controls: [], verified: "unverified" },
  ]);
  expect(catalog).toMatchObject({ api: { methods_total: 1 }, problems: [] });
});

/**
 * Builds what a reading of the live menus looks like. Paths are object keys, so one scene can't
 * hold the same path twice.
 */
const scene = (menus: Record<string, string>) => ({
  app: RESOLVE_ID,
  menus: Object.entries(menus).map(([path, shortcut]) => ({
    path,
    shortcut,
    enabled: true as const,
  })),
});

test("a command takes its key from the one live menu item on its path", async () => {
  writeResolve(folder("Mac"));
  const catalog = await built();
  // Quick Export appears with and without its ellipsis, so two items fit the command. Neither is
  // chosen, and ⌘E must not be taken over.
  const menus = {
    "File > Import > Timeline…": "⇧⌘I",
    "File > Quick Export…": "",
    "File > Quick Export": "⌘E",
  };
  const seen = applyLiveMenus(catalog, scene(menus), { at: "2026-01-05" });
  expect(seen.ok && seen.catalog.commands).toMatchObject([
    { id: "ImportTimeline", keys: "cmd+shift+i", verified: { how: "ax-menu", at: "2026-01-05" } },
    { id: "QuickExport", keys: null, verified: { how: "static" } },
  ]);
  // The expectation above has already proved that the result is ok; otherwise the false given here
  // would pass as a different hash.
  expect(seen.ok && seen.catalog.hash).not.toBe(catalog.hash);
  // The day needs two digits for month and day, so "2026-1-5" is refused.
  expect(applyLiveMenus(catalog, scene(menus), { at: "2026-1-5" })).toMatchObject({
    why: "no-day",
  });
  // Gives each title one item, so that only the top-level names differ. A refused scene returns
  // false, which fails each of the three checks below.
  const langOf = (...titles: string[]) => {
    const shown = scene(Object.fromEntries(titles.map((title) => [`${title} > Timeline…`, ""])));
    const live = applyLiveMenus(catalog, shown, { at: "2026-01-05" });
    return live.ok && live.catalog.lang;
  };
  expect(langOf("DaVinci Resolve", "Datei", "Bearbeiten")).toBe("other");
  // The English titles leave the language unset, and so does the app's own menu alone, which says
  // nothing about the language yet.
  expect(langOf("DaVinci Resolve", "File", "Edit")).toBeUndefined();
  expect(langOf("DaVinci Resolve")).toBeUndefined(); // it is still starting
  const other = { ...scene(menus), app: "com.apple.finder" };
  expect(applyLiveMenus(catalog, other, { at: "2026-01-05" })).toMatchObject({
    why: "not-in-front",
  });
});

// The modifiers come out in a fixed order, whatever order the menu shows: "⇧⌘I" becomes
// "cmd+shift+i". The punctuation key, the arrow and the function key all give null.
test.each([
  ["⇧⌘I", "cmd+shift+i"],
  ["⌘!", null],
  ["⌘←", null],
  ["F5", null],
])("the menu shortcut %s is %s", (shown, keys) => {
  expect(menuKeys(shown)).toBe(keys);
});

test("the open Resolve proves its edition once, and only where its scripting may be used", async () => {
  writeResolve(folder("Mac"));
  const scripting = scriptingFolder(folder("Mac"));
  // The module must be there as a file, or runScript stops with "no-module" before it looks for a
  // Python.
  writeFiles(scripting, { [`${MODULES}/${MODULE_FILE}`]: MODULE });
  // Records each start of Python, which is how the test tells an answer from a run and an answer
  // without one.
  const calls: string[] = [];
  const ask = (changes: Partial<ProbeOptions> = {}): ProbeOptions => ({
    ...sources(),
    running: true,
    python: "/usr/bin/python3",
    // Passes through to the real program runner, and checks on the way that the script gets its
    // own four variables and not the whole environment.
    run: async (program, args, options) => {
      calls.push(program);
      expect(Object.keys(options?.env ?? {})).toHaveLength(4);
      return runProgram(program, args, options);
    },
    ...changes,
  });

  const catalog = await built();
  // Checks for the same object, not an equal one: with Resolve closed there is nothing to learn,
  // and the catalog comes back untouched.
  expect(await withEdition(catalog, ask({ running: false }))).toBe(catalog);
  const pending = await built({ ruling: "pending" });
  expect(await withEdition(pending, ask())).toMatchObject({ probe: { why: "owner-ruling" } });
  // Neither the closed app nor the pending ruling may have started Python.
  expect(calls).toEqual([]);

  const studio = await withEdition(catalog, ask());
  expect(studio).toMatchObject({
    edition: { value: "studio", source: "product-name", version: "20.2.1", at: "2026-01-05" },
    features: { scripting: { available: true } },
    probe: { ran: true, why: null },
  });
  // A proven edition is not asked for again, so the same object returns and the count of runs
  // stays at one.
  expect(await withEdition(studio, ask())).toBe(studio);
  expect(calls).toHaveLength(1);
  expect(resolveStatus(studio).line).toBe("DaVinci Resolve Studio 20.2.1 is installed.");

  // The unproven catalog is used again here, because the proven one would return before the
  // missing module is noticed.
  rmSync(join(scripting, MODULES), { recursive: true });
  expect(await withEdition(catalog, ask())).toMatchObject({
    probe: { ran: false, why: "no-module" },
  });
});

/**
 * Stands in for Resolve's own module. It prints a line while it is imported, so the probe's answer
 * must be found after other output. Being declared below the test that uses it is no trouble: the
 * test's body runs only after the whole module has loaded.
 */
const MODULE = `
class Resolve:
    GetProductName = lambda self: "DaVinci Resolve Studio"
    GetVersionString = lambda self: "20.2.1"
print("a line of its own")
scriptapp = lambda name: Resolve()
`;

// Earlier lines and a final line break are passed over. A version that isn't text becomes null,
// and a reason outside the known ones, such as "Not Here", becomes "not-connected".
test.each([
  ['log\n{"connected":true,"product":"DaVinci Resolve","version":1}\n', { version: null }],
  ['{"connected":false,"why":"Not Here"}', { why: "not-connected" }],
  ['{"connected":false,"why":"scripting-off"}', { why: "scripting-off" }],
])("reads the probe's last line: %s", (printed, expected) => {
  expect(parseProbe(printed)).toMatchObject(expected);
  // With a traceback after it, the answer is no longer the last line and must not be believed.
  expect(parseProbe(`${printed}\nTraceback`)).toBeNull();
});

test.each([
  { value: "studio", version: "21.1.0", scripting: true, server: "unverified" },
  { value: "studio", version: "20.3", scripting: true, server: false },
  { value: "free", version: "21.2", scripting: false, server: false },
  { value: "unknown", version: "21.2", scripting: null, server: null },
] as const)("$value $version has scripting: $scripting, tool server: $server", (row) => {
  const source = row.value === "unknown" ? "none" : "product-name";
  const edition = { ...unknownEdition(), value: row.value, source } as const;
  const ruling: Ruling = "yes";
  expect(featuresOf(edition, row.version, ruling)).toMatchObject({
    scripting: { available: row.scripting },
    tool_server: { available: row.server },
  });
});

test("the fingerprint moves with a template, a plug-in and a LUT", async () => {
  writeResolve(folder("Mac"));
  const support = folder("Mac", SUPPORT);
  const files = [
    join(support, "Fusion/Templates/Edit/Transitions/Ink.setting"),
    folder("Mac/Library/OFX/Plugins/Grain.ofx.bundle"),
    join(support, "LUT/Film Looks/Rec709 Warm.cube"),
  ];
  const prints = [await resolveFingerprint(sources())];
  for (const file of files) {
    // Sets the modification time to one second after the epoch and leaves the content alone, so
    // the time by itself must move the fingerprint. For the plug-in it is the bundle folder that
    // is touched.
    utimesSync(file, 1, 1);
    prints.push(await resolveFingerprint(sources()));
  }
  // The fourth print is the one taken after the last change; reading again without a change must
  // repeat it. The set then shows that the first print and the three later ones all differ.
  expect(await resolveFingerprint(sources())).toEqual(prints[3]);
  expect(new Set(prints.map((one) => one.ok && one.fingerprint)).size).toBe(4);
});

test("a digest keeps its size, and tells what it left out", async () => {
  writeResolve(folder("Mac"));
  const catalog = await built();
  const { api } = catalog;
  const [template, smaller] = catalog.templates;
  if (!api || !template || !smaller) throw new Error("the fixture is not whole");
  const methods = Array.from({ length: 3000 }, (_, at) => ({
    ...api.classes[0]!.methods[0]!,
    name: `Get${at}`,
  }));
  const [control] = template.controls;
  // Forty names of 80 letters take 3,200 bytes, most of the 4,096 allowed below, before any other
  // field is counted.
  const controls = Array.from({ length: 40 }, () => ({ ...control!, name: "n".repeat(80) }));
  const large = {
    ...catalog,
    api: { ...api, classes: [{ name: "Resolve", methods }] },
    templates: [{ ...template, controls }, smaller],
  };
  const told = digestResolve(large, { maxBytes: 4096 });
  // Measures the bytes of the JSON, since a character outside ASCII takes more than one.
  expect(Buffer.byteLength(JSON.stringify(told))).toBeLessThanOrEqual(4096);
  // The functions shrink to their number, 3,000, and "trimmed" names the section. Both templates
  // stay, and the first still tells that it had 40 controls.
  expect(told).toMatchObject({
    api: { classes: [{ methods: 3000 }] },
    trimmed: ["api"],
    templates: [
      { name: "Line", controls_total: 40 },
      { name: "Ink", controls: [{}, {}] },
    ],
    templates_omitted: 0,
  });
  // A limit too small for even the shortest digest throws, so the caller never gets one that is
  // over its size.
  expect(() => digestResolve(large, { maxBytes: 300 })).toThrow("does not fit");
});
