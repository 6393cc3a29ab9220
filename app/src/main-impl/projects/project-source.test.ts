import { expect, test } from "vitest";
import { load } from "#main/knowledge/corpus/index.ts";
import { buildIndex } from "#main/knowledge/retrieval/index.ts";
import type { ActiveProject } from "#main/projects/registry/index.ts";
import { deferred } from "#main/shared/async.ts";
import { createMaterial } from "../knowledge/material.ts";
import { createProjectSource } from "./project-source.ts";

const film: ActiveProject = {
  id: "1",
  name: "Film",
  instructions: "Prefer shortcuts.",
  searchGeneral: true,
  documents: [{ rel: "cut.md", text: "The rough cut is due on Friday." }],
};
const index = buildIndex([{ rel: "home.md", text: "The cut flowers are due on Monday." }]);
const corpus = () => ({ ...load("/none"), text: "Core", index });

test("the project in use answers first, and the knowledge folder only if the project allows it", async () => {
  let active: ActiveProject | null = film;
  const source = createProjectSource({ active: async () => active });
  const material = createMaterial({ corpus, project: () => source.current() });
  expect(material.text()).toBe("Core");
  await source.refresh();
  expect(material.text()).toMatch(/“Film”.*\n\nPrefer shortcuts\.[^]*\n\nCore$/);
  expect(material.excerptsFor("When is the cut due?").text).toMatch(/Friday[^]*Monday/);
  active = { ...film, searchGeneral: false };
  await source.refresh();
  expect(material.forQuestion("When is the cut due?")).not.toMatch(/Core|Monday/);
});

test("a project that is still being read when the account changes is dropped", async () => {
  const slow = deferred<ActiveProject>();
  const source = createProjectSource({ active: () => slow.promise });
  const refreshing = source.refresh();
  source.forget();
  slow.resolve(film);
  await refreshing;
  expect(source.current()).toBeNull();
});
