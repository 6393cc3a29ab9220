/**
 * NAME     handwriting.bench: laying out a handwritten note
 * PURPOSE  Moxel starts writing on arrival, so the layout must fit into one frame.
 * SCOPE    npm run bench -- handwriting
 */
import { bench } from "vitest";
import { inkPath, inkWidths, layout } from "#page/lib/moxel/ink/handwriting/index.ts";

const NOTE =
  "The squares on the two short sides together are as large as the one on the long side, so a " +
  "triangle of 3 and 4 must have a long side of 5.";
const OPTIONS = { size: 44, maxWidth: 900, maxLines: 9 };

bench("a note of 30 words laid out, within 16 ms", () => {
  layout(NOTE, OPTIONS);
});

bench("the same, ready for the pen, within 16 ms", () => {
  const note = layout(NOTE, OPTIONS);
  if (note.ok) for (const { pts } of note.strokes) inkWidths(pts, note.pen, 2);
});

bench("the same, inked whole, within 16 ms", () => {
  const note = layout(NOTE, OPTIONS);
  if (note.ok) for (const { pts } of note.strokes) inkPath(pts, inkWidths(pts, note.pen, 2));
});
