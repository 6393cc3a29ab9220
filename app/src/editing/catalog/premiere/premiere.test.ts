/*
 * Runs the Premiere catalog against made-up installs in a test folder, from finding the apps to
 * the digest and the fingerprint, and feeds the property list and template parsers by hand. The
 * helpers below supply the sources, write files and build a catalog. Time is fixed and no plist
 * converter is given, so results don't depend on the clock or on plutil.
 */
import { mkdirSync, utimesSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect, test } from "vitest";
import {
  mogrt,
  premiereId,
  writePremiere,
  writePremiereTemplates,
} from "#dev/editors/installs/premiere.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import type { MenuScene } from "../live-menus.ts";
import type { EditorCatalog } from "../record/index.ts";
import { premiereDigest } from "./digest.ts";
import { premiereFingerprint } from "./fingerprint.ts";
import {
  buildPremiereCatalog,
  findPremiere,
  importCommand,
  menuCommand,
  premiereStatus,
} from "./index.ts";
import { parsePlistXml } from "./plist.ts";
import { localized, parseTemplateDefinition } from "./template-definition.ts";

const NOW = Date.UTC(2026, 0, 5, 9);
const folder = testFolder();
/**
 * A function, so the folders are asked for inside the running test and not while the module loads.
 * With tools null, a binary plist can't be converted.
 */
const sources = () => ({ root: folder("Mac"), home: folder("home"), now: () => NOW, tools: null });
const put = (path: string, content: string | Uint8Array) => {
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, content);
};
/**
 * Throws the reason of a failed build, so tests can use the catalog without checking ok.
 */
async function built(options: { bundle?: string; lang?: string } = {}): Promise<EditorCatalog> {
  const result = await buildPremiereCatalog({ ...sources(), ...options });
  if (!result.ok) throw new Error(result.reason);
  return result.catalog;
}

test("lists the newest release first and betas last, and reads the one asked for", async () => {
  writePremiere(folder("Mac"), { year: 2024, version: "24.6", opens: ["prproj"] });
  writePremiere(folder("Mac"), { year: 2025, version: "25.1" });
  writePremiere(folder("Mac"), { year: 2026, version: "26.0", beta: true });
  // The name passes the filter for folders and the plist can be read, but it holds no bundle id.
  // The app must show up neither among the installs nor as a problem.
  put(
    folder("Mac/Applications/Premiere Pro Helper.app/Contents/Info.plist"),
    "<plist><dict/></plist>",
  );

  const newest = await built({ lang: "de_DE" });
  // The beta has the highest version and still comes last.
  expect(newest.installs?.map(({ version }) => version)).toEqual(["25.1", "24.6", "26.0"]);
  expect(newest).toMatchObject({
    bundle: "com.adobe.PremierePro.25",
    lang: "de",
    app: { year: 2025, beta: false },
    delivery: { project: ["xmeml", "otio"] },
    commands: [],
    problems: [],
    plugins: { mediacore: [{ id: "com.otters.tidygrain", file: "Otters/Tidy Grain.plugin" }] },
  });
  // The German name shows that "de_DE" reached the templates, not just the catalog's lang field.
  expect(newest.templates).toMatchObject([{ name: "Einfacher Titel", pack: "Titles" }]);
  // "?" is no locale, so the language falls back to English. This release was written to open
  // prproj alone, and its delivery lacks the otio that the 2025 one has.
  expect(await built({ bundle: premiereId({ year: 2024 }), lang: "?" })).toMatchObject({
    app: { year: 2024 },
    lang: "en",
    delivery: { project: ["xmeml"] },
  });
});

test("an app that can't be read is not taken for one that isn't there", async () => {
  // Null stands for not having looked yet, which is as unknown as an app that can't be read.
  expect(premiereStatus(null).installed).toBeNull();
  const none = await buildPremiereCatalog(sources());
  expect(none).toMatchObject({ ok: false, installed: false, reason: "not-installed" });
  const app = folder("home/Applications/Adobe Premiere Pro 2025.app");
  // The header is enough to be taken for a binary list, and without a converter readPlist throws.
  // The app lies in the user's home, so this covers the second Applications folder too.
  put(join(app, "Contents/Info.plist"), "bplist00");
  expect((await findPremiere(sources())).unreadable).toEqual([app]);
  const unknown = await buildPremiereCatalog(sources());
  // Null and not false: the app may be a Premiere.
  expect(unknown).toMatchObject({ ok: false, installed: null, reason: "unreadable" });
  expect(premiereStatus(unknown).installed).toBeNull();
  expect(await premiereFingerprint(sources())).toMatchObject({ installed: null });
});

test("broken templates and plug-ins leave problems, and the others are read", async () => {
  const app = writePremiere(folder("Mac"));
  writePremiereTemplates(folder("home"));
  const templates = join(app, "Contents/Essential Graphics");
  put(join(templates, "A.mogrt"), "no package");
  // A proper package this time, but without a definition, so it fails one step later than A.
  put(join(templates, "B.mogrt"), mogrt([]));
  const mediaCore = "Mac/Library/Application Support/Adobe/Common/Plug-ins/7.0/MediaCore";
  // About 3.5 MB, below the 8 MB limit on size, so it is the limit on nesting that must stop it.
  put(folder(mediaCore, "Deep.bundle/Contents/Info.plist"), "<plist>" + "<array>".repeat(500_000));

  const catalog = await built();
  expect(catalog.templates.map(({ name }) => name)).toEqual([
    "Basic Title",
    "Lower third with a line",
  ]);
  // The plug-in with the broken plist is still listed, under its file's name.
  expect(catalog.plugins["mediacore"]).toMatchObject([
    { name: "Deep", id: null },
    { name: "Tidy Grain", version: "2.4" },
  ]);
  expect(catalog.problems).toEqual([
    { what: "template", file: "A.mogrt", why: "not a package" },
    { what: "template", file: "B.mogrt", why: "the definition is not an object" },
    { what: "plug-in", file: "Deep.bundle", why: "the property list nests too deeply" },
  ]);
  expect(premiereStatus({ ok: true, catalog }).line).toBe("Premiere Pro 2025 (25.1) is installed.");
});

test("the fingerprint moves with a template and with a plug-in updated in place", async () => {
  writePremiere(folder("Mac"));
  writePremiereTemplates(folder("home"));
  const plugIn = folder(
    "Mac/Library/Application Support/Adobe/Common/Plug-ins/7.0/MediaCore/Otters/Tidy Grain.plugin",
  );
  const template = folder(
    "home/Library/Application Support/Adobe/Common/Motion Graphics Templates/Lower third.mogrt",
  );
  const prints = [await premiereFingerprint(sources())];
  for (const file of [template, join(plugIn, "Contents/Info.plist")]) {
    // Changes only the times of the file; its content and size stay as they were.
    utimesSync(file, 1, 1);
    prints.push(await premiereFingerprint(sources()));
  }
  // Nothing changed since the last print, so it must repeat.
  expect(await premiereFingerprint(sources())).toEqual(prints[2]);
  // Three different prints: the first, one after the template and one after the plug-in. Failed
  // prints would all become false and fall together in the Set.
  expect(new Set(prints.map((one) => one.ok && one.fingerprint)).size).toBe(3);
});

const BUNDLE = "com.adobe.PremierePro.25";
/**
 * Keys are menu paths and values are shortcuts as the menus show them. Another app can be given to
 * play a foreign scene.
 */
const scene = (menus: Record<string, string>, app = BUNDLE): MenuScene => ({
  app,
  menus: Object.entries(menus).map(([path, shortcut]) => ({ path, shortcut, enabled: true })),
});

test.each([
  { name: "its own key", menus: { "File > Import…": "⌘I" }, keys: "cmd+i" },
  { name: "a shared key", menus: { "File > Import…": "⌘I", "Edit > Ink": "⌘I" }, keys: null },
  { name: "no key", menus: { "File > Import…": "" }, keys: null },
])("File > Import with $name", ({ menus, keys }) => {
  const catalog = { installed: true, bundle: BUNDLE };
  const command = importCommand(catalog, scene(menus), { now: NOW });
  // importCommand insists on a key of its own, so a shared or missing one gives null.
  if (keys) expect(command).toMatchObject({ id: "Import", keys, verified: { at: "2026-01-05" } });
  else expect(command).toBeNull();
  // menuCommand keeps the item in all three cases and only its key may be null. Without an id, the
  // item's own title serves as one, ellipsis included.
  const paths = [["file", "import"]];
  expect(menuCommand(catalog, scene(menus), paths, { now: NOW })).toMatchObject({
    id: "Import…",
    menu: ["File", "Import…"],
    keys,
  });
  // Same menus, but from the 2024 release while the catalog describes 2025.
  expect(
    menuCommand(catalog, scene(menus, "com.adobe.PremierePro.24"), paths, { now: NOW }),
  ).toBeNull();
});

test("a digest keeps its size, and names a command only while its sighting is recent", async () => {
  writePremiere(folder("Mac"));
  const catalog = await built();
  const [template] = catalog.templates;
  // Far more than 4096 bytes can hold, so the digest has to drop something.
  const mediacore = Array.from({ length: 5000 }, (_, at) => ({ name: `Plug-in ${at}` }));
  const templates = Array.from({ length: 900 }, (_, at) => ({ ...template!, name: `Title ${at}` }));
  const large = { ...catalog, plugins: { mediacore }, templates };
  const command = importCommand(catalog, scene({ "File > Import…": "⌘I" }), { now: NOW });
  const told = premiereDigest(
    large,
    { words: "use title 700" },
    { maxBytes: 4096, now: NOW, command },
  );
  // Measured in bytes of UTF-8, since a string's length would count "⌘" or "…" as one.
  expect(Buffer.byteLength(JSON.stringify(told))).toBeLessThanOrEqual(4096);
  expect(told).toMatchObject({ trimmed: ["plug-ins"], commands: [{ keys: "cmd+i" }] });
  // The words of the request bring title 700 to the front of 900.
  expect(told["templates"]).toMatchObject({ 0: { name: "Title 700" } });
  // 31 days in milliseconds: by then the sighting is too old, and the command is left out.
  const later = premiereDigest(catalog, {}, { now: NOW + 31 * 86_400_000, command });
  expect(later["commands"]).toEqual([]);
  // A limit too small for even the trimmed digest throws; nothing oversized is returned.
  expect(() => premiereDigest(large, {}, { maxBytes: 300, now: NOW })).toThrow("does not fit");
});

// "fr" finds fr_FR by its language, and "en-US" matches en_US once case and hyphen are folded. The
// German text is a number and is dropped, so "de" falls back to English.
test.each([
  ["fr", "Titre"],
  ["en-US", "Title"],
  ["de", "Title"],
])("a text in %s is %s", (lang, expected) => {
  const list = [
    { localeString: "fr_FR", str: "Titre" },
    { localeString: "en_US", str: "Title" },
    { localeString: "de_DE", str: 1 },
  ];
  expect(localized({ strDB: list }, lang)).toBe(expected);
  // The same texts keyed by locale must give the same answers as the list.
  expect(localized({ fr_FR: "Titre", en_US: "Title", __proto__: "x" }, lang)).toBe(expected);
});

test("a definition's controls need an id and a name", () => {
  // Only the first has both id and name, so two of three stay unread. The number 7 becomes the
  // text "7".
  const clientControls = [{ id: 7, name: "Size", type: 2, value: 3 }, { id: 8 }, null];
  // "ninechars" has nine letters and the pattern takes at most eight, hence the null author_app.
  expect(parseTemplateDefinition({ authorApp: "ninechars", clientControls })).toEqual({
    capsule_id: null,
    name: null,
    author_app: null,
    controls: [{ id: "7", name: "Size", type_code: 2, verified: "candidate", default: 3 }],
    controls_unread: 2,
  });
});

const list = (body: string) => `<?xml version="1.0"?><!DOCTYPE plist><plist>${body}</plist>`;

test("a property list's keys are plain data, and its texts are decoded once", () => {
  // "&amp;lt;" must end as "&lt;" and not as "<", and "__proto__" must come back as an entry of
  // its own.
  const text = list(
    "<dict><key>__proto__</key><string>&amp;lt; &#38;</string><key>a</key><real>1.5</real></dict>",
  );
  expect(Object.entries(parsePlistXml(text))).toEqual([
    ["__proto__", "&lt; &"],
    ["a", 1.5],
  ]);
  // With <plist> around them, 127 arrays make 128 open elements, the most that is allowed.
  expect(parsePlistXml(list("<array>".repeat(127) + "</array>".repeat(127)))).toHaveLength(1);
});

// Each text breaks one rule of the parser. The last has one array more than the test above
// accepts.
test.each([
  [list("<string>a &B</string>"), "a bare ampersand"],
  [list("<string>&nbsp;</string>"), "an unknown entity &nbsp;"],
  [list("<string>&#x110000;</string>"), "a bad character reference"],
  [list("<array><key>a</key></array>"), "a key out of place"],
  [list("<dict><key>a</key></dict>"), "a dict key without a value"],
  [list("<dict><true/></dict>"), "a dict value without its key"],
  [list("<string><string>a</string></string>"), "a value inside <string>"],
  [list("<true/><true/>"), "more than one root value"],
  [list("<array></dict></array>"), "</dict> does not close <array>"],
  [list("<integer>3.0</integer>"), "a bad integer"],
  [list("<real> </real>"), "a bad real"],
  [list("<key/>"), "<key/> is not a value"],
  [`${list("<true/>")}<true/>`, "content after </plist>"],
  ["<plist><true/><!-- ", "the property list is not complete"],
  [list(""), "the property list is not complete"],
  [list("<array>".repeat(128) + "</array>".repeat(128)), "nests too deeply"],
])("refuses %.60s", (text, message) => {
  // Compares part of the message only, so the RangeError for nesting passes beside the
  // SyntaxErrors.
  expect(() => parsePlistXml(text)).toThrow(message);
});
