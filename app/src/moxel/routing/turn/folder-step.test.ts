/*
 * Drives createFolderStep through whole turns with stubbed folder sources, screen and clock. A
 * test sends words through `ask`, then looks at the outcome, the lines said, the progress cards
 * and the paths that were read. Several tests send two turns to one step, because the open
 * question and the last folder read live inside it. The rest cover wording that should not start a
 * read, failed reads, and a read replaced by a newer one.
 */
import { expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import type { FolderCandidate } from "#main/moxel/gates/turn-sources/index.ts";
import { deferred } from "#main/shared/async.ts";
import { ROUTING_LINES } from "../lines.ts";
import type { FolderRead, FolderSources } from "../neighbours.ts";
import { createFolderStep, type FolderStepDeps } from "./folder-step.ts";

const intent = { intent: "general", confidence: 0.7, reason: "question" } as const;
/**
 * The two Contracts folders share a name and a place, so only their parents, Acme and Old, can
 * tell them apart.
 */
const FOLDERS: FolderCandidate[] = [
  { name: "Taxes", where: "desktop", path: "/u/Desktop/Taxes" },
  { name: "Contracts", where: "documents", path: "/u/Documents/Acme/Contracts" },
  { name: "Contracts", where: "documents", path: "/u/Documents/Old/Contracts" },
];
/**
 * The window is titled "Taxes" but belongs to a mail app, so by default no folder counts as being
 * in front, although the frontFolder stub would return one.
 */
const MAIL = { granted: true, app: "com.apple.mail", windowTitle: "Taxes", docTitle: "" };

/**
 * `load` replaces the folder loader and `deps` overrides any other stub. Each call builds a new
 * step, so no question or last folder leaks between tests.
 */
function setUp(load?: FolderSources["loadFolderSource"], deps: Partial<FolderStepDeps> = {}) {
  const said: string[] = [];
  const cards: unknown[] = [];
  const clock = createTestClock();
  const folders: FolderSources = {
    // Compares with the lowered name because folderSource hands names over in lower case.
    findFolders: async (name) => FOLDERS.filter((it) => it.name.toLowerCase() === name),
    loadFolderSource: vi.fn(load ?? (async () => ({ ok: true, source: { locked: 2 } }) as const)),
    // "odd" is no known mode, so the tests can see it fall back to "passages". Echoing the
    // question as content shows which words the excerpts were made for.
    excerptsFor: (_source, question, { whole }) => ({
      mode: whole ? "whole" : "odd",
      documents: [{ source: "a.txt", content: question }],
    }),
  };
  const step = createFolderStep({
    clock,
    neighbours: { folders },
    platform: "windows",
    places: () => ({}),
    showWork: (_key, wish) => cards.push(wish),
    clearWork: () => cards.push("cleared"),
    readScene: async () => MAIL,
    frontFolder: async () => ({ ok: true, path: "/u/Desktop/Taxes/" }),
    ...deps,
  });
  const ask = (words: string) =>
    step.turnFolderStep({ words, intent, say: (line) => said.push(line) });
  const pathsRead = () => vi.mocked(folders).loadFolderSource.mock.calls.map(([path]) => path);
  return { step, ask, said, cards, clock, pathsRead };
}

test("answers from the named folder, showing progress, and remembers it", async () => {
  const { ask, cards, pathsRead } = setUp(async (_path, { onProgress }) => {
    onProgress({ done: 1, total: 4 });
    return { ok: true, source: { locked: 2 } };
  });
  expect(await ask("What is the total in my Taxes folder?")).toMatchObject({
    intent: { intent: "general", reason: "folder" },
    source: { folder: { name: "Taxes", mode: "passages", locked: 2, notLocal: 0, unread: [] } },
  });
  expect(cards).toEqual([
    { lead: "Reading Taxes", progress: null },
    { lead: "Reading Taxes", sub: "1 of 4", progress: 0.25 },
    "cleared",
  ]);
  // "That folder" carries no name and Mail is in front, so the second read can only come from the
  // remembered folder.
  await ask("Who is named in that folder?");
  expect(pathsRead()).toEqual(["/u/Desktop/Taxes", "/u/Desktop/Taxes"]);
});

test("leaves the clips of a film that is typed for to the video team", () => {
  const { step } = setUp();
  expect(step.folderSource("make a film from the clips in my Taxes folder")).toBeNull();
  expect(step.folderSource("make a table from the Taxes folder")).toMatchObject({ name: "taxes" });
});

test("reads no folder for a request that was taken back", async () => {
  const { step, pathsRead } = setUp();
  const ask = {
    words: "Make a table from the Taxes folder, oh never mind",
    intent: { ...intent, reason: "taken-back" } as const,
    // Fails the test as soon as a line is said, so silence needs no check of its own.
    say: () => expect.fail("Nothing is to be said."),
  };
  expect(await step.turnFolderStep(ask)).toEqual({ intent: ask.intent });
  expect(pathsRead()).toEqual([]);
});

// The reply "the old one" only picks a folder. The task, `asked` and the excerpts must all carry
// the first request, and its "make" gives the whole mode.
test("asks which one, then makes the first request's task from the pick", async () => {
  const { ask, said, pathsRead } = setUp();
  const asked = "Make a table from the Contracts folder";
  expect(await ask(asked)).toEqual({ intent, declined: true });
  expect(said).toEqual([
    "Which one: Contracts in Acme, in Documents, or Contracts in Old, in Documents?",
  ]);
  expect(await ask("the old one")).toMatchObject({
    intent: { intent: "task", reason: "folder-make", task: asked },
    makeFrom: { folder: { mode: "whole", asked, documents: [{ content: asked }] } },
  });
  expect(pathsRead()).toEqual(["/u/Documents/Old/Contracts"]);
});

// 120,000 ms equals CHOICE_MS: a question of exactly that age is already too old, because the
// comparison is strict.
test.each<[string, (rig: ReturnType<typeof setUp>) => unknown]>([
  ["other words", ({ ask }) => ask("call Acme")],
  ["time", ({ clock }) => clock.advance(120_000)],
  ["a change of account", ({ step }) => step.forget()],
])("the question is dropped by %s", async (_name, drop) => {
  const rig = setUp();
  await rig.ask("Summarise the Contracts folder");
  expect(rig.step.folderChoicePending()).toBe(true);
  await drop(rig);
  // "The first one" would pick a folder if the question were still open. Getting the bare intent
  // back shows that it is gone.
  expect(await rig.ask("the first one")).toEqual({ intent });
});

test('asks for a name when "this folder" is not in front', async () => {
  const { ask, said } = setUp();
  await ask("Summarise this folder");
  expect(said).toEqual(["Which folder do you mean?"]);
  // The name comes from the reply, while `asked` stays the sentence that led to the question.
  const folder = { name: "Taxes", asked: "Summarise this folder" };
  expect(await ask("the Taxes one")).toMatchObject({ source: { folder } });
});

// Undefined means that no second line is said. The first two rows count as a new request and small
// talk, so the question lapses; "Book club" is taken as a folder's name and searched for.
test.each([
  ["Search for flights", undefined],
  ["Good morning", undefined],
  ["Book club", "I couldn’t find a folder called book club."],
])("after “Which folder do you mean?”, %j is answered with %j", async (words, line) => {
  const { ask, said } = setUp();
  await ask("Summarise this folder");
  await ask(words);
  expect(said[1]).toBe(line);
});

// The Error row makes the loader reject, which has to end in the same kind of spoken line as a
// reported failure.
test.each<[FolderRead | Error, string]>([
  [{ ok: false, reason: "empty" }, "I couldn't find anything I can read in Taxes."],
  [{ ok: false, reason: "denied" }, "Windows won’t let me open Taxes."],
  [
    { ok: false, reason: "not-local", notLocal: 3 },
    "The 3 files in Taxes are only in the cloud. Download them and ask me again.",
  ],
  [new Error("EIO"), "I couldn't read Taxes."],
])("explains a read that ends in %j", async (read, line) => {
  const { ask, said } = setUp(async () => (read instanceof Error ? Promise.reject(read) : read));
  expect(await ask("Summarise my Taxes folder")).toEqual({ intent, declined: true });
  expect(said).toEqual([line]);
});

test.each([
  "Why are my emails going to the promotions folder?",
  "What is the node_modules folder for?",
  "What does the padlock on the folder mean?",
  "What's the difference between the inbox and the archive folder?",
  "Explain the difference between a folder and a label",
])("“%s” is left to be answered", async (words) => {
  const { ask, said, pathsRead } = setUp(undefined, {
    frontFolder: async () => ({ ok: false, reason: "no-window" }),
  });
  // Equality with the bare intent shows that the turn was neither declined nor given a source.
  expect(await ask(words)).toEqual({ intent });
  expect([said, pathsRead()]).toEqual([[], []]);
});

test("a replaced read says nothing and leaves the newer read's card up", async () => {
  // The first read is resolved only after the second has started, and the second is left pending,
  // so its card should still be up at the end.
  const reads = [deferred<FolderRead>(), deferred<FolderRead>()];
  const queue = [...reads];
  const { ask, said, cards, clock } = setUp(
    () => (queue.shift() ?? deferred<FolderRead>()).promise,
  );
  const first = ask("Summarise my Taxes folder");
  // Lets the first turn get as far as its read before the second one replaces it.
  await clock.advance(0);
  void ask("Read my Taxes folder");
  await clock.advance(0);
  // Even a successful result must be dropped here, because the read was aborted before it arrived.
  reads[0]?.resolve({ ok: true, source: {} });
  expect(await first).toEqual({ intent, declined: true });
  expect([said, cards.includes("cleared")]).toEqual([[], false]);
});

test.each([
  {
    present: true,
    words: "Summarise my Recipes folder",
    line: "I couldn’t find a folder called recipes.",
  },
  { present: true, words: "What is in the attached files?", line: undefined },
  { present: false, words: "Summarise my Taxes folder", line: ROUTING_LINES.noFolders },
  { present: false, words: "What is in the attached files?", line: undefined },
])("$words, with folder sources $present", async ({ present, words, line }) => {
  const { ask, said } = setUp(undefined, present ? {} : { neighbours: {} });
  // `line && true` is undefined for rows without a line, so one check covers both declined turns
  // and those passed on.
  expect((await ask(words)).declined).toBe(line && true);
  expect(said[0]).toBe(line);
});
