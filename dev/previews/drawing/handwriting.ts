/**
 * NAME     handwriting: prints a specimen of Moxel's three handwriting styles as SVG
 * PURPOSE  For reviewing letter forms, enlarged and at reading size.
 * SCOPE    node dist/dev/previews/drawing/handwriting.js > sheet.svg ["a line of your own" …]
 */
import { glyphs, type HandId, HANDS } from "#page/lib/moxel/ink/hand-alphabet/index.ts";
import { inkFor, inkPath, inkWidths, layout } from "#page/lib/moxel/ink/handwriting/index.ts";

const WIDTH = 1600;
const MARGIN = 60;
const GROUND = { hex: "#F7F6F3", luminance: 0.92 };
const NIGHT = { hex: "#262624", luminance: 0.02 };

const LETTERS = ["abcdefghijklmnopqrstuvwxyz", "ABCDEFGHIJKLMNOPQRSTUVWXYZ"];
const WORDS = [
  "Hold Shift, then drag the corner. Click “Save as…” quickly!",
  "x = −b ± √(b² − 4ac),  ½ + 3⁄4 = 1¼,  x_1^{n+1} ≠ e^-12,  H₂O → ΔT ≈ 21.5 °C",
  "minimum, quiet, fifty, every, turns, wrong, over, jigsaw",
  "Señor Müller, où est l’île? Smørbrød på Åland, žluťoučký kůň",
];
const NOTE =
  "The squares on the two short sides together are as large as the one on the long side, so a " +
  "triangle of 3 and 4 must have a long side of 5. Try it with yours!";
const SMALL = [
  "share it here",
  "a² + b² = c²",
  "this month was the best",
  "drop the file in this box",
];

interface Line {
  text: string;
  hand: HandId;
  x: number;
  size: number;
  ground?: typeof GROUND;
  /**
   * When left out, text may run 1480 wide, which is the sheet's 1600 less a margin of 60 on both
   * sides.
   */
  maxWidth?: number;
}

const drawn: string[] = [];
/**
 * The pen's height on the sheet, shared by the functions below. They move it down as they go,
 * while write only reads it, so a caller must make room first.
 */
let y = 0;

/** Writes a line below the last one and returns its bottom edge. */
function write({
  text,
  hand,
  x,
  size,
  ground = GROUND,
  maxWidth = WIDTH - 2 * MARGIN,
}: Line): number {
  const note = layout(text, { x, y, size, hand, maxWidth, maxLines: 9 });
  // The sheet is printed in one piece at the very end, so a sign the hand lacks stops the run
  // before any SVG goes out.
  if (!note.ok) throw new Error(`the ${hand} hand can't write ${note.missing.join(" ")}`);
  const ink = inkFor("coral", ground.luminance).hex;
  for (const { pts } of note.strokes) {
    drawn.push(`<path d="${inkPath(pts, inkWidths(pts, note.pen))}" fill="${ink}"/>`);
  }
  // This is the distance from the first line of writing to the last: 0 for a single line, two gaps
  // for three lines.
  return (note.lines - 1) * note.lineGap;
}

function row(line: Omit<Line, "x">): void {
  // Room is made before writing and grows with the letters, so size 70 moves down 95.2. What write
  // returns then covers the wrapped lines.
  y += line.size * 1.36;
  y += write({ ...line, x: MARGIN });
}

function specimen(hand: HandId): void {
  y += 30;
  row({ text: HANDS[hand].name, hand, size: 90 });
  y += 14;
  for (const text of LETTERS) row({ text, hand, size: 70 });
  y += 14;
  // The letters a to z already have their own rows in both cases, so only the other signs remain
  // here.
  const signs = [...glyphs(HANDS[hand]).characters].filter((ch) => !/^[a-z]$/i.test(ch));
  row({ text: signs.filter((ch) => !"ıȷ".includes(ch)).join(" "), hand, size: 40 });
  y += 14;
  for (const text of WORDS) {
    y += 8;
    row({ text, hand, size: 50 });
  }
  y += 14;
  row({ text: NOTE, hand, size: 44, maxWidth: 900 });
}

/** Draws notes at reading size, at scale 1 and 2. */
function realSize(): void {
  const top = y + 60;
  y = top + 20;
  for (const size of [22, 44]) {
    // Four notes of size 22 stand 370 apart in one row. At size 44 they stand 740 apart, so the
    // third wraps back to the margin and starts a second row.
    const across = (WIDTH - 2 * MARGIN) / (size === 22 ? 4 : 2);
    SMALL.forEach((text, i) => {
      const x = MARGIN + ((i * across) % (WIDTH - 2 * MARGIN));
      if (x === MARGIN) y += size * 1.5;
      // Calls write and not row, because neighbours share one height and row would move y after
      // every note.
      write({ text, hand: "casual", x, size, ground: NIGHT });
    });
  }
  y += 40;
  // The height of the dark ground is known only now. It goes to the front of the list because SVG
  // paints in order and the notes must lie on top.
  drawn.unshift(`<rect y="${top}" width="${WIDTH}" height="${y - top}" fill="${NIGHT.hex}"/>`);
}

const own = process.argv.slice(2);
const hands: HandId[] = ["neat", "casual", "joined"];
if (own.length > 0) for (const text of own) for (const hand of hands) row({ text, hand, size: 70 });
else {
  hands.forEach(specimen);
  realSize();
}
const height = Math.ceil(y + MARGIN);
process.stdout.write(
  `<svg xmlns="http://www.w3.org/2000/svg" width="${WIDTH}" height="${height}">` +
    `<rect width="100%" height="100%" fill="${GROUND.hex}"/>${drawn.join("")}</svg>`,
);
