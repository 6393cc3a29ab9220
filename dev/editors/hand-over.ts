/**
 * NAME     hand-over: takes a project file into a simulated Final Cut Pro, as the app does
 * SCOPE    `node dist/dev/editors/hand-over.js FILE.fcpxml [--yes]`, after a build. Without --yes it asks.
 */
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join, resolve } from "node:path";
import { createInterface } from "node:readline/promises";
import { parseArgs } from "node:util";
import { checkFcpxml } from "#main/editing/fcp/check-fcpxml.ts";
import { findFinalCut } from "#main/editing/fcp/find-final-cut.ts";
import { importFcpxml } from "#main/editing/fcp/import-fcpxml/index.ts";
import { projectFacts } from "#main/editing/lane/delivery/project-facts.ts";
import { createFinalCut } from "./final-cut.ts";

/**
 * Throws on an unknown option, before the temporary folder exists.
 */
const { positionals, values } = parseArgs({
  allowPositionals: true,
  options: { yes: { type: "boolean", default: false } },
});
const file = resolve(positionals[0] ?? "");
const folder = mkdtempSync(join(tmpdir(), "ottervale-final-cut-"));
const stayAwake = setInterval(() => undefined, 1000); // the app's timers don't keep a process alive
try {
  // Awaited inside the try, so that the folder and the timer last until the import ends and are
  // cleared even when it fails.
  await handOver();
} finally {
  clearInterval(stayAwake);
  rmSync(folder, { recursive: true, force: true });
}

async function handOver(): Promise<void> {
  // Uses the default state: installed, not yet running, automation allowed, with an empty library
  // "Films".
  const tools = { apps: createFinalCut(folder).apps };
  const app = await findFinalCut(tools);
  const verdict = await checkFcpxml(file, { ...tools, appPath: app?.appPath });
  console.log("Checked:", verdict);
  // Facts are read from a file that passed the check; otherwise they stay null and the run ends
  // with exit code 1. The code is set rather than the process ended, since process.exit would skip
  // the cleanup above.
  const facts = verdict.ok ? projectFacts(readFileSync(file, "utf8")) : null;
  if (!app || !facts) {
    process.exitCode = 1;
    return;
  }
  // With --yes the question isn't asked. A refusal doesn't stop here: null is handed to
  // importFcpxml as the approval.
  const approval =
    values.yes || (await isApproved(facts.project)) ? { via: "click" as const } : null;
  // "Films" has to match the library's name in the default state.
  const result = await importFcpxml(
    {
      file,
      jobDir: dirname(file),
      verdict,
      approval,
      library: "Films",
      event: facts.event ?? "",
      project: facts.project,
      expect: { frameDuration: facts.frameDuration, duration: facts.duration },
      bundleId: app.bundleId,
    },
    tools,
  );
  console.log("Imported:", result);
  if (result.status !== "verified") process.exitCode = 1;
}

/**
 * Takes any answer that starts with y in either case, so " Yes" counts; an empty line means no.
 * The terminal is closed because an open one would keep the process waiting on its input.
 */
async function isApproved(project: string): Promise<boolean> {
  const terminal = createInterface({ input: process.stdin, output: process.stdout });
  const answer = await terminal.question(`Open "${project}" in Final Cut Pro? (y/n) `);
  terminal.close();
  return /^y/i.test(answer.trim());
}
