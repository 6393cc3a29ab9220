/**
 * NAME     marks: pictures of pages with Moxel's marks and notes
 * PURPOSE  Whether a mark looks hand-drawn can only be judged by eye.
 * SCOPE    node dist/dev/previews/drawing/marks.js FOLDER [page …]
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { pageInk } from "#page/lib/moxel/ink/ink-fit/index.ts";
import { luminanceSampler, markMarkup, noteMarkup, openEasel, pictureMarkup } from "../easel.ts";
import { desktopOf, inkOnWords, markedPages, markPage } from "#dev/fixtures/marked-pages.ts";
import { readPage } from "../read-page.ts";

const [folder = "sheets", ...names] = process.argv.slice(2);
mkdirSync(folder, { recursive: true });
/**
 * One easel draws all pages, so it is closed only after the loop.
 */
const easel = await openEasel();
for (const page of markedPages) {
  if (names.length > 0 && !names.includes(page.name)) continue;
  const picture = await easel.desktop(desktopOf(page));
  const map = await readPage(picture, page.screen.scale);
  // The marks are fitted to what was read from the picture itself. A map without words counts as
  // an empty list.
  const marked = markPage(page, pageInk(map, map.words ?? []));
  const { k, size, marks, note } = marked;
  // Marks and note share this context, with the light sampled from the same picture they are laid
  // on.
  const on = { k, size, light: luminanceSampler(picture) };
  // Marks are numbered from 1. The note, if there is one, comes last and so is painted over them.
  const ink = [
    ...marks.map((mark, i) => markMarkup(mark, i + 1, on)),
    ...(note ? [noteMarkup(note, on)] : []),
  ];
  const svg = `<svg width="100vw" height="100vh" viewBox="0 0 ${size.w} ${size.h}">${pictureMarkup(picture, size)}${ink.join("")}</svg>`;
  const file = join(folder, `${page.name}.png`);
  writeFileSync(file, await easel.page(svg, size, k));
  // Whatever is reported here only adds to the printed line after a dash; the picture is saved
  // regardless.
  const touched = inkOnWords(marked);
  const kinds = marks.map(({ mark, shape }) => mark ?? shape).join(", ");
  console.log(`${file}: ${kinds}${touched.length > 0 ? ` — ${touched.join("; ")}` : ""}`);
}
await easel.close();
