/**
 * NAME     handwriting: a specimen sheet of his three hands, as an SVG on standard output
 * PURPOSE  letter forms are judged by looking at them
 * SCOPE    node tools/run.mjs dev/sheets/handwriting.ts > sheet.svg
 */
import { glyphs, type HandId, HANDS } from "#page/lib/moxel/hand-alphabet/index.ts";
import { inkPath, inkWidths, layout } from "#page/lib/moxel/handwriting/index.ts";

const INK = "#6E52A6";

function write(
  text: string,
  x: number,
  y: number,
  size: number,
  hand: HandId,
  maxWidth = 0,
): string {
  const known = glyphs(HANDS[hand]);
  const writable = Array.from(text)
    .filter((ch) => ch === " " || known.has(ch) || !/[a-z]/i.test(ch))
    .join("");
  const note = layout(writable, { x, y, size, hand, maxWidth, maxLines: 9 });
  if (!note.ok) return `<text x="${x}" y="${y}" font-size="20">${note.missing.join(" ")}</text>`;
  return note.strokes
    .map(({ pts }) => `<path d="${inkPath(pts, inkWidths(pts, note.pen))}" fill="${INK}"/>`)
    .join("");
}

const rows = process.argv.slice(2);
const hands: HandId[] = ["neat", "casual", "joined"];
const out: string[] = [];
let y = 20;
for (const text of rows) {
  const [size, words] = text.split("|");
  for (const hand of hands) {
    y += Number(size) * 1.25;
    out.push(write(words ?? "", 30, y, Number(size), hand));
  }
  y += Number(size) * 0.3;
}
const H = Math.ceil(y + 40);
process.stdout.write(
  `<svg xmlns="http://www.w3.org/2000/svg" width="1600" height="${H}" viewBox="0 0 1600 ${H}"><rect width="100%" height="100%" fill="#F7F6F3"/>${out.join("")}</svg>`,
);
