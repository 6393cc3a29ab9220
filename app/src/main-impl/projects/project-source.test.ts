import { expect, test, vi } from "vitest";
import { load } from "#main/knowledge/corpus/index.ts";
import { buildIndex } from "#main/knowledge/retrieval/index.ts";
import type { ActiveProject } from "#main/projects/registry/index.ts";
import { deferred } from "#main/shared/async.ts";
import { createMaterial } from "../knowledge/material.ts";
import { createProjectSource, type ProjectSource } from "./project-source.ts";

const film: ActiveProject = {
  id: "1",
  name: "Film",
  instructions: "Prefer shortcuts.",
  searchGeneral: true,
  documents: [{ id: "a", rel: "cut.md", version: 1 }],
  readDocuments: async () => [{ rel: "cut.md", text: "The rough cut is due on Friday." }],
};
const home = { rel: "home.md", text: "The cut flowers are due on Monday." };
const corpus = () => ({
  ...load("/none"),
  text: "Core",
  index: buildIndex([home]),
  bodies: new Map([[home.rel, home.text]]),
});
/** What a question takes along of the project alone. */
const excerptsOf = (source: ProjectSource, question: string) =>
  createMaterial({ corpus: () => null, project: () => source.current() }).excerptsFor(question);

test("the project in use answers first, and the knowledge folder only if the project allows it", async () => {
  let active: ActiveProject | null = film;
  const source = createProjectSource({ active: () => active });
  const material = createMaterial({ corpus, project: () => source.current() });
  expect(material.text()).toBe("Core");
  await source.refresh();
  expect(material.text()).toMatch(/“Film”.*\n\nPrefer shortcuts\.[^]*\n\nCore$/);
  expect(material.excerptsFor("When is the cut due?").text).toMatch(/Friday[^]*Monday/);
  active = { ...film, searchGeneral: false };
  await source.refresh();
  expect(material.forQuestion("When is the cut due?")).not.toMatch(/Core|Monday/);
});

test("a document of the project is found by its name", async () => {
  const readDocuments = async () => [{ rel: "Shot list.csv", text: "Beach;noon" }];
  const source = createProjectSource({ active: () => ({ ...film, readDocuments }) });
  await source.refresh();
  expect(excerptsOf(source, "What is in the shot list?")).toEqual({
    text: expect.stringMatching(/^Relevant .*“Film”\.\n\n<excerpt[^]*Beach/),
    sources: ["Shot list.csv"],
  });
});

test("a question that shares no word with the documents comes with parts of all of them", async () => {
  const readDocuments = async () => [
    { rel: "offer.pdf", text: "Cabinets: 4,200 euros." },
    { rel: "log.txt", text: "Measured the walls. ".repeat(5000) },
  ];
  const source = createProjectSource({ active: () => ({ ...film, readDocuments }) });
  await source.refresh();
  const { text } = excerptsOf(source, "What does it cost?");
  expect(text).toMatch(/4,200[^]*Measured/);
  expect(text.length).toBeLessThan(25_000);
});

test("a renamed project keeps its index, and a new one applies before its documents are read", async () => {
  const slow = deferred<{ rel: string; text: string }[]>();
  const readDocuments = vi.fn(film.readDocuments);
  let active: ActiveProject = { ...film, readDocuments };
  const source = createProjectSource({ active: () => active });
  await source.refresh();
  active = { ...active, name: "Short film" };
  await source.refresh();
  expect(excerptsOf(source, "the cut").text).toMatch(/“Short film”[^]*Friday/);
  expect(readDocuments).toHaveBeenCalledOnce();

  active = { ...film, id: "2", name: "Garden", readDocuments: () => slow.promise };
  const reading = source.refresh();
  expect(source.current()?.text).toContain("“Garden”");
  expect(excerptsOf(source, "the cut").text).toBe("");
  slow.resolve([{ rel: "cut.md", text: "Cut the roses in March." }]);
  await reading;
  expect(excerptsOf(source, "the cut").text).toContain("March");
});

test("a project that is still being read when the account changes is dropped", async () => {
  const slow = deferred<{ rel: string; text: string }[]>();
  const source = createProjectSource({
    active: () => ({ ...film, readDocuments: () => slow.promise }),
  });
  const refreshing = source.refresh();
  source.forget();
  slow.resolve([]);
  await refreshing;
  expect(source.current()).toBeNull();
});
