// `npm run bench [-- part of a file name]`: runs the *.bench.ts files, and shows for each row whether it meets its yardstick.
// bench-report.mjs explains how to name a yardstick, and dev/bench/runner.ts how the time is counted. A miss is reported,
// but does not fail the command.
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join, relative } from "node:path";
import { judge } from "./bench-report.mjs";
import { buildApp, fail, ROOT, runVitest, setUp } from "./setup.mjs";

await setUp({ needsMedia: true });
await buildApp("--minify"); // as users get it
const rowsFile = join(ROOT, ".cache/bench-rows.jsonl");
const vitestFile = join(ROOT, ".cache/bench.json");
mkdirSync(join(ROOT, ".cache"), { recursive: true });
writeFileSync(rowsFile, "");
rmSync(vitestFile, { force: true });
process.env.OTTERVALE_BENCH_ROWS = rowsFile;
const projects = ["--project=node", "--project=chromium"];
const args = [
  "bench",
  "--run",
  ...projects,
  `--outputJson=${vitestFile}`,
  ...process.argv.slice(2),
];
const code = await runVitest(args, { stdio: ["ignore", "ignore", "inherit"] });

const lines = readFileSync(rowsFile, "utf8").split("\n").filter(Boolean);
const groups = [...lines.map((line) => JSON.parse(line)), ...groupsInPages()];
if (groups.length === 0) fail("No benchmark could be run; `npx vitest bench` says why.");
const counts = new Map();
let lastFile = "";
for (const group of groups) {
  if (group.file !== lastFile) console.log(`\n${relative(ROOT, group.file)}`);
  lastFile = group.file;
  if (group.name) console.log(`  ${group.name}`);
  for (const { name, ms, verdict, detail } of judge(group)) {
    console.log(`    ${verdict.padEnd(12)}${time(ms).padStart(10)}  ${name}  ${detail}`.trimEnd());
    if (verdict) counts.set(verdict, (counts.get(verdict) ?? 0) + 1);
  }
}
console.log(`\n${[...counts].map(([verdict, count]) => `${count} ${verdict}`).join(", ")}`);
process.exit(code);

/** A page cannot read processor time, so vitest's own runner measures *.chromium.bench.ts in wall time. */
function groupsInPages() {
  if (!existsSync(vitestFile)) return [];
  const { files } = JSON.parse(readFileSync(vitestFile, "utf8"));
  return files
    .filter(({ filepath }) => filepath.endsWith(".chromium.bench.ts"))
    .flatMap(({ filepath, groups }) =>
      groups.map(({ fullName, benchmarks }) => ({
        file: filepath,
        name: `${fullName.split(" > ").slice(1).join(", ")} (wall time)`,
        rows: benchmarks
          .filter(({ median }) => median !== undefined)
          .map(({ name, median, mean }) => ({ name, samples: [median || mean] })),
      })),
    );
}

function time(ms) {
  if (ms >= 1) return `${ms.toFixed(1)} ms`;
  return ms >= 0.001 ? `${(ms * 1000).toFixed(1)} µs` : `${(ms * 1e6).toFixed(0)} ns`;
}
