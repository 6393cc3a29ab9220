/**
 * NAME     poster: a simulated poster maker
 * PURPOSE  Provides a task of several steps for walkthroughs.
 * SCOPE    poster, used by the scenes.
 */
import {
  button,
  column,
  field,
  row,
  text,
  type AppData,
  type Effect,
  type Node,
  type Point,
} from "../scene.ts";
import { usualMenus } from "./menus.ts";

/**
 * Only the shapes, without an svg element around them. The coordinates fit the 300 by 410 that
 * poster() gives the drawing, so a new size must be changed in both places. Later shapes cover
 * earlier ones: the background has to come first, and the nearer hill follows the farther one.
 */
const fair = `<rect width="300" height="410" fill="#F3E7CC"/>
<circle cx="150" cy="150" r="72" fill="#E8A33D"/>
<path d="M0 262C60 226 120 246 168 262S262 286 300 250V410H0Z" fill="#6E8F6B"/>
<path d="M0 304C70 276 140 306 196 300S270 290 300 300V410H0Z" fill="#3F6B56"/>
<g fill="none" stroke="#8A4A2F" stroke-width="2"><path d="M10 60C90 92 210 92 290 60"/></g>
<g fill="#C9573B"><path d="M40 71l22 5-14 22zM120 83l22 0-11 24z"/><path d="M200 81l22-4-7 25z"/></g>
<g fill="#4F7F8F"><path d="M80 79l22 3-12 23zM160 83l22-1-9 24zM238 73l22-6-4 25z"/></g>`;

/** A poster, and a panel that leads in several clicks from Export to a saved file. */
export function poster(at: Point): AppData {
  // All stages exist from the start, and only "poster-start" is visible. Moving on means hiding
  // one and showing another, so nothing is built or removed on the way.
  const stage = (id: string, title: string, ...controls: Node[]): Node =>
    column(
      { id, hidden: id !== "poster-start", gap: 10 },
      text(title, { type: "lead", as: "heading" }),
      ...controls,
    );
  // `from` must be the stage that holds the button, or two stages would be visible at once. The
  // full way is poster-start, poster-as, poster-size, poster-save and back to poster-start.
  const on = (from: string, to: string): Effect[] => [{ hide: from }, { show: to }];
  // The name is given twice, once as the small text above and once to the field itself, so the
  // field keeps its name without relying on the caption.
  const line = (name: string, value: string): Node =>
    column(
      { gap: 4 },
      text(name, { type: "small", ink: "quiet", as: "caption" }),
      field(name, value),
    );
  // Of the choices on the way, Picture and Large lead on, and Back returns from the size to the
  // format. Document and Small have no effects, so a click on them leaves the stage as it is. The
  // poster is a fixed drawing and does not follow the fields. The panel takes 256 of the 760,
  // which leaves 504 for a poster that needs 300 and its margins. The panel scrolls, and the empty
  // 120 above Colours makes it longer.
  return {
    name: "Posters",
    ids: { mac: "com.inkwell.posters", windows: "Posters.exe" },
    pid: 5_000_840,
    menus: usualMenus({ name: "New Poster", keys: "cmd+n" }),
    windows: [
      {
        id: "poster",
        title: "Summer fair",
        at: { ...at, width: 760, height: 560 },
        file: "/Users/ada/Documents/Summer fair.poster",
        content: row(
          { align: "stretch" },
          column(
            { grow: 1, fill: "control", align: "center", pack: "center", pad: 24 },
            { is: "drawing", name: "Summer fair", width: 300, height: 410, svg: fair, radius: 3 },
          ),
          column(
            { id: "poster-panel", width: 256, scroll: true, pad: [22, 20], gap: 14, fill: "side" },
            line("Title", "Summer fair"),
            line("Day", "Saturday 14 June"),
            line("Place", "Courtyard, number 12"),
            { is: "line" },
            stage(
              "poster-start",
              "Ready to share?",
              button("Export", { does: on("poster-start", "poster-as") }),
              button("Copy poster", {
                does: [{ set: "poster-note", to: "Copied" }, { show: "poster-note" }],
              }),
            ),
            stage(
              "poster-as",
              "Export as",
              button("Picture", { does: on("poster-as", "poster-size") }),
              button("Document"),
            ),
            stage(
              "poster-size",
              "How large?",
              button("Small"),
              button("Large", { does: on("poster-size", "poster-save") }),
              button("Back", { look: "quiet", does: on("poster-size", "poster-as") }),
            ),
            stage(
              "poster-save",
              "All set",
              button("Save as file", {
                look: "main",
                does: [...on("poster-save", "poster-start"), { show: "poster-note" }],
              }),
            ),
            text("Saved in Pictures", {
              id: "poster-note",
              hidden: true,
              type: "label",
              ink: "accent",
            }),
            column({ height: 120 }),
            text("Colours", { type: "small", ink: "quiet", as: "heading" }),
            row({ gap: 8 }, button("Warm"), button("Cool")),
          ),
        ),
      },
    ],
  };
}
