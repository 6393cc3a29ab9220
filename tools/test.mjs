// `npm test`: sets up what is missing, then types, lint and format, the build, and every test, the journeys last.
// Whatever is given goes to vitest.
import { readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { checkNode, fail, installDebianPackages, installPackages, ROOT, run } from "./setup.mjs";

checkNode();
installPackages();
installDebianPackages();

const results = join(ROOT, ".cache/tests.json");
rmSync(results, { force: true });
const npx = (...args) => run("npx", args, { shell: process.platform === "win32" });
const vitest = ["run", "--reporter=default", "--reporter=json", `--outputFile.json=${results}`];

await step("The check", () => run("npm", ["run", "check", "--silent"], { shell: true }));
await step("The build", () => run(process.execPath, ["tools/build.mjs"]));
const code = await npx("vitest", ...vitest, ...process.argv.slice(2));
// The last line says it all, for whoever reads only that one.
const { numPassedTests, numFailedTests, testResults } = JSON.parse(readFileSync(results, "utf8"));
const isBroken = ({ status, assertionResults }) =>
  status === "failed" && !assertionResults.some((test) => test.status === "failed");
const failed = numFailedTests + testResults.filter(isBroken).length; // a file that could not run counts, too
console.log(`${numPassedTests} passed, ${failed || (code === 0 ? 0 : 1)} failed`);
process.exit(code);

async function step(name, task) {
  if ((await task()) !== 0) fail(`${name} failed.`);
}
