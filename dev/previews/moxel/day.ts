/**
 * NAME     day: contact sheets of Moxel's day, week and job performances
 * PURPOSE  Whether a stranger can name an activity can only be judged by eye.
 * SCOPE    node dist/dev/previews/moxel/day.js FOLDER [sheet …]
 * NOTES    It also writes day.html, which plays every activity in any browser.
 */
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { build } from "esbuild";
import { projectRoot } from "#dev/shell/project-root.ts";
import { openEasel } from "../easel.ts";

const SHEET_HEIGHTS = {
  small: 940,
  day: 1010,
  week: 1510,
  office: 780,
  "day-film": 1260,
  "week-film": 1880,
  "office-film": 780,
};
const STYLE = `
  body { background: #f7f6f3; color: #262624; font: 11px sans-serif }
  section { display: inline-flex; flex-wrap: wrap; padding: 0 6px }
  section.dark { background: #262624; color: #f7f6f3 }
  figure { margin: 2px 4px; text-align: center }
  figure > div { position: relative }
  svg { display: block }`;

const [folder = "sheets", ...wanted] = process.argv.slice(2);
const root = projectRoot();
const { outputFiles } = await build({
  entryPoints: [join(root, "dev/previews/moxel/day-page.ts")],
  bundle: true,
  write: false,
});
const styles = ["moxel.css", "world/world.css"]
  .map((name) => readFileSync(join(root, "app/renderer/lib/moxel/character", name), "utf8"))
  .join("");
const page = (sheet: string) =>
  `<style>${styles}${STYLE}</style><main data-sheet="${sheet}"></main><script>${outputFiles[0]?.text}</script>`;

mkdirSync(folder, { recursive: true });
writeFileSync(join(folder, "day.html"), `<!doctype html><meta charset="utf-8">${page("live")}`);
const easel = await openEasel();
for (const [sheet, h] of Object.entries(SHEET_HEIGHTS))
  if (wanted.length === 0 || wanted.includes(sheet))
    writeFileSync(join(folder, `${sheet}.png`), await easel.page(page(sheet), { w: 1500, h }, 1));
await easel.close();
