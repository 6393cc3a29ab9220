/**
 * NAME     studio: a simulated photo tool
 * PURPOSE  Provides small controls without labels.
 * SCOPE    studio, used by the scenes.
 */
import { button, column, row, text, type AppData, type Node, type Rect } from "../scene.ts";
import { usualMenus } from "./menus.ts";

/**
 * Drawn at 3:2 and cropped to cover its box, so the window can have other proportions without
 * stretching the picture.
 */
const quay = `<svg width="100%" height="100%" viewBox="0 0 600 400" preserveAspectRatio="xMidYMid slice"><path fill="#C9D6D8" d="M0 0h600v400H0z"/><path fill="#8FA3A8" d="M0 230c120-40 240 10 360-16s180-20 240-4v190H0z"/><path fill="#3E4E55" d="M70 250V90h14v160zM40 104l40-34 120 34-120-8zM330 262l30 44h150l34-44zM400 262v-80l70 80z"/><circle cx="470" cy="90" r="34" fill="#F2E4C8"/></svg>`;

/** A photo tool: a column of small icon buttons, a picture, and a panel of settings. */
export function studio(at: Rect): AppData {
  // Each icon is paired with the entry at the same index in names, so both lists must be changed
  // together. "as const" keeps the exact icon names as types, where a plain array would widen them
  // to string.
  const tools = ["plus", "search", "reload", "zoom", "share", "lock"] as const;
  // These say what a tool does here, which can differ from its icon's name: "zoom" is Crop and
  // "search" is Magnify. An icon without a partner would get an empty name.
  const names = ["Add", "Magnify", "Turn", "Crop", "Export", "Protect"];
  // The amount is shown exactly as given, so signs belong in the string. Shadows uses a true minus
  // sign, which a search for a hyphen won't find.
  const value = (name: string, amount: string): Node =>
    row(
      { pack: "apart", height: 26 },
      text(name, { type: "hint" }),
      text(amount, { type: "hint" }),
    );
  // The picture's width is what remains after the 52 toolbar, the 230 panel and 60 for padding, so
  // a change to either column must be repeated in that sum. A window of 1200 by 800 gives a
  // picture of 858 by 650.
  return {
    name: "Darkroom",
    ids: { mac: "com.inkwell.darkroom", windows: "Darkroom.exe" },
    pid: 5_000_798,
    menus: usualMenus({ name: "Export", keys: "cmd+e" }),
    windows: [
      {
        id: "studio",
        title: "Quay, early.jpg",
        at,
        dark: true,
        content: row(
          { align: "stretch" },
          column(
            { width: 52, fill: "side", pad: [12, 8], gap: 8, as: "toolbar", name: "Tools" },
            ...tools.map((icon, i) => button(names[i] ?? "", { icon, look: "quiet" })),
          ),
          column(
            { grow: 1, pad: 28, align: "center", pack: "center" },
            {
              is: "drawing",
              name: "Quay, early",
              width: at.width - 52 - 230 - 60,
              height: at.height - 150,
              svg: quay,
            },
          ),
          column(
            { width: 230, fill: "side", pad: [18, 16], gap: 6, as: "group", name: "Light" },
            text("Light", { type: "lead", as: "heading" }),
            value("Exposure", "+0.3"),
            value("Contrast", "12"),
            value("Shadows", "−8"),
            column({ height: 8 }),
            text("Colour", { type: "lead", as: "heading" }),
            value("Warmth", "5200"),
            value("Tint", "0"),
            { is: "check", name: "Keep the original", on: true },
            column({ height: 6 }),
            button("Compare"),
            button("Save a copy", { look: "main" }),
          ),
        ),
      },
    ],
  };
}
