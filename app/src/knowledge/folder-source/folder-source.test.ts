import { mkdirSync, readdirSync, symlinkSync, utimesSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import { describe, expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { docxFile } from "#dev/test-kit/office-files.ts";
import { documentsFor, excerptsFor, type FolderDoc, WHOLE_BYTES } from "./excerpts.ts";
import { nameScore, numbers } from "./folder-name.ts";
import { findFolders, loadFolderSource, pruneFolderSources, taskPassages } from "./index.ts";
import { inCloudDrive, placesFor } from "./places.ts";

test.each([
  ["nineteen ninety", "1990"],
  ["tax twenty twenty five and twenty ten", "tax 2025 and 2010"],
  ["twenty one three twenty zero", "21 3 20 0"],
  ["two thousand", "2 thousand"],
  ["nineteen", "19"],
])("%s is %s", (said, written) => {
  expect(numbers(said)).toBe(written);
});

test.each([
  ["q3 reports", "Q3_Reports", 3],
  ["my résumés folder", "Resumes", 3],
  ["tax twenty twenty five", "Tax 2025", 3],
  ["Ada's recipes", "adas recipes", 3],
  ["करार", "करार", 3],
  ["q3 rep", "Q3 Reports", 2],
  ["acme contracts", "acmecontracts", 1],
  ["acme contracts", "Contracts", 0],
  ["the folder called", "The Folder", 0],
  ["tax", "—", 0],
])("%j answers %j with %i", (said, name, score) => {
  expect(nameScore(said, name)).toBe(score);
});

const DRIVES = "/u/Library/CloudStorage/GoogleDrive-a@b.c";
test.each([
  ["/u/Library/Mobile Documents/com~apple~CloudDocs/Taxes", true],
  ["/u/Library/Mobile Documents/com~apple~CloudDocs", false],
  ["/u/Library/Mobile Documents/com~apple~CloudDocs/.Trash", false],
  ["/u/Library/Mobile Documents/other~app/Taxes", false],
  ["/u/Library/CloudStorage/Dropbox/Taxes", true],
  [DRIVES, false],
  [`${DRIVES}/My Drive`, false],
  [`${DRIVES}/My Drive/Taxes`, true],
  [`${DRIVES}/Shared drives/Team`, false],
  [`${DRIVES}/Shared drives/Team/Taxes`, true],
  ["/u/Library/Mail", false],
  ["/u/Documents", false],
])("the cloud folder %s may be read: %s", (path, expected) => {
  expect(inCloudDrive(path, "/u")).toBe(expected);
});

test("the system's own folders come before those in the home folder", () => {
  const places = { documents: "/u/OneDrive/Documents", downloads: "relative" };
  expect(placesFor({ home: "/u", places })).toEqual([
    ["desktop", "/u/Desktop"],
    ["documents", "/u/OneDrive/Documents"],
    ["downloads", "/u/Downloads"],
  ]);
});

describe("what is sent", () => {
  const docs = (...sizes: number[]): FolderDoc[] =>
    sizes.map((size, i) => ({ rel: `${i}.md`, text: "é".repeat(size / 2), cut: false }));
  const sizesOf = (heads: FolderDoc[], cap: number) =>
    documentsFor(heads, [], cap).documents.map(({ content }) => Buffer.byteLength(content));

  test("short documents leave their share to long ones", () => {
    expect(sizesOf(docs(10, 200, 5000), 3000)).toEqual([10, 200, 2790]);
    expect(sizesOf(docs(5000, 10, 5000), 3000)).toEqual([1494, 10, 1494]);
    expect(documentsFor(docs(10, 200, 5000), [], 3000)).toMatchObject({
      mode: "opening",
      shortened: 1,
      bytes: 3000,
    });
  });

  test("the folder's own order decides which documents are only named", () => {
    const sent = documentsFor(docs(4000, 4000, 4000), [/2/, /1/], 2000);
    expect([sent.sources, sent.unread]).toEqual([["2.md", "1.md"], ["0.md"]]);
  });
});

test("a task gets the same documents, in short lines", () => {
  const documents = [{ source: "a.md", content: "one two three\nfour" }, null];
  expect(taskPassages(documents, { maxBytes: 900, lineChars: 8 })).toEqual([
    { file: "a.md", text: "one two\nthree\nfour\n" },
  ]);
  const chinese = [{ source: "b.md", content: "港口每天早上开放下午关闭" }];
  expect(taskPassages(chinese, { maxBytes: 900, lineChars: 8 })).toEqual([
    { file: "b.md", text: "港口每天早上开放\n下午关闭\n" },
  ]);
});

const folder = testFolder();
const options = () => ({ home: folder(), cacheDir: folder("cache") });
function write(files: Record<string, string | Buffer>): void {
  for (const [name, content] of Object.entries(files)) {
    mkdirSync(dirname(folder(name)), { recursive: true });
    writeFileSync(folder(name), content);
  }
}
async function read(name: string, more = {}) {
  const result = await loadFolderSource(folder(name), { ...options(), ...more });
  if (!result.ok) throw new Error(result.reason);
  return result.source;
}

test("finds the best name in every place, also a place itself", async () => {
  write({
    "Documents/Acme/Contracts/a.md": "",
    "Documents/Contracts old/a.md": "",
    "Desktop/Contracts/a.md": "",
    "Desktop/acmecontracts/a.md": "",
    "Documents/node_modules/Contracts/a.md": "",
    "Downloads/Cartoons/a.md": "",
    "Elsewhere/Contracts/a.md": "",
  });
  symlinkSync(folder("Elsewhere"), folder("Documents/Contracts"));
  const find = async (said: string) =>
    (await findFolders(said, options())).map(({ where, path }) => [where, path]);
  expect(await find("contracts")).toEqual([
    ["desktop", folder("Desktop/Contracts")],
    ["documents", folder("Documents/Acme/Contracts")],
  ]);
  expect(await find("acme contracts")).toEqual([["desktop", folder("Desktop/acmecontracts")]]);
  expect(await find("downloads")).toEqual([["downloads", folder("Downloads")]]);
  expect(await find("art")).toEqual([]);
});

test("a small folder goes whole, and the answer can say what was left out", async () => {
  write({
    "Documents/Lease/lease.docx": docxFile("Notice: three months."),
    "Documents/Lease/cut.docx": "PK",
    "Documents/Lease/photo.heic": "x",
    "Documents/Lease/id_rsa": "x",
  });
  const steps: number[] = [];
  const source = await read("Documents/Lease", {
    onProgress: ({ done, total }: { done: number; total: number }) => steps.push(done / total),
  });
  expect(steps.at(-1)).toBe(1);
  expect(excerptsFor(source, "what is the notice?")).toMatchObject({
    mode: "whole",
    documents: [{ source: "lease.docx", content: "Notice: three months." }],
    read: ["lease.docx"],
    skipped: { unsupportedNames: ["photo.heic"], secret: 1, extractFailed: 1, overLimit: false },
    budgetKb: 96,
  });
});

test("a large folder answers with passages, or openings if none fits or all of it is asked for", async () => {
  const filler = "The tide comes in and goes out again. ".repeat(WHOLE_BYTES / 38);
  write({
    "Downloads/a.md": `${filler} The lease ends with three months of notice.`,
    "Downloads/b.md": filler,
    "Downloads/Bus times.csv": "Graz;9:40",
  });
  const source = await read("Downloads");
  const modeFor = (question: string, whole = false) =>
    excerptsFor(source, question, { whole }).mode;
  const answer = excerptsFor(source, "what does the lease in Downloads say about notice?");
  expect(answer).toMatchObject({ mode: "passages", sources: ["a.md"], budgetKb: 0, unread: [] });
  expect(answer.documents[0]?.content).toContain("three months of notice");
  expect(answer.bytes).toBeLessThan(25_000);
  expect(excerptsFor(source, "what do the bus times say?").sources).toEqual(["Bus times.csv"]);
  expect(modeFor("who is the harbour master?")).toBe("opening");
  expect(modeFor("summarise my Downloads folder")).toBe("opening");
  expect(modeFor("write a letter about notice", true)).toBe("opening");
});

test("a file that is asked about by its name leaves room for what bears on the question", async () => {
  const lines = (count: number, words: string) =>
    Array.from({ length: count }, (_, i) => `${words} ${i}.`).join(" ");
  write({
    "Documents/flat.md": `${lines(5000, "Вечер был тихим")} ${lines(400, "Залог вернут весной")}`,
    "Documents/Список дел.csv": lines(300, "Купить чай"),
  });
  const answer = excerptsFor(await read("Documents"), "залог и список дел");
  expect(answer.sources).toEqual(["Список дел.csv", "flat.md"]);
});

test("reads only what lies in a place or in front, where its links lead", async () => {
  write({
    "Documents/a.md": "words",
    "Documents/empty/photo.heic": "",
    "Projects/a.md": "words",
    "Library/Mail/a.md": "words",
    "Library/app/knowledge/Lease/a.md": "words",
    ".ssh/a.md": "words",
  });
  symlinkSync(folder("Projects"), folder("Documents/link"));
  symlinkSync(folder(".ssh"), folder("Documents/keys"));
  const results: Record<string, unknown> = {};
  for (const [name, pointed] of [
    ["Documents", false],
    ["Documents/empty", false],
    ["Documents/gone", false],
    ["Documents/link", false],
    ["Documents/link", true],
    ["Documents/keys", true],
    ["Library/Mail", true],
    ["Library/app/knowledge/Lease", false],
    ["Projects", false],
  ] as const) {
    const knowledgeDir = folder("Library/app/knowledge");
    const how = { ...options(), pointed, knowledgeDir };
    const result = await loadFolderSource(folder(name), how);
    results[`${name} ${pointed}`] = result.ok || result.reason;
  }
  expect(results).toEqual({
    "Documents false": true,
    "Documents/empty false": "empty",
    "Documents/gone false": "unreadable",
    "Documents/link false": "not-allowed",
    "Documents/link true": true,
    "Documents/keys true": "not-allowed",
    "Library/Mail true": "not-allowed",
    "Library/app/knowledge/Lease false": true,
    "Projects false": "not-allowed",
  });
});

test("a cancelled read says so", async () => {
  write({ "Documents/a.md": "words" });
  const signal = AbortSignal.abort();
  expect(await loadFolderSource(folder("Documents"), { ...options(), signal })).toEqual({
    ok: false,
    reason: "cancelled",
  });
});

test("prunes extracted texts after 30 days", async () => {
  write({ "extracted/old.txt": "", "extracted/new.txt": "", "extracted/old.md": "" });
  for (const name of ["old.txt", "old.md"]) utimesSync(folder("extracted", name), 0, 0);
  expect(await pruneFolderSources(folder())).toBe(1);
  expect(readdirSync(folder("extracted")).sort()).toEqual(["new.txt", "old.md"]);
  expect([await pruneFolderSources("extracted"), await pruneFolderSources(folder("no"))]).toEqual([
    0, 0,
  ]);
});

test("a folder is not said to be missing if its place can't be read now", async () => {
  mkdirSync(folder("home", "Desktop"), { recursive: true });
  symlinkSync(folder("drive"), folder("drive")); // leads nowhere, like a network drive that is away
  const places = { documents: folder("drive") };
  const looking = findFolders("tax 2025", { home: folder("home"), places });
  await expect(looking).rejects.toThrow("could not be searched");
});
