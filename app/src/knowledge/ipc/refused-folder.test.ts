import { mkdirSync } from "node:fs";
import { expect, test } from "vitest";
import { createTestChannels } from "#dev/test-kit/channels.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { loadPersona } from "#main/memory/persona.ts";
import { type CorpusCounts, registerContentSourcesIpc } from "./content-sources.ts";

const folder = testFolder();

function openPage() {
  const page = createTestChannels();
  const settings = { knowledgeDir: "", personaDir: "" };
  let corpus: CorpusCounts | null = null;
  registerContentSourcesIpc({
    channels: page.registry,
    fromTrustedFrame: page.fromTrustedFrame,
    home: folder("home"),
    settings: () => settings,
    saveSettings: (patch) => Object.assign(settings, patch) && {},
    corpus: () => corpus,
    async corpusReady() {
      // The system asks whether Ottervale may read the second one, and the user says no.
      if (settings.knowledgeDir !== folder("home", "private"))
        corpus = { dir: settings.knowledgeDir, bytes: 0, corpusFiles: 2 };
    },
    reloadKnowledge: async () => null,
    syncKnowledgeWatch: () => {},
    defaultKnowledgeDir: () => folder("data", "knowledge"),
    readersInstallable: () => false,
    persona: () => loadPersona(""),
    reloadPersona: () => loadPersona(""),
    personaFormDir: () => folder("data", "persona"),
    openFolder: () => {},
  });
  return { page, settings };
}

test("a new folder that can't be read does not cost the user the one before", async () => {
  for (const name of ["notes", "private"]) mkdirSync(folder("home", name), { recursive: true });
  const { page, settings } = openPage();
  await page.ask("knowledge:setPath", "~/notes");
  expect(await page.ask("knowledge:setPath", "~/private")).toHaveProperty("error");
  // The page still shows the first folder. After a restart, the second one would be used.
  expect(await page.ask("knowledge:status")).toMatchObject({ dir: folder("home", "notes") });
  expect(settings.knowledgeDir).toBe(folder("home", "notes"));
});

test.each(["Mobile Documents/com~apple~CloudDocs/Notes", "CloudStorage/Dropbox/Notes"])(
  "on a Mac, ~/Library/%s is refused with the reason",
  async (path) => {
    mkdirSync(folder("home", "Library", ...path.split("/")), { recursive: true });
    const answer = await openPage().page.ask("knowledge:setPath", `~/Library/${path}`);
    expect(answer).toEqual({ error: expect.stringMatching(/cloud/i) });
  },
);
