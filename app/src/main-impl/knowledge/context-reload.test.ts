import { on } from "node:events";
import { appendFileSync, mkdirSync, watch, writeFileSync } from "node:fs";
import { setImmediate as nextTurn } from "node:timers/promises";
import { beforeEach, expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import type { StreamParams } from "#main/providers/types.ts";
import type { Settings } from "#main/services/settings/types.ts";
import { DEFAULTS } from "#main/services/settings/defaults.ts";
import { deferred, type Deferred } from "#main/shared/async.ts";
import { type KnowledgeCorpus, load } from "#main/knowledge/corpus/index.ts";
import {
  concernsDocuments,
  createContextReload,
  FAILED_LOAD_RETRY_MS,
  KNOWLEDGE_WATCH_DEBOUNCE_MS,
  MISSING_FOLDER_CHECK_MS,
} from "./context-reload.ts";

const folder = testFolder();
beforeEach(() => {
  for (const level of ["log", "error"] as const) vi.spyOn(console, level).mockReturnValue();
});
const corpusOf = (text: string): KnowledgeCorpus => ({ ...load(folder("none")), text });

interface World {
  provider?: Settings["provider"];
  env?: NodeJS.ProcessEnv;
  /** "" for the account's own folder. */
  chosen?: string;
}
function setUp({ provider = "claude-code", env = {}, chosen = "" }: World = {}) {
  const clock = createTestClock();
  const pushes: unknown[] = [];
  const loads: Deferred<KnowledgeCorpus>[] = [];
  const warmed: StreamParams[] = [];
  const warmSession = (params: StreamParams) => warmed.push(params) > 0;
  const context = createContextReload({
    clock,
    env,
    settings: () => ({
      ...DEFAULTS,
      apiKeys: {},
      provider,
      personaDir: "p",
      knowledgeDir: chosen,
    }),
    send: (channel, ...[payload]) => void pushes.push([channel, payload]),
    knowledgeDir: () => folder("docs"),
    loadCorpus() {
      const load = deferred<KnowledgeCorpus>();
      loads.push(load);
      return load.promise;
    },
    loadPersona: (dir) => {
      if (warmed.length > 1) throw new Error("unreadable");
      return { dir, text: "Call me Ada.", files: [], bytes: 12, truncated: false };
    },
    createProvider: () => ({ warmSession }),
    meetingContext: () => "",
  });
  return { clock, pushes, loads, warmed, context };
}
const indexing = (active: boolean) => ["knowledge:indexing", { active }];

test("applies only the newest load, but still reports an older one that fails", async () => {
  const { context, loads, pushes, warmed } = setUp();
  const old = context.reloadKnowledge();
  const young = context.reloadKnowledge();
  loads[1]?.resolve(corpusOf("new"));
  await young;
  loads[0]?.reject(new Error("gone"));
  expect(await old).toMatchObject({ text: "new" });
  expect(pushes).toEqual([
    indexing(true),
    indexing(true),
    indexing(false),
    ["notice", expect.objectContaining({ kind: "warning" })],
  ]);
  expect(warmed).toMatchObject([{ feature: "ask", prompt: { input: { request: "" } } }]);
});

test("a load that fails is repeated until it works, and the user is told once", async () => {
  const { context, loads, pushes, clock } = setUp();
  mkdirSync(folder("docs"));
  const first = context.reloadKnowledge();
  loads[0]?.reject(new Error("the folder cannot be listed"));
  await first;
  await clock.advance(FAILED_LOAD_RETRY_MS);
  loads[1]?.reject(new Error("the folder cannot be listed"));
  await context.corpusReady();
  await clock.advance(2 * FAILED_LOAD_RETRY_MS);
  loads[2]?.resolve(corpusOf("here again"));
  await context.corpusReady();
  expect(context.corpus()).toMatchObject({ text: "here again" });
  expect(pushes.filter((push) => Array.isArray(push) && push[0] === "notice")).toHaveLength(1);
  expect(clock.waiting).toBe(0);
  context.close();
});

test("whoever waits for the documents gets those of the newest load", async () => {
  const { context, loads } = setUp();
  const old = context.reloadKnowledge();
  const ready = context.corpusReady().then(() => context.corpus());
  void context.reloadKnowledge();
  loads[0]?.resolve(corpusOf("old"));
  await old;
  loads[1]?.resolve(corpusOf("new"));
  expect(await ready).toMatchObject({ text: "new" });
});

test("forget drops the documents at once and discards a load in flight", async () => {
  const { context, loads } = setUp();
  void context.reloadKnowledge();
  loads[0]?.resolve(corpusOf("hers"));
  await context.corpusReady();
  const slow = context.reloadKnowledge();
  context.forget();
  expect(context.corpus()).toBeNull();
  loads[1]?.resolve(corpusOf("hers, again"));
  expect(await slow).toBeNull();
});

test("an unreadable persona clears the previous one, and keeps its folder for the page", () => {
  const { context } = setUp();
  expect(context.reloadPersona()).toMatchObject({ text: "Call me Ada." });
  context.warmProvider();
  expect(context.reloadPersona()).toMatchObject({ text: "", files: [], dir: "p" });
});

const unwarmed: World[] = [{ provider: "managed" }, { env: { QRX_MOCK_PROVIDER: "1" } }];
test.each(unwarmed)("nothing is warmed with %o", (how) => {
  const { context, warmed } = setUp(how);
  context.warmProvider();
  expect(warmed).toEqual([]);
});

test("reloads once for a burst of new documents, and ignores the index file", async () => {
  const { context, loads, clock } = setUp();
  const settle = async () => {
    loads.at(-1)?.resolve(corpusOf(""));
    await context.corpusReady();
  };
  void context.reloadKnowledge();
  await settle(); // there is no such folder yet
  mkdirSync(folder("docs"));
  void context.reloadKnowledge();
  await settle();

  writeFileSync(folder("docs", ".app-cache-index"), "");
  for (const name of ["a.md", "b.md", "c.md"]) writeFileSync(folder("docs", name), "words");
  await vi.waitFor(() => expect(clock.waiting).toBe(1));
  await clock.advance(KNOWLEDGE_WATCH_DEBOUNCE_MS);
  await vi.waitFor(() => expect(loads).toHaveLength(3));
  writeFileSync(folder("docs", "late.md"), "words");
  await vi.waitFor(() => expect(clock.waiting).toBe(1));
  await clock.advance(2 * KNOWLEDGE_WATCH_DEBOUNCE_MS);
  expect(loads).toHaveLength(3); // that one is still at work
  await settle();
  await clock.advance(KNOWLEDGE_WATCH_DEBOUNCE_MS);
  await vi.waitFor(() => expect(loads).toHaveLength(4));
  await settle();
  writeFileSync(folder("docs", ".app-cache-index"), "again");
  writeFileSync(folder("docs", "d.md"), "");
  await vi.waitFor(() => expect(clock.waiting).toBe(1));
  context.close();
  expect(clock.waiting).toBe(0);
});

test.each([
  ["Reports/May.md", true],
  [".appignore", true],
  [null, true],
  [".app-cache/index-5.ndjson", false],
  ["Reports/.DS_Store", false],
  ["Reports/~$May.docx", false],
  [".obsidian\\workspace.json", false], // written whenever the user turns to another note
  ["Recording.mp4", false],
  ["Papers from 2026", true],
  ["Removed folder", true],
])("a change of %s reloads the folder: %s", (name, expected) => {
  writeFileSync(folder("Recording.mp4"), "");
  mkdirSync(folder("Papers from 2026"));
  expect(concernsDocuments(name, folder())).toBe(expected);
});

test("a changed note is read within a minute, also while a program writes beside it", async () => {
  const { context, loads, clock } = setUp();
  mkdirSync(folder("docs"));
  void context.reloadKnowledge();
  loads[0]?.resolve(corpusOf(""));
  await context.corpusReady();
  const events = on(watch(folder("docs")), "change");
  const write = async (name: string) => {
    appendFileSync(folder("docs", name), "x");
    await events.next();
    await nextTurn(); // the folder's own watcher has told, too
  };
  await write("Wifi.md");
  for (let second = 0; second < 60; second++) {
    await write("Measurements.csv");
    await clock.advance(1_000);
  }
  expect(loads.length).toBeGreaterThan(1);
  await events.return?.();
  context.close();
});

test("a chosen folder on a drive that is not connected is reported, and loads once it is back", async () => {
  const { context, loads, clock, pushes } = setUp({ chosen: folder("docs") });
  void context.reloadKnowledge();
  expect(pushes).toContainEqual(["notice", expect.objectContaining({ kind: "warning" })]);
  loads[0]?.resolve(corpusOf(""));
  await context.corpusReady();
  await clock.advance(2 * MISSING_FOLDER_CHECK_MS);
  expect(loads).toHaveLength(1);
  mkdirSync(folder("docs"));
  await clock.advance(MISSING_FOLDER_CHECK_MS);
  expect(loads).toHaveLength(2);
  context.close();
});
