// `npm run bench [-- part of a file's name]`: runs the *.bench.ts files and prints how far each task is from its yardstick.
// Vitest's own `bench` measures. Within one `describe`, the task whose name starts with "peer:" (another library doing the
// same) or "limit:" (what no code could beat, such as a bare copy) is the yardstick; tasks without one show their time.
// Where a `describe` is named "60 s of …", real time is a yardstick too.
import { existsSync, readFileSync, rmSync } from "node:fs";
import { join, relative } from "node:path";
import { checkNode, fail, installDebianPackages, installPackages, ROOT, run } from "./setup.mjs";

const YARDSTICK = /^(peer|limit):\s*/;
const REAL_TIME = /^(\d+) s of /;

checkNode();
installPackages();
installDebianPackages();
if ((await run(process.execPath, ["tools/build.mjs"])) !== 0) fail("The app could not be built.");
const results = join(ROOT, ".cache/bench.json");
rmSync(results, { force: true });
const projects = ["--project=node", "--project=chromium"];
const args = ["bench", "--run", ...projects, `--outputJson=${results}`, ...process.argv.slice(2)];
const code = await run("npx", ["vitest", ...args], { stdio: ["ignore", "ignore", "inherit"] });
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
  const yardstick = measured.find(({ name }) => YARDSTICK.test(name));
  const lasts = Number(REAL_TIME.exec(group)?.[1] ?? 0) * 1000;
  for (const { name, median } of measured) {
    const ratio =
      yardstick && name !== yardstick.name
        ? `  ${(median / yardstick.median).toFixed(2)} × ${yardstick.name.replace(YARDSTICK, "")}`
        : "";
    const pace = lasts ? `  ${Math.round(lasts / median)} × as fast as real time` : "";
    console.log(`    ${time(median).padStart(9)}  ${name}${ratio}${pace}`);
  }
}

function time(ms) {
  if (ms >= 1) return `${ms.toFixed(1)} ms`;
  return ms >= 0.001 ? `${(ms * 1000).toFixed(1)} µs` : `${(ms * 1e6).toFixed(0)} ns`;
}
