import { existsSync, mkdirSync, rmSync, writeFileSync } from "node:fs";
import { beforeEach, expect, test } from "vitest";
import { createTestChannels, type TestChannels } from "#dev/test-kit/channels.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { loadPersona } from "#main/memory/persona.ts";
import { type CorpusCounts, registerContentSourcesIpc } from "./content-sources.ts";

const folder = testFolder();
let page: TestChannels;
let settings: { knowledgeDir: string; personaDir: string };
let opened: string[];
let canLoad: boolean;
let canSave: boolean;
let isWatched: boolean;

beforeEach(() => {
  for (const name of ["Banana", "apple", "cherry", ".hidden", ".ssh", "Library"])
    mkdirSync(folder("home", name), { recursive: true });
  writeFileSync(folder("home", "apple", "me.md"), "Call me Ada.");
  page = createTestChannels();
  opened = [];
  canLoad = true;
  canSave = true;
  settings = { knowledgeDir: "", personaDir: "" };
  let corpus: CorpusCounts | null = null;
  let persona = loadPersona("");
  registerContentSourcesIpc({
    channels: page.registry,
    fromTrustedFrame: page.fromTrustedFrame,
    home: folder("home"),
    settings: () => settings,
    saveSettings(patch) {
      if (canSave) Object.assign(settings, patch);
      return canSave ? {} : { _writeError: "ENOSPC" };
    },
    corpus: () => corpus,
    async corpusReady() {
      if (canLoad)
        corpus = { dir: settings.knowledgeDir, bytes: 7, corpusFiles: 2, skipped: ["a.md"] };
    },
    reloadKnowledge: async () => null,
    syncKnowledgeWatch: () => void (isWatched = existsSync(folder("data", "knowledge"))),
    defaultKnowledgeDir: () => folder("data", "knowledge"),
    readersInstallable: () => false,
    persona: () => persona,
    reloadPersona: () => (persona = loadPersona(settings.personaDir)),
    personaFormDir: () => folder("data", "persona"),
    openFolder: (path) => opened.push(path),
  });
});

test.each([
  { asked: undefined, listed: "home" }, // the default folder is not one that can be chosen
  { asked: ["apple"], listed: "home/apple" },
  { asked: ["apple", "me.md"], listed: "home/apple" },
  { asked: ["gone"], listed: "home" },
  { asked: [".ssh"], listed: "home" },
  { asked: [".."], listed: "home" },
  { asked: "~/apple", listed: "home/apple" },
])("browsing $asked lists $listed", async ({ asked, listed }) => {
  const path = Array.isArray(asked) ? folder("home", ...asked) : asked;
  expect(await page.ask("knowledge:browse", path)).toMatchObject({ path: folder(listed) });
});

test("lists folders by name, without those that can't be opened here", async () => {
  const listing = {
    parent: folder(),
    folders: [{ name: "apple" }, { name: "Banana" }, { name: "cherry" }],
  };
  expect(await page.ask("persona:browse")).toMatchObject(listing);
});

test.each([
  { path: " ", error: "Enter a folder path." },
  { path: "~/apple/me.md", error: "That path is not a folder." },
  { path: "~apple", error: "That folder does not exist or is not readable." },
  {
    path: "~/.ssh",
    error: "Choose a folder inside your home directory (and not a credential store).",
  },
])("refuses '$path' as the knowledge folder", async ({ path, error }) => {
  expect(await page.ask("knowledge:setPath", path)).toEqual({ error });
  expect(await page.as("overlay").ask("knowledge:setPath", path)).toEqual({ error: "Rejected." });
});

test("answers with what a new folder holds, or says that it could not be read", async () => {
  const chosen = {
    dir: folder("home", "apple"),
    fileCount: 2,
    coreBytes: 7,
    evicted: 1,
    chunks: 0,
  };
  expect(await page.ask("knowledge:setPath", "~/apple")).toMatchObject(chosen);
  canLoad = false;
  expect(await page.ask("knowledge:setPath", "~/cherry")).toEqual({
    error: "That folder does not exist or is not readable.",
  });
});

test("a reload reports documents only if it could read the folder", async () => {
  expect(await page.ask("knowledge:reload")).toMatchObject({ fileCount: 2 });
  canLoad = false;
  expect(await page.ask("knowledge:reload")).toBeNull();
  canLoad = true;
  await page.ask("knowledge:setPath", "~/apple");
  rmSync(folder("home", "apple"), { recursive: true });
  expect(await page.ask("knowledge:reload")).toBeNull();
});

test("opening the default folder makes it, and then watches it for new documents", async () => {
  expect(await page.ask("knowledge:open")).toBe(folder("data", "knowledge"));
  expect({ opened, isWatched }).toEqual({ opened: [folder("data", "knowledge")], isWatched: true });
});

test("the form takes over from a chosen folder, and a blank one leaves the folder in use", async () => {
  const apple = folder("home", "apple");
  expect(await page.ask("persona:setPath", apple)).toMatchObject({ dir: apple, fileCount: 1 });
  const blank = { ok: true, empty: true, inUse: false };
  expect(await page.ask("persona:save-form", { name: "" })).toMatchObject(blank);
  expect(await page.ask("persona:open")).toBe(apple);

  const saved = { ok: true, empty: false, inUse: true, fileCount: 1 };
  expect(await page.ask("persona:save-form", { name: "Ada" })).toEqual(saved);
  expect(await page.ask("persona:form")).toMatchObject({ form: { name: "Ada" }, inUse: true });
  expect(await page.ask("persona:status")).toMatchObject({ files: ["00_PERSONA.md"] });

  expect(await page.ask("persona:save-form", {})).toMatchObject(blank);
  expect(await page.ask("persona:open")).toBeNull();
  expect(opened).toEqual([apple]);
});

test("a choice that could not be saved is not reported as in use", async () => {
  canSave = false;
  const refused = "That couldn’t be saved. Try again.";
  const apple = folder("home", "apple");
  expect(await page.ask("knowledge:setPath", apple)).toEqual({ error: refused });
  expect(await page.ask("persona:setPath", apple)).toEqual({ error: refused });
  expect(await page.ask("persona:save-form", { name: "Ada" })).toEqual({
    ok: false,
    reason: refused,
  });
});

test("a new folder that can't be read does not cost the user the one before", async () => {
  const apple = folder("home", "apple");
  await page.ask("knowledge:setPath", "~/apple");
  canLoad = false; // the system asks whether Ottervale may read it, and the user says no
  expect(await page.ask("knowledge:setPath", "~/cherry")).toHaveProperty("error");
  // The page still shows the first folder. After a restart, the second one would be used.
  expect(await page.ask("knowledge:status")).toMatchObject({ dir: apple });
  expect(settings.knowledgeDir).toBe(apple);
});

test.each(["Mobile Documents/com~apple~CloudDocs/Notes", "CloudStorage/Dropbox/Notes"])(
  "on a Mac, ~/Library/%s is refused with the reason",
  async (path) => {
    mkdirSync(folder("home", "Library", ...path.split("/")), { recursive: true });
    const answer = await page.ask("knowledge:setPath", `~/Library/${path}`);
    expect(answer).toEqual({ error: expect.stringMatching(/cloud/i) });
  },
);
