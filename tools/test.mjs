// `npm test`: installs what is missing, then runs the type, lint and format checks, the build, and every test that can run on
// this computer. Arguments are passed to vitest.
import { existsSync, readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { buildApp, fail, installHeadlessShell, npm, ROOT, runVitest, setUp } from "./setup.mjs";
import { skippedTests } from "./test-needs.mjs";

await setUp({ needsMedia: true });
installHeadlessShell();
// The check, the build and the start of the tests leave half of the cores idle, so the check runs beside the others. If it fails,
// it ends them.
const checked = npm(["run", "check", "--silent"]).then((code) => {
  if (code !== 0) fail("The check failed.");
});
await buildApp();
process.env.OTTERVALE_BUILT = "1"; // read by build-first.ts

const results = join(ROOT, ".cache/tests.json");
rmSync(results, { force: true });
const reporters = ["--reporter=default", "--reporter=json", `--outputFile.json=${results}`];
const code = await runVitest(["run", ...reporters, ...process.argv.slice(2)]);
await checked;
if (!existsSync(results)) fail("The tests could not be run; vitest says why above.");

for (const { reason, files } of skippedTests())
  console.log([`Skipped ${files.length} test files, because ${reason}:`, ...files].join("\n  "));

// The last line is the summary that CI reads.
const { numPassedTests, numFailedTests, testResults } = JSON.parse(readFileSync(results, "utf8"));
const failedToLoad = ({ status, assertionResults }) =>
  status === "failed" && !assertionResults.some((test) => test.status === "failed");
const failed = numFailedTests + testResults.filter(failedToLoad).length;
console.log(`${numPassedTests} passed, ${failed || (code === 0 ? 0 : 1)} failed`);
process.exit(code);
