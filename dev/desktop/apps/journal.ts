/**
 * NAME     journal: a simulated journal
 * PURPOSE  Provides columns of text with hardly any room for ink.
 * SCOPE    journal, used by the scenes.
 */
import { column, row, text, type AppData, type Node, type Rect } from "../scene.ts";
import { usualMenus } from "./menus.ts";

/**
 * One string is one paragraph. The text does not flow from one column into the other, so the
 * division between `left` and `right` is made here by hand. When a paragraph is added, compare the
 * lengths, or one column will run on well below its neighbour.
 */
const left = [
  "Every harbour keeps two clocks. One hangs in the master’s office and is wound on Mondays; the other is the tide, which nobody winds and which is never late. Ships that forget the second one wait outside the bar until it comes round again.",
  "For most of the last century the two were reconciled by hand. A clerk copied the tables from the observatory into a ledger, added the height of the sill, and wrote the hour at which the gates could open. An error of a minute cost nothing. An error of a line cost a day.",
  "The ledgers survive, and they are beautiful. The figures lean to the right, the sevens are crossed, and where the clerk was unsure a small dot stands in the margin. There are forty-one dots in the volume for 1911, and not one of them marks a mistake.",
  "What the dots do mark is weather. On days of strong westerly wind the water stood higher than the tables said, and the clerk, who could see it from his window, trusted his eyes for the gate and the table for the book.",
];
/**
 * Continues the story where `left` stops. The forty-one dots are mentioned in both lists and in
 * the line under the page's heading, so a new number has to be changed in all three places.
 */
const right = [
  "When the gates were rebuilt in 1958 the ledgers went to the attic of the grain store. They were found there by a school class looking for bats. The bats had been kinder to the paper than most archives are.",
  "Since then they have been read three times: once by the museum, once by an insurer, and once by a student who laid the forty-one dots beside the records of the wind. They agree so well that the dots are now the oldest wind measurements of the coast.",
  "The lesson is an old one and easily forgotten. A table is a promise about the world, made by somebody who was not there. The person at the window is the only one who can see whether it is being kept.",
  "Copies of the volumes for 1909 to 1914 can be read in the museum’s library on weekday afternoons. Please bring a pencil. Pens are not allowed near the ledgers, for reasons that any clerk would have understood.",
];

/** A journal's page in two columns of small print. */
export function journal(at: Rect): AppData {
  // Both columns come from this one function and have the same `grow`, so neither is favoured when
  // the width is shared out. The gap of 10 between paragraphs is much smaller than the 30 between
  // the columns, which keeps each column together as a block.
  const print = (lines: string[]): Node =>
    column({ grow: 1, gap: 10 }, ...lines.map((line) => text(line, { type: "hint" })));
  // The window takes the whole of `at`, so the caller decides how much of the page there is room
  // for. It has no `dark`, unlike the editors, and the page is filled with "ground". Nothing on
  // the page has an id or an effect: it is there to be read and drawn over, and no code changes
  // it.
  return {
    name: "Preview",
    ids: { mac: "com.apple.Preview", windows: "Preview.exe" },
    pid: 5_000_741,
    menus: usualMenus({ name: "Print", keys: "cmd+p" }),
    windows: [
      {
        id: "journal",
        title: "Harbour Journal 14.pdf",
        at,
        content: column(
          { pad: [30, 44], gap: 14, fill: "ground" },
          text("The clerk who trusted the window", { type: "heading", as: "heading" }),
          text("On tide tables, ledgers and forty-one small dots", { ink: "quiet" }),
          row({ gap: 30, align: "start" }, print(left), print(right)),
        ),
      },
    ],
  };
}
