/*
 * Runs the catalog keeper over a real store on disk, with the editor replaced by stubbed build and
 * fingerprint functions. A test changes what the stubs report, or moves the clock, then calls
 * ensure and sees whether the catalog was read anew. A second keeper over the same store plays the
 * part of a restart: its memory is empty, so what it serves without building must come from the
 * files. The last tests turn to the store itself, with bad records, spoilt files and a catalog of
 * another version.
 */
import { chmodSync, readdirSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { catalogInFront, createCatalogKeeper } from "./keeper.ts";
import { CATALOG_V, type EditorCatalog } from "./record/types.ts";
import { createCatalogStore, VERIFIED_FILE } from "./store.ts";

const folder = testFolder();
const SHA = "a".repeat(64);
const KEY = "9999/10011/10012/2";
const BUNDLE = "com.apple.FinalCut";

/**
 * The command starts without keys, so keys seen later must come from a menu overlay. Of the two
 * controls only "Size" is a candidate with a key; "Lost" is there to show what a proof must leave
 * alone. With no problems listed, the catalog has no gaps and is not read a second time.
 */
function catalogOf(build = "390.12 (a)"): EditorCatalog {
  return {
    v: CATALOG_V,
    editor: "finalcut",
    bundle: BUNDLE,
    app: { path: "/Final Cut Pro.app", name: null, version: "11.1", build },
    lang: "en",
    built_at: "",
    commands: [
      {
        id: "ExportXML",
        name: "Export XML",
        keys: null,
        menu: null,
        enabled: null,
        verified: { how: "static" },
      },
    ],
    templates: [
      {
        kind: "title",
        uid: "~/Titles.localized/A.moti",
        name: "A",
        source: "user",
        pack: null,
        category: null,
        file_sha: SHA,
        controls: [
          { name: "Size", key: KEY, verified: "candidate" },
          { name: "Lost", key: null, verified: "unverified" },
        ],
      },
    ],
    plugins: {},
    problems: [],
    fingerprint: null,
    hash: "",
  };
}

/**
 * The stubs read `given` at each call, so a test can change it between two checks. `keeper` is a
 * factory: each call starts with empty memory over the shared store.
 */
function setUp() {
  const given = { build: "390.12 (a)", fingerprint: "one", now: Date.UTC(2026, 0, 5) };
  const now = () => given.now;
  const store = createCatalogStore({ dir: folder("catalogs"), now });
  const keeper = () =>
    createCatalogKeeper({
      store,
      now,
      build: async () => ({ ok: true, catalog: catalogOf(given.build) }),
      fingerprint: async () => ({
        ok: true,
        bundle: BUNDLE,
        appPath: "/Final Cut Pro.app",
        build: given.build,
        fingerprint: given.fingerprint,
      }),
    });
  return { given, store, keeper };
}

/**
 * The menu title ends in an ellipsis that the command's name lacks, and the two are still expected
 * to match.
 */
const scene = {
  app: BUNDLE,
  menusSource: "live" as const,
  menus: [
    {
      token: "",
      path: "File > Export XML…",
      shortcut: "⌥⌘X",
      enabled: true,
      bounds: null,
      key: "",
    },
  ],
};

test("a catalog is read once, survives a restart, and is read anew when its sources moved", async () => {
  const { given, keeper } = setUp();
  const first = keeper();
  expect(first.current()).toBeNull();
  // The second call gets the promise of the check already in flight, so both answers say rebuilt
  // after a single build.
  const both = await Promise.all([first.ensure(), first.ensure()]);
  expect(both.map((one) => one.ok && one.rebuilt)).toEqual([true, true]);
  expect(first.stats().builds).toBe(1);

  const next = keeper();
  expect(await next.ensure()).toMatchObject({ ok: true, rebuilt: false });
  // Bundle and build are unchanged, so the saved catalog is found, but its fingerprint differs and
  // it is built again under the same file name.
  given.fingerprint = "two";
  expect(await next.ensure()).toMatchObject({ ok: true, rebuilt: true });
  expect(readdirSync(folder("catalogs"))).toEqual([`${BUNDLE}-390.12_a_.json`]);
  // A new build number gives a new file name, and the older build's file must be gone afterwards.
  given.build = "400";
  await next.ensure();
  expect(readdirSync(folder("catalogs"))).toEqual([`${BUNDLE}-400.json`]);
});

test("a catalog with a gap is read once more, then kept as it is", async () => {
  const { store, given } = setUp();
  // Counts failed attempts too, unlike `stats().builds`, which rises only after a successful
  // build.
  let builds = 0;
  let isBusy = false;
  const keeper = () =>
    createCatalogKeeper({
      store,
      now: () => given.now,
      async build() {
        builds += 1;
        if (isBusy) return { ok: false, reason: "plutil timed out" };
        // A problem with "commands" counts as a gap; one with "templates" would not.
        const problems = [{ what: "commands", why: "plutil timed out" }];
        return { ok: true, catalog: { ...catalogOf(), commands: [], problems } };
      },
      fingerprint: async () => ({
        ok: true,
        bundle: BUNDLE,
        appPath: "",
        build: given.build,
        fingerprint: "one",
      }),
    });
  const first = keeper();
  // The first check builds, and the second builds again because of the gap. The third and fourth
  // find the fingerprint in `readAgain` and serve what is kept, hence two builds.
  for (let check = 0; check < 4; check += 1) await first.ensure();
  expect(builds).toBe(2);
  isBusy = true;
  expect(await keeper().ensure()).toMatchObject({ ok: true, rebuilt: false }); // what is known still serves
  expect(builds).toBe(3);
});

test("of two Final Cuts, the one in front is served", async () => {
  const { store, given } = setUp();
  const OTHER = "com.apple.FinalCutApp";
  let bundle = BUNDLE;
  const keeper = createCatalogKeeper({
    store,
    now: () => given.now,
    build: async () => ({ ok: true, catalog: { ...catalogOf(), bundle } }),
    fingerprint: async () => ({
      ok: true,
      bundle,
      appPath: "",
      build: given.build,
      fingerprint: "",
    }),
  });
  await keeper.ensure();
  bundle = OTHER; // the user opened it
  // The app in front is a listed release other than the current one, so `ensure` runs first.
  // Without it the menus would be refused as not the editor's.
  const shown = await catalogInFront(keeper, { ...scene, app: OTHER }, [BUNDLE, OTHER]);
  expect(shown).toMatchObject({ bundle: OTHER, commands: [{ keys: "cmd+alt+x" }] });
  // Finder is not a listed release, so nothing is checked and the last catalog stays, with its
  // menus untouched.
  const behind = await catalogInFront(keeper, { ...scene, app: "com.apple.finder" }, [BUNDLE]);
  expect(behind?.bundle).toBe(OTHER);
});

test("the menus of the app in front are kept with the build", async () => {
  const { given, keeper } = setUp();
  const first = keeper();
  // Refused even with the right bundle, since no catalog is known before the first `ensure`.
  expect(first.noteFrontmost(scene)).toEqual({ ok: false, reason: "not the editor" });
  await first.ensure();
  expect(first.noteFrontmost({ ...scene, menusSource: "cache" })).toEqual({
    ok: false,
    reason: "no live menus",
  });
  expect(first.noteFrontmost(scene)).toEqual({ ok: true, matched: 1 });
  // Exactly the default interval of ten minutes. The comparison is "at least", so a check falls
  // due and runs in the background while the menus are still noted.
  given.now += 600_000;
  expect(first.noteFrontmost(scene)).toEqual({ ok: true, matched: 1, checking: true });
  // The saved catalog holds the command without keys, so these come from the overlay that the
  // first keeper wrote to the store.
  const next = keeper();
  await next.ensure();
  expect(next.current()?.commands).toMatchObject([{ id: "ExportXML", keys: "cmd+alt+x" }]);
});

test("a proven key raises its control, for the same file alone", async () => {
  const { store, keeper } = setUp();
  const kept = keeper();
  await kept.ensure();
  const record = { sha256: SHA, keys: [KEY], state: "used" as const, at: "2026-01-05" };
  const state = () => kept.current()?.templates[0]?.controls.map(({ verified }) => verified);
  // The key is the same but the file's hash is not, so no control may be raised.
  kept.markVerified({ ...record, sha256: "b".repeat(64) });
  expect(state()).toEqual(["candidate", "unverified"]);
  kept.markVerified(record);
  // The keeper holds the catalog as it was built, where the control is still a candidate, so the
  // later proof can take the place of "used".
  kept.markVerified({ ...record, state: "round-trip", at: "2026-01-06" });
  expect(state()).toEqual(["round-trip", "unverified"]);
  // A fresh store reads from disk and finds two entries, one for each file hash; both records for
  // the first hash share one.
  expect(createCatalogStore({ dir: folder("catalogs"), now: Date.now }).loadVerified().size).toBe(
    2,
  );
  // Each change spoils one field of a good record, and the error must name that field, so a
  // refusal for some other reason fails the test.
  for (const [change, why] of [
    [{ sha256: "short" }, "sha256"],
    [{ state: "candidate" as const }, "used or round-trip"],
    [{ at: "2026-1-5" }, "day"],
    [{ keys: Array.from({ length: 401 }, () => KEY) }, "template keys"],
  ] as const)
    expect(() => store.markVerified({ ...record, ...change })).toThrow(why);
});

// The last text is valid JSON of the right version, padded with spaces past 4 MiB, so only its
// size is wrong.
test.each([
  ["damaged", "{"],
  ["of another version", '{"v":2,"templates":{}}'],
  ["too large", `{"v":1,"templates":{}}${" ".repeat(4 * 1024 * 1024)}`],
])("proven keys in a file that is %s are moved aside, never written over", (_, text) => {
  const { store } = setUp();
  const record = { sha256: SHA, keys: [KEY], state: "used" as const, at: "2026-01-05" };
  store.markVerified(record);
  writeFileSync(folder("catalogs", VERIFIED_FILE), text);
  store.markVerified(record);
  const aside = readdirSync(folder("catalogs")).find((name) => name.includes(".corrupt-")) ?? "";
  expect(readFileSync(folder("catalogs", aside), "utf8")).toBe(text);
  // The one entry comes from the second write, which began a new file.
  expect(store.loadVerified().size).toBe(1);
});

test("a catalog of another version is not taken, and a failed save tells so", async () => {
  const { store, keeper } = setUp();
  await keeper().ensure();
  const file = folder("catalogs", `${BUNDLE}-390.12_a_.json`);
  // The mask drops the file type bits and leaves the permissions: read and write for the owner
  // alone.
  expect(statSync(file).mode & 0o777).toBe(0o600);
  // Written under the name that `load` looks for, so the version alone makes it return null.
  writeFileSync(file, JSON.stringify({ ...catalogOf(), v: CATALOG_V + 1 }));
  expect(store.load(BUNDLE, "390.12 (a)")).toBeNull();
  expect(() => store.save({ ...catalogOf(), bundle: null })).toThrow("needs a bundle id");
  chmodSync(file, 0o600);
});
