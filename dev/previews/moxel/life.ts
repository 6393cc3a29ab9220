/**
 * NAME     life: contact sheets of Moxel's skins, feelings, gestures and speech
 * PURPOSE  Poses and timing can only be judged by eye, against the audio.
 * SCOPE    node dist/dev/previews/moxel/life.js FOLDER [a line of your own]. Needs espeak-ng.
 * NOTES    It also writes life.html, which plays the same things on buttons in any browser.
 */
import { execFileSync } from "node:child_process";
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { build } from "esbuild";
import { projectRoot } from "#dev/shell/project-root.ts";
import { openEasel } from "../easel.ts";

const LINE = "Click the Share button. Then pick a name, and I will send it.";
const SHEET_HEIGHTS = { figure: 1000, attention: 900, gestures: 1450, speech: 1150 };
const STYLE = `
  body { background: #f7f6f3; color: #262624; font: 12px sans-serif; padding: 8px 16px }
  section { display: inline-flex; flex-wrap: wrap; align-items: end; margin-right: 16px }
  section.dark { background: #262624; color: #f7f6f3 }
  h2 { flex: 100%; margin: 6px 0 0; font-size: 13px; contain: inline-size }
  figure { margin: 0; text-align: center }
  svg { display: block; overflow: visible }`;

const [folder = "sheets", line = LINE] = process.argv.slice(2);
const root = projectRoot();
const wav = execFileSync("espeak-ng", ["-v", "en-us", "-s", "150", "--stdout", line]);
const { outputFiles } = await build({
  entryPoints: [join(root, "dev/previews/moxel/life-page.ts")],
  bundle: true,
  write: false,
});
const pivots = readFileSync(join(root, "app/renderer/lib/moxel/character/moxel.css"), "utf8");
const page = (sheet: string) =>
  `<style>${pivots}${STYLE}</style><main data-sheet="${sheet}" data-wav="${wav.toString("base64")}"></main>` +
  `<script>${outputFiles[0]?.text}</script>`;

mkdirSync(folder, { recursive: true });
writeFileSync(join(folder, "life.html"), `<!doctype html><meta charset="utf-8">${page("buttons")}`);
const easel = await openEasel();
for (const [sheet, h] of Object.entries(SHEET_HEIGHTS))
  writeFileSync(
    join(folder, `life-${sheet}.png`),
    await easel.page(page(sheet), { w: 1500, h }, 1),
  );
await easel.close();
