/**
 * NAME     budget: a simulated spreadsheet
 * PURPOSE  Provides cells and numbers to ask about.
 * SCOPE    budget, used by the scenes.
 */
import { button, column, field, row, text, type AppData, type Node, type Point } from "../scene.ts";
import { usualMenus } from "./menus.ts";

/**
 * The totals are typed in, not computed: 240 + 180 + 0 + 320 + 45 + 30 = 815 planned and 236 + 180
 * + 0 + 51 = 467 paid, with a dash counting as nothing. Change an amount and its total must
 * follow. The first and last rows get their label style by position.
 */
const lines = [
  ["Item", "Who", "Planned", "Paid"],
  ["Timber for the beds", "Tom", "240", "236"],
  ["Soil, two loads", "Ada", "180", "180"],
  ["Plum tree", "Priya", "0", "0"],
  ["Benches", "Ines", "320", "—"],
  ["Paint and screws", "Tom", "45", "51"],
  ["Signs", "Ada", "30", "—"],
  ["Total", "", "815", "467"],
];

/** A table of cells under a bar that shows the selected cell's content. */
export function budget(at: Point): AppData {
  // The columns add up to 540, and the table's padding of 16 on both sides makes 572, the width of
  // the window.
  const widths = [220, 100, 110, 110];
  const line = (cells: string[], n: number): Node => {
    const type = n === 0 || n === lines.length - 1 ? "label" : "text";
    // Cells are named as in a spreadsheet, with rows counted from 1: i = 2 and n = 4 give C5. The
    // letters cover four columns. Columns after the second hold amounts and align to the end.
    const parts = cells.map((cell, i) =>
      row(
        {
          as: "cell",
          name: `${"ABCD"[i]}${n + 1}`,
          width: widths[i] ?? 100,
          height: 34,
          pad: [0, 12],
          pack: i > 1 ? "end" : "start",
        },
        text(cell, { type, ink: n === 0 ? "quiet" : "words" }),
      ),
    );
    return row(
      { as: "table-row", name: cells[0] ?? "", fill: n === 0 ? "side" : "ground" },
      ...parts,
    );
  };
  // The bar repeats cell C5 and its “320” as fixed text, so it must be changed along with that
  // row.
  return {
    name: "Numbers",
    ids: { mac: "com.apple.iWork.Numbers", windows: "Numbers.exe" },
    pid: 5_000_612,
    menus: usualMenus({ name: "New", keys: "cmd+n" }),
    windows: [
      {
        id: "budget",
        title: "Garden budget",
        at: { ...at, width: 572, height: 432 },
        content: column(
          {},
          row(
            { as: "toolbar", name: "Cell", pad: [6, 12], gap: 8, fill: "side" },
            text("C5", { type: "label", as: "caption", width: 30 }),
            field("Cell content", "320", { grow: 1 }),
            button("Sum"),
          ),
          { is: "line" },
          column(
            { as: "table", name: "Garden budget", pad: 16, gap: 1, align: "start" },
            ...lines.map(line),
          ),
        ),
      },
    ],
  };
}
