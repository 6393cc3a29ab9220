/**
 * NAME     timetable: a simulated timetable
 * PURPOSE  Provides a table with hardly any room for ink.
 * SCOPE    timetable, used by the scenes.
 */
import { column, row, text, type AppData, type Node, type Rect } from "../scene.ts";
import { usualMenus } from "./menus.ts";

/**
 * The cells of each row are in the order of the headings and of `shares` below: ship, from, cargo,
 * draught, gate, berth. All are strings, the draughts too, as they go straight into text nodes.
 */
const ships = [
  ["Aurora", "Bergen", "timber", "5.2", "04:10", "Berth 3"],
  ["Beatrix", "Rotterdam", "containers", "7.8", "05:35", "Berth 1"],
  ["Corvus", "Gdańsk", "grain", "6.1", "06:20", "Silo"],
  ["Dagny", "Tallinn", "timber", "4.9", "07:05", "Berth 3"],
  ["Esperanza", "Vigo", "fish", "3.4", "07:15", "Fish quay"],
  ["Fortuna", "Hamburg", "containers", "8.0", "08:50", "Berth 1"],
  ["Gudrun", "Aarhus", "cement", "5.5", "09:30", "Berth 4"],
  ["Halcyon", "Leith", "nothing", "4.1", "10:05", "Roads"],
  ["Irma", "Antwerp", "steel", "7.1", "11:40", "Berth 2"],
  ["Juno", "Riga", "grain", "6.3", "12:10", "Silo"],
  ["Kestrel", "Hull", "cars", "6.6", "13:25", "Ramp"],
  ["Lorelei", "Bremen", "paper", "5.0", "14:00", "Berth 4"],
  ["Marit", "Oslo", "passengers", "5.9", "15:30", "Terminal"],
  ["Nereid", "Cork", "cattle", "4.4", "16:45", "Ramp"],
  ["Ondine", "Le Havre", "containers", "7.9", "18:20", "Berth 1"],
  ["Perdita", "Klaipėda", "timber", "5.1", "19:10", "Berth 3"],
];

/** A dense table of sixteen lines and six columns. */
export function timetable(at: Rect): AppData {
  // The relative widths of the six columns. The heading and the ships are separate rows, and they
  // line up only because both take their widths from here.
  const shares = [1.2, 1.2, 1.2, 0.7, 0.8, 1];
  // `n` is the row's index, or -1 for the heading. A negative number selects the small, quiet
  // type. Even rows get the fill "ground" and the others "side", and as -1 % 2 is -1 in
  // JavaScript, the heading gets "side" too.
  const line = (cells: string[], n: number): Node =>
    row(
      { as: "table-row", name: cells[0] ?? "", fill: n % 2 === 0 ? "ground" : "side" },
      ...cells.map((cell, i) =>
        row(
          { as: "cell", name: cell, grow: shares[i] ?? 1, height: 26, pad: [0, 10] },
          text(cell, { type: n < 0 ? "small" : "hint", ink: n < 0 ? "quiet" : "words" }),
        ),
      ),
    );
  // The heading stands outside the node marked as a table, so that node holds just the ships.
  // `map` passes each ship's index as `n`.
  return {
    name: "Arrivals",
    ids: { mac: "com.inkwell.arrivals", windows: "Arrivals.exe" },
    pid: 5_000_785,
    menus: usualMenus({ name: "Export" }),
    windows: [
      {
        id: "timetable",
        title: "Arrivals, Tuesday",
        at,
        content: column(
          { pad: [12, 16] },
          line(["Ship", "From", "Cargo", "Draught", "Gate", "Berth"], -1),
          { is: "line" },
          column({ as: "table", name: "Arrivals" }, ...ships.map(line)),
        ),
      },
    ],
  };
}
