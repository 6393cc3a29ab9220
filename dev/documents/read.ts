/**
 * NAME     read: prints the text that the app reads from documents, and searches it
 * PURPOSE  Shows at once why an answer does or does not know a document.
 * SCOPE    `node dist/dev/documents/read.js FILE… [--ask "a question"]`, after a build.
 */
import { readFileSync } from "node:fs";
import { basename, extname, resolve } from "node:path";
import { parseArgs } from "node:util";
import { canExtract, extractAsync } from "#main/knowledge/ingest/extract.ts";
import { buildIndex, search, type SourceDoc } from "#main/knowledge/retrieval/index.ts";

const { positionals, values } = parseArgs({
  allowPositionals: true,
  options: { ask: { type: "string" } },
});
const docs: SourceDoc[] = [];
for (const path of positionals) {
  const result = canExtract(extname(path))
    ? await extractAsync(resolve(path))
    : { text: readFileSync(path, "utf8") };
  if (result.text === null) {
    console.error(`${path}: ${result.reason}`);
    process.exitCode = 1;
    continue;
  }
  docs.push({ rel: basename(path), text: result.text });
  if (values.ask === undefined) console.log(result.text);
}
if (values.ask !== undefined) {
  console.log(search(buildIndex(docs), values.ask).text || "Nothing matches.");
}
