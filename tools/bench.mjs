// `npm run bench [-- part of a file name]`: runs the *.bench.ts files with vitest, and compares each task with its baseline.
// Within one `describe`, the baseline is the task whose name starts with "peer:" (another library doing the same) or "limit:"
// (a lower bound, such as a bare copy). A `describe` named "60 s of …" is also compared with real time.
import { existsSync, readFileSync, rmSync } from "node:fs";
import { join, relative } from "node:path";
import { buildApp, fail, ROOT, runVitest, setUp } from "./setup.mjs";

const BASELINE = /^(peer|limit):\s*/;
const REAL_TIME = /^(\d+) s of /;

setUp();
await buildApp();
const results = join(ROOT, ".cache/bench.json");
rmSync(results, { force: true });
const projects = ["--project=node", "--project=chromium"];
const args = ["bench", "--run", ...projects, `--outputJson=${results}`, ...process.argv.slice(2)];
const code = await runVitest(args, { stdio: ["ignore", "ignore", "inherit"] });
if (!existsSync(results)) fail("No benchmark could be run; `npx vitest bench` says why.");
for (const { filepath, groups } of JSON.parse(readFileSync(results, "utf8")).files) {
  console.log(`\n${relative(ROOT, filepath)}`);
  for (const { fullName, benchmarks } of groups) report(fullName, benchmarks);
}
process.exit(code);

function report(fullName, benchmarks) {
  const group = fullName.split(" > ").slice(1).join(", ");
  if (group) console.log(`  ${group}`);
  const measured = benchmarks.filter(({ median }) => median !== undefined);
  const baseline = measured.find(({ name }) => BASELINE.test(name));
  const lasts = Number(REAL_TIME.exec(group)?.[1] ?? 0) * 1000;
  for (const { name, median } of measured) {
    const ratio =
      baseline && name !== baseline.name
        ? `  ${(median / baseline.median).toFixed(2)} × ${baseline.name.replace(BASELINE, "")}`
        : "";
    const pace = lasts ? `  ${Math.round(lasts / median)} × as fast as real time` : "";
    console.log(`    ${time(median).padStart(9)}  ${name}${ratio}${pace}`);
  }
}

function time(ms) {
  if (ms >= 1) return `${ms.toFixed(1)} ms`;
  return ms >= 0.001 ? `${(ms * 1000).toFixed(1)} µs` : `${(ms * 1e6).toFixed(0)} ns`;
}
