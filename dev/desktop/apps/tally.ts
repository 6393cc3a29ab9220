/**
 * NAME     tally: a simulated bookkeeping program, whose name ends on a year
 * PURPOSE  People call it "Tally", as they say "Photoshop" for an app whose name also tells its maker and version.
 * SCOPE    tally, used by the scenes.
 */
import { button, column, row, text, type AppData, type Point } from "../scene.ts";
import { usualMenus } from "./menus.ts";

const entries = [
  ["2 March", "Plum tree", "45.00"],
  ["5 March", "Soil, two loads", "180.00"],
  ["9 March", "Timber", "236.00"],
];

export function tally(at: Point): AppData {
  return {
    name: "Tally 2025",
    ids: { mac: "com.inkwell.tally2025", windows: "Tally2025.exe" },
    pid: 5_000_662,
    menus: usualMenus({ name: "New", keys: "cmd+n" }),
    windows: [
      {
        id: "tally",
        title: "Garden club",
        at: { ...at, width: 420, height: 300 },
        content: column(
          { pad: 20, gap: 12 },
          text("Spent in March", { type: "title", as: "heading" }),
          ...entries.map(([day = "", what = "", price = ""]) =>
            row(
              { gap: 12 },
              text(day, { width: 90, ink: "quiet" }),
              text(what, { grow: 1 }),
              text(price, { type: "label" }),
            ),
          ),
          column({ grow: 1 }),
          row({ pack: "end" }, button("Add entry")),
        ),
      },
    ],
  };
}
