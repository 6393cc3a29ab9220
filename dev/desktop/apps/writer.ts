/**
 * NAME     writer: a simulated word processor
 * PURPOSE  Provides running text to read, mark and type into.
 * SCOPE    writer, used by the scenes.
 */
import { button, column, field, row, text, type AppData, type Rect } from "../scene.ts";
import { usualMenus } from "./menus.ts";

/**
 * Each paragraph is one long line, so where it wraps depends on the width of the sheet. The text
 * ends right after "PS:" without a newline, so that anything typed at its end continues that line.
 */
const letter = `A garden for the courtyard
Dear neighbours, the courtyard behind number twelve has been a car park for as long as most of us remember. The cars are gone since spring, and what is left is a square of gravel that nobody looks at twice.
I would like to suggest that we turn it into a garden. Not a show garden: two benches, a few raised beds that anyone may plant, and a plum tree where the old bicycle shed stood. The soil was tested last week and is better than we thought.
Tom has offered to build the beds, and Priya knows a nursery that gives young trees to shared gardens. What we need from everyone is an hour on a Saturday in March, and a yes or a no by the end of the month.
If you would rather keep the gravel, please say so as well. It is your courtyard too.
Warm regards, Ada
PS:`;

/** A word processor with a letter of real paragraphs on a sheet of paper. */
export function writer(at: Rect): AppData {
  // The format buttons get a name and a look but no action.
  const style = (name: string) => button(name, { look: "quiet" });
  // The sheet is at most 640 wide. In a narrower window it takes the window's width less 44, which
  // is the desk's padding of 22 on both sides: a window of 600 gives a sheet of 556, one of 800
  // gives 640. A change to that padding needs the same change in the 44. The desk scrolls and the
  // toolbar stands outside it, so the toolbar stays in place. The letter's field has the focus
  // from the start.
  return {
    name: "Pages",
    ids: { mac: "com.apple.iWork.Pages", windows: "Pages.exe" },
    pid: 5_000_701,
    menus: usualMenus({ name: "New", keys: "cmd+n" }, { name: "Print", keys: "cmd+p" }),
    windows: [
      {
        id: "writer",
        title: "Courtyard letter",
        at,
        file: "/Users/ada/Documents/Courtyard letter.pages",
        content: column(
          {},
          row(
            { as: "toolbar", name: "Format", pad: [6, 14], gap: 2, fill: "side" },
            { is: "pick", name: "Style", value: "Body", options: ["Title", "Body", "Quote"] },
            row({ width: 10 }),
            style("Bold"),
            style("Italic"),
            style("List"),
            row({ grow: 1 }),
            text("Saved at 09:38", { type: "hint", ink: "faint" }),
          ),
          { is: "line" },
          column(
            { id: "writer-desk", grow: 1, scroll: true, fill: "control", align: "center", pad: 22 },
            column(
              {
                grow: 1,
                width: Math.min(640, at.width - 44),
                fill: "ground",
                pad: [48, 56],
                radius: 2,
              },
              field("Document", letter, {
                id: "letter",
                long: true,
                look: "bare",
                titled: true,
                focused: true,
              }),
            ),
          ),
        ),
      },
    ],
  };
}
