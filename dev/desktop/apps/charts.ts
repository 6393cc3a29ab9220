/**
 * NAME     charts: a simulated chart app
 * PURPOSE  Provides shapes on a light background and controls on a dark one.
 * SCOPE    charts, used by the scenes.
 */
import { button, column, field, row, text, type AppData, type Node, type Point } from "../scene.ts";
import { usualMenus } from "./menus.ts";
import { cancel, hint, panel } from "./panels.ts";

/** A chart on white paper beside a dark inspector. Share opens a white dialog, and Save as a dark one. */
export function charts(at: Point): AppData {
  // The value's id comes from the name: “Colour” gives “charts-colour”, which a set effect can use
  // to change the shown value while the caption stays. Names must therefore differ from each other
  // in more than case, and must not lead to an id already used here, such as “charts-sub” or
  // “charts-share”. Renaming a setting also changes its id.
  const setting = (name: string, value: string): Node =>
    row(
      { pad: [4, 10], fill: "control", radius: 6, pack: "apart", height: 28, as: "group", name },
      text(name, { type: "hint" }),
      text(value, { type: "hint", id: `charts-${name.toLowerCase()}` }),
    );
  // Both dialogs are windows of their own, reached by the open effects that name their ids. The
  // share dialog starts closed and is modal, so Cancel needs no effect: its key is enough for
  // activate to close the window. Send first changes the line under the chart's heading and then
  // closes the same way. Positions follow the main window: 536 + 252 = 788 puts the share dialog's
  // right edge on the chart window's, and the save panel's width of 576 is 788 less the
  // inspector's 212, so it covers the paper and leaves the inspector in view.
  return {
    name: "Charts",
    ids: { mac: "com.inkwell.charts", windows: "Charts.exe" },
    pid: 5_000_512,
    menus: usualMenus(
      { name: "New", keys: "cmd+n" },
      {
        name: "Export",
        items: [{ name: "As Picture" }, { name: "As Table", does: [{ open: "charts-share" }] }],
      },
      { name: "Share", keys: "cmd+shift+s", does: [{ open: "charts-share" }] },
      { name: "Save as", does: [{ open: "charts-save" }] },
    ),
    windows: [
      {
        id: "charts",
        title: "Visitors.chart",
        at: { ...at, width: 788, height: 600 },
        dark: true,
        file: "/Users/ada/Documents/Visitors.chart",
        content: row(
          { align: "stretch" },
          column(
            { grow: 1, pad: [34, 40], fill: "ground", paper: true },
            text("Visitors this year", { type: "heading", as: "heading" }),
            text("Thousands a month", { ink: "quiet", id: "charts-sub" }),
            column({ height: 24 }),
            {
              is: "chart",
              id: "chart",
              name: "Visitors this year",
              grow: 1,
              bars: [
                { name: "Jan", value: 92 },
                { name: "Feb", value: 140 },
                { name: "Mar", value: 116 },
                { name: "Apr", value: 188 },
                { name: "May", value: 164 },
                { name: "Jun", value: 286, strong: true },
                { name: "Jul", value: 232 },
              ],
            },
          ),
          column(
            { width: 212, pad: 16, gap: 8, fill: "side" },
            text("Chart", { type: "small", ink: "faint", as: "heading" }),
            setting("Type", "Bars"),
            setting("Colour", "Grey"),
            setting("Labels", "On"),
            column({ height: 4 }),
            text("Page", { type: "small", ink: "faint", as: "heading" }),
            setting("Size", "A4"),
            column({ height: 12 }),
            row(
              { pack: "center" },
              button("Share", {
                id: "charts-share-button",
                width: 104,
                does: [{ open: "charts-share" }],
                help: "Send this chart to someone",
              }),
            ),
          ),
        ),
      },
      {
        id: "charts-share",
        title: "Share “Visitors”",
        at: { x: at.x + 536, y: at.y + 326, width: 252, height: 236 },
        closed: true,
        modal: true,
        content: column(
          { pad: 20, gap: 10 },
          text("To", { type: "label", as: "caption" }),
          { is: "field", name: "To", value: "", hint: "Name or address", focused: true },
          { is: "check", name: "Let them change it", on: false },
          column({ grow: 1 }),
          row(
            { pack: "end", gap: 8 },
            button("Cancel", { key: "escape" }),
            button("Send", {
              key: "return",
              look: "main",
              does: [{ set: "charts-sub", to: "Thousands a month · shared" }],
            }),
          ),
        ),
      },
      panel(
        "charts-save",
        "Save as",
        { ...at, width: 576, height: 600 },
        [hint("Save As:"), field("Save As", "Visitors", { focused: true })],
        [cancel(), button("Save", { key: "return", look: "main" })],
      ),
    ],
  };
}
