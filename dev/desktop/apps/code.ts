/**
 * NAME     code: a simulated code editor
 * PURPOSE  Provides small, tightly spaced light text on a dark background.
 * SCOPE    code and the program in it, used by the scenes; codeLines, for a file that is saved while it is open.
 */
import { button, column, row, text, type AppData, type Node, type Rect } from "../scene.ts";
import { textWidth } from "../drawing/text-metrics.ts";
import { usualMenus } from "./menus.ts";

/**
 * This text is data and never runs here: code() splits it at the newlines, so each line break
 * gives one numbered row. A backtick or a dollar sign before a brace would need a backslash, or it
 * would end the literal or be evaluated.
 */
export const gatesProgram = `// When the gates may open: the tide over the sill, less what the wind adds.
import { tideAt } from "./tables";
import type { Harbour, Ship } from "./types";

const SAFE_DEPTH = 0.6;

function gateOpens(harbour: Harbour, ship: Ship, from: Date): Date | null {
  const needed = ship.draught + SAFE_DEPTH;
  for (let minute = 0; minute < 24 * 60; minute++) {
    const at = new Date(from.getTime() + minute * 60_000);
    const depth = tideAt(harbour, at) - harbour.sill;
    if (depth >= needed) return at;
  }
  return null;
}

export function waitingTime(harbour: Harbour, ship: Ship, from: Date): number {
  const opens = gateOpens(harbour, ship, from);
  if (!opens) return Infinity;
  return (opens.getTime() - from.getTime()) / 60_000;
}`;

/**
 * One name in four roles: the first file in the list, the selected tab, the start of each line's
 * id, and the name that codeLines compares with.
 */
const FILE = "gates.ts";

/** The texts of an open file's lines, by their nodes. */
export function codeLines(name: string, program: string): Map<string, string> {
  // Another file's name gives an empty map, so a caller can pass the name of whatever was saved
  // without checking it first.
  const lines = name === FILE ? program.split("\n") : [];
  // Ids count from 1, so the first line is "gates.ts:1". Trimming drops the indentation, which
  // code() draws separately, and a blank line becomes one space so that its node still has text.
  return new Map(lines.map((line, n) => [`${FILE}:${n + 1}`, line.trim() || " "]));
}

/** A dark code editor: files at the left, tabs, numbered lines. */
export function code(at: Rect, program = gatesProgram): AppData {
  const file = (name: string, selected = false): Node =>
    row({ as: "row", name, selected, pad: [4, 10], radius: 5 }, text(name, { type: "hint" }));
  const indents = program.split("\n").map((words) => words.search(/\S|$/));
  // Array.from passes an id with its words, and the place from 0. A map keeps the order of
  // insertion, so `n` also finds the right indentation. That is drawn as an empty row as wide as
  // so many spaces, which keeps the words' node free of leading blanks.
  const line = ([id, words]: [string, string], n: number): Node =>
    row(
      { gap: 14, height: 21 },
      text(String(n + 1), { type: "terminal", ink: "faint", width: 24, align: "end" }),
      row({ width: textWidth(" ", "terminal") * (indents[n] ?? 0) }),
      text(words, { id, type: "terminal", ink: words.startsWith("//") ? "faint" : "words" }),
    );
  return {
    name: "Code",
    ids: { mac: "com.microsoft.VSCode", windows: "Microsoft.VisualStudioCode" },
    pid: 5_000_772,
    chromium: true,
    menus: usualMenus({ name: "New File", keys: "cmd+n" }),
    windows: [
      {
        id: "code",
        title: "gates.ts — harbour",
        at,
        dark: true,
        content: row(
          { align: "stretch" },
          column(
            { width: 190, fill: "side", pad: 8, gap: 1, as: "list", name: "Files" },
            ...[FILE, "ships.ts", "tables.ts", "types.ts", "wind.ts", "README.md"].map((name, i) =>
              file(name, i === 0),
            ),
          ),
          column(
            { grow: 1 },
            row(
              { as: "tabs", name: "Open files", pad: [4, 8], gap: 4, fill: "side" },
              button(FILE, { look: "tab", selected: true }),
              button("tables.ts", { look: "tab" }),
              row({ grow: 1 }),
              button("Run", { look: "quiet" }),
            ),
            column({ grow: 1, pad: [14, 10] }, ...Array.from(codeLines(FILE, program), line)),
          ),
        ),
      },
    ],
  };
}
