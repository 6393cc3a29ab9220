/**
 * NAME     knowledge.bench: loading and searching 10,000 chunks of the user's documents
 * PURPOSE  A question is searched in milliseconds, and Moxel keeps moving while a folder loads.
 * SCOPE    npm run bench -- knowledge. The prose is the documentation of the installed packages, as often as needed. Name
 *          a folder of text files in OTTERVALE_PROSE to use that instead.
 */
import { execFile } from "node:child_process";
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { extname, join } from "node:path";
import { promisify } from "node:util";
import MiniSearch from "minisearch";
import { afterAll, bench, describe, expect } from "vitest";
import { projectRoot } from "#dev/shell/project-root.ts";
import { docxFile } from "#dev/test-kit/office-files.ts";
import { buildIndex, chunk, search, type SourceDoc } from "#main/knowledge/retrieval/index.ts";
import type { Loads } from "./load-child.ts";
import { measured } from "./measured.ts";

const CHUNKS = 10_000;
const QUESTIONS = [
  "How do I open a file from the command line?",
  "Which options change how errors are reported?",
  "Can I configure the default port and the timeout of a request?",
];

const docs = collectDocs(process.env["OTTERVALE_PROSE"] ?? join(projectRoot(), "node_modules"));
const pieces = docs.flatMap(({ rel, text }) => chunk(text, rel)).map((one, id) => ({ ...one, id }));
const folder = mkdtempSync(join(tmpdir(), "bench-"));
afterAll(() => rmSync(folder, { recursive: true }));

const newMiniSearch = () => {
  const index = new MiniSearch({ fields: ["text"] });
  index.addAll(pieces);
  return index;
};

describe(`an index of ${pieces.length} chunks`, () => {
  let size = 0;
  bench("peer: MiniSearch", () => {
    size = newMiniSearch().documentCount;
  });
  bench("buildIndex", () => {
    size = buildIndex(docs).size;
  });
  afterAll(() => expect(size).toBe(pieces.length));
});

describe("three questions", () => {
  const [other, index] = [newMiniSearch(), buildIndex(docs)];
  let found = 0;
  bench("peer: MiniSearch", () => {
    for (const question of QUESTIONS) found += other.search(question).length;
  });
  bench("search", () => {
    for (const question of QUESTIONS) found += search(index, question).chunks;
  });
  afterAll(() => expect(found).toBeGreaterThan(0));
});

describe("a folder of notes and Word documents", () => {
  for (const [i, { text }] of docs.entries()) {
    mkdirSync(join(folder, String(i % 20)), { recursive: true });
    const path = join(folder, String(i % 20), String(i));
    if (i % 2) writeFileSync(`${path}.md`, text);
    else writeFileSync(`${path}.docx`, docxFile(...text.split("\n")));
  }
  const load = async (): Promise<Loads> => {
    const program = join(projectRoot(), "dist/dev/bench/load-child.js");
    const { stdout } = await promisify(execFile)(process.execPath, [program, folder]);
    return JSON.parse(stdout);
  };
  measured("peer: first load", async () => (await load()).first.ms);
  measured("reload from the cache, within 0.2 ×", async () => (await load()).reload.ms);
  const stall = "longest stall of the event loop";
  measured(`${stall}, first load, under 50 ms`, async () => (await load()).first.longestStallMs);
  measured(`${stall}, reload, under 50 ms`, async () => (await load()).reload.longestStallMs);
});

function collectDocs(root: string): SourceDoc[] {
  const texts = readdirSync(root, { recursive: true, encoding: "utf8" })
    .filter((path) => [".md", ".txt"].includes(extname(path)))
    .map((rel) => ({ rel, text: readFileSync(join(root, rel), "utf8") }));
  const collected: SourceDoc[] = [];
  for (let round = 0, size = 0; size < CHUNKS && texts.length > 0; round += 1) {
    for (const { rel, text } of texts) {
      collected.push({ rel: `${round}/${rel}`, text });
      size += chunk(text, rel).length;
      if (size >= CHUNKS) break;
    }
  }
  return collected;
}
