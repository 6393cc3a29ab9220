/*
 * Tests what is kept and what is read anew about the two editors, on installs written into a test
 * folder. `setUp` returns the scene object that `readScene` hands out, so a test switches the app
 * in front by changing `front` between two calls. The order of calls matters: later answers depend
 * on the catalogs and the last seen release that earlier ones left behind.
 */
import { expect, test, vi } from "vitest";
import { writePremiere } from "#dev/editors/installs/premiere.ts";
import { RESOLVE_ID, resolvePath, writeResolve } from "#dev/editors/installs/resolve.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { pickAdapter } from "#main/platform/index.ts";
import type { Runner } from "#main/platform/types.ts";
import { createEditorApps, type EditorAppsDeps } from "./editor-apps.ts";

const NOW = Date.UTC(2026, 0, 5, 9);
/**
 * Nothing may carry over between tests: one writes a Resolve, and the next expects none.
 */
const folder = testFolder();

function setUp(changes: Partial<EditorAppsDeps> = {}) {
  const front = {
    app: "com.apple.finder",
    menus: [] as { path: string; shortcut: string; enabled: true }[],
  };
  // Names Resolve's path whether or not a test has written an app there.
  const look = vi.fn<Runner>(async () => ({
    stdout: `${RESOLVE_ID}\n${resolvePath(folder("Mac"))}\n`,
    stderr: "",
  }));
  const apps = createEditorApps({
    tools: { apps: pickAdapter("darwin", { run: look }).apps },
    run: async () => {
      throw new Error("no Python may run");
    },
    readScene: async () => front,
    now: () => NOW,
    folders: { root: folder("Mac"), home: null },
    ...changes,
  });
  return { apps, front, look };
}

test("keeps Premiere Pro's catalog, and takes the release that was last in front", async () => {
  const { apps, front } = setUp();
  expect(await apps.catalog("premiere")).toBeNull();
  expect(await apps.isInstalled("premiere")).toBe(false);
  writePremiere(folder("Mac"), { year: 2024, version: "24.6" });
  writePremiere(folder("Mac"), { year: 2025, version: "25.1" });
  expect(await apps.isInstalled("premiere")).toBe(true);
  const newest = await apps.catalog("premiere");
  expect(newest).toMatchObject({ app: { version: "25.1" } });
  expect(await apps.catalog("premiere")).toBe(newest);
  writePremiere(folder("Mac"), { year: 2025, version: "25.2" });
  // The kept catalog still says 25.1. Only its bundle is used here, to pick the install from a
  // fresh search.
  expect(await apps.premiereVersion()).toBe("25.2");

  front.app = "com.adobe.PremierePro.24";
  expect(await apps.app("premiere")).toEqual({ bundleId: front.app });
  expect(apps.bundlesOf("premiere", front)).toEqual([front.app]);
  expect(apps.bundlesOf("resolve", front)).toEqual([]);
  front.app = "com.ottervale.app";
  // An app that is no editor leaves the remembered release as it was, so 2024 still wins over the
  // newer 2025.
  expect(await apps.catalog("premiere")).toMatchObject({ app: { version: "24.6" } });
  front.app = "com.adobe.PremierePro.23"; // runs, but its files are gone
  // No install matches the remembered id, so the answer falls back to the catalog kept without a
  // bundle, the same object as before.
  expect(await apps.catalog("premiere")).toBe(newest);
});

test("a kept Resolve catalog runs no tool, and shows the live menus and the proven edition", async () => {
  writeResolve(folder("Mac"));
  // Proves the edition only while Resolve is in front. The source "product-name" is what makes
  // `editionOf` keep the result.
  const edition = vi.fn<NonNullable<EditorAppsDeps["edition"]>>(async (catalog, { running }) =>
    running
      ? { ...catalog, edition: { ...catalog.edition!, value: "studio", source: "product-name" } }
      : catalog,
  );
  const { apps, front, look } = setUp({ edition });
  expect(await apps.catalog("resolve")).toMatchObject({ edition: { value: "unknown" } });
  front.app = RESOLVE_ID;
  front.menus = [{ path: "File > Import > Timeline…", shortcut: "⇧⌘I", enabled: true }];
  for (let asked = 0; asked < 2; asked += 1)
    expect(await apps.catalog("resolve")).toMatchObject({
      edition: { value: "studio" },
      commands: [{ keys: "cmd+shift+i" }, { keys: null }],
    });
  // Three catalogs were asked for. The first, with Finder in front, proved nothing, the second
  // proved Studio, and the third took the kept proof.
  expect(edition).toHaveBeenCalledTimes(2);
  expect(look).toHaveBeenCalledTimes(1);
});

test("a Resolve that was not found is looked for again, and gets no finish", async () => {
  const { apps } = setUp();
  const request = { timeline: "Trip", dir: "/Edits/Trip", features: ["render"] };
  expect(await apps.resolveFinish(request)).toMatchObject({ ran: false, why: "not-installed" });
  // The tool names a path with no app at it. Such a catalog is dropped at once, so the install
  // written next is found without a new `createEditorApps`.
  expect(await apps.catalog("resolve")).toMatchObject({ installed: false, why: "unreadable" });
  writeResolve(folder("Mac"));
  expect(await apps.resolveFinish(request)).toMatchObject({
    outcome: { render: { status: "skipped", why: "edition-unconfirmed" } },
  });
  expect(await apps.catalog("finalcut")).toBeNull();
});

test("a screen or an install that can't be read is not known, and never an error", async () => {
  const fails = async () => {
    throw new Error("not now");
  };
  const { apps } = setUp({ readScene: fails, build: { resolve: fails, premiere: fails } });
  // With no base catalog, the answer is null before the screen is read. Premiere Pro's path below
  // does read it, and takes the failure as no scene.
  expect(await apps.catalog("resolve")).toBeNull();
  expect(await apps.app("premiere")).toBeNull();
});
