/**
 * NAME     moxel3d: contact sheets of Moxel in 3D
 * PURPOSE  Shapes, light and timing can only be judged by eye.
 * SCOPE    node dist/dev/previews/moxel/moxel3d.js FOLDER [figure | FAMILY | CLIP | CLIP@SECONDS,… | nameless …],
 *          after a build. By default it draws the figure and every family, six frames a clip. A clip by
 *          itself is drawn larger, and from the side too. "nameless" draws all clips by number in a mixed
 *          order, for someone who is to say what each shows; nameless.txt has the answers.
 * NOTES    It also writes moxel3d.html, which plays every clip in any browser, with a slider.
 */
import { createHash } from "node:crypto";
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { build } from "esbuild";
import { projectRoot } from "#dev/shell/project-root.ts";
import { needsWide } from "#page/lib/moxel3d/resident3d/placing.ts";
import type { Clip } from "#page/lib/moxel3d/rig/index.ts";
import { openEasel } from "../easel.ts";
import { Moxel3DClips } from "#page/lib/moxel3d/clips/index.ts";

const CLIPS: Readonly<Record<string, readonly Clip[]>> = Moxel3DClips;
const FIGURE_HEIGHT = 2300;
const CLOSE_UP_HEIGHT = 1080;
const WIDTH = 1540;
/** Two narrow clips share a row. */
const ROW_HEIGHT = 200;
const NAMELESS_ROWS = 4;
const STYLE = `
  body { background: #f7f6f3; color: #262624; font: 11px sans-serif }
  section { display: inline-flex; flex-wrap: wrap; align-items: end; padding: 0 12px }
  section.dark { background: #262624; color: #f7f6f3 }
  h2 { flex: 100%; margin: 4px 0 0; font-size: 12px; contain: inline-size }
  figure { margin: -40px 0 0; text-align: center }
  canvas, svg { display: block }
  select { display: block; width: 160px }
  aside { float: left }
  footer input[type="range"] { width: 500px }`;

const [folder = "sheets", ...wanted] = process.argv.slice(2);
const { outputFiles } = await build({
  entryPoints: [join(projectRoot(), "dev/previews/moxel/moxel3d-page.ts")],
  bundle: true,
  write: false,
});
const page = (sheet: string) =>
  `<style>${STYLE}</style><main data-sheet="${sheet}"></main><script>${outputFiles[0]?.text.replaceAll("</script", "<\\/script")}</script>`;

mkdirSync(folder, { recursive: true });
writeFileSync(join(folder, "moxel3d.html"), `<!doctype html><meta charset="utf-8">${page("live")}`);
const easel = await openEasel();
for (const sheet of wanted.length > 0 ? wanted : ["figure", ...Object.keys(CLIPS)]) {
  if (sheet === "nameless") {
    await drawNameless();
    continue;
  }
  const rows = (CLIPS[sheet] ?? []).map((clip) => (needsWide(clip) ? 1 : 0.5));
  const familyHeight = ROW_HEIGHT * Math.ceil(1 + rows.reduce((sum, row) => sum + row, 0));
  const otherHeight = sheet === "figure" ? FIGURE_HEIGHT : CLOSE_UP_HEIGHT;
  const size = { w: WIDTH, h: CLIPS[sheet] ? familyHeight : otherHeight };
  const picture = await easel.page(page(sheet), size, 1);
  writeFileSync(join(folder, `moxel3d-${sheet}.png`), picture);
}
await easel.close();

async function drawNameless(): Promise<void> {
  const mixed = (clip: Clip) => createHash("md5").update(clip.id).digest("hex");
  const clips = Object.values(CLIPS)
    .flat()
    .toSorted((a, b) => (mixed(a) < mixed(b) ? -1 : 1));
  const answers = clips.map(({ id, name }, i) => `${i + 1} ${id}: ${name}\n`);
  writeFileSync(join(folder, "nameless.txt"), answers.join(""));
  for (let first = 0; first < clips.length; first += NAMELESS_ROWS) {
    const rows = clips.slice(first, first + NAMELESS_ROWS);
    const numbered = rows.map(({ id }, i) => `${first + i + 1}=${id}`);
    const size = { w: WIDTH, h: NAMELESS_ROWS * ROW_HEIGHT };
    const picture = await easel.page(page(numbered.join()), size, 1);
    writeFileSync(join(folder, `nameless-${first + 1}.png`), picture);
  }
}
