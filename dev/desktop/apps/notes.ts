/**
 * NAME     notes: a simulated notes app
 * PURPOSE  Provides a dark text field to dictate into.
 * SCOPE    notes, used by the scenes.
 */
import { button, column, field, row, text, type AppData, type Node, type Rect } from "../scene.ts";
import { usualMenus } from "./menus.ts";

/**
 * The lines start at the margin because spaces inside the literal would be part of the draft. The
 * first line is also the name of the selected entry in the list, so change both together.
 */
const words = `Interview, first cut
Open on the quay at dawn, before anyone speaks. Let the gulls carry the first ten seconds.
Marta tells how the crane driver waved to her father every morning. Keep her pause after “every”.
Cut the second question. Her answer stands without it, and we save a minute.
End on the empty hook, turning.`;

/** A dark editor with a list of notes and the open note. */
export function notes(at: Rect): AppData {
  // `name` is shown and also names the row, so two drafts with the same name could not be told
  // apart by it. `line` is only the faint text below.
  const entry = (name: string, line: string, selected = false): Node =>
    column(
      { as: "row", name, selected, pad: [8, 12], radius: 7 },
      text(name, { type: "label", as: "caption" }),
      text(line, { type: "hint", ink: "faint", as: "caption" }),
    );
  // Only the draft has the focus, not the search field, so dictated or typed words go into the
  // text at once. The column around it scrolls, which leaves the draft free to grow longer than
  // the window. "draft" and "notes-desk" are the ids by which the field and its scrolling column
  // can be found.
  return {
    name: "Drafts",
    ids: { mac: "com.inkwell.drafts", windows: "Drafts.exe" },
    pid: 5_000_733,
    menus: usualMenus({ name: "New Draft", keys: "cmd+n" }),
    windows: [
      {
        id: "notes",
        title: "Drafts",
        at,
        dark: true,
        content: row(
          { align: "stretch" },
          column(
            { width: 232, fill: "side", pad: 10, gap: 2 },
            row(
              { pad: [0, 2], gap: 6, height: 40 },
              field("Search", "", { search: true, hint: "Search", grow: 1 }),
              button("New Draft", { icon: "plus", look: "quiet" }),
            ),
            column(
              { as: "list", name: "Drafts", gap: 2 },
              entry("Interview, first cut", "Yesterday", true),
              entry("Shot list", "Monday"),
              entry("Music we may use", "12 September"),
              entry("Thank-you notes", "9 September"),
            ),
          ),
          column(
            { id: "notes-desk", grow: 1, scroll: true, pad: [36, 48] },
            field("Draft", words, {
              id: "draft",
              long: true,
              look: "bare",
              titled: true,
              focused: true,
            }),
          ),
        ),
      },
    ],
  };
}
